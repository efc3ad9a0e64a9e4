/*
 * Works out tidy places for the whole board or for a selection, moves the cards there and keeps
 * the former places so that the move can be taken back. `arrangeNodes` holds the `arranging` flag
 * while `arrange` waits for the layout, and `arrange` drops the result if the canvas changed
 * meanwhile. Both an arrangement and its restoring move the cards through `placeAt`, which saves
 * them a moment later.
 */
import type { StoreApi } from 'zustand/vanilla';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import type { CanvasNode, Point } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { LayoutSaving } from '../document/layout-saving.ts';
import type { CanvasGroups } from '../groups/groups.ts';
import { doneMs, type Say } from '../workspace/say.ts';
import type { CanvasWorkspace, FlightState, ScreenState } from '../workspace/workspace.ts';
import { runLayeredLayout } from './layered-layout.ts';

interface ArrangeParts {
  document: CanvasDocumentBase;
  layout: LayoutSaving;
  groups: Pick<CanvasGroups, 'areRead' | 'framed'>;
  screen: StoreApi<ScreenState>;
  flights: StoreApi<FlightState>;
  say: Say;
  takeUndoSnapshot: CanvasWorkspace['takeUndoSnapshot'];
  fitToView: CanvasWorkspace['fitToView'];
}

type Places = ReadonlyMap<string, Point>;

const boardOrigin: Point = { x: 140, y: 120 };
/**
 * In board units, and a shift of exactly this much still counts as none: from x 140 to 144 the
 * card is unmoved, to 145 it has moved.
 */
const tolerance = 4;
/** The cards show at their new places by then. */
const settledMs = 60;

/** Whether a card would move by more than the eye sees. */
export const layoutChanged = (nodes: readonly CanvasNode[], places: Places) =>
  nodes.some(({ id, position }) => {
    // After a layout of a selection the other cards have no entry in `places`, so each is compared
    // with itself and counts as unmoved.
    const { x, y } = places.get(id) ?? position;
    return Math.abs(x - position.x) > tolerance || Math.abs(y - position.y) > tolerance;
  });

/** Tidies the board, or the cards that are selected. */
export function createArrangement(parts: ArrangeParts): Pick<CanvasWorkspace, 'arrangeNodes' | 'restoreArrangement'> {
  const { document, layout, groups, screen, flights, say, takeUndoSnapshot, fitToView } = parts;
  const { state, isOpen } = document;

  /** Saving hundreds of places would hold up the frame that shows them. A failure says so itself. */
  function placeAt(places: Places, onSettled = () => {}): void {
    layout.moveNodes(new Map([...places].map(([id, position]) => [id, { position }])));
    setTimeout(() => {
      if (!isOpen()) return;
      onSettled();
      void layout.flushLayout();
    }, settledMs);
  }

  async function arrange(selection: ReadonlySet<string> | undefined): Promise<void> {
    // Both sides of the match go through `keyOf`, this one before the waiting. An empty selection
    // is not the whole board: it chooses no cards, gets an empty map back and ends at the message
    // that all is tidy.
    const keys = selection && new Set([...selection].map(document.keyOf));
    if (!selection && !(await groups.areRead())) return;
    // The press itself saves what was typed before it, and that changes the canvas.
    await document.turn(async () => {});
    const { nodes, edges } = state.getState();
    const chosen = keys ? nodes.filter(({ id }) => keys.has(document.keyOf(id))) : nodes;
    const origin = selection
      ? {
          x: Math.min(...chosen.map(({ position }) => position.x)),
          y: Math.min(...chosen.map(({ position }) => position.y)),
        }
      : boardOrigin;
    const places = await runLayeredLayout(chosen, edges, origin, selection ? [] : groups.framed());
    if (!isOpen()) return;
    const now = state.getState();
    // Compared by reference: places worked out from replaced arrays would overwrite newer ones.
    if (now.nodes !== nodes || now.edges !== edges) {
      say('画布已变化，请重新整理布局');
      return;
    }
    if (!layoutChanged(nodes, places)) {
      say('已经是最整齐的布局了', doneMs);
      return;
    }
    takeUndoSnapshot();
    placeAt(places, selection ? undefined : fitToView);
    // `nodes` was read before the move, so these are the former places of all cards, also of those
    // not selected.
    screen.setState({ arrangedFrom: new Map(nodes.map(({ id, position }) => [id, position])) });
  }

  return {
    async arrangeNodes(selection) {
      if (!isOpen() || flights.getState().arranging || state.getState().nodes.length === 0) return;
      // Nothing is awaited between the check and this line, so two quick presses cannot both get
      // through.
      flights.setState({ arranging: true });
      try {
        await arrange(selection);
      } catch (error) {
        say(canvasErrorText(error, '整理布局失败，请重试'));
      } finally {
        flights.setState({ arranging: false });
      }
    },

    restoreArrangement() {
      const { arrangedFrom } = screen.getState();
      if (!isOpen() || !arrangedFrom) return;
      // Cleared first, so that a second call finds nothing to restore.
      screen.setState({ arrangedFrom: null });
      placeAt(arrangedFrom);
    },
  };
}
