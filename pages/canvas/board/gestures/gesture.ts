import type { Point } from '../../document/canvas-records.ts';
import type { CanvasWorkspace } from '../../workspace/workspace.ts';
import { toBoard } from '../viewport.ts';

/** The pointer at one moment, in pixels of the window. */
export type Pointer = Pick<PointerEvent, 'clientX' | 'clientY'>;

/** What the pointer does from a press until it is let go. Only one runs at a time. */
export interface Gesture {
  /** The whole board moves: its cards rest meanwhile. */
  movesView?: boolean;
  move: (pointer: Pointer) => void;
  /** Let go over the board. */
  finish: (pointer: Pointer) => void;
  /** Ended by anything else: another window, Escape, a lost pointer. */
  cancel: () => void;
}

/** The point of the board under the pointer. */
export function screenToWorld({ boardRect, view }: CanvasWorkspace, { clientX, clientY }: Pointer): Point {
  const { left, top } = boardRect();
  return toBoard(view.getState(), { x: clientX - left, y: clientY - top });
}

export const distance = (from: Point, to: Point): Point => ({ x: to.x - from.x, y: to.y - from.y });

/** Less is the trembling of a hand. */
export const isMove = ({ x, y }: Point): boolean => Math.abs(x) > 1 || Math.abs(y) > 1;
