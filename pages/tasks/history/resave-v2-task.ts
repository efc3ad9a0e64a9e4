import { customerMessage } from '../../core/api/error-texts/customer-message.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { generationV2TerminalReceiptHasResults } from '../../core/contracts/generation-v2/terminal-receipt.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { resultFiles, savedResultFields } from '../../core/tasks/image-requests/saved-results.ts';
import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { isLocalPreviewAsset, isSavableImageList } from '../../core/tasks/saving/savable-images.ts';
import { type SaveOutcome, saveOutcomeMessage, saveResultsForPreview } from '../../core/tasks/saving/save-results.ts';
import type { ResultImages } from '../../core/tasks/slicing/result-images.ts';
import { slicedImagesFromResult } from '../../core/tasks/slicing/slice-result.ts';
import { cacheResultImages } from '../../core/tasks/store/preview-cache.ts';
import { type HistoryWork, historyBaseName } from './history-work.ts';
import { recordWriter } from './record-writer.ts';
import { collageSpec, outputFields, receiptOf, requestOf } from './v2-request.ts';

/**
 * Saves the results of a task of the 3.5 model once more. Every step is written and read back, also in the ledger of paid
 * requests for as long as that holds the request: whenever this breaks off, it can be done again.
 */
export async function resaveHistoryV2Task(work: HistoryWork, stored: StoredGenerationTask): Promise<string> {
  const writer = recordWriter(work, stored);
  writer.assertWanted();
  const { taskId, body } = requestOf(stored);
  const receipt = await receiptOf(work, stored, taskId, body);
  writer.assertWanted();

  const results = receipt.data.result_urls;
  const { generationPreparedResultImages: prepared } = stored;
  const known = {
    taskId,
    generationQueryPath: receipt.query_path,
    generationTerminalReceipt: { ...receipt },
    generationOriginalResultImages: results,
    resultImages: results,
    generationPreparedResultImages: isSavableImageList(prepared) ? prepared : [],
    chargedPoints: receipt.charged_points ?? stored.chargedPoints,
  };
  if (receipt.status === 'failed') {
    const message = '生成失败，请稍后重试';
    writer.write({ ...known, status: '生成失败', progress: 100, message });
    writer.closeRequest();
    return message;
  }
  if (!generationV2TerminalReceiptHasResults(receipt)) {
    const message = '结果同步中';
    writer.write({ ...known, status: '等待恢复', message });
    throw new Error(message);
  }

  const collage = collageSpec(body);
  const expectedCount = collage ? collage.displayOutputCount : results.length;
  const outputDir = stored.outputDir || initialOutputDir(stored.page ?? '', stored.businessMode);
  refuseUnless(expectedCount > 0 && outputDir.trim() !== '', '结果或保存目录不完整，请选择目录后重试保存');
  writer.write({
    ...known,
    status: '待保存结果',
    outputDir,
    outputCount: String(collage ? expectedCount : body.output_count),
    ...outputFields(receipt),
  });

  try {
    const outcome = await saveImages(work, writer, expectedCount, () =>
      collage ? slicedImagesFromResult(receipt, collage) : Promise.resolve(results),
    );
    writer.assertWanted();
    const message = saveOutcomeMessage(outcome);
    writer.write({ ...savedResultFields(writer.task(), outcome, receipt.partial_success), message });
    cacheResultImages(stored.id, writer.task().resultImages ?? [], work.account.accountScope);
    if (outcome.complete) writer.closeRequest();
    return message;
  } catch (error) {
    const message = `${customerMessage(error)}；原任务已保留，请重试保存，不必重新生成`;
    writer.write({ status: '保存失败', message });
    throw error;
  }
}

type Writer = ReturnType<typeof recordWriter>;

/** Saves the images as they were prepared, else as the service has them. */
async function saveImages(
  { businessMode }: HistoryWork,
  writer: Writer,
  expectedCount: number,
  fromService: () => Promise<ResultImages>,
): Promise<SaveOutcome> {
  const { page = '', taskId = '', generationPreparedResultImages: prepared = [] } = writer.task();

  async function save(images: ResultImages): Promise<SaveOutcome> {
    writer.assertWanted();
    const isWhole = images.length === expectedCount;
    refuseUnless(isWhole, `原母图应保存 ${expectedCount} 张，当前切片不完整；不会标记全部完成`);
    const isStorable = isSavableImageList(images);
    const { generationOriginalResultImages: results } = writer.task();
    writer.write({
      generationPreparedResultImages: isStorable ? [...images] : [],
      resultImages: isStorable ? [...images] : results,
    });
    // What an earlier try has left in the folder isn't saved a second time. The page of an open request may have tried too.
    const baseName = writer.isOpen() ? writer.task().id : historyBaseName(businessMode, page, taskId);
    const files = resultFiles(writer.task(), images, baseName);
    return saveResultsForPreview({ ...files, onlyOnce: true });
  }

  if (prepared.length !== expectedCount) return save(await fromService());
  const outcome = await save(prepared);
  // After a first save the prepared images are the saved files, and those may have been deleted.
  if (outcome.complete || !prepared.some(isLocalPreviewAsset)) return outcome;
  const again = await save(await fromService());
  return again.savedCount < outcome.savedCount ? outcome : again;
}
