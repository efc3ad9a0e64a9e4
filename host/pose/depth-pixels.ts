import type { Size } from '../../bridge/collage-geometry.ts';
import { isPixelCount } from './inspect-pose.ts';

/** The model works on tiles of this many pixels, and on at most this many along a side. */
const tile = 14;
export const longestSide = 518;

/** The size to which a picture is scaled for the model. */
export function depthSize(width: unknown, height: unknown): Size {
  if (!isPixelCount(width) || !isPixelCount(height)) throw new Error('图片尺寸无效');
  const scale = longestSide / Math.max(width, height);
  const inTiles = (side: number) => Math.max(tile, Math.round((side * scale) / tile) * tile);
  return { width: inTiles(width), height: inTiles(height) };
}

const isModelSide = (side: unknown): side is number =>
  isPixelCount(side) && side >= tile && side <= longestSide && side % tile === 0;

export interface DepthInput extends Size {
  /** All red values, then green, then blue. */
  input: Float32Array;
}

export const isDepthInput = ({ input, width, height }: Record<keyof DepthInput, unknown>): boolean =>
  isModelSide(width) && isModelSide(height) && input instanceof Float32Array && input.length === 3 * width * height;

/** What the model was trained with, for red, green and blue. */
const colours = [
  { mean: 0.485, deviation: 0.229 },
  { mean: 0.456, deviation: 0.224 },
  { mean: 0.406, deviation: 0.225 },
];

export function rgbToNchw(rgb: Uint8Array | undefined, { width, height }: Size): Float32Array {
  const pixels = width * height;
  if (rgb?.length !== 3 * pixels) throw new Error('RGB 字节数与尺寸不符');
  const input = new Float32Array(3 * pixels);
  for (const [colour, { mean, deviation }] of colours.entries()) {
    for (let pixel = 0; pixel < pixels; pixel += 1) {
      input[colour * pixels + pixel] = ((rgb[3 * pixel + colour] ?? 0) / 255 - mean) / deviation;
    }
  }
  return input;
}

/** Black for the smallest value, white for the largest. */
export function depthToGray(depth: unknown): Uint8Array<ArrayBuffer> {
  if (!(depth instanceof Float32Array) || depth.length === 0) throw new Error('depth 数据无效');
  if (!depth.every(Number.isFinite)) throw new Error('depth 含非有限数值');
  const least = depth.reduce((a, b) => Math.min(a, b));
  const range = depth.reduce((a, b) => Math.max(a, b)) - least;
  return Uint8Array.from(depth, (value) => (range === 0 ? 0 : Math.round(((value - least) / range) * 255)));
}
