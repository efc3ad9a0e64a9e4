import { constants } from 'node:fs';
import type fs from 'node:fs/promises';
import path from 'node:path';
import { hashFile } from './hash-file.ts';
import { withoutDevice } from './safe-name.ts';
import { sellerFiles } from './seller-files.ts';

const mostCandidates = 10_000;

const codeOf = (error: unknown) => (error as { code?: string }).code ?? '';

interface PublishTarget {
  folder: string;
  /** Without extension. */
  name: string;
  extension: string;
  /** A file of the same content that has one of the names is the one that was to be made. */
  onlyOnce?: boolean;
}

/**
 * Gives a finished temporary file on the same volume the first free name: name.ext, name_1.ext, name_2.ext and so on.
 * A name is taken only by creating it, never by looking first, so nothing is ever replaced. The temporary file stays.
 */
export async function publishTemporary(
  temporary: string,
  { folder, name, extension, onlyOnce = false }: PublishTarget,
  files: Pick<typeof fs, 'link' | 'copyFile'>,
): Promise<string> {
  for (let suffix = 0; suffix < mostCandidates; suffix++) {
    const candidate = path.join(folder, withoutDevice(`${name}${suffix ? `_${suffix}` : ''}.${extension}`));
    if (await takeName(temporary, candidate, onlyOnce, files)) return candidate;
  }
  throw Object.assign(new Error('无法分配保存文件名'), { code: 'EEXIST' });
}

/**
 * Gives a finished temporary file exactly this name, and says whether it could: what has the name already stays. `onlyOnce`:
 * a file of the same content counts as the one that was to be made.
 */
export async function takeName(
  temporary: string,
  file: string,
  onlyOnce: boolean,
  files: Pick<typeof fs, 'link' | 'copyFile'> = sellerFiles,
): Promise<boolean> {
  try {
    await files.link(temporary, file).catch((error) => {
      if (codeOf(error) === 'EEXIST') throw error;
      // Sticks and network drives without hard links refuse in many ways. A real fault meets the copy as well.
      return files.copyFile(temporary, file, constants.COPYFILE_EXCL);
    });
    return true;
  } catch (error) {
    if (codeOf(error) !== 'EEXIST') throw error;
    return onlyOnce && (await haveSameContent(temporary, file).catch(() => false));
  }
}

async function haveSameContent(one: string, other: string): Promise<boolean> {
  const [{ size }, found] = await Promise.all([sellerFiles.stat(one), sellerFiles.stat(other)]);
  if (!found.isFile() || found.size !== size) return false;
  const [hash, foundHash] = await Promise.all([hashFile(one), hashFile(other)]);
  return hash === foundHash;
}
