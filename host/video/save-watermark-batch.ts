/*
 * Downloads the results of a batch into one new folder with a time stamp in its name, inside a
 * folder that the seller picks. Entries without a web address are dropped first, then saveItem
 * handles the rest in turn and gives back one result for each. Its own catch turns a failed film
 * into a result with an error, while trouble with the dialog or the new folder ends the whole
 * batch. The reply is counted up from the collected results.
 */
import path from 'node:path';
import type { HiddenWatermarkBatchReply } from '../../bridge/video-tools.ts';
import { fieldsOf, listOf, trimmedText } from '../bridge/read-arguments.ts';
import { appendApiDebug } from '../cloud/debug-log.ts';
import { detectVideoExtension } from '../files/media-type.ts';
import { takeName } from '../files/publish-file.ts';
import { sellerFiles } from '../files/seller-files.ts';
import { maskedError, maskedSellerMessage } from '../text/error-text.ts';
import { compactLocalTimestamp } from '../text/file-stamp.ts';
import { filmLimits, withDownloadedMedia } from './download-media.ts';
import type { VideoTools } from './save-remote-media.ts';

type Result = HiddenWatermarkBatchReply['results'][number];

/**
 * The base for replies that saved nothing. Spread it and override fields; it is shared, so its
 * lists must not be changed in place.
 */
const nothing: HiddenWatermarkBatchReply = {
  ...{ ok: false, canceled: false, path: '', savedCount: 0 },
  ...{ results: [], failures: [] },
};

/** Saves the films of a batch into a new folder, one after another. One that fails doesn't hold up the others. */
export async function saveHiddenWatermarkBatch(
  request: unknown,
  { platform, download }: VideoTools,
): Promise<HiddenWatermarkBatchReply> {
  // Dropped entries appear neither in the results nor in the failures: of three items with one
  // lacking an address, the reply tells of two.
  const items = listOf(fieldsOf(request).items)
    .map(fieldsOf)
    .filter(({ resultUrl }) => /^https?:\/\//i.test(trimmedText(resultUrl)));
  if (items.length === 0) return { ...nothing, failures: ['没有可保存的成功结果。'] };
  try {
    const [chosen] = await platform.pickOpen({ title: '选择暗水印去除结果保存目录', folder: true });
    if (!chosen) return { ...nothing, canceled: true };
    const folder = path.join(chosen, `暗水印去除结果_${compactLocalTimestamp()}`);
    await sellerFiles.mkdir(folder, { recursive: true });
    const results: Result[] = [];
    // The await inside the loop keeps to one download at a time and the results in the order of
    // the items.
    for (const item of items) results.push(await saveItem(item, folder, download));
    const failed = results.filter(({ ok }) => !ok);
    // One failure is enough to make ok false, yet the path and the count still stand. With three
    // films and one failure, savedCount is 2 and failures holds one line.
    return {
      ok: failed.length === 0,
      canceled: false,
      path: folder,
      savedCount: results.length - failed.length,
      results,
      failures: failed.map(({ index, error }) => `第 ${index} 条保存失败：${error}`),
    };
  } catch (error) {
    const statusText = 'save-hidden-watermark-batch-error';
    const line = { method: 'DOWNLOAD', path: '<media>', ok: false, statusText };
    await appendApiDebug(platform, { ...line, response: maskedError(error, '') });
    return { ...nothing, failures: [maskedSellerMessage(error, '保存失败，请稍后重试。')] };
  }
}

async function saveItem(
  { resultUrl, index, clientRequestId }: Record<string, unknown>,
  folder: string,
  download: VideoTools['download'],
): Promise<Result> {
  // An index of "4.7" becomes 4, and one that is no number becomes 0. Both fields go into the
  // result either way, so the caller can match it to its item.
  const item = { clientRequestId: trimmedText(clientRequestId), index: Math.trunc(Number(index)) || 0 };
  try {
    const file = await withDownloadedMedia(
      trimmedText(resultUrl),
      folder,
      { ...filmLimits, download },
      async (temporary, bytes) => {
        const extension = detectVideoExtension(bytes);
        if (!extension) throw new Error('下载内容不是受支持的视频文件');
        // Index 7 gives "007_源视频.mp4" for an mp4 film, while 1234 stays as it is. Two items with
        // the same index and format want the same name, and the second then fails.
        const named = path.join(folder, `${String(item.index).padStart(3, '0')}_源视频.${extension}`);
        if (await takeName(temporary, named, false)) return named;
        throw new Error('已有同名文件');
      },
    );
    return { ...item, path: file, ok: true, error: '' };
  } catch (error) {
    return { ...item, path: '', ok: false, error: maskedSellerMessage(error, '保存失败，请稍后重试。') };
  }
}
