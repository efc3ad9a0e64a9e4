import type { DocumentState } from '../workspace/workspace.ts';
import type { CanvasDocument, CanvasEdge, CanvasNode } from './canvas-records.ts';
import { isLocalEdge, isLocalNode } from './canvas-records.ts';
import { feedsAsBefore, isNodeBusy } from './node-reading.ts';
import { changedElsewhere, type Setback, stillRunning, unsavedChange } from './setbacks.ts';

export const emptyDocument: DocumentState = {
  loading: true,
  error: '',
  conflict: null,
  notice: '',
  record: null,
  nodes: [],
  nodeById: new Map(),
  edges: [],
  selectedId: null,
  models: null,
  modelsError: '',
  runs: {},
  submittingNodeIds: new Set(),
  recoveryNodeIds: new Set(),
  linkedReferenceImageIds: {},
};

export const withNodes = (nodes: readonly CanvasNode[]): Pick<DocumentState, 'nodes' | 'nodeById'> => ({
  nodes,
  nodeById: new Map(nodes.map((node) => [node.id, node])),
});

/** Where a card stands belongs to the page until it is saved. */
export const placeOf = ({ position, size, z_index }: CanvasNode) => ({ position, size, z_index });

/**
 * What the service has sent, laid over what the page shows. What hasn't changed stays the same object, so that nothing
 * renders for it. Cards that are on their way to the service stay, and so do the places of those in `unsaved`.
 */
export function mergedDocument(
  { nodes, nodeById, edges }: Pick<DocumentState, 'nodes' | 'nodeById' | 'edges'>,
  reply: CanvasDocument,
  unsaved: ReadonlySet<string>,
): Pick<DocumentState, 'nodes' | 'nodeById' | 'edges'> {
  const edgeById = new Map(edges.map((edge) => [edge.id, edge]));
  const merged = reply.nodes.map((node) => {
    const known = nodeById.get(node.id);
    return sameOr(known, known && unsaved.has(node.id) ? { ...node, ...placeOf(known) } : node);
  });
  const next = withNodes([...merged, ...nodes.filter(({ id }) => isLocalNode(id))]);
  const localEdges = edges.filter((edge) => isLocalEdge(edge.id) && next.nodeById.has(edge.source_node_id));
  return { ...next, edges: [...reply.edges.map((edge) => sameOr(edgeById.get(edge.id), edge)), ...localEdges] };
}

/**
 * What a reading of the canvas brings that the board hasn't shown, as setbacks. It has known the cards in `held`, and was
 * drawing the `lostLines`.
 */
export function foreignChanges(
  { nodeById, edges }: Pick<DocumentState, 'nodeById' | 'edges'>,
  held: ReadonlyMap<string, CanvasNode>,
  reply: CanvasDocument,
  lostLines: ReadonlySet<string>,
): Setback[] {
  const contents = reply.nodes.flatMap((node): Setback[] => {
    const shown = nodeById.get(node.id);
    // A text that was just typed shows before the service has it.
    if (shown && feedsAsBefore(shown, node)) return [];
    // Undo had hidden it.
    if (!shown && held.has(node.id)) return [['content', node.id, unsavedChange]];
    return [['content', node.id, shown && isNodeBusy(shown) ? stillRunning : changedElsewhere]];
  });
  const drawn = without(reply.edges, edges).filter((edge) => !lostLines.has(joinedBy(edge)));
  const lines = [...drawn, ...without(edges, reply.edges)]
    .filter(({ id, edge_type }) => edge_type !== 'derived' && !isLocalEdge(id))
    .map(({ target_node_id: id }): Setback => ['lines', id, changedElsewhere]);
  return [...contents, ...lines];
}

type Ends = Pick<CanvasEdge, 'source_node_id' | 'target_node_id' | 'edge_type'>;

/** What a line joins. Its id changes when it is drawn anew, and those of its cards when the service has made them. */
export const joinedBy = (
  { source_node_id: source, target_node_id: target, edge_type }: Ends,
  currentId = (id: string) => id,
): string => JSON.stringify([currentId(source), currentId(target), edge_type]);

function without(edges: readonly CanvasEdge[], others: readonly CanvasEdge[]): CanvasEdge[] {
  const joined = new Set(others.map((edge) => joinedBy(edge)));
  return edges.filter((edge) => !joined.has(joinedBy(edge)));
}

function sameOr<Item extends CanvasNode | CanvasEdge>(known: Item | undefined, next: Item): Item {
  return known && isSame(known, next) ? known : next;
}

/** Decided by content: the order of the fields doesn't matter. */
export function isSame(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other) return false;
  const names = Object.keys(one);
  return (
    Array.isArray(one) === Array.isArray(other) &&
    names.length === Object.keys(other).length &&
    names.every((name) => isSame(one[name as never], other[name as never]))
  );
}

/** Of the cards that feed this one, apart from the video that it was cut from. */
export const feedingIds = ({ edges }: Pick<DocumentState, 'edges'>, nodeId: string): readonly string[] =>
  edges
    .filter((edge) => edge.target_node_id === nodeId && edge.edge_type !== 'derived')
    .map(({ source_node_id: id }) => id);

/** One of its lines shows before the service has it. */
export const hasLocalLine = ({ edges }: Pick<DocumentState, 'edges'>, nodeId: string): boolean =>
  edges.some((edge) => edge.target_node_id === nodeId && isLocalEdge(edge.id));

/** Those of them that show. */
export const upstreamNodes = (
  { edges, nodeById }: Pick<DocumentState, 'edges' | 'nodeById'>,
  nodeId: string,
): readonly CanvasNode[] => feedingIds({ edges }, nodeId).flatMap((id) => nodeById.get(id) ?? []);
