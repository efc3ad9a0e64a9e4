import type fs from 'node:fs/promises';
import path from 'node:path';
import { onceReleased } from './replace-file.ts';
import { sellerFiles } from './seller-files.ts';

const workFolder = '.plrn-save-';
const oldMs = 60 * 60_000;

/**
 * What this program is still writing: on a network drive whose clock is behind, it looks hours old. By name, since a drive may
 * be reached by several paths.
 */
const foldersInUse = new Set<string>();

/** The path of a new file in a folder of its own, on the volume of its target, so that it can be linked to its final name. */
export async function makeWorkFile(folder: string, name: string, files: Pick<typeof fs, 'mkdtemp'>): Promise<string> {
  // Node lets paths be long on Windows everywhere but here. The long form is for this call only: ffmpeg gets the path, too.
  const made = await files.mkdtemp(path.toNamespacedPath(path.join(folder, workFolder)));
  foldersInUse.add(path.basename(made));
  return path.join(folder, path.basename(made), `${name}.part`);
}

/** What can't be removed stays: the result itself is safe. */
export async function removeWorkFile(file: string, files: Pick<typeof fs, 'unlink' | 'rmdir'>): Promise<void> {
  await onceReleased(() => files.unlink(file)).catch(() => {});
  await onceReleased(() => files.rmdir(path.dirname(file))).catch(() => {});
  foldersInUse.delete(path.basename(path.dirname(file)));
}

/** Removes what saves have left that were cut short. Others may be at work in the same folder: theirs are newer. */
export async function removeOldWorkFiles(folder: string): Promise<void> {
  const names = await sellerFiles.readdir(folder).catch(() => []);
  for (const name of names.filter((entry) => entry.startsWith(workFolder))) {
    const left = path.join(folder, name);
    const { mtimeMs } = await sellerFiles.stat(left).catch(() => ({ mtimeMs: Number.POSITIVE_INFINITY }));
    const isLeft = !foldersInUse.has(name) && Date.now() - mtimeMs > oldMs;
    if (isLeft) await sellerFiles.rm(left, { recursive: true, force: true }).catch(() => {});
  }
}
