/*
 * Keeps the ways of selecting on the canvas in step: one card through the layout, several cards or
 * a line in the screen store. What the user chooses goes through `select`, which counts the choice
 * before showing it, while an arriving card goes to `show` directly and stays uncounted. Dropping
 * a pending link and deleting the chosen cards belong here too, since both end with parts of the
 * same state cleared.
 */
import type { StoreApi } from 'zustand/vanilla';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import type { LayoutSaving } from '../document/layout-saving.ts';
import { isTyping } from './typing.ts';
import type { CanvasWorkspace, LinkState, ScreenState } from './workspace.ts';

interface SelectionParts {
  document: CanvasDocumentBase;
  layout: LayoutSaving;
  changes: DocumentChanges;
  screen: StoreApi<ScreenState>;
  link: StoreApi<LinkState>;
  takeUndoSnapshot: () => void;
  refreshGroups: () => Promise<unknown>;
}

/** One selected card, which is kept with the canvas, several that were chosen together, or a line. */
export function createSelection(parts: SelectionParts) {
  const { document, layout, changes, screen, link, takeUndoSnapshot, refreshGroups } = parts;
  const selectedId = () => document.state.getState().selectedId;

  // Grows with each call of `select`, even for the card that is selected already. watchChoice
  // compares counts, not ids, so choosing the same card again is noticed.
  let choiceCount = 0;

  // Changes the selection without counting it. Direct generation ends unless it belongs to the
  // card now shown.
  function show(nodeId: string | null): void {
    if (nodeId === selectedId()) return;
    layout.select(nodeId);
    if (screen.getState().directGenerationNodeId !== nodeId) screen.setState({ directGenerationNodeId: null });
  }

  function select(nodeId: string | null): void {
    choiceCount += 1;
    show(nodeId);
  }

  /** A new card. Whoever is typing keeps the one that he writes for. */
  const selectArrived = (nodeId: string) => {
    if (!isTyping()) show(nodeId);
  };

  /** Gives what tells whether he has selected anything himself since now. */
  function watchChoice(): () => boolean {
    const countBefore = choiceCount;
    return () => choiceCount !== countBefore;
  }

  function selectNodes(nodeIds: readonly string[], selectsSingle = false): void {
    screen.setState({ selectedNodeIds: nodeIds });
    // The single selection is set only for exactly one card, and only when asked for; none or
    // several give null.
    select((selectsSingle && nodeIds.length === 1 && nodeIds[0]) || null);
  }

  const dropPendingLink = () => {
    link.setState({ preview: null, candidateId: null, drop: null });
    screen.setState({ insertMenuOpen: false });
  };

  const selection = {
    select,
    selectNodes,
    dropPendingLink,

    pressNode(nodeId, adds) {
      screen.setState({ selectedEdgeId: null, contextMenu: null });
      if (!adds) {
        screen.setState({ selectedNodeIds: [] });
        select(nodeId);
        return;
      }
      const { selectedNodeIds } = screen.getState();
      // Whoever adds a card to the selected one means both.
      const chosen = new Set(selectedNodeIds.length > 0 ? selectedNodeIds : [selectedId()].filter((id) => id !== null));
      // delete gives false for a card that wasn't chosen, which is then added, so a second press
      // takes it out. With "a" selected, adding "b" chooses both and selects neither singly;
      // pressing "b" again leaves "a" as the single selection.
      if (!chosen.delete(nodeId)) chosen.add(nodeId);
      selectNodes([...chosen], true);
    },

    selectEdge(selectedEdgeId) {
      screen.setState({ selectedEdgeId });
      // Passing null only lets go of the line; the selected card stays.
      if (selectedEdgeId) select(null);
    },

    clearSelection() {
      screen.setState({ selectedNodeIds: [], selectedEdgeId: null, contextMenu: null });
      dropPendingLink();
      select(null);
    },

    async deleteMultiSelection() {
      if (!document.isOpen()) return;
      // Taken before the first removal, so that the snapshot still has the cards.
      takeUndoSnapshot();
      const removals = screen.getState().selectedNodeIds.filter(document.nodeOf).map(changes.removeNode);
      const areGone = await Promise.all(removals);
      // The canvas may have been closed while the removals were awaited.
      if (!document.isOpen()) return;
      // Thrown before the choice is emptied, so the chosen ids are still there for another try.
      if (areGone.includes(false)) throw new Error('部分节点未能删除，请重试');
      selectNodes([]);
      await refreshGroups();
    },
  } satisfies Partial<CanvasWorkspace>;
  return { ...selection, selectArrived, watchChoice };
}
