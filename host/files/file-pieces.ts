/*
 * Streams a byte range of a file, taking a separate turn on the drive for opening, for each read
 * and for closing, so a slow reader holds no place between pieces.
 */
import { open } from 'node:fs/promises';
import { inDriveTurn } from './drive-turns.ts';

const pieceSize = 256 * 1024;

/** The bytes from `start` to `end`, that one included, read piece by piece as they are taken. */
export async function openPieces(
  file: string,
  start = 0,
  end = Number.POSITIVE_INFINITY,
): Promise<ReadableStream<Uint8Array<ArrayBuffer>>> {
  const handle = await inDriveTurn('look', file, () => open(file));
  const close = () => inDriveTurn('close', file, () => handle.close());
  let position = start;
  return new ReadableStream({
    async pull(controller) {
      try {
        // `end` is included, hence the 1: from 0 to 9 the piece has 10 bytes, and position 10 then
        // ends the stream.
        const piece = new Uint8Array(Math.min(pieceSize, end + 1 - position));
        const { bytesRead } = await inDriveTurn('look', file, () => handle.read(piece, 0, piece.length, position));
        position += bytesRead;
        if (bytesRead > 0) controller.enqueue(piece.subarray(0, bytesRead));
        if (bytesRead > 0 && position <= end) return;
        controller.close();
      } catch (error) {
        controller.error(error);
      }
      // Reached after the last piece, at the end of the file and after a failed read.
      await close();
    },
    cancel: close,
  });
}
