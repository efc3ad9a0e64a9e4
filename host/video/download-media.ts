import path from 'node:path';
import { type DownloadToFileOptions, downloadPublicHttpAssetToFile } from '../download/download-to-file.ts';
import { type Download, unlessStalled } from '../download/unless-stalled.ts';
import { sellerFiles } from '../files/seller-files.ts';
import { makeWorkFile, removeOldWorkFiles, removeWorkFile } from '../files/work-file.ts';

export const gibibyte = 1024 ** 3;
export const minute = 60_000;

/** A film of an hour, over a slow line. */
export const filmLimits = { maxBytes: 10 * gibibyte, timeoutMs: 60 * minute };
const localWatermarkDownloadStallTimeoutMs = 30_000;

/**
 * Fetches a file from the public internet into a temporary one beside its target, and hands it over with its first bytes.
 * Afterwards it is gone: whoever wants it has given it a name by then. One that stands still is given up.
 */
export async function withDownloadedMedia<Result>(
  address: string,
  folder: string,
  options: DownloadToFileOptions & { download?: Download | undefined },
  use: (temporary: string, firstBytes: Buffer) => Promise<Result>,
): Promise<Result> {
  const { download = downloadPublicHttpAssetToFile, ...limits } = options;
  await sellerFiles.mkdir(folder, { recursive: true });
  void removeOldWorkFiles(folder);
  const temporary = await makeWorkFile(path.resolve(folder), 'media', sellerFiles);
  try {
    const { bytes } = await unlessStalled(download, localWatermarkDownloadStallTimeoutMs)(address, temporary, limits);
    return await use(temporary, bytes);
  } finally {
    await removeWorkFile(temporary, sellerFiles);
  }
}
