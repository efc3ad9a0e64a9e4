import fs from 'node:fs/promises';
import { type PublishTarget, publishTemporary } from './publish-file.ts';
import { makeWorkFile, removeWorkFile } from './work-file.ts';

/** Saves bytes as a new file under the first free name, and gives its path. The file is whole or not there. */
export async function saveBytes(bytes: Uint8Array, target: PublishTarget): Promise<string> {
  await fs.mkdir(target.folder, { recursive: true });
  const temporary = await makeWorkFile(target.folder, target.name, fs);
  try {
    await fs.writeFile(temporary, bytes);
    return await publishTemporary(temporary, target, fs);
  } finally {
    await removeWorkFile(temporary, fs);
  }
}
