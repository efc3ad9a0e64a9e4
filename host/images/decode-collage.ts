import type { Rect, Size } from '../../bridge/collage-geometry.ts';
import { detectImageExtension } from '../files/media-type.ts';
import { imageLibrary } from './image-library.ts';

export type TileFormat = { type: 'png' } | { type: 'jpeg'; quality: number };

/** The largest sheet that is ordered has a third of them. A file of a few kilobytes can unpack to gigabytes. */
export const mostPixels = 30_000_000;

const decodeFailure = (cause?: unknown) => new Error('result image decode failed', { cause });

/**
 * Opens the picture as it is stored, never turned upright. An embedded colour profile is converted to sRGB and left out
 * of what is written.
 */
async function openImage(bytes: Buffer) {
  if (!detectImageExtension(bytes)) throw decodeFailure();
  const sharp = await imageLibrary();
  return sharp(bytes, { sequentialRead: true, failOn: 'error', limitInputPixels: mostPixels });
}

export async function readImageSize(bytes: Buffer): Promise<Size> {
  const { width, height } = await openImage(bytes)
    .then((image) => image.metadata())
    .catch((error) => {
      throw decodeFailure(error);
    });
  if (!width || !height) throw decodeFailure();
  return { width, height };
}

/**
 * Each tile reads the collage for itself: side by side that is quicker, and takes less memory, than keeping the whole
 * picture decoded.
 */
async function openTile(bytes: Buffer, { x, y, width, height }: Rect) {
  return (await openImage(bytes)).extract({ left: x, top: y, width, height });
}

/** Red, green, blue and alpha of each pixel, line by line. */
export async function decodeTile(bytes: Buffer, tile: Rect): Promise<Buffer> {
  return (await openTile(bytes, tile)).ensureAlpha().raw().toBuffer();
}

/** One tile as a file. */
export async function encodeTile(bytes: Buffer, rect: Rect, format: TileFormat): Promise<Buffer> {
  const tile = await openTile(bytes, rect);
  // A cut-out product would otherwise stand on black.
  const encoded =
    format.type === 'png' ? tile.png() : tile.flatten({ background: '#fff' }).jpeg({ quality: format.quality });
  return encoded.toBuffer().catch((error) => {
    throw decodeFailure(error);
  });
}
