import type { WindowOptions } from '../platform.ts';

type WindowSize = Omit<WindowOptions, 'title' | 'icon'>;

/** Electron takes a transparent window that fills the free part of the screen for a maximised one. */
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
