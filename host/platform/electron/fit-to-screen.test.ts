/*
 * Checks the arithmetic that keeps a window within its screen, first for its opening size and then
 * for the place it goes back to.
 */
import { expect, test } from 'vitest';
import { fitToScreen, ontoScreen } from './fit-to-screen.ts';

const workspace = { minWidth: 1100, minHeight: 720, width: 1440, height: 900 };

// The small screen leaves 1280 - 16 = 1264 by 672 - 16 = 656, which lowers even the least height
// of 720.
test.each([
  [{ width: 1920, height: 1040 }, workspace],
  [
    { width: 1280, height: 672 },
    { minWidth: 1100, minHeight: 656, width: 1264, height: 656 },
  ],
])('a window on a screen with %j free', (free, size) => {
  expect(fitToScreen(workspace, free)).toEqual(size);
});

const laptop = { x: 0, y: 0, width: 1280, height: 672 };

// At x = -300 the middle is at 250, still on the screen; from 2000 it is at 2550, so x becomes
// 1280 - 1100 = 180.
test.each([
  ['one that it is on', { x: 90, y: 0, width: 1100, height: 660 }, { x: 90, y: 0, width: 1100, height: 660 }],
  [
    'one that it hangs out of',
    { x: -300, y: 90, width: 1100, height: 660 },
    { x: -300, y: 90, width: 1100, height: 660 },
  ],
  [
    'one beside the one that has gone',
    { x: 2000, y: 90, width: 1100, height: 660 },
    { x: 180, y: 12, width: 1100, height: 660 },
  ],
  ['a smaller one', { x: 0, y: 0, width: 1440, height: 900 }, laptop],
])('a window goes back to %s', (_, place, expected) => {
  expect(ontoScreen(place, laptop)).toEqual(expected);
});
