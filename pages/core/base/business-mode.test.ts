/*
 * Checks both readings of a business mode side by side. They differ for 'cross_border': the page
 * reading drops separators inside the text, while the wire reading only trims the ends.
 */
import { expect, test } from 'vitest';
import { businessModeWireName, clientBusinessMode } from './business-mode.ts';

test.each([
  ['crossBorder', 'crossBorder', 'cross'],
  [' Cross ', 'crossBorder', 'cross'],
  ['跨境电商', 'crossBorder', 'cross'],
  ['cross_border', 'crossBorder', 'domestic'],
  ['domestic', 'domestic', 'domestic'],
  [undefined, 'domestic', 'domestic'],
])('%j is %s in the pages and %s on the wire', (value, mode, wire) => {
  expect(clientBusinessMode(value)).toBe(mode);
  expect(businessModeWireName(value)).toBe(wire);
});
