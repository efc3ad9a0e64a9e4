import { rename, rm } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';

/** Creates or replaces a file in one step: whoever reads it sees the old one or the new one, and a failure leaves the old. */
export async function replaceFile(file: string, write: (temporary: string) => Promise<void>): Promise<void> {
  const temporary = `${file}.${process.pid}.${Date.now()}.tmp`;
  try {
    await write(temporary);
    await moveOver(temporary, file);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
}

const mostAttempts = 8;

/** Under Windows a virus scanner may hold a file for a moment after it was written. */
async function moveOver(temporary: string, file: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      await rename(temporary, file);
      return;
    } catch (error) {
      const isHeld = ['EPERM', 'EACCES', 'EBUSY'].includes((error as { code?: string }).code ?? '');
      if (!isHeld || attempt === mostAttempts) throw error;
      await pause(20 * attempt);
    }
  }
}
