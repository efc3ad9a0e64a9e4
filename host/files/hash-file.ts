import { createHash } from 'node:crypto';
import { openPieces } from './file-pieces.ts';

/** SHA-256 of the file's content as lower-case hexadecimal. The file may be of any size. */
export async function hashFile(file: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const piece of await openPieces(file)) hash.update(piece);
  return hash.digest('hex');
}
