import { expect, test } from 'vitest';
import { fitToScreen } from './fit-to-screen.ts';

const workspace = { minWidth: 1100, minHeight: 720, width: 1440, height: 900 };

test.each([
  [{ width: 1920, height: 1040 }, workspace],
  [
    { width: 1280, height: 672 },
    { minWidth: 1100, minHeight: 656, width: 1264, height: 656 },
  ],
])('a window on a screen with %j free', (free, size) => {
  expect(fitToScreen(workspace, free)).toEqual(size);
});
