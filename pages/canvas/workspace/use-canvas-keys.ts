import { useEffect } from 'react';
import { useDialogOpen, useLayerActive } from '../../ui/index.ts';
import type { CanvasWorkspace } from './workspace.ts';

/** The keys of the canvas. They hold in the whole window, but only while nothing lies over the page. */
export function useCanvasKeys(canvas: CanvasWorkspace | undefined): void {
  const isShown = useLayerActive();
  const isCovered = useDialogOpen();
  const isListening = isShown && !isCovered;
  useEffect(() => {
    if (!canvas || !isListening) return undefined;
    const listening = new AbortController();
    const { signal } = listening;
    // A field can be closed under the seller's hands: what he goes on typing must not delete a card.
    let isTyping = false;
    const look = ({ target }: Event) => {
      isTyping = target instanceof Element && target.matches('input:disabled, textarea:disabled');
    };
    const press = (event: KeyboardEvent) => {
      if (event.defaultPrevented || isTyping || isEditable(event.target)) return;
      if (runKey(canvas, event)) event.preventDefault();
    };
    for (const type of ['focusin', 'focusout', 'pointerdown']) {
      window.addEventListener(type, look, { capture: true, signal });
    }
    window.addEventListener('keydown', press, { signal });
    return () => listening.abort();
  }, [canvas, isListening]);
}

/** The key belongs to the field in which it was pressed. */
export const isEditable = (target: EventTarget | null) =>
  target instanceof Element && target.closest('input, textarea, [contenteditable="true"]') !== null;

/** False: the key isn't one of the canvas. */
function runKey(canvas: CanvasWorkspace, { key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean {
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
