import {
  type CanvasEdge,
  type CanvasEdgeType,
  type CanvasNode,
  type CanvasNodeType,
  canvasNodeDefaultSize,
  localEdgeId,
  localNodeId,
  type Point,
} from './canvas-records.ts';
import type { CanvasDocumentBase, ChangeMark } from './document.ts';
import type { LayoutSaving } from './layout-saving.ts';
import { nodeTypeLabel } from './node-reading.ts';
import { nextCanvasOpId } from './operation-ids.ts';
import { madeCanvasNode } from './read-records.ts';

/** Cards that the service still is to make, also those of a canvas that was left meanwhile. */
const beingMade = new Set<string>();

export const isBeingMade = (localId: string): boolean => beingMade.has(localId);

/** Cards that show before the service knows them. `onNamed` follows when the service has given one its id. */
export function createLocalNodes(
  document: CanvasDocumentBase,
  layout: LayoutSaving,
  onNamed: (localId: string, id: string) => void,
) {
  const { state } = document;
  /** They say that they run although their run hasn't begun. */
  const derivativeIds = new Set<string>();

  function addNodeOptimistic(
    type: CanvasNodeType,
    position: Point,
    overrides: Partial<CanvasNode> = {},
    sourceId?: string,
  ): CanvasNode {
    const { nodes, edges } = state.getState();
    const now = new Date().toISOString();
    const node: CanvasNode = {
      id: localNodeId(nextCanvasOpId()),
      type,
      title: `${nodeTypeLabel({ type, editor_state: overrides.editor_state ?? null })}节点`,
      position,
      size: canvasNodeDefaultSize,
      z_index: Math.max(0, ...nodes.map(({ z_index }) => z_index)) + 1,
      status: 'running',
      current_version: 0,
      current_payload: { type },
      editor_state: {},
      last_output_payload: null,
      last_run_error: null,
      last_run_failure_context: null,
      active_run: null,
      card_role: 'generated',
      input_slot: null,
      created_at: now,
      updated_at: now,
      ...overrides,
    };
    beingMade.add(node.id);
    document.showNodes([...nodes, node]);
    if (sourceId) document.show({ edges: [...edges, localEdge(node, sourceId, node.id, 'derived')] });
    return node;
  }

  /** The card will feed the other one. Its line shows with it. */
  function joinOptimistic(node: CanvasNode, targetId: string, type: CanvasEdgeType): void {
    const { edges } = state.getState();
    document.show({ edges: [...edges, localEdge(node, node.id, document.currentId(targetId), type)] });
  }

  /** Without a request. */
  function removeNodeLocal(nodeId: string): void {
    const { nodes, edges, selectedId } = state.getState();
    document.release(nodeId);
    beingMade.delete(nodeId);
    derivativeIds.delete(nodeId);
    document.showNodes(nodes.filter(({ id }) => id !== nodeId));
    document.show({ edges: edges.filter((edge) => !touches(edge, nodeId)) });
    if (selectedId === nodeId) layout.select(null);
  }

  /** The card that the service makes takes the place of the local one, which goes when the service refuses. */
  async function replaceWith(
    localId: string,
    fallback: string,
    send: (mark: ChangeMark) => Promise<unknown>,
    kept: (local: CanvasNode) => Partial<CanvasNode> = () => ({}),
    change = document.change,
  ): Promise<CanvasNode | undefined> {
    const created = await change(fallback, send, (reply) => {
      const made = madeCanvasNode(reply);
      const { nodes, edges, selectedId } = state.getState();
      const local = document.nodeOf(localId);
      document.hold(made, localId);
      // It may have been moved meanwhile.
      const node = local ? { ...made, position: local.position, size: local.size, ...kept(local) } : made;
      document.showNodes(local ? nodes.map((old) => (old.id === localId ? node : old)) : [...nodes, node]);
      document.show({ edges: edges.map((edge) => withNodeId(edge, localId, node.id)) });
      if (document.unsavedPlaces.has(node.id)) layout.moveNodes(new Map([[node.id, {}]]));
      if (selectedId === localId) layout.select(node.id);
      onNamed(localId, node.id);
      return node;
    });
    beingMade.delete(localId);
    if (!created) removeNodeLocal(localId);
    return created;
  }

  return {
    addNodeOptimistic,
    joinOptimistic,
    removeNodeLocal,
    replaceWith,

    /** Inside a turn, `change` is the one for it. */
    async persistOptimisticNode(localId: string, change = document.change): Promise<CanvasNode | undefined> {
      const local = document.nodeOf(localId);
      if (!local) {
        // Undo has hidden it.
        removeNodeLocal(localId);
        return undefined;
      }
      const { type, title, position, size, z_index, editor_state } = local;
      const node = await replaceWith(
        localId,
        '节点创建失败',
        (mark) =>
          document.apiClient.createCanvasNode(document.canvasId, {
            ...mark,
            node_type: type,
            title,
            position_x: Math.round(position.x),
            position_y: Math.round(position.y),
            ...size,
            z_index,
            editor_state,
          }),
        // It says that it runs before its run has begun, or holds a text that is still being saved.
        ({ status, current_payload }) => (status === 'running' ? { status } : { current_payload }),
        change,
      );
      if (node?.editor_state?.canvas_derivative_spec) derivativeIds.add(node.id);
      return node;
    },

    isDerivativePending: (nodeId: string) => derivativeIds.has(nodeId),
    endDerivative: (nodeId: string) => derivativeIds.delete(nodeId),
  };
}

export type LocalNodes = ReturnType<typeof createLocalNodes>;

const touches = (edge: CanvasEdge, nodeId: string) => edge.source_node_id === nodeId || edge.target_node_id === nodeId;

const withNodeId = (edge: CanvasEdge, oldId: string, id: string): CanvasEdge =>
  touches(edge, oldId)
    ? {
        ...edge,
        source_node_id: edge.source_node_id === oldId ? id : edge.source_node_id,
        target_node_id: edge.target_node_id === oldId ? id : edge.target_node_id,
      }
    : edge;

/** The line of a new card, which is one of its ends. */
const localEdge = (node: CanvasNode, sourceId: string, targetId: string, type: CanvasEdgeType): CanvasEdge => ({
  id: localEdgeId(node.id),
  source_node_id: sourceId,
  target_node_id: targetId,
  source_handle: null,
  target_handle: null,
  edge_type: type,
  label: null,
  created_at: node.created_at,
});
