/*
 * Chooses the gesture for a press by what lies under the pointer: the handle that links a
 * selection, then a card, then a board control, then the board itself. Within a card, ports and
 * resize handles come before controls, and dragging is what remains. No gesture doesn't mean no
 * effect, as a press may already have changed the selection.
 */
import type { CanvasWorkspace } from '../../workspace/workspace.ts';
import { type Box, boxOf } from '../boxes.ts';
import { nodePort } from '../edge-geometry.ts';
import type { MediaFitRecord } from '../media-fit-record.ts';
import type { ResizeHandle } from '../resize-node.ts';
import { catchCards } from './catching.ts';
import { connect } from './connecting.ts';
import { drag } from './dragging.ts';
import { type Gesture, screenToWorld } from './gesture.ts';
import { pan } from './panning.ts';
import { resize } from './resizing.ts';

interface GestureParts {
  canvas: CanvasWorkspace;
  mediaFit: MediaFitRecord;
  showMarquee: (marquee: Box | undefined) => void;
}

/** Controls inside a card take a press for themselves. */
const controls = 'input, textarea, button, [data-node-title]';

/** What a press begins, if anything. Cards, ports and handles are told apart by their attributes. */
export function gestureFor(parts: GestureParts, event: PointerEvent): Gesture | undefined {
  const target = event.target as Element;
  const isPrimary = event.button === 0;
  // Asked first, and other buttons stop here instead of falling through to the card or the board
  // below.
  if (target.closest('[data-link-selection]')) return isPrimary ? connectSelection(parts, event) : undefined;
  const card = target.closest<HTMLElement>('[data-canvas-node-shell-id]');
  if (card) return pressCard(parts, card.dataset.canvasNodeShellId ?? '', event);
  return target.closest('[data-board-control]') ? undefined : pressBoard(parts, event);
}

function connectSelection({ canvas }: GestureParts, event: PointerEvent): Gesture | undefined {
  // Ids without a card drop out. The ids and starts below both come from this list, so they match
  // by index.
  const nodes = canvas.screen.getState().selectedNodeIds.flatMap((id) => canvas.nodeOf(id) ?? []);
  const ids = nodes.map(({ id }) => id);
  const starts = nodes.map((node) => nodePort(boxOf(node), 'right'));
  return connect(canvas, ids, starts, screenToWorld(canvas, event));
}

function pressCard({ canvas, mediaFit }: GestureParts, id: string, event: PointerEvent): Gesture | undefined {
  // The element may still be on the page when its card has left the document.
  const node = canvas.document.getState().nodeById.get(id);
  if (!node) return undefined;
  const target = event.target as Element;
  const isPrimary = event.button === 0;

  const port = target.closest<HTMLElement>('[data-port]')?.dataset.port;
  if (port && isPrimary) {
    // The line starts at the port itself and not at the pointer, so the preview has no length
    // until the first move.
    const start = nodePort(boxOf(node), port === 'left' ? 'left' : 'right');
    return connect(canvas, [id], [start], start);
  }
  const handle = target.closest<HTMLElement>('[data-canvas-node-resize-handle]')?.dataset.canvasNodeResizeHandle;
  if (handle && isPrimary) {
    event.preventDefault();
    // Has to come before the resizing, while the card still has its old size.
    canvas.takeUndoSnapshot();
    return resize(canvas, mediaFit, node, handle as ResizeHandle, event);
  }
  // Other buttons are treated like a press on a control: the card is pressed, but nothing is added
  // and no drag begins.
  const isControl = !isPrimary || target.closest(controls) !== null;
  const adds = !isControl && (event.shiftKey || event.ctrlKey || event.metaKey);
  canvas.pressNode(id, adds);
  // The card has been pressed by now; only the dragging is left out. A video keeps the pointer for
  // itself.
  if (isControl || adds || target.closest('video')) return undefined;
  canvas.takeUndoSnapshot();
  return drag(canvas, node, event);
}

function pressBoard({ canvas, showMarquee }: GestureParts, event: PointerEvent): Gesture | undefined {
  const isMiddle = event.button === 1;
  // Only the main and the middle button do anything on the board, and the middle one always pans.
  if (event.button !== 0 && !isMiddle) return undefined;
  const pans = isMiddle || event.altKey || canvas.screen.getState().tool === 'pan';
  // The press will be a click on the line.
  if (!pans && (event.target as Element).closest('[data-edge-id]')) return undefined;
  // Panning clears the selection as well. A press on a line has returned before this, so it leaves
  // the selection to the click.
  canvas.clearSelection();
  if (!pans) return catchCards(canvas, event, showMarquee);
  event.preventDefault();
  return pan(canvas, event);
}
