/*
 * Makes the gesture that stretches a rectangle from the press to the pointer and selects cards on
 * release. Until then the selection isn't touched here, and cancelling only hides the rectangle.
 */
import type { CanvasWorkspace } from '../../workspace/workspace.ts';
import { type Box, boxBetween, boxOf, overlaps } from '../boxes.ts';
import { type Gesture, type Pointer, screenToWorld } from './gesture.ts';

const clickSize = 4;

/** A rectangle that selects all cards which it touches. `show` draws it. */
export function catchCards(canvas: CanvasWorkspace, start: Pointer, show: (marquee: Box | undefined) => void): Gesture {
  const corner = screenToWorld(canvas, start);
  const boxTo = (pointer: Pointer) => boxBetween(corner, screenToWorld(canvas, pointer));
  return {
    move: (pointer) => show(boxTo(pointer)),
    finish(pointer) {
      show(undefined);
      const marquee = boxTo(pointer);
      // Measured in units of the board, and both sides must be small: 3 by 50 still catches cards.
      const isClick = marquee.width <= clickSize && marquee.height <= clickSize;
      const { nodes } = canvas.document.getState();
      // A card whose edge merely meets the rectangle's isn't caught.
      const caught = isClick ? [] : nodes.filter((node) => overlaps(boxOf(node), marquee));
      canvas.selectNodes(
        caught.map(({ id }) => id),
        true,
      );
    },
    cancel: () => show(undefined),
  };
}
