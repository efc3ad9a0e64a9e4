/*
 * Turns pointer events on the board into one gesture at a time, and the wheel into zooming. A
 * press asks `gestureFor` what begins; that gesture then receives the moves of its own pointer
 * until it is finished or cancelled. Letting go over the board finishes it, while Escape, a lost
 * pointer, a blurred window or detaching cancels it. All listeners share one abort signal, so they
 * go together.
 */
import { createStore } from 'zustand/vanilla';
import { isMeantElsewhere } from '../../../ui/index.ts';
import type { CanvasWorkspace } from '../../workspace/workspace.ts';
import { type Box, holds } from '../boxes.ts';
import type { MediaFitRecord } from '../media-fit-record.ts';
import { zoomAbout, zoomStep } from '../viewport.ts';
import type { Gesture, Pointer } from './gesture.ts';
import { gestureFor } from './idle.ts';

/** How long the board counts as moving after the last turn of the wheel. */
const wheelRestMs = 140;

/** The rectangle that is being drawn around cards. */
export const createMarquee = () => createStore<{ box: Box | undefined }>(() => ({ box: undefined }));

export type Marquee = ReturnType<typeof createMarquee>;

/** The pointer and the wheel over the board. The returned function lets go of both. */
export function attachGestures(
  board: HTMLElement,
  canvas: CanvasWorkspace,
  mediaFit: MediaFitRecord,
  marquee: Marquee,
): () => void {
  // Undefined while nothing runs. The id keeps a second finger from moving or ending the gesture
  // of the first.
  let running: { gesture: Gesture; pointerId: number } | undefined;
  let wheelRest: ReturnType<typeof setTimeout> | undefined;
  const listeners = new AbortController();
  const { signal } = listeners;
  const parts = { canvas, mediaFit, showMarquee: (box: Box | undefined) => marquee.setState({ box }) };

  /** Written only when it changes: each writing has the styles of the whole board looked up anew. */
  function markMoving(isMoving: boolean): void {
    // The presence of the attribute is what counts, so it is deleted and never set to false.
    if (isMoving === 'canvasViewportMoving' in board.dataset) return;
    if (isMoving) board.dataset.canvasViewportMoving = 'true';
    else delete board.dataset.canvasViewportMoving;
  }

  function end(pointer?: Pointer): void {
    const gesture = running?.gesture;
    // Cleared before the gesture is told, so whatever its ending sets off already finds the board
    // idle and can't end it twice.
    running = undefined;
    markMoving(false);
    // A captured pointer reports its release to the board even from far outside, so the place has
    // to be checked.
    if (pointer && isOver(pointer)) gesture?.finish(pointer);
    else gesture?.cancel();
  }

  function isOver({ clientX, clientY }: Pointer): boolean {
    const { left, top, width, height } = canvas.boardRect();
    return holds({ x: left, y: top, width, height }, { x: clientX, y: clientY });
  }

  function press(event: PointerEvent): void {
    if (running) return;
    const gesture = gestureFor(parts, event);
    if (!gesture) return;
    running = { gesture, pointerId: event.pointerId };
    if (gesture.movesView) markMoving(true);
    // From here on the moves reach the board also when the pointer leaves it.
    board.setPointerCapture(event.pointerId);
  }

  function turnWheel(event: WheelEvent): void {
    // Keeps the page from scrolling or zooming along. It works only because the listener is
    // registered with `passive: false`.
    event.preventDefault();
    // Panning reckons from the offsets at its press, so its next move would undo the shift that a
    // zoom makes.
    if (running?.gesture.movesView) return;
    const { left, top } = canvas.boardRect();
    const at = { x: event.clientX - left, y: event.clientY - top };
    markMoving(true);
    // Only the sign of `deltaY` is read: a long turn and a short one are both one step.
    canvas.setViewport(zoomAbout(canvas.view.getState(), event.deltaY < 0 ? zoomStep : 1 / zoomStep, at));
    // Each turn starts the rest anew, so the mark stays until 140 ms after the last one.
    clearTimeout(wheelRest);
    wheelRest = setTimeout(() => markMoving(false), wheelRestMs);
  }

  /** The words in the middle of an empty board invite to it. */
  function addFirstCard(): void {
    const { loading, error, nodes } = canvas.document.getState();
    // While loading or after an error there may be no cards either, which doesn't make the board
    // an empty one.
    if (!loading && !error && nodes.length === 0) canvas.screen.setState({ insertMenuOpen: true });
  }

  /** Who double-clicks a button that closes its dialog means nothing under it, where that would remove a line. */
  let isStray = false;
  // Decided at the pointerdown and kept for the mousedown, click and dblclick that follow it.
  function keepOut(event: MouseEvent): void {
    if (event.type === 'pointerdown') isStray = isMeantElsewhere(event as PointerEvent, board);
    if (!isStray) return;
    event.preventDefault();
    event.stopPropagation();
  }
  // Capturing puts this ahead of `press` and of the click handlers on lines, which a stopped event
  // no longer reaches.
  for (const type of ['pointerdown', 'mousedown', 'click', 'dblclick'] as const) {
    board.addEventListener(type, keepOut, { signal, capture: true });
  }

  const isRunning = (event: PointerEvent) => running?.pointerId === event.pointerId;

  board.addEventListener('pointerdown', press, { signal });
  board.addEventListener('pointermove', (event) => isRunning(event) && running?.gesture.move(event), { signal });
  board.addEventListener('pointerup', (event) => isRunning(event) && end(event), { signal });
  board.addEventListener('dblclick', addFirstCard, { signal });
  board.addEventListener('wheel', turnWheel, { signal, passive: false });

  // For a release that goes to an element outside the board, as when the capture was lost. It
  // passes no pointer and so cancels.
  const endOutside = (event: PointerEvent) => {
    if (isRunning(event) && !board.contains(event.target as Node)) end();
  };
  window.addEventListener('pointerup', endOutside, { signal, capture: true });
  window.addEventListener('pointercancel', (event) => isRunning(event) && end(), { signal, capture: true });
  window.addEventListener('blur', () => running && end(), { signal });
  window.addEventListener('keydown', ({ key }) => key === 'Escape' && running && end(), { signal });

  return () => {
    listeners.abort();
    clearTimeout(wheelRest);
    // With the timer cleared, nothing else would take the mark of moving off. It also lets a
    // running gesture tidy up.
    end();
  };
}
