import { statfs } from 'node:fs/promises';
import type { Platform } from '../platform/platform.ts';

/** The page's storage holds 10 MB at most, and needs as much again whenever it packs its files anew. */
const neededBytes = 64 * 1024 ** 2;

/** Whether the page's records will reach the disk. A disk that doesn't tell its space is taken to have some. */
export async function hasRoomForRecords(platform: Pick<Platform, 'folder'>, space = statfs): Promise<boolean> {
  const free = await space(platform.folder('sessionData')).then(
    ({ bavail, bsize }) => bavail * bsize,
    () => Number.POSITIVE_INFINITY,
  );
  return free >= neededBytes;
}
