import { type CanvasEdge, type CanvasNode, isLocalEdge, isLocalNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import { joinedBy, placeOf } from '../document/document-state.ts';
import type { LayoutSaving } from '../document/layout-saving.ts';
import { deletedForGood, isDeletedNode } from '../document/node-reading.ts';
import { changedSincePress, unsavedChange } from '../document/setbacks.ts';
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
  let lastShown: Promise<unknown> = Promise.resolve();
  /** Cards that the service has, and that don't show until the canvas is read again. */
  let hiddenIds: readonly string[] = [];

  document.state.subscribe(({ nodeById, notice }) => {
    if (hiddenIds.length === 0) return;
    hiddenIds = hiddenIds.filter((id) => document.isHeld(id) && !nodeById.has(id));
    if (hiddenIds.length === 0 && notice === hiddenForNow) document.show({ notice: '' });
  });

  const savedEdges = () => document.state.getState().edges.filter(({ id }) => !isLocalEdge(id));

  function present(): CanvasUndoSnapshot {
    const snapshot = { nodes: document.state.getState().nodes, edges: savedEdges() };
    // Lines that are still being drawn or taken away count as they will be.
    void document.turn(async () => {
      snapshot.edges = savedEdges();
    });
    return snapshot;
  }

  /**
   * A card that no longer shows. A deleted one is as it was last, so that a paid picture can still be saved. There is none
   * when the service has never made it.
   */
  function hiddenNode(node: CanvasNode): CanvasNode | undefined {
    const id = document.currentId(node.id);
    if (isLocalNode(id)) return undefined;
    const held = document.heldNode(id);
    // It may have got its content since.
    if (held) return held.current_version > node.current_version ? held : { ...node, id };
    return { ...node, ...document.releasedNode(id), id, status: 'deleted', active_run: null };
  }

  function showNodes({ nodes, edges }: CanvasUndoSnapshot): void {
    const shown = nodes.flatMap((node) => document.nodeOf(node.id) ?? hiddenNode(node) ?? []);
    const lostIds = shown.filter((node) => isDeletedNode(node) && !document.nodeOf(node.id)).map(({ id }) => id);
    if (lostIds.length > 0) say(deletedForGood);
    for (const { source_node_id: source, target_node_id: target } of edges) {
      if (lostIds.includes(document.currentId(source))) document.setbacks.add('lines', target, unsavedChange);
    }
    const before = document.state.getState().nodes;
    document.showNodes(shown);
    const hidden = before.filter(({ id }) => document.isHeld(id) && !document.nodeOf(id));
    if (hidden.length > 0) document.show({ notice: hiddenForNow });
    hiddenIds = [...hiddenIds, ...hidden.map(({ id }) => id)];
    // Nothing may be deleted or run that can't be seen.
    const { selectedId, nodeById } = document.state.getState();
    if (selectedId && !nodeById.has(selectedId)) layout.select(null);
    layout.moveNodes(new Map(nodes.map((node) => [node.id, placeOf(node)])));
  }

  /** The service never makes them, and whatever was to be made from them isn't. */
  function takeBackLocalNodes({ nodes }: CanvasUndoSnapshot): void {
    const keptIds = nodes.map(({ id }) => document.currentId(id));
    for (const { source_node_id: source, target_node_id: target } of document.state.getState().edges) {
      if (isLocalNode(source) && !keptIds.includes(source)) document.setbacks.add('lines', target, changedSincePress);
    }
  }

  /** For use inside a turn. */
  async function restoreEdges({ edges }: CanvasUndoSnapshot): Promise<void> {
    const joinedNow = (edge: CanvasEdge) => joinedBy(edge, document.currentId);
    const now = savedEdges();
    const [wanted, there] = [new Set(edges.map(joinedNow)), new Set(now.map(joinedNow))];
    for (const edge of now) if (!wanted.has(joinedNow(edge))) await changes.inTurn.removeEdge(edge.id);
    for (const edge of edges) {
      const { source_node_id: source, target_node_id: target, edge_type } = edge;
      // The service has no cards that undo only shows again.
      const isJoinable = [source, target].every((end) => document.isHeld(document.currentId(end)));
      const isWanted = !there.has(joinedNow(edge)) && !document.isUnwanted(edge);
      if (isWanted && isJoinable) await changes.inTurn.addEdge(source, target, edge_type);
    }
  }

  /** The cards show at once. The lines take their turn at once, so that a run that is pressed next finds them all. */
  async function step(from: () => CanvasUndoSnapshot[], to: () => CanvasUndoSnapshot[]): Promise<void> {
    const snapshot = document.isOpen() ? from().pop() : undefined;
    if (!snapshot) return;
    takeBackLocalNodes(snapshot);
    const undone = present();
    to().push(undone);
    const isShown = Promise.all([lastShown, changes.removalsDone()]).then(() => {
      undone.nodes = document.state.getState().nodes;
      showNodes(snapshot);
    });
    lastShown = isShown;
    await document.turn(async () => {
      await isShown;
      await restoreEdges(snapshot);
    });
    await layout.flushLayout();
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
