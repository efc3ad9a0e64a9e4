/*
 * Rectangle arithmetic for cards, the view and the gestures. A box is its top left corner and its
 * size, in whichever coordinates the caller uses, so two boxes that are compared must share them.
 */
import type { CanvasNode, Point, Size } from '../document/canvas-records.ts';

export interface Box extends Point, Size {}

export const boxOf = ({ position, size }: Pick<CanvasNode, 'position' | 'size'>): Box => ({ ...position, ...size });

/** The smallest box around all of them. Without any there is none. */
export function boundsOf(boxes: readonly Box[]): Box | undefined {
  // `Math.min` of nothing is Infinity, which would make a box of infinite size.
  if (boxes.length === 0) return undefined;
  const x = Math.min(...boxes.map((box) => box.x));
  const y = Math.min(...boxes.map((box) => box.y));
  const right = Math.max(...boxes.map((box) => box.x + box.width));
  const bottom = Math.max(...boxes.map((box) => box.y + box.height));
  return { x, y, width: right - x, height: bottom - y };
}

/** Boxes that only touch don't overlap. */
export const overlaps = (one: Box, other: Box): boolean =>
  one.x < other.x + other.width &&
  one.x + one.width > other.x &&
  one.y < other.y + other.height &&
  one.y + one.height > other.y;

/** The edges belong to the box. */
export const holds = (box: Box, { x, y }: Point): boolean =>
  x >= box.x && x <= box.x + box.width && y >= box.y && y <= box.y + box.height;

/**
 * The corners may come in any order: (30, 10) and (10, 40) give x 10, y 10, width 20, height 30.
 */
export const boxBetween = (one: Point, other: Point): Box => ({
  x: Math.min(one.x, other.x),
  y: Math.min(one.y, other.y),
  width: Math.abs(one.x - other.x),
  height: Math.abs(one.y - other.y),
});

export const roundedPoint = ({ x, y }: Point): Point => ({ x: Math.round(x), y: Math.round(y) });
