import path from 'node:path';
import { type DownloadToFileOptions, downloadPublicHttpAssetToFile } from '../download/download-to-file.ts';
import { sellerFiles } from '../files/seller-files.ts';
import { makeWorkFile, removeOldWorkFiles, removeWorkFile } from '../files/work-file.ts';

export type Download = typeof downloadPublicHttpAssetToFile;

export const gibibyte = 1024 ** 3;
export const minute = 60_000;

/** A film of an hour, over a slow line. */
export const filmLimits = { maxBytes: 10 * gibibyte, timeoutMs: 60 * minute };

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
    const { bytes } = await unlessStalled(download)(address, temporary, limits);
    return await use(temporary, bytes);
  } finally {
    await removeWorkFile(temporary, sellerFiles);
  }
}

const localWatermarkDownloadStallTimeoutMs = 30_000;
const lookMs = 1_000;

/** Gives up a download that has brought nothing for a while, however much time it still has. */
const unlessStalled =
  (download: Download): Download =>
  async (address, file, options) => {
    const stalled = new AbortController();
    let [size, grownAt] = [0, performance.now()];
    const watch = setInterval(async () => {
      const askedAt = performance.now(); // its drive may be busy for longer
      const found = await sellerFiles.stat(file).catch(() => ({ size: 0 }));
      if (found.size > size) [size, grownAt] = [found.size, performance.now()];
      if (askedAt - grownAt > localWatermarkDownloadStallTimeoutMs)
        stalled.abort(new Error('视频下载超时，请检查网络后重试'));
    }, lookMs);
    try {
      return await download(address, file, { ...options, signal: stalled.signal });
    } finally {
      clearInterval(watch);
    }
  };
