import { rename, rm } from 'node:fs/promises';

/** Creates or replaces a file in one step: whoever reads it sees the old one or the new one, and a failure leaves the old. */
export async function replaceFile(file: string, write: (temporary: string) => Promise<void>): Promise<void> {
  const temporary = `${file}.${process.pid}.${Date.now()}.tmp`;
  try {
    await write(temporary);
    await rename(temporary, file);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
}
