import { buffer } from 'node:stream/consumers';
import { openPieces } from '../files/file-pieces.ts';
import { inspectLocalImageFile } from '../files/inspect-image.ts';
import { mostPixels } from '../images/decode-collage.ts';
import { imageLibrary } from '../images/image-library.ts';
import { createTurns } from '../images/turns.ts';

/** Files up to this many bytes are small enough as they are. */
const smallFile = 150_000;
/** Nothing larger is read into memory; an entry of the library may be called a picture and be a film. */
const largestFile = 100 * 1024 * 1024;

/** Saving results must not wait behind a screen full of pictures, nor they behind one that its drive is slow to give. */
const inTurn = createTurns(3);

/** The picture upright and reduced; undefined for a file that is small already or no picture. */
export async function smallPicture(file: string, longestSide: number): Promise<Uint8Array<ArrayBuffer> | undefined> {
  // Before it takes its turn: a drive that sleeps must not hold up the pictures of others.
  const image = await inspectLocalImageFile(file, largestFile).catch(() => undefined);
  if (!image || image.size <= smallFile) return undefined;
  return inTurn(async () => {
    const sharp = await imageLibrary();
    const photo = await buffer(await openPieces(file, 0, image.size - 1));
    // Other pictures are reduced while they are read, however large; these are unpacked whole first.
    const limit = ['avif', 'heic'].includes(image.extension) && { limitInputPixels: mostPixels };
    const picture = sharp(photo, { sequentialRead: true, failOn: 'none', ...limit }).autoOrient();
    const size = { width: longestSide, height: longestSide, fit: 'inside', withoutEnlargement: true } as const;
    const reduced = await picture
      .resize(size)
      .webp()
      .toBuffer()
      .catch(() => undefined);
    return reduced && new Uint8Array(reduced);
  });
}
