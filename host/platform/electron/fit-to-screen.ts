import type { Rectangle } from 'electron';
import type { WindowOptions } from '../platform.ts';

export type WindowSize = Omit<WindowOptions, 'title' | 'icon'>;

/** So that maximising shows. */
const gap = 16;

/**
 * No window is larger than its screen, or the buttons that its page draws could lie outside. Ordinary laptops are that
 * small: 1920 x 1080 enlarged to 150 % leaves 1280 x 672.
 */
export function fitToScreen(
  { minWidth, minHeight, width, height }: WindowSize,
  free: { width: number; height: number },
): WindowSize {
  const mostWidth = free.width - gap;
  const mostHeight = free.height - gap;
  return {
    minWidth: Math.min(minWidth, mostWidth),
    minHeight: Math.min(minHeight, mostHeight),
    width: Math.min(width, mostWidth),
    height: Math.min(height, mostHeight),
  };
}

/** Where a window goes back to. The screen that has shown it may be gone meanwhile, or smaller. */
export function ontoScreen(place: Rectangle, free: Rectangle): Rectangle {
  const { x, y } = place;
  const width = Math.min(place.width, free.width);
  const height = Math.min(place.height, free.height);
  const [right, bottom] = [free.x + free.width, free.y + free.height];
  // Some leave it half beside the screen.
  const middle = x + width / 2;
  const isInReach = middle >= free.x && middle < right && y >= free.y && y < bottom - 40;
  if (isInReach && width === place.width && height === place.height) return place;
  const within = (at: number, from: number, to: number) => Math.max(from, Math.min(at, to));
  return { x: within(x, free.x, right - width), y: within(y, free.y, bottom - height), width, height };
}
