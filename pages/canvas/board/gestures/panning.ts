/*
 * Shifts the view by the pointer's way since the press, in window pixels: x 40, pressed at 100 and
 * now at 130, gives 70.
 */
import type { CanvasWorkspace } from '../../workspace/workspace.ts';
import type { Gesture, Pointer } from './gesture.ts';

export function pan({ view, setViewport }: CanvasWorkspace, start: Pointer): Gesture {
  const { x, y } = view.getState();
  const move = ({ clientX, clientY }: Pointer) =>
    setViewport({ x: x + clientX - start.clientX, y: y + clientY - start.clientY, zoom: view.getState().zoom });
  return { movesView: true, move, finish: () => undefined, cancel: () => undefined };
}
