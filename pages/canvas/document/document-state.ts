import type { DocumentState } from '../workspace/workspace.ts';
import type { CanvasDocument, CanvasEdge, CanvasNode } from './canvas-records.ts';
import { isLocalEdge, isLocalNode } from './canvas-records.ts';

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

/** The cards that feed this one, apart from the video that it was cut from. */
export const upstreamNodes = (
  { edges, nodeById }: Pick<DocumentState, 'edges' | 'nodeById'>,
  nodeId: string,
): readonly CanvasNode[] =>
  edges
    .filter((edge) => edge.target_node_id === nodeId && edge.edge_type !== 'derived')
    .flatMap((edge) => nodeById.get(edge.source_node_id) ?? []);
