import { type PublishTarget, publishTemporary } from './publish-file.ts';
import { replaceFile } from './replace-file.ts';
import { sellerFiles } from './seller-files.ts';
import { makeWorkFile, removeWorkFile } from './work-file.ts';

/** Saves bytes as a new file under the first free name, and gives its path. The file is whole or not there. */
export async function saveBytes(bytes: Uint8Array, target: PublishTarget): Promise<string> {
  await sellerFiles.mkdir(target.folder, { recursive: true });
  const temporary = await makeWorkFile(target.folder, target.name, sellerFiles);
  try {
    await sellerFiles.writeFile(temporary, bytes);
    return await publishTemporary(temporary, target, sellerFiles);
  } finally {
    await removeWorkFile(temporary, sellerFiles);
  }
}

/** Writes a file of the seller's under exactly this name. An older one stays until the new one is whole. */
export const replaceBytes = (file: string, bytes: Uint8Array | string): Promise<void> =>
  replaceFile(file, (temporary) => sellerFiles.writeFile(temporary, bytes), sellerFiles);
