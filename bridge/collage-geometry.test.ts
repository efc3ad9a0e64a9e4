/*
 * Pins the arithmetic that divides a collage, with sizes chosen to hit rounding, clamping and the
 * turned grid.
 */
import { expect, test } from 'vitest';
import {
  adjustedSliceGrid,
  cropRectToRatio,
  exactGridCells,
  gridCells,
  ratioParts,
  safeInnerRect,
} from './collage-geometry.ts';

// 2.5 rounds to 3 and a third part is dropped; 0.2 rounds to 0, which is no ratio and gives 1:1.
test.each([
  ['3:4', [3, 4]],
  [' 2.5 : 1 :9', [3, 1]],
  ['0:1', [1, 1]],
  ['0.2:1', [1, 1]],
  ['wide', [1, 1]],
  ['1:Infinity', [1, 1]],
])('reads the ratio %j', (ratio, parts) => {
  expect(ratioParts(ratio)).toEqual(parts);
});

test('crops every cell around its centre', () => {
  // Cells are 1000 by 1050, so each loses 25 above and below; the second row starts at 1050 + 25.
  const tiles = gridCells({ rows: 2, cols: 2 }, { width: 2000, height: 2100 }).map((cell) =>
    cropRectToRatio(cell, '1:1'),
  );
  expect(tiles.map(({ x, y, width, height }) => [x, y, width, height])).toEqual([
    [0, 25, 1000, 1000],
    [1000, 25, 1000, 1000],
    [0, 1075, 1000, 1000],
    [1000, 1075, 1000, 1000],
  ]);
  expect(cropRectToRatio({ x: 10, y: 0, width: 300, height: 100 }, '1:1')).toEqual({
    x: 110,
    y: 0,
    width: 100,
    height: 100,
  });
});

test('exact cells lose no pixel', () => {
  // Half of 1001 is 500.5: the first cell ends at 500 and the second takes the remaining 501.
  const cells = exactGridCells({ rows: 2, cols: 2 }, { width: 1001, height: 1001 });
  expect(cells.map(({ x, width }) => [x, width])).toEqual([
    [0, 500],
    [500, 501],
    [0, 500],
    [500, 501],
  ]);
});

test('a rectangle is held inside its image', () => {
  expect(safeInnerRect({ x: -1, y: 9, width: 12, height: 0 }, { width: 10, height: 8 })).toEqual({
    x: 0,
    y: 7,
    width: 10,
    height: 1,
  });
});

test.each([
  ['a detail collage in the other direction', 'package_detail_source', [2, 3], [1500, 3000], [3, 2]],
  ['a detail collage as asked', 'package_detail_source', [2, 3], [2250, 1500], [2, 3]],
  ['another page', 'product_source', [2, 3], [1500, 3000], [2, 3]],
  ['nine tiles', 'detail_source', [3, 3], [1500, 3000], [3, 3]],
] as const)('grid of %s', (_name, baseName, [rows, cols], [width, height], [wantedRows, wantedCols]) => {
  // Shape 1500 / 3000 is 0.5. Two rows of three 3:4 tiles give 1.125, three rows of two give 0.5,
  // so the grid turns. At 2250 by 1500 the shape is 1.5 and the asked grid is nearer.
  expect(adjustedSliceGrid(baseName, { rows, cols }, '3:4', { width, height })).toEqual({
    rows: wantedRows,
    cols: wantedCols,
  });
});
