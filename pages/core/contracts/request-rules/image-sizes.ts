import { type Fields, readFirstText } from '../../base/read-first.ts';
import { scalarText } from '../../base/reply-readers.ts';
import { numberField } from './parameters.ts';

type Tier = '1K' | '2K' | '4K';

const otherRatio: Record<Tier, string> = { '1K': '1024x1024', '2K': '2048x2048', '4K': '2880x2880' };

const ratioSizes = new Map<string, Record<Tier, string>>([
  ['3:4', { '1K': '768x1024', '2K': '1536x2048', '4K': '2448x3264' }],
  ['4:3', { '1K': '1024x768', '2K': '2048x1536', '4K': '3264x2448' }],
  ['9:16', { '1K': '720x1280', '2K': '1152x2048', '4K': '2160x3840' }],
  ['16:9', { '1K': '1280x720', '2K': '2048x1152', '4K': '3840x2160' }],
]);

/** The sides of a computed mother image are multiples of 16 within these limits. */
const sideStep = 16;
export const gptImageMaxEdge = 3840;
export const gptImageMaxPixels = 3840 * 2160;

/** The size that the older route makes of a ratio and a tier text such as "2K" or "高清 4K". */
export function legacySizeForRatio(ratio: string, tierText = '4K'): string {
  const tier = compact(tierText).toUpperCase();
  const sizes = ratioSizes.get(compact(ratio)) ?? otherRatio;
  if (tier.includes('1K')) return sizes['1K'];
  return tier.includes('2K') ? sizes['2K'] : sizes['4K'];
}

interface GridUnit {
  width: number;
  height: number;
}

/** The smallest mother image for a grid of tiles of one ratio; undefined when there is none. */
export function gridUnit(columns: number, rows: number, tileRatio: string): GridUnit | undefined {
  const [width = 0, height = 0] = tileRatio.split(':').map(Number);
  const isGrid = [columns, rows, width, height].every((number) => Number.isFinite(number) && number > 0);
  return isGrid ? { width: columns * width * sideStep, height: rows * height * sideStep } : undefined;
}

export function enlargedGrid({ width, height }: GridUnit, scale: number): string {
  return scale < 1 ? '' : `${width * scale}x${height * scale}`;
}

/** The largest mother image for a grid of tiles of one ratio; '' when there is none. */
export function collageGridSize(columns: number, rows: number, tileRatio: string): string {
  const unit = gridUnit(columns, rows, tileRatio);
  if (!unit) return '';
  const scale = Math.min(
    Math.floor(gptImageMaxEdge / Math.max(unit.width, unit.height)),
    Math.floor(Math.sqrt(gptImageMaxPixels / (unit.width * unit.height))),
  );
  return enlargedGrid(unit, scale);
}

/** Sets of four main images have sizes of their own, smaller than the limits allow. */
export function fixedProductGridSize(columns: number, rows: number, tileRatio: string): string {
  if (columns !== 2 || rows !== 2) return '';
  if (tileRatio === '1:1') return '2880x2880';
  return tileRatio === '3:4' ? '2160x2880' : '';
}

/** A size such as "0800x600" in its plain form "800x600"; '' for anything else. */
export function pixelSizeText(value: unknown): string {
  const sides = /^(\d{3,4})x(\d{3,4})$/.exec(scalarText(value).toLowerCase());
  const [width, height] = [Number(sides?.[1]), Number(sides?.[2])];
  return width > 0 && height > 0 ? `${width}x${height}` : '';
}

export function legacyRequestSize(ratio: string, workspace: string, parameters: Fields, tierText = '4K'): string {
  const rows = numberField(parameters, 'slice_rows');
  const columns = numberField(parameters, 'slice_cols');
  const tileRatio = compact(readFirstText(parameters, ['tile_ratio']) || ratio || '1:1');
  const isProductMain = workspace === 'product_main';
  return (
    (isProductMain && fixedProductGridSize(columns, rows, tileRatio)) ||
    pixelSizeText(tierText) ||
    ((isProductMain || workspace === 'detail') && collageGridSize(columns, rows, tileRatio)) ||
    legacySizeForRatio(ratio, tierText)
  );
}

/** A pixel size has the tier of its longer side. */
export function resolutionTierOfSize(value: unknown = '4K'): Tier {
  const size = pixelSizeText(value);
  if (size) {
    const longerSide = Math.max(...size.split('x').map(Number));
    if (longerSide >= 3072) return '4K';
    return longerSide >= 1536 ? '2K' : '1K';
  }
  const text = compact(scalarText(value)).toUpperCase();
  return (['4K', '2K', '1K'] as const).find((tier) => text.includes(tier)) ?? '4K';
}

function compact(text: string): string {
  return text.replace(/\s+/g, '');
}
