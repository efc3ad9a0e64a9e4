import { sellerFiles } from '../files/seller-files.ts';
import type { downloadPublicHttpAssetToFile } from './download-to-file.ts';

export type Download = typeof downloadPublicHttpAssetToFile;

const lookMs = 1_000;

/** Gives up a download that has brought nothing for so long, however much time it still has. */
export const unlessStalled =
  (download: Download, patienceMs: number): Download =>
  async (address, file, options) => {
    const stalled = new AbortController();
    let [size, grownAt] = [0, performance.now()];
    const watch = setInterval(async () => {
      const askedAt = performance.now(); // its drive may be busy for longer
      const found = await sellerFiles.stat(file).catch(() => ({ size: 0 }));
      if (found.size > size) [size, grownAt] = [found.size, performance.now()];
      if (askedAt - grownAt > patienceMs) stalled.abort(new Error('视频下载超时，请检查网络后重试'));
    }, lookMs);
    try {
      return await download(address, file, { ...options, signal: stalled.signal });
    } finally {
      clearInterval(watch);
    }
  };
