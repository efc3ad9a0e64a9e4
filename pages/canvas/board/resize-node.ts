import type { Point } from '../document/canvas-records.ts';
import type { Box } from './boxes.ts';

export const resizeHandles = ['n', 's', 'e', 'w', 'ne', 'nw', 'se', 'sw'] as const;
export type ResizeHandle = (typeof resizeHandles)[number];

const least = { width: 240, height: 160 };
const longestSide = 8192;

/** The side opposite the handle stays where it is. */
export function resizeFreely(start: Box, handle: ResizeHandle, by: Point): Box {
  const width = Math.max(least.width, start.width + along(handle, 'e', 'w') * by.x);
  const height = Math.max(least.height, start.height + along(handle, 's', 'n') * by.y);
  return anchored(start, handle, width, height);
}

/** For a card that has taken the shape of its picture. The larger relative change counts. */
export function resizeKeepingAspect(start: Box, handle: ResizeHandle, by: Point): Box {
  const { width, height } = start;
  const across = (along(handle, 'e', 'w') * by.x) / width;
  const down = (along(handle, 's', 'n') * by.y) / height;
  const change = Math.abs(across) >= Math.abs(down) ? across : down;
  // A card that is smaller than allowed already can't shrink, but may stay.
  const smallest = Math.max(Math.min(least.width, width) / width, Math.min(least.height, height) / height);
  const largest = Math.min(longestSide / width, longestSide / height);
  const scale = Math.min(largest, Math.max(smallest, 1 + change));
  return anchored(start, handle, width * scale, height * scale);
}

/** 1 when the handle pulls towards the first side, -1 towards the second, 0 when it moves neither. */
const along = (handle: ResizeHandle, forth: string, back: string): number =>
  handle.includes(forth) ? 1 : handle.includes(back) ? -1 : 0;

function anchored(start: Box, handle: ResizeHandle, width: number, height: number): Box {
  const size = { width: Math.round(width), height: Math.round(height) };
  return {
    x: Math.round(handle.includes('w') ? start.x + start.width - size.width : start.x),
    y: Math.round(handle.includes('n') ? start.y + start.height - size.height : start.y),
    ...size,
  };
}
