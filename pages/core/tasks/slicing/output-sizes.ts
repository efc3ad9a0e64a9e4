import type { SliceSpec } from '../../base/stored-generation-task.ts';
import {
  enlargedGrid,
  fixedProductGridSize,
  gptImageMaxEdge,
  gptImageMaxPixels,
  gridUnit,
  legacySizeForRatio,
} from '../../contracts/request-rules/image-sizes.ts';
import { legacySliceSpec } from './slice-spec.ts';

/** Which pixel size to ask of an image model, so that every tile comes out with the chosen ratio. */

const gptImageMinPixels = 655_360;
/** White backgrounds always come in this size; the seller reads its name. */
export const whiteFactoryOutputSize = '2048x2048';
const whiteFactoryDisplaySize = '标准清晰度';

const compact = (text: string) => text.replace(/\s+/g, '');

function edgeOfTier(tier: string, largest: number): number {
  const name = compact(tier).toUpperCase();
  if (name.includes('1K')) return 1024;
  return name.includes('2K') ? 2048 : largest;
}

const gptResolutionMaxEdge = (tier: string): number => edgeOfTier(tier, gptImageMaxEdge);

const sidesOf = (size: string) => /^(\d+)x(\d+)$/i.exec(compact(size))?.slice(1).map(Number);

/** A tier may also be given as a pixel size. */
function imageResolutionMaxEdge(tier: string): number {
  const sides = sidesOf(tier);
  return sides ? Math.max(...sides) : edgeOfTier(tier, 4096);
}

export const singleGptSizeForResolution = legacySizeForRatio;

export function maxSingleGptSizeForRatio(ratio: string): string {
  const isTall = ['3:4', '9:16'].includes(compact(ratio));
  return singleGptSizeForResolution(isTall ? ratio : '1:1');
}

export const productGptFastRequestSize = (ratio: string): string => singleGptSizeForResolution(ratio, '2K');

/** The model refuses pictures of too few pixels, so that limit wins over the longest edge and the most pixels. */
export function maxGptGridSizeForUi(cols: number, rows: number, ratio: string, tier = '4K'): string {
  const unit = gridUnit(cols, rows, ratio);
  if (!unit) return '';
  const pixels = unit.width * unit.height;
  const withinEdge = Math.floor(gptResolutionMaxEdge(tier) / Math.max(unit.width, unit.height));
  const withinPixels = Math.floor(Math.sqrt(gptImageMaxPixels / pixels));
  const least = Math.ceil(Math.sqrt(gptImageMinPixels / pixels));
  return enlargedGrid(unit, Math.max(Math.min(withinEdge, withinPixels), least));
}

export function maxGridSizeForEdge(cols: number, rows: number, ratio: string, edge: number): string {
  const unit = gridUnit(cols, rows, ratio);
  return unit ? enlargedGrid(unit, Math.floor(edge / Math.max(unit.width, unit.height))) : '';
}

export function gptRequestSizeForSlice(spec: SliceSpec, ratio: string, tier = '4K'): string {
  const { cols, rows, tileRatio, sourceBaseName, singleOutput } = spec;
  if (singleOutput) return singleGptSizeForResolution(tileRatio || ratio, tier);
  const fixed = sourceBaseName === 'product_source' && fixedProductGridSize(cols, rows, compact(tileRatio));
  return fixed || maxGptGridSizeForUi(cols, rows, tileRatio || ratio, tier) || maxSingleGptSizeForRatio(ratio);
}

export function nanoRequestSizeForSlice({ cols, rows, tileRatio }: SliceSpec, ratio: string, tier = '4K'): string {
  return maxGridSizeForEdge(cols, rows, tileRatio || ratio, imageResolutionMaxEdge(tier)) || tier;
}

export function requestSizeForImageModel(model: string, spec: SliceSpec, ratio: string, tier = '4K'): string {
  if (model === 'image_gpt_fast') return productGptFastRequestSize(ratio);
  return model === 'image_gpt' ? gptRequestSizeForSlice(spec, ratio) : nanoRequestSizeForSlice(spec, ratio, tier);
}

/** The size of a tile as the seller reads it, such as "1024*1024". */
export function tileSizeFromMotherSize(size: string, cols: number, rows: number): string {
  const [width, height] = sidesOf(size) ?? [];
  if (!width || !height || !(cols > 0) || !(rows > 0)) return size.replace('x', '*');
  return `${Math.floor(width / cols)}*${Math.floor(height / rows)}`;
}

/** The size that a page promises before anything is generated. */
export function estimatedOutputSizeForPage(page: string, ratio: string, model: string): string {
  if (page === 'white') return whiteFactoryDisplaySize;
  if (page !== 'product' && page !== 'detail') return '以服务端返回为准';
  if (model === 'image_gpt_fast') return productGptFastRequestSize(ratio).replace('x', '*');
  const spec = legacySliceSpec(page, { 输出比例: ratio });
  return tileSizeFromMotherSize(requestSizeForImageModel(model, spec, ratio), spec.cols, spec.rows);
}
