/*
 * Pins down how ratio, tier, grid and workspace turn into a pixel size, and how a size or text
 * maps back to a tier. The tables lean on fallbacks and on which rule wins when several apply.
 */
import { expect, test } from 'vitest';
import {
  collageGridSize,
  legacyRequestSize,
  legacySizeForRatio,
  pixelSizeText,
  resolutionTierOfSize,
} from './image-sizes.ts';

// "21:9" is not in the table and gets the square size. "4K / 1K" counts as 1K here because that
// tier is looked for first.
test.each([
  ['3 : 4', '2k', '1536x2048'],
  ['9:16', '高清 4K', '2160x3840'],
  ['21:9', '1K', '1024x1024'],
  ['1:1', undefined, '2880x2880'],
  ['4:3', '4K / 1K', '1024x768'],
])('ratio %s at %s is %s', (ratio, tier, size) => {
  expect(legacySizeForRatio(ratio, tier)).toBe(size);
});

// For 2 by 2 tiles of 3:4 the unit is 96x128. The edge limit allows a scale of 30 but the pixel
// limit only 25, hence 2400x3200. Fifty columns of 9:16 need 7200 pixels at scale 1, over the edge
// limit, so the result is ''.
test.each([
  [2, 2, '1:1', '2880x2880'],
  [2, 2, '3:4', '2400x3200'],
  [2, 2, '9:16', '2016x3584'],
  [2, 2, '16:9', '3584x2016'],
  [3, 3, '1:1', '2880x2880'],
  [3, 3, '3:4', '2448x3264'],
  [3, 3, '9:16', '2160x3840'],
  [3, 2, '1:1', '3504x2336'],
  [3, 2, '3:4', '3024x2688'],
  [2, 2, 'auto', ''],
  [2, 0, '1:1', ''],
  [2, 2, '1:-1', ''],
  [50, 50, '9:16', ''],
])('%d columns and %d rows of %s make a mother image of "%s"', (columns, rows, ratio, size) => {
  expect(collageGridSize(columns, rows, ratio)).toBe(size);
});

test.each([
  [' 0800X600 ', '800x600'],
  ['000x600', ''],
  ['12000x600', ''],
  ['800 x 600', ''],
  [null, ''],
])('%j is the pixel size "%s"', (value, size) => {
  expect(pixelSizeText(value)).toBe(size);
});

/**
 * The row count is text on purpose, to show that digits in a string are read as a number.
 */
const grid = { slice_rows: '2', slice_cols: 2, tile_ratio: '3 : 4' };

// The fixed product size beats everything, then comes an explicit pixel size, then the computed
// grid. A poster ignores the grid and uses the table.
test.each([
  ['1:1', 'product_main', grid, '1K', '2160x2880'],
  ['1:1', 'product_main', { ...grid, tile_ratio: '9:16' }, '1600x1200', '1600x1200'],
  ['9:16', 'product_main', { slice_rows: 2, slice_cols: 2 }, '1K', '2016x3584'],
  ['3:4', 'detail', { slice_rows: 3, slice_cols: 3 }, undefined, '2448x3264'],
  ['1:1', 'detail', grid, '1600x1200', '1600x1200'],
  ['9:16', 'poster', grid, '2K', '1152x2048'],
  ['4:3', 'detail', {}, undefined, '3264x2448'],
])('ratio %s for %s with %j at %s asks for %s', (ratio, workspace, parameters, tier, size) => {
  expect(legacyRequestSize(ratio, workspace, parameters, tier)).toBe(size);
});

// The limits are 3072 and 1536 on the longer side. In text the highest tier wins, so "4 k / 1K" is
// 4K, the reverse of the size lookup above.
test.each([
  ['2160x3840', '4K'],
  ['1536x2048', '2K'],
  ['1024x1024', '1K'],
  ['4 k / 1K', '4K'],
  ['标准（1k）', '1K'],
  ['hd', '4K'],
  [undefined, '4K'],
])('%j belongs to %s', (value, tier) => {
  expect(resolutionTierOfSize(value)).toBe(tier);
});
