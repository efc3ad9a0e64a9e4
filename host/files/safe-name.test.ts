/*
 * Pins down, by tables of input and expected name, which characters a file name loses and what a
 * folder name must lose or gain beyond that.
 */
import { expect, test } from 'vitest';
import { safeFilePart, safeFolderName } from './safe-name.ts';

test.each([
  ['<a>:b', '_a__b'],
  ['a"/\\|?*\u0000\u001f.png', 'a________.png'],
  [' . ', ' . '],
  ['..', '..'],
  ['AUX', 'AUX'],
  ['x'.repeat(100), 'x'.repeat(80)],
  ['', 'result'],
  [undefined, 'result'],
])('%j is saved as %j', (value, name) => {
  expect(safeFilePart(value)).toBe(name);
});

// The cut to 80 comes before the trimming: 78 letters, a dot, a blank and one more character lose
// that last one first, then the dot and blank that are now the ending.
test.each([
  ['.', '_'],
  ['..', '__'],
  ['...', '___'],
  ['夏季新款. ', '夏季新款'],
  [`${'x'.repeat(78)}. 红`, 'x'.repeat(78)],
  [' a.b ', ' a.b'],
  ['../up', '.._up'],
  ['AUX', 'AUX_'],
  ['nul.', 'nul_'],
  ['Com9', 'Com9_'],
  ['AUX.1.5匹空调', 'AUX_.1.5匹空调'],
  ['com1 .a', 'com1_ .a'],
  ['lpt0', 'lpt0'],
  ['console', 'console'],
])('a folder %j is named %j', (value, name) => {
  expect(safeFolderName(value)).toBe(name);
});
