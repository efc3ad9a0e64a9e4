/**
 * How a collage of results is divided. The host cuts it, and the page does when the host can't, so the rules belong to
 * both.
 */
export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Grid {
  rows: number;
  cols: number;
}

/** Width and height of a ratio like "3:4" in whole numbers; 1 and 1 when it can't be read. */
export function ratioParts(ratio: string): [width: number, height: number] {
  const [width = Number.NaN, height = Number.NaN] = ratio.split(':').map((part) => Math.round(Number(part.trim())));
  const isRatio = Number.isFinite(width) && Number.isFinite(height) && width > 0 && height > 0;
  return isRatio ? [width, height] : [1, 1];
}

function ratioNumber(ratio: string): number {
  const [width, height] = ratioParts(ratio);
  return width / height;
}

/** The largest centred part of the rectangle that has the ratio. */
export function cropRectToRatio(rect: Rect, ratio: string): Rect {
  const { x, y, width, height } = rect;
  const wanted = ratioNumber(ratio);
  const actual = width / height;
  if (Math.abs(actual - wanted) < 0.0001) return rect;
  if (actual > wanted) return { x: x + (width - height * wanted) / 2, y, width: height * wanted, height };
  return { x, y: y + (height - width / wanted) / 2, width, height: width / wanted };
}

const clamp = (value: number, lowest: number, highest: number) => Math.max(lowest, Math.min(highest, value));

/** The rectangle held inside the image, at least one pixel wide and high. */
export function safeInnerRect(rect: Rect, image: Size): Rect {
  const x = clamp(rect.x, 0, image.width - 1);
  const y = clamp(rect.y, 0, image.height - 1);
  return { x, y, width: clamp(rect.width, 1, image.width - x), height: clamp(rect.height, 1, image.height - y) };
}

/** The cells of the grid, row by row. They may begin and end between two pixels. */
export function gridCells({ rows, cols }: Grid, image: Size): Rect[] {
  const width = image.width / cols;
  const height = image.height / rows;
  return eachCell({ rows, cols }, (row, col) => ({ x: col * width, y: row * height, width, height }));
}

/** Cells of whole pixels that cover the image without a gap. Their sizes differ by one pixel at most. */
export function exactGridCells({ rows, cols }: Grid, image: Size): Rect[] {
  const column = (col: number) => Math.floor((col * image.width) / cols);
  const line = (row: number) => Math.floor((row * image.height) / rows);
  return eachCell({ rows, cols }, (row, col) => ({
    x: column(col),
    y: line(row),
    width: column(col + 1) - column(col),
    height: line(row + 1) - line(row),
  }));
}

const eachCell = ({ rows, cols }: Grid, cell: (row: number, col: number) => Rect): Rect[] =>
  Array.from({ length: rows * cols }, (_, index) => cell(Math.floor(index / cols), index % cols));

/** The service sometimes answers a detail collage of 3 by 2 with one of 2 by 3. Its shape tells; the grid is then turned. */
export function adjustedSliceGrid(baseName: string, { rows, cols }: Grid, tileRatio: string, image: Size): Grid {
  const mayBeTurned = baseName.includes('detail_source') && rows * cols === 6 && rows !== cols;
  if (!mayBeTurned || !(image.width > 0) || !(image.height > 0)) return { rows, cols };
  const tile = ratioNumber(tileRatio || '3:4');
  const shape = image.width / image.height;
  const distance = (grid: Grid) => Math.abs(shape - (grid.cols * tile) / grid.rows);
  const turned = { rows: cols, cols: rows };
  return distance(turned) + 0.08 < distance({ rows, cols }) ? turned : { rows, cols };
}
