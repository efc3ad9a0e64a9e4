import fs from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { sellerFiles } from './seller-files.ts';

/** Creates or replaces a file in one step: whoever reads it sees the old one or the new one, and a failure leaves the old. */
export async function replaceFile(
  file: string,
  write: (temporary: string) => Promise<void>,
  files: Pick<typeof fs, 'rename' | 'rm'> = fs,
): Promise<void> {
  const temporary = `${file}.${process.pid}.${Date.now()}.tmp`;
  try {
    await write(temporary);
    await onceReleased(() => files.rename(temporary, file));
  } catch (error) {
    await files.rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
}

/** Writes a file of the seller's under exactly this name. An older one stays until the new one is whole. */
export const replaceBytes = (file: string, bytes: Uint8Array | string): Promise<void> =>
  replaceFile(file, (temporary) => sellerFiles.writeFile(temporary, bytes), sellerFiles);

const mostAttempts = 8;

/** Reads, moves or removes a file. Under Windows a virus scanner or the Explorer may hold it for a moment after it was written. */
export async function onceReleased<Result>(work: () => Promise<Result>): Promise<Result> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await work();
    } catch (error) {
      const isHeld = ['EPERM', 'EACCES', 'EBUSY', 'ENOTEMPTY'].includes((error as { code?: string }).code ?? '');
      if (!isHeld || attempt === mostAttempts) throw error;
      await pause(20 * attempt);
    }
  }
}
