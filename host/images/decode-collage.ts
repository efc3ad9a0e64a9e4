import type { Rect, Size } from '../../bridge/collage-geometry.ts';

/** Red, green, blue and alpha of each pixel, row by row. */
export interface Pixels extends Size {
  data: Buffer;
}

export type TileFormat = { type: 'png' } | { type: 'jpeg'; quality: number };

const decodeFailure = (cause?: unknown) => new Error('result image decode failed', { cause });

/**
 * Opens the picture as it is stored, never turned upright. An embedded colour profile is converted to sRGB and left out
 * of what is written. The image library is loaded with the first collage.
 */
async function openImage(bytes: Buffer) {
  const { default: sharp } = await import('sharp');
  return sharp(bytes, { sequentialRead: true, failOn: 'error' });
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

export async function decodePixels(bytes: Buffer): Promise<Pixels> {
  const image = await openImage(bytes);
  const { data, info } = await image.ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height };
}

/**
 * One tile as a file. Each tile reads the collage for itself: side by side that is quicker, and takes less memory, than
 * keeping the whole picture decoded.
 */
export async function encodeTile(bytes: Buffer, { x, y, width, height }: Rect, format: TileFormat): Promise<Buffer> {
  const tile = (await openImage(bytes)).extract({ left: x, top: y, width, height });
  // A cut-out product would otherwise stand on black.
  const encoded =
    format.type === 'png' ? tile.png() : tile.flatten({ background: '#fff' }).jpeg({ quality: format.quality });
  return encoded.toBuffer().catch((error) => {
    throw decodeFailure(error);
  });
}
