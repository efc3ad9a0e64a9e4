import { readFile } from 'node:fs/promises';
import { takeTurns } from '../files/take-turns.ts';

/** The longest side, sharp on dense screens too. */
const smallSide = 480;
/** Files up to this many bytes are small enough as they are. */
const smallFile = 150_000;

/** Saving results must not wait behind a screen full of pictures. */
const lanes = [takeTurns(), takeTurns(), takeTurns()];
let turns = 0;

/** The picture upright and reduced; undefined for a file that is small already or no picture. */
export async function smallPicture(file: string): Promise<Uint8Array<ArrayBuffer> | undefined> {
  turns += 1;
  const takeTurn = lanes[turns % lanes.length] as ReturnType<typeof takeTurns>;
  return takeTurn(async () => {
    const bytes = await readFile(file);
    if (bytes.length <= smallFile) return undefined;
    const { default: sharp } = await import('sharp');
    const picture = sharp(bytes, { sequentialRead: true, failOn: 'none' }).autoOrient();
    const size = { width: smallSide, height: smallSide, fit: 'inside', withoutEnlargement: true } as const;
    const reduced = await picture
      .resize(size)
      .webp()
      .toBuffer()
      .catch(() => undefined);
    return reduced && new Uint8Array(reduced);
  });
}
