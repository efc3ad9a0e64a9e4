/*
 * Saves the pictures of a stored generation-v2 order again. A receipt is taken from the record or
 * fetched, a failed or unfinished one ends the run early, and otherwise saveTaskResults gets a
 * list of sources that are run only on demand. Each source goes through prepare, which writes the
 * pictures into the record before they are saved. The writer holds the current state of the
 * record, so later steps read writer.task() and not the record that was passed in. The account is
 * checked again after the awaits.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import {
  type GenerationV2TerminalReceipt,
  generationV2TerminalReceiptHasResults,
} from '../../core/contracts/generation-v2/terminal-receipt.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { savedResultFields } from '../../core/tasks/image-requests/saved-results.ts';
import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { isLocalPreviewAsset, isSavableImageList } from '../../core/tasks/saving/savable-images.ts';
import { saveOutcomeMessage } from '../../core/tasks/saving/save-results.ts';
import { saveTaskResults } from '../../core/tasks/saving/save-task-results.ts';
import { collageOf } from '../../core/tasks/saving/stored-task-spec.ts';
import type { ResultImages } from '../../core/tasks/slicing/result-images.ts';
import { slicedImagesFromResult } from '../../core/tasks/slicing/slice-result.ts';
import { Unfetched } from '../../core/tasks/unfetched.ts';
import { type HistoryWork, historyCopy } from './history-work.ts';
import { recordWriter } from './record-writer.ts';
import { newReceipt, outputFields, requestOf, storedReceipt } from './v2-request.ts';

/**
 * Saves the pictures of the newer road once more. For as long as the ledger of paid requests holds the request, every step is
 * written and read back there, too: whenever this breaks off, it can be done again.
 */
export async function resaveHistoryV2Task(work: HistoryWork, stored: StoredGenerationTask): Promise<string> {
  const writer = recordWriter(work, stored);
  writer.assertWanted();
  const { taskId, body } = requestOf(stored);
  // Read from the record as it was passed in, because the steps below change the status before the
  // file names are chosen.
  const wasSaved = isAt(stored, 'saved', 'partly');
  // With a usable stored receipt the service isn't asked at all at this point; a fresh receipt is
  // then kept as the last source below.
  const known = storedReceipt(stored, taskId, body);
  const receipt = known ?? (await newReceipt(work, taskId, body));
  writer.assertWanted();

  const results = receipt.data.result_urls;
  const { generationPreparedResultImages: prepared } = stored;
  const fields = {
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
    writer.write({ ...fields, status: '生成失败', progress: 100, message });
    // The failure is in the record before the request is closed, so breaking off in between leaves
    // the request open and not lost.
    writer.closeRequest();
    return message;
  }
  if (!generationV2TerminalReceiptHasResults(receipt)) {
    const message = '结果同步中';
    writer.writeStep({ ...fields, status: '等待恢复', message });
    throw new Refusal(message);
  }

  const collage = collageOf(stored);
  // One sheet cut two by two has an output_count of 1 but an expectedCount of 4, and 4 is stored
  // as outputCount. Without a collage the number of addresses is expected.
  const expectedCount = collage ? collage.displayOutputCount : results.length;
  const outputDir = stored.outputDir || initialOutputDir(stored.page ?? '', stored.businessMode);
  refuseUnless(expectedCount > 0 && outputDir.trim() !== '', '结果或保存目录不完整，请选择目录后重试保存');
  writer.writeStep({
    ...fields,
    status: '待保存结果',
    outputDir,
    outputCount: String(collage ? expectedCount : body.output_count),
    ...outputFields(receipt),
  });

  /** What is to be saved stands in the record first. */
  const prepare = (images: ResultImages, from: GenerationV2TerminalReceipt): ResultImages => {
    // Cutting or fetching may have taken a while, so the account is checked before the pictures
    // reach the record.
    writer.assertWanted();
    const isWhole = images.length === expectedCount;
    refuseUnless(isWhole, `原母图应保存 ${expectedCount} 张，当前切片不完整；不会标记全部完成`);
    // Pictures that can't be stored are still returned for saving. The record then gets an empty
    // prepared list and shows the receipt's addresses.
    const storable = isSavableImageList(images) ? [...images] : undefined;
    writer.writeStep({
      generationTerminalReceipt: { ...from },
      generationOriginalResultImages: from.data.result_urls,
      generationPreparedResultImages: storable ?? [],
      resultImages: storable ?? from.data.result_urls,
    });
    return images;
  };
  const imagesOf = async (from: GenerationV2TerminalReceipt) =>
    prepare(collage ? await slicedImagesFromResult(from, collage) : from.data.result_urls, from);

  try {
    const files = writer.task().generationPreparedResultImages ?? [];
    const areFiles = files.length === expectedCount && files.some(isLocalPreviewAsset);
    // From cheapest to dearest: prepared files, then the addresses of the receipt at hand, then a
    // new receipt for addresses that have expired. The last is offered only if the first receipt
    // came from the record, since otherwise it is new already. Three tiles where four are expected
    // don't count as files.
    const sources = [
      ...(areFiles ? [async () => prepare(files, receipt)] : []),
      () => imagesOf(receipt),
      ...(known ? [async () => imagesOf(await newReceipt(work, taskId, body))] : []),
    ];
    const outcome = await saveTaskResults(writer.task(), receipt, {
      press: work.press,
      sources,
      // The page of a request that was open until now may have saved some of it already.
      copy: wasSaved && !writer.isOpen() ? historyCopy(work.businessMode, stored.page ?? '', taskId) : undefined,
      describe: (saved, folder) => ({
        ...savedResultFields({ ...writer.task(), outputDir: folder }, saved, receipt.partial_success),
        message: saveOutcomeMessage(saved),
      }),
      note: writer.write,
      isWanted: work.isCurrent,
    });
    writer.assertWanted();
    // A partial save leaves the request open, so that the missing pictures can still be fetched
    // under it.
    if (outcome?.complete) writer.closeRequest();
    return writer.task().message ?? '';
  } catch (error) {
    // The request isn't closed on this path, which is what lets the seller try again without
    // paying for a new generation.
    const message = `${messageForSeller(error)}；原任务已保留，请重试保存，不必重新生成`;
    writer.write({ status: '保存失败', message, isUnfetched: error instanceof Unfetched });
    throw error;
  }
}
