import { type CanvasEdge, type CanvasNode, isLocalNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import { placeOf } from '../document/document-state.ts';
import type { LayoutSaving } from '../document/layout-saving.ts';
import { deletedForGood, isDeletedNode } from '../document/node-reading.ts';
import type { Say } from './say.ts';

interface CanvasUndoSnapshot {
  nodes: readonly CanvasNode[];
  edges: readonly CanvasEdge[];
}

const mostSnapshots = 50;

/** Where the cards stood and how they were joined. Their content isn't undone: the service may have changed it since. */
export function createUndoHistory(
  document: CanvasDocumentBase,
  layout: LayoutSaving,
  changes: DocumentChanges,
  say: Say,
) {
  let undo: CanvasUndoSnapshot[] = [];
  let redo: CanvasUndoSnapshot[] = [];
  let last: Promise<void> = Promise.resolve();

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
    document.showNodes(shown);
    // Nothing may be deleted or run that can't be seen.
    const { selectedId, nodeById } = document.state.getState();
    if (selectedId && !nodeById.has(selectedId)) layout.select(null);
    layout.moveNodes(new Map(nodes.map((node) => [node.id, placeOf(node)])));
  }

  async function restoreEdges({ edges }: CanvasUndoSnapshot): Promise<void> {
    const idsOf = (list: readonly CanvasEdge[]) => new Set(list.map(({ id }) => id));
    const now = present().edges;
    const [wanted, there] = [idsOf(edges), idsOf(now)];
    for (const { id } of now) if (!wanted.has(id)) await changes.removeEdge(id);
    for (const { id, source_node_id: source, target_node_id: target, edge_type } of edges) {
      // The service has no cards that undo only shows again.
      const isJoinable = [source, target].every((end) => document.isHeld(document.currentId(end)));
      if (!there.has(id) && isJoinable) await changes.addEdge(source, target, edge_type);
    }
    await layout.flushLayout();
  }

  /** One after the other: each begins with what the one before has left. */
  function step(from: () => CanvasUndoSnapshot[], to: () => CanvasUndoSnapshot[]): Promise<void> {
    last = last.then(async () => {
      await changes.removalsDone();
      const snapshot = document.isOpen() ? from().pop() : undefined;
      if (!snapshot) return;
      to().push(present());
      showNodes(snapshot);
      await restoreEdges(snapshot);
    });
    return last;
  }

  return {
    takeUndoSnapshot(): void {
      undo = [...undo, present()].slice(-mostSnapshots);
      redo = [];
    },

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
