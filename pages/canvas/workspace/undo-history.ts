import { type CanvasEdge, type CanvasNode, isLocalNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import { joinedBy, placeOf } from '../document/document-state.ts';
import type { LayoutSaving } from '../document/layout-saving.ts';
import { deletedForGood, isDeletedNode } from '../document/node-reading.ts';
import type { Say } from './say.ts';

interface CanvasUndoSnapshot {
  nodes: readonly CanvasNode[];
  edges: readonly CanvasEdge[];
}

const mostSnapshots = 50;

export const hiddenForNow = '新加的卡片暂不显示，按 Ctrl+Shift+Z 或重新打开画布找回';

/** Where the cards stood and how they were joined. Their content isn't undone: the service may have changed it since. */
export function createUndoHistory(
  document: CanvasDocumentBase,
  layout: LayoutSaving,
  changes: DocumentChanges,
  say: Say,
) {
  let undo: CanvasUndoSnapshot[] = [];
  let redo: CanvasUndoSnapshot[] = [];
  let last: Promise<void> | undefined;
  /** Cards that the service has, and that don't show until the canvas is read again. */
  let hiddenIds: readonly string[] = [];

  document.state.subscribe(({ nodeById, notice }) => {
    if (hiddenIds.length === 0) return;
    hiddenIds = hiddenIds.filter((id) => document.isHeld(id) && !nodeById.has(id));
    if (hiddenIds.length === 0 && notice === hiddenForNow) document.show({ notice: '' });
  });

  const present = (): CanvasUndoSnapshot => {
    const { nodes, edges } = document.state.getState();
    return { nodes, edges };
  };

  /**
   * A card that no longer shows. A deleted one is as it was last, so that a paid picture can still be saved. There is none
   * when the service has never made it.
   */
  function hiddenNode(node: CanvasNode): CanvasNode | undefined {
    const id = document.currentId(node.id);
    if (isLocalNode(id)) return undefined;
    if (document.isHeld(id)) return { ...node, id };
    return { ...node, ...document.releasedNode(id), id, status: 'deleted', active_run: null };
  }

  function showNodes({ nodes }: CanvasUndoSnapshot): void {
    const shown = nodes.flatMap((node) => document.nodeOf(node.id) ?? hiddenNode(node) ?? []);
    if (shown.some((node) => isDeletedNode(node) && !document.nodeOf(node.id))) say(deletedForGood);
    const before = present().nodes;
    document.showNodes(shown);
    const hidden = before.filter(({ id }) => document.isHeld(id) && !document.nodeOf(id));
    if (hidden.length > 0) document.show({ notice: hiddenForNow });
    hiddenIds = [...hiddenIds, ...hidden.map(({ id }) => id)];
    // Nothing may be deleted or run that can't be seen.
    const { selectedId, nodeById } = document.state.getState();
    if (selectedId && !nodeById.has(selectedId)) layout.select(null);
    layout.moveNodes(new Map(nodes.map((node) => [node.id, placeOf(node)])));
  }

  async function restoreEdges({ edges }: CanvasUndoSnapshot): Promise<void> {
    const joinedNow = (edge: CanvasEdge) =>
      joinedBy({
        ...edge,
        source_node_id: document.currentId(edge.source_node_id),
        target_node_id: document.currentId(edge.target_node_id),
      });
    const now = present().edges;
    const [wanted, there] = [new Set(edges.map(joinedNow)), new Set(now.map(joinedNow))];
    for (const edge of now) if (!wanted.has(joinedNow(edge))) await changes.removeEdge(edge.id);
    for (const edge of edges) {
      const { source_node_id: source, target_node_id: target, edge_type } = edge;
      // The service has no cards that undo only shows again.
      const isJoinable = [source, target].every((end) => document.isHeld(document.currentId(end)));
      if (!there.has(joinedNow(edge)) && isJoinable) await changes.addEdge(source, target, edge_type);
    }
    await layout.flushLayout();
  }

  /** One after the other: each begins with what the one before has left. */
  function step(from: () => CanvasUndoSnapshot[], to: () => CanvasUndoSnapshot[]): Promise<void> {
    const own: Promise<void> = (last ?? Promise.resolve())
      .then(async () => {
        await changes.removalsDone();
        const snapshot = document.isOpen() ? from().pop() : undefined;
        if (!snapshot) return;
        to().push(present());
        showNodes(snapshot);
        await restoreEdges(snapshot);
      })
      .finally(() => {
        if (last === own) last = undefined;
      });
    last = own;
    return own;
  }

  return {
    takeUndoSnapshot(): void {
      undo = [...undo, present()].slice(-mostSnapshots);
      redo = [];
    },

    /** Undefined while nothing is being undone. */
    undoing: () => last,

    undoCanvas: () =>
      step(
        () => undo,
        () => redo,
      ),
    redoCanvas: () =>
      step(
        () => redo,
        () => undo,
      ),
  };
}
