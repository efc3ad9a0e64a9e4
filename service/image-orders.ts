import { isRecord } from '../pages/core/base/read-first.ts';
import { describesProductMainCollage } from '../pages/core/contracts/collage-marker.ts';
import type { ImageModelId } from '../pages/core/contracts/image-models/catalogue.ts';
import { gridUnit, pixelSizeText, resolutionTierOfSize } from '../pages/core/contracts/request-rules/image-sizes.ts';
import type { GenerationTask, Hundredths } from './records.ts';

type Picture = GenerationTask['outputs'][number];
type Grid = Pick<Picture, 'rows' | 'cols'>;
type Body = Record<string, unknown>;

const longestSide = { '1K': 1024, '2K': 2048, '4K': 4096 };

type Price = Record<keyof typeof longestSide, Hundredths> & { collage?: Hundredths };

const prices = new Map<ImageModelId, Price>([
  ['image_nanoBanana2', { '1K': 50, '2K': 50, '4K': 80, collage: 100 }],
  ['image_nanoBanana2_1', { '1K': 50, '2K': 60, '4K': 80 }],
  ['image_ombrix2_5', { '1K': 100, '2K': 100, '4K': 100 }],
  ['image_gpt', { '1K': 50, '2K': 50, '4K': 80, collage: 100 }],
  ['image_ombrix3_1', { '1K': 100, '2K': 100, '4K': 100 }],
]);

const sizeOf = (body: Body) => body.size_tier ?? body.size ?? '2K';

/** What each image of a request costs on the older route. */
export function imagePrice(model: ImageModelId, body: Body): Hundredths {
  const price = prices.get(model);
  const { rows, cols } = orderedGrid(body);
  return (rows * cols > 1 ? price?.collage : undefined) ?? price?.[resolutionTierOfSize(sizeOf(body))] ?? 0;
}

/** The pictures that a request asks for: the size of each, and the grid of tiles inside it. */
export function orderedPictures(body: Body): Picture[] {
  const grid = orderedGrid(body);
  const [width = 0, height = 0] = pixelSizeText(sizeOf(body)).split('x').map(Number);
  const size = width > 0 ? { width, height } : sizeForTiles(grid, body);
  return Array.from({ length: Number(body.output_count) }, () => ({ ...size, ...grid }));
}

/** Some models get no parameters: the prompt alone tells them to draw several pictures in one. */
function orderedGrid({ params, prompt }: Body): Grid {
  const { slice_rows: rows, slice_cols: cols } = isRecord(params) ? params : {};
  if (Number(rows) > 0 && Number(cols) > 0) return { rows: Number(rows), cols: Number(cols) };
  return describesProductMainCollage(String(prompt ?? '')) ? { rows: 2, cols: 2 } : { rows: 1, cols: 1 };
}

/** The largest size of the tier at which every tile has the ratio. */
function sizeForTiles({ rows, cols }: Grid, body: Body): Pick<Picture, 'width' | 'height'> {
  const ratio = String(body.aspect_ratio ?? body.aspectRatio);
  const { width, height } = gridUnit(cols, rows, ratio) ?? { width: 16, height: 16 };
  const scale = Math.floor(longestSide[resolutionTierOfSize(sizeOf(body))] / Math.max(width, height));
  return { width: width * scale, height: height * scale };
}
