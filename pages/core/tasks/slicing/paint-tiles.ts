import {
  cropRectToRatio,
  type Rect,
  ratioParts,
  type Size,
  safeInnerRect,
} from '../../../../bridge/collage-geometry.ts';
import { Refusal } from '../../base/refusal.ts';

function copiedPart(source: CanvasImageSource, part: Rect, size: Size): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(size.width));
  canvas.height = Math.max(1, Math.round(size.height));
  const context = canvas.getContext('2d');
  if (!context) throw new Refusal('本地处理结果失败，请稍后重试');
  context.drawImage(source, part.x, part.y, part.width, part.height, 0, 0, canvas.width, canvas.height);
  return canvas;
}

/** The part of the picture as it is, as a PNG inside its address. */
export function canvasDataUrlFromRect(image: HTMLImageElement, part: Rect): string {
  return copiedPart(image, part, part).toDataURL('image/png');
}

/** The largest size of exactly this ratio in whole pixels. */
function exactCanvasSizeForRatio({ width, height }: Size, ratio: string): Size {
  const [ratioWidth, ratioHeight] = ratioParts(ratio);
  const scale = Math.max(1, Math.floor(Math.min(width / ratioWidth, height / ratioHeight)));
  return { width: ratioWidth * scale, height: ratioHeight * scale };
}

/** The part of the picture, cropped around its centre to exactly the ratio. */
export function canvasDataUrlWithTrimmedBorder(image: HTMLImageElement, part: Rect, ratio: string): string {
  const tile = copiedPart(image, part, part);
  const crop = safeInnerRect(cropRectToRatio({ x: 0, y: 0, width: tile.width, height: tile.height }, ratio), tile);
  return copiedPart(tile, crop, exactCanvasSizeForRatio(crop, ratio)).toDataURL('image/png');
}
