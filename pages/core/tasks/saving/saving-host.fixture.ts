import { vi } from 'vitest';
import type { SaveImagesReply, SaveImagesRequest, SaveItemResult } from '../../../../bridge/images.ts';
import { memoryStorage } from '../store/memory-storage.fixture.ts';
import { type ResultsToSave, saveResultsForPreview } from './save-results.ts';
import { inSavingTurn } from './saving-turns.ts';

export const previewOf = (path: string) => `plrn-local://preview/${path}`;

export const noFolder = '无法创建保存目录';
export const noDownload = '资源下载失败，可重新保存';
export const fullDisk = '磁盘空间不足';

/** Copying a file that is gone fails while writing; a disk may also be full in mid-download. */
const failures: Partial<Record<string, Partial<SaveItemResult>>> = {
  [noFolder]: { stage: 'directory' },
  [noDownload]: { stage: 'download', errorCode: 'download_failed' },
  [fullDisk]: { stage: 'download', errorCode: 'ENOSPC' },
};
export const failureOf = (error: string): Partial<SaveItemResult> =>
  failures[error] ?? { stage: 'write', errorCode: 'ENOENT' };

/** Others are being saved there, and whoever comes now waits for his turn until the function that comes back is called. */
export function takeAllTurns(outputDir = 'D:\\out'): () => void {
  let end = () => {};
  const saving = new Promise<void>((resolve) => {
    end = resolve;
  });
  for (const taskId of ['a', 'b', 'c']) void inSavingTurn({ taskId, outputDir }, () => saving);
  return end;
}

/** A seller who chooses this folder whenever he is asked for one. `vi.unstubAllGlobals` takes him away. */
export function sellerWhoChooses(folder: string) {
  const selectDirectory = vi.fn(async (_start: string) => folder);
  vi.stubGlobal('localStorage', memoryStorage());
  vi.stubGlobal('window', { pelorin: { selectDirectory } });
  return selectDirectory;
}

/** A host that saves. `refusalOf` gives the reason why an image can't be saved; '' when it can. */
export function savingHost(refusalOf: (image: string, index: number, folder: string) => string = () => '') {
  const saveGeneratedImages = vi.fn(async (request: SaveImagesRequest): Promise<SaveImagesReply> => {
    const { images = [], outputDir = '', baseName, stamp } = request;
    const name = [baseName, stamp].filter(Boolean).join('_');
    const reasons = images.map((image, index) => refusalOf(image, index, outputDir));
    const savedPaths = reasons.map((reason, index) => (reason ? '' : `${outputDir}\\${name}_${index}.png`));
    const savedCount = savedPaths.filter(Boolean).length;
    const results = reasons.map((error, index): SaveItemResult => {
      return { index, ok: !error, path: savedPaths[index] ?? '', error, ...(error && failureOf(error)) };
    });
    return { savedPaths, results, failures: reasons.filter(Boolean), savedCount, expectedCount: images.length };
  });
  const host = { saveGeneratedImages, fileUrls: async (paths: string[]) => paths.map(previewOf) };
  return {
    ...host,
    /** For work that is handed its parts. */
    save: (results: ResultsToSave) => saveResultsForPreview(results, host),
  };
}
