import { useEffect, useLayoutEffect, useRef } from 'react';
import { isForText, useDialogOpen, useLayerActive } from '../../ui/index.ts';
import { isEditable } from './typing.ts';
import type { CanvasWorkspace } from './workspace.ts';

/** The keys of the canvas. They hold in the whole window, but only while nothing lies over the page. */
export function useCanvasKeys(canvas: CanvasWorkspace | undefined): void {
  const isShown = useLayerActive();
  const isCovered = useDialogOpen();
  /** What the seller types in, until he leaves it himself: the sign-in view can come and go meanwhile. */
  const field = useRef<EventTarget>(null);
  /** He believes himself in a text: he has typed since the last press of the mouse, or that was on a button such as 生成. */
  const isWriting = useRef(false);
  // Dialogs are pressed while the keys of the canvas rest.
  useEffect(() => {
    const point = ({ target }: Event) => {
      isWriting.current = isOffCards(target);
    };
    window.addEventListener('pointerdown', point, true);
    return () => window.removeEventListener('pointerdown', point, true);
  }, []);
  // It ends before that view takes the focus.
  useLayoutEffect(() => {
    if (isCovered) field.current = null;
    if (!canvas || !isShown || isCovered) return undefined;
    const listening = new AbortController();
    const { signal } = listening;
    const look = ({ target }: Event) => {
      field.current = isEditable(target) ? target : null;
    };
    const type = ({ target, key, isComposing, ctrlKey, altKey, metaKey }: KeyboardEvent) => {
      const isSent = key === 'Enter' && target instanceof HTMLInputElement;
      const isLeaving = !isComposing && (key === 'Escape' || key === 'Tab' || isSent);
      if (isEditable(target)) field.current = isLeaving ? null : target;
      if (key === 'Tab' || isEditable(target)) isWriting.current = false;
      else if (isForText(key) && !ctrlKey && !altKey && !metaKey) isWriting.current = true;
    };
    const press = (event: KeyboardEvent) => {
      // It can be closed or go under his hands: what he goes on typing must not delete a card.
      const isCutOff = field.current !== null && field.current !== document.activeElement;
      const isMisled = isCutOff || (event.key === 'Backspace' && isWriting.current);
      if (event.defaultPrevented || isMisled || isEditable(event.target)) return;
      if (runKey(canvas, event)) event.preventDefault();
    };
    window.addEventListener('focusin', look, { capture: true, signal });
    window.addEventListener('pointerdown', look, { capture: true, signal });
    window.addEventListener('keydown', type, { capture: true, signal });
    window.addEventListener('keydown', press, { signal });
    return () => listening.abort();
  }, [canvas, isShown, isCovered]);
}

/** A press on a button or in a dialog. Whoever presses a button on a card means the card. */
const isOffCards = (target: EventTarget | null) =>
  target instanceof Element &&
  target.closest('button, label, [role="menuitem"], [role="option"], [role="dialog"]') !== null &&
  target.closest('[data-canvas-node-shell-id]') === null;

/** False: the key isn't one of the canvas. */
function runKey(canvas: CanvasWorkspace, event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, shiftKey, repeat } = event;
  if (ctrlKey || metaKey) {
    const name = key.toLowerCase();
    if (name === 'z' && !shiftKey) void canvas.undoCanvas();
    else if (name === 'z' || name === 'y') void canvas.redoCanvas();
    else if (key === 'f') canvas.fitToView();
    else return false;
    return true;
  }
  if (key === 'Escape') {
    canvas.screen.setState({ contextMenu: null, modelPicker: null, selectedEdgeId: null });
    canvas.dropPendingLink();
    return false;
  }
  if (key !== 'Delete' && key !== 'Backspace') return false;
  const { selectedId } = canvas.document.getState();
  // Held down, it means what it was pressed for.
  if (repeat || hasLedElsewhere(event, selectedId)) return true;
  const { selectedEdgeId } = canvas.screen.getState();
  if (selectedId) {
    canvas.takeUndoSnapshot();
    void canvas.removeNode(selectedId);
  }
  if (selectedEdgeId) {
    canvas.selectEdge(null);
    void canvas.removeEdge(selectedEdgeId);
  }
  return true;
}

/** Tab has reached another card than the selected one, so nobody knows which of them is meant. */
function hasLedElsewhere({ target }: KeyboardEvent, selectedId: string | null): boolean {
  if (!(target instanceof Element) || !target.matches(':focus-visible')) return false;
  const card = target.closest<HTMLElement>('[data-canvas-node-shell-id]');
  return card !== null && card.dataset.canvasNodeShellId !== selectedId;
}
