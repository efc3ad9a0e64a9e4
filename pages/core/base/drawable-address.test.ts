/*
 * Checks which addresses may be drawn. The scheme decides, in any letter case; an address without
 * one doesn't parse on its own and is refused, like null.
 */
import { expect, test } from 'vitest';
import { isDrawableAddress } from './drawable-address.ts';

test.each([
  ['https://cdn.example/a.png', true],
  ['HTTP://cdn.example/a.png', true],
  ['blob:null/1', true],
  ['plrn-local://preview/a', false],
  ['file://server/share/a.png', false],
  ['//server/share/a.png', false],
  ['\\\\server\\share\\a.png', false],
  ['javascript:alert(1)', false],
  ['data:text/html,x', false],
  [null, false],
])('%s may be drawn: %s', (address, isDrawable) => {
  expect(isDrawableAddress(address)).toBe(isDrawable);
});
