import { ratioParts, type Size } from '../../../../bridge/collage-geometry.ts';
import type { ResultImages } from './result-images.ts';

/** What a seller should know about a buyer-show collage that didn't come as ordered; '' when it did. */
export function buyerShowSliceNotice({ width, height }: Size, ratio: string): string {
  const [ratioWidth, ratioHeight] = ratioParts(ratio);
  const actual = `母图实际 ${width}×${height}`;
  // Nobody may know any more what was ordered.
  if (ratio && width * ratioHeight !== height * ratioWidth) {
    return `${actual}，与所选 ${ratio} 不同；已完整四切，未裁边或缩放`;
  }
  return width % 2 || height % 2 ? `${actual}，已完整四切，部分边长相差 1 像素` : '';
}

/** Attaches the notice to the list itself. */
export function withSliceNotice(tiles: ResultImages, collage: Size, ratio: string): ResultImages {
  const processingNotice = buyerShowSliceNotice(collage, ratio);
  return processingNotice ? Object.assign(tiles, { processingNotice }) : tiles;
}
