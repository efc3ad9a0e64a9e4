import {
  adjustedSliceGrid,
  cropRectToRatio,
  exactGridCells,
  gridCells,
  type Rect,
  type Size,
  safeInnerRect,
} from '../../bridge/collage-geometry.ts';
import { fieldsOf, trimmedText } from '../bridge/read-arguments.ts';
import { safeFilePart } from '../files/safe-name.ts';
import type { TileFormat } from './decode-collage.ts';

/** A request to cut a collage, every field read with its default. */
export interface SliceOrder {
  url: string;
  baseName: string;
  rows: number;
  cols: number;
  count: number;
  /** '' where nobody knows it: the cells then stay whole. */
  tileRatio: string;
  format: TileFormat;
  cacheSource: boolean;
  /** Photos of a buyer show are cut exactly, without cropping. */
  isBuyerShow: boolean;
}

export function readSliceRequest(request: unknown): SliceOrder {
  const fields = fieldsOf(request);
  const rows = wholeNumber(fields.rows, 1, 6, 1);
  const cols = wholeNumber(fields.cols, 1, 6, 1);
  const isJpeg = fields.outputFormat === 'jpeg' || fields.outputFormat === 'jpg';
  const baseName = safeFilePart(fields.baseName);
  return {
    url: typeof fields.url === 'string' ? fields.url : '',
    baseName,
    rows,
    cols,
    count: wholeNumber(fields.displayOutputCount, 1, rows * cols, rows * cols),
    tileRatio: trimmedText(fields.tileRatio ?? '1:1'),
    format: isJpeg ? { type: 'jpeg', quality: wholeNumber(fields.jpegQuality, 70, 96, 92) } : { type: 'png' },
    cacheSource: fields.cacheSource === true,
    isBuyerShow: baseName === 'buyer_show_source',
  };
}

/** Rounded and held between its limits; the default when it is missing, 0 or not a number. */
function wholeNumber(value: unknown, lowest: number, highest: number, otherwise: number): number {
  const number = Math.round(Number(value) || otherwise);
  return Math.max(lowest, Math.min(highest, number));
}

/** The tiles of the collage in whole pixels, row by row. */
export function planTiles({ baseName, rows, cols, count, tileRatio, isBuyerShow }: SliceOrder, image: Size): Rect[] {
  const grid = adjustedSliceGrid(baseName, { rows, cols }, tileRatio, image);
  if (!isBuyerShow && tileRatio) {
    const crop = (cell: Rect) => safeInnerRect(rounded(cropRectToRatio(cell, tileRatio)), image);
    return gridCells(grid, image).slice(0, count).map(crop);
  }
  if (image.width < grid.cols || image.height < grid.rows) {
    throw new Error('母图尺寸不足，无法完整四切，请保留原母图');
  }
  return exactGridCells(grid, image).slice(0, count);
}

const rounded = ({ x, y, width, height }: Rect): Rect => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.round(width),
  height: Math.round(height),
});
