/*
 * Makes the gesture that moves one card with the pointer and flushes the layout when it ends, if
 * the card has moved.
 */
import type { CanvasNode } from '../../document/canvas-records.ts';
import type { CanvasWorkspace } from '../../workspace/workspace.ts';
import { roundedPoint } from '../boxes.ts';
import { distance, type Gesture, isMove, type Pointer, screenToWorld } from './gesture.ts';

/** Moves this card alone, also when others are selected. */
export function drag(canvas: CanvasWorkspace, { id, position }: CanvasNode, start: Pointer): Gesture {
  // Each move is measured from here, so rounding doesn't add up. At zoom 2, 30 pixels take a card
  // from x 100 to 115.
  const grip = screenToWorld(canvas, start);
  let hasMoved = false;
  const end = () => {
    if (hasMoved) void canvas.flushLayout();
  };
  return {
    move(pointer) {
      const by = distance(grip, screenToWorld(canvas, pointer));
      // Once true it stays true, so the card can also be brought back to where it began.
      hasMoved ||= isMove(by);
      if (!hasMoved) return;
      const place = roundedPoint({ x: position.x + by.x, y: position.y + by.y });
      canvas.moveNodes(new Map([[id, { position: place }]]));
    },
    finish: end,
    cancel: end,
  };
}
