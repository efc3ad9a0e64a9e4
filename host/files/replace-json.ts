import { mkdir, open } from 'node:fs/promises';
import path from 'node:path';
import { replaceFile } from './replace-file.ts';

/** Creates or replaces a JSON file in one step, and its folders where they are missing. */
export const replaceJson = (file: string, value: unknown): Promise<void> =>
  replaceText(file, [JSON.stringify(value, null, 2)]);

/** The same for any text, given in pieces. `check` is asked last: when it throws, the old file stays. */
export async function replaceText(
  file: string,
  pieces: Iterable<string> | AsyncIterable<string>,
  check?: () => void,
): Promise<void> {
  await mkdir(path.dirname(file), { recursive: true });
  await replaceFile(file, async (temporary) => {
    const handle = await open(temporary, 'w');
    try {
      for await (const piece of pieces) await handle.writeFile(piece);
      await handle.sync(); // or a power cut may leave an empty file under the name
    } finally {
      await handle.close();
    }
    check?.();
  });
}
