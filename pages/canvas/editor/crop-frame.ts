import { type CropRect, clamp } from './editor-tracks.ts';

export const cropHandles = ['n', 'e', 's', 'w', 'ne', 'nw', 'se', 'sw'] as const;
export type CropHandle = (typeof cropHandles)[number] | 'body';

/** A smaller one could no longer be held. */
const least = 0.02;
const share = (value: number) => clamp(value, 0, 1);

/** The frame after a side, a corner or its middle was dragged; the travel is a share of the picture. */
export function draggedCrop(handle: CropHandle, from: CropRect, dx: number, dy: number): CropRect {
  if (handle === 'body') {
    return {
      ...from,
      x: share(Math.min(from.x + dx, 1 - from.width)),
      y: share(Math.min(from.y + dy, 1 - from.height)),
    };
  }
  const next = { ...from };
  if (handle.includes('w')) {
    next.x = share(Math.min(from.x + dx, from.x + from.width - least));
    next.width = from.width + from.x - next.x;
  }
  if (handle.includes('e')) next.width = share(Math.max(least, from.width + dx));
  if (handle.includes('n')) {
    next.y = share(Math.min(from.y + dy, from.y + from.height - least));
    next.height = from.height + from.y - next.y;
  }
  if (handle.includes('s')) next.height = share(Math.max(least, from.height + dy));
  next.width = Math.min(next.width, 1 - next.x);
  next.height = Math.min(next.height, 1 - next.y);
  return next;
}
