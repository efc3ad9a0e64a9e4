import { constants } from 'node:buffer';
import { mkdir, open } from 'node:fs/promises';
import path from 'node:path';
import { replaceFile } from './replace-file.ts';

/** Creates or replaces a JSON file in one step, and its folders where they are missing. */
export const replaceJson = (file: string, value: unknown): Promise<void> =>
  replaceText(file, [JSON.stringify(value, null, 2)]);

/**
 * The same for any text, given in pieces. `check` is asked last: when it throws, the old file stays. So it does when the text
 * is longer than what can be read again.
 */
export async function replaceText(
  file: string,
  pieces: Iterable<string> | AsyncIterable<string>,
  check?: () => void,
): Promise<void> {
  await mkdir(path.dirname(file), { recursive: true });
  await replaceFile(file, async (temporary) => {
    const handle = await open(temporary, 'w');
    try {
      let size = 0;
      for await (const piece of pieces) {
        size += Buffer.byteLength(piece);
        if (size > constants.MAX_STRING_LENGTH) throw new Error('本机数据已满，请先删除不需要的内容');
        await handle.writeFile(piece);
      }
      await handle.sync(); // or a power cut may leave an empty file under the name
    } finally {
      await handle.close();
    }
    check?.();
  });
}
