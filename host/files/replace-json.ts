import { mkdir, open } from 'node:fs/promises';
import path from 'node:path';
import { replaceFile } from './replace-file.ts';

/** Creates or replaces a JSON file in one step, and its folders where they are missing. */
export async function replaceJson(file: string, value: unknown): Promise<void> {
  const text = JSON.stringify(value, null, 2);
  await mkdir(path.dirname(file), { recursive: true });
  await replaceFile(file, async (temporary) => {
    const handle = await open(temporary, 'w');
    try {
      await handle.writeFile(text);
      await handle.sync(); // or a power cut may leave an empty file under the name
    } finally {
      await handle.close();
    }
  });
}
