/*
 * Builds canvas records and a canvas that runs in memory, for tests. The stores for document,
 * screen and drafts are real, and the members written out here read and change them as the tests
 * drive the canvas. A proxy around them answers other names with a function that records its call.
 * The caller gets the canvas, the document store for changing the state directly, and the list of
 * recorded calls.
 */
import { createStore } from 'zustand/vanilla';
import { createBoardView } from '../board/board-view.ts';
import type { CanvasEdge, CanvasNode } from '../document/canvas-records.ts';
import type { CanvasModelRoute } from '../settings/model-routes.ts';
import { canvasGenerationForm, normalizeCanvasSettings } from '../settings/normalize-settings.ts';
import { canvasRoutesForNode } from '../settings/spec-options.ts';
import type { CanvasWorkspace, DocumentState, DraftState, ScreenState } from './workspace.ts';

/**
 * The id comes from both ends, so `a` to `b` gives `a:b`. Two lines between the same cards need an
 * id of their own through `edge`, whose fields win because they are spread last.
 */
export const canvasEdge = (source: string, target: string, edge: Partial<CanvasEdge> = {}): CanvasEdge => ({
  id: `${source}:${target}`,
  source_node_id: source,
  target_node_id: target,
  source_handle: null,
  target_handle: null,
  edge_type: 'instruction',
  label: null,
  created_at: '',
  ...edge,
});

export const imageModel: CanvasModelRoute = {
  key: 'image_nanoBanana2',
  enabled: true,
  display_name: 'Ombrix2.5',
  resolutions: ['1K', '2K', '4K'],
  aspect_ratios: ['1:1', '3:4', '16:9'],
  limits: { max_generate_count: 4, max_reference_images: 3 },
};

/** An open canvas without a service. Its view, cards and selection work; everything else is only written into `calls`. */
export function createMemoryWorkspace(content: { nodes: CanvasNode[]; edges?: CanvasEdge[] }) {
  const calls: unknown[][] = [];
  // `nodes` and `nodeById` hold the same cards twice. Whoever replaces one in the store has to
  // replace the other too.
  const byId = (nodes: readonly CanvasNode[]) => new Map(nodes.map((node) => [node.id, node]));
  const document = createStore<DocumentState>(() => ({
    loading: false,
    error: '',
    conflict: null,
    notice: '',
    record: { id: 'canvas', title: '春季帆布鞋上新', revision: 1, total_consumed_credits: 26.5 },
    nodes: content.nodes,
    nodeById: byId(content.nodes),
    edges: content.edges ?? [],
    selectedId: null,
    models: { image: { models: [imageModel] }, video: { models: [] } },
    modelsError: '',
    runs: {},
    submittingNodeIds: new Set(),
    recoveryNodeIds: new Set(),
    linkedReferenceImageIds: {},
  }));
  const screen = createStore<ScreenState>(() => ({
    tool: 'select',
    selectedNodeIds: [],
    selectedEdgeId: null,
    insertMenuOpen: false,
    contextMenu: null,
    modelPicker: null,
    directGenerationNodeId: null,
    assetPickerNodeId: null,
    preview: null,
    textWork: null,
    notice: '',
  }));
  const drafts = createStore<DraftState>(() => ({ prompts: {}, drafts: {} }));
  // Reads the models at each call, so models that a test sets later count as well.
  const routesOf = (node: CanvasNode) => canvasRoutesForNode(node, document.getState().models);
  const select = (selectedId: string | null) => document.setState({ selectedId });

  // The board view is spread in after the stores, and the members below it would win over its own
  // of the same name.
  const working: Partial<CanvasWorkspace> = {
    document,
    screen,
    drafts,
    groupList: createStore(() => ({ groups: [], busy: false, error: '' })),
    link: createStore(() => ({ preview: null, candidateId: null, drop: null })),
    flights: createStore(() => ({ uploadingNodeId: '', savingMedia: false, settingCover: false, savingText: false })),
    ...createBoardView({ nodes: () => document.getState().nodes, saveView: () => undefined }),

    // Lays the new box over each moved card. Cards without a box keep their old object, so that
    // readers which compare by identity see no change in them.
    moveNodes: (boxes) => {
      const nodes = document.getState().nodes.map((node) => ({ ...node, ...boxes.get(node.id) }));
      const kept = nodes.map((node) =>
        boxes.has(node.id) ? node : (document.getState().nodeById.get(node.id) ?? node),
      );
      document.setState({ nodes: kept, nodeById: byId(kept) });
    },
    select,
    // A plain press empties the list and selects the one card. With `adds`, pressing `a` and then
    // `b` gives [`a`] with `a` selected, then [`a`, `b`] with no single selection.
    pressNode: (id, adds) => {
      const selectedNodeIds = adds ? [...screen.getState().selectedNodeIds, id] : [];
      screen.setState({ selectedNodeIds, selectedEdgeId: null });
      select(adds && selectedNodeIds.length > 1 ? null : id);
    },
    // One card becomes the single selection only if `selectsSingle` asks for it. With none or
    // several there is no single selection.
    selectNodes: (selectedNodeIds, selectsSingle) => {
      screen.setState({ selectedNodeIds });
      select(selectsSingle && selectedNodeIds.length === 1 ? (selectedNodeIds[0] ?? null) : null);
    },
    selectEdge: (selectedEdgeId) => {
      screen.setState({ selectedEdgeId });
      select(null);
    },
    clearSelection: () => {
      screen.setState({ selectedNodeIds: [], selectedEdgeId: null, insertMenuOpen: false });
      select(null);
    },

    nodePrompt: (id) => drafts.getState().prompts[id] ?? '',
    setNodePrompt: (id, text) => drafts.setState(({ prompts }) => ({ prompts: { ...prompts, [id]: text } })),
    routesOf,
    // Until a draft is set, it is worked out afresh from the card's settings and routes, and isn't
    // stored.
    draftOf: (node) =>
      drafts.getState().drafts[node.id] ?? {
        payload: canvasGenerationForm(normalizeCanvasSettings(node, routesOf(node)), ''),
        images: [],
      },
    setDraft: (id, draft) => drafts.setState((state) => ({ drafts: { ...state.drafts, [id]: draft } })),
    // Follows the order of the edges, and leaves out a source that is no longer on the canvas.
    upstreamReferenceNodes: (id) => {
      const { edges, nodeById } = document.getState();
      return edges
        .filter((edge) => edge.target_node_id === id)
        .flatMap((edge) => nodeById.get(edge.source_node_id) ?? []);
    },
    // An empty answer means that the run may go ahead. Here that depends on the typed prompt
    // alone.
    runRefusal: ({ id }) => (drafts.getState().prompts[id] ? '' : '请先填写生成指令或连接文字节点'),
    nodeRunningLabel: () => '正在生成…',
  };

  // A name that isn't in `working` gives a function that writes down its name and values and
  // resolves to true: `insertNode('image')` adds [`insertNode`, `image`] to `calls`. Adding a
  // member to `working` therefore ends its recording.
  const canvas = new Proxy(working, {
    get: (known, name) =>
      Reflect.get(known, name) ??
      ((...values: unknown[]) => {
        calls.push([name, ...values]);
        return Promise.resolve(true);
      }),
  }) as CanvasWorkspace;
  return { canvas, document, calls };
}
