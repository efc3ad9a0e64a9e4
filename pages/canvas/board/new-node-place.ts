import {
  type CanvasNode,
  type CanvasViewport,
  canvasNodeDefaultSize,
  type Point,
  type Size,
} from '../document/canvas-records.ts';
import { type Box, boxOf, overlaps, roundedPoint } from './boxes.ts';
import { visibleBox } from './viewport.ts';

/** The next of nine places around the middle of what is in sight. */
export function nextPlace(nodeCount: number, view: CanvasViewport, stage: Size): Point {
  const { x, y, width, height } = visibleBox(view, stage);
  const cell = nodeCount % 9;
  return roundedPoint({
    x: x + width / 2 - 360 + (cell % 3) * 360,
    y: y + height / 2 - 200 + Math.floor(cell / 3) * 300,
  });
}

/** So that the port of the new card lies where a link was dropped. */
export const placeAtDrop = ({ x, y }: Point): Point => roundedPoint({ x, y: y - 110 });

/** From one card to the next below it, when several are made at once. */
export const newRowHeight = 248;

/** The wanted place, or the first one below it where nothing is covered. */
export function freePlace(wanted: Box, taken: readonly Box[]): Point {
  const place = { ...wanted };
  while (taken.some((box) => overlaps(box, place))) place.y += newRowHeight;
  return { x: place.x, y: place.y };
}

const besideCard = 120;

type Placed = Pick<CanvasNode, 'position' | 'size'>;

/** Room for so many cards to the right of one, below what stands there already. */
export function placeBeside({ position, size }: Placed, taken: readonly Placed[], count = 1): Point {
  const { width, height } = canvasNodeDefaultSize;
  const stack = { width, height: (count - 1) * newRowHeight + height };
  return freePlace({ ...stack, x: position.x + size.width + besideCard, y: position.y }, taken.map(boxOf));
}
