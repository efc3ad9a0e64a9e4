import type { Size } from '../document/canvas-records.ts';

const leastWidth = 240;
const longestSide = 640;
const defaultWidth = 320;

/** The size of a card that shows the whole picture without a margin. Without a readable picture there is none. */
export function fitSizeToMedia(size: Size, mediaWidth: number, mediaHeight: number): Size | undefined {
  if (!isLength(mediaWidth) || !isLength(mediaHeight)) return undefined;
  const ratio = mediaWidth / mediaHeight;
  const fitsAlready = Math.abs(size.width - size.height * ratio) <= 1 + ratio;
  if (size.width > 0 && size.height > 0 && fitsAlready) return size;
  const wanted = size.width > 0 ? size.width : defaultWidth;
  const width = Math.min(longestSide, Math.max(leastWidth, wanted));
  const height = width / ratio;
  const scale = Math.min(1, longestSide / height);
  return { width: wholeLength(width * scale), height: wholeLength(height * scale) };
}

const isLength = (value: number) => Number.isFinite(value) && value > 0;
const wholeLength = (value: number) => Math.max(1, Math.round(value));
