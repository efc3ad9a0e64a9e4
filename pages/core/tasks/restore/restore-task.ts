import { currentAccountScope, isAccountScopeCurrent, taskAccountScope } from '../../base/account-scope.ts';
import type { BusinessMode } from '../../base/business-mode.ts';
import { addressesExcept, httpUrlList } from '../../base/http-url.ts';
import { pointFromResponse } from '../../base/reply-readers.ts';
import { payloadHasResultUrls, resultUrlsFromResponse } from '../../base/result-addresses.ts';
import { isTaskDone, isTaskFailed } from '../../base/status-words.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { taskStatusFromResponse } from '../../base/task-replies.ts';
import { givesPartialResults } from '../../contracts/image-models/catalogue.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { resultFiles } from '../image-requests/saved-results.ts';
import { initialOutputDir } from '../output-folders.ts';
import { formatExactPoints, hasPointValue } from '../points.ts';
import { publicTaskFailureMessage } from '../public-texts.ts';
import { type SaveOutcome, saveOutcomeMessage, saveResultsForPreview } from '../saving/save-results.ts';
import type { ResultImages } from '../slicing/result-images.ts';
import { slicedImagesFromResult } from '../slicing/slice-result.ts';
import { cacheResultImages } from '../store/preview-cache.ts';
import { patchGenerationTask } from '../store/task-store.ts';
import { directGptFastAssets, isStoredProductGptFastTask } from './fast-product.ts';
import { sliceSpecForStoredTask } from './stored-task-spec.ts';

/** Whether the service has done with a task. Some replies hold the results and no status. */
export function isFinishedReply(reply: unknown): boolean {
  const status = taskStatusFromResponse(reply, '');
  return status === '' ? payloadHasResultUrls(reply) : isTaskDone(status) || isTaskFailed(status);
}

/**
 * Saves the results of a finished task of the older route, cut as its page cuts them, and tells the task's record how it
 * went. True when every result was saved. `ownName` names the files of this task alone: one that lies in the folder already
 * isn't saved a second time.
 */
export async function restoreCompletedStoredTask(
  task: StoredGenerationTask,
  reply: unknown,
  businessMode: BusinessMode,
  fallbackFolder = '',
  ownName?: string,
): Promise<boolean> {
  const account = currentAccountScope();
  if (taskAccountScope(task) !== account.accountScope) return false;
  refuseUnless(isFinishedReply(reply), '服务端任务尚未结束，请稍后刷新历史记录');

  const images = await resultImages(task, reply);
  if (!isAccountScopeCurrent(account)) return false;
  const { id, page = '', taskId, resultIndex } = task;
  if (images.length === 0) {
    patchGenerationTask(id, { status: '生成失败', progress: 100, message: '服务端已完成，但未返回结果链接' });
    return false;
  }

  const outputDir = task.outputDir || fallbackFolder || initialOutputDir(page, businessMode);
  const files = resultFiles({ ...task, outputDir }, images, ownName ?? `${businessMode}_${page}_recovered`);
  const outcome = await saveResultsForPreview({ ...files, onlyOnce: ownName !== undefined });
  if (!isAccountScopeCurrent(account)) return false;

  cacheResultImages(id, outcome.previewImages, account.accountScope);
  if (taskId && resultIndex === undefined) cacheResultImages(taskId, outcome.previewImages, account.accountScope);
  patchGenerationTask(id, {
    ...restoredState(task, reply, outcome),
    progress: 100,
    resultImages: outcome.previewImages,
    chargedPoints: chargedPointsOf(task, reply) || task.chargedPoints,
    outputDir,
  });
  return outcome.complete;
}

/** The place of the record's image in a task of several; undefined when the record is about all of them. */
function ownIndex({ page, resultIndex = -1 }: StoredGenerationTask): number | undefined {
  return page === 'multi_image' && Number.isInteger(resultIndex) && resultIndex >= 0 ? resultIndex : undefined;
}

/** Without the references of the request, which the service may repeat among the results. */
function ownResults({ regenerateRequest }: StoredGenerationTask, reply: unknown): string[] {
  return addressesExcept(resultUrlsFromResponse(reply), httpUrlList(regenerateRequest?.payload.urls));
}

/** A failed task that has made some of its images all the same. */
export function hasPartialResults(task: StoredGenerationTask, reply: unknown): boolean {
  return givesPartialResults(task.selectedClientModel) && ownResults(task, reply).length > 0;
}

async function resultImages(task: StoredGenerationTask, reply: unknown): Promise<ResultImages> {
  const index = ownIndex(task);
  if (index !== undefined) return ownResults(task, reply).slice(index, index + 1);
  if (task.page === 'video') return resultUrlsFromResponse(reply);
  const spec = sliceSpecForStoredTask(task);
  if (task.page === 'multi_image') return ownResults(task, reply).slice(0, spec.displayOutputCount);
  if (isStoredProductGptFastTask(task, reply)) return directGptFastAssets(reply, spec.displayOutputCount);
  return slicedImagesFromResult(reply, spec);
}

function restoredState(task: StoredGenerationTask, reply: unknown, outcome: SaveOutcome) {
  const { savedCount, complete, failureMessage, previewImages } = outcome;
  const status = taskStatusFromResponse(reply, '');
  const keptFailure = status === '' ? generationFailure(task.status) : '';
  if (keptFailure || isTaskFailed(status)) {
    const reason = keptFailure ? task.message || keptFailure : publicTaskFailureMessage(reply);
    return { status: keptFailure || '生成失败', message: `${reason}；${saveOutcomeMessage(outcome)}` };
  }
  if (savedCount === 0) {
    return { status: '保存失败', message: failureMessage || `已恢复 ${previewImages.length} 个结果，本地保存失败` };
  }
  return { status: complete ? '已完成' : '保存部分失败', message: saveOutcomeMessage(outcome, '张图片') };
}

/** The record's word for a generation that failed; '' when only its saving or a question about it did. */
export function generationFailure(status = ''): string {
  return isTaskFailed(status) && !status.includes('保存') && !isQueryInterrupted(status) ? status : '';
}

/** These read like failures, but the service may still work on the task. */
export function isQueryInterrupted(status: string): boolean {
  return /(?:查询|恢复).*失败|查询暂停/s.test(status);
}

/** '' when the reply names no charge for this record. */
function chargedPointsOf(task: StoredGenerationTask, reply: unknown): string | number {
  const total = pointFromResponse(reply, ['charged_points', 'chargedPoints']);
  const count = resultUrlsFromResponse(reply).length;
  if (ownIndex(task) === undefined || count <= 1) return total;
  if (hasPointValue(task.chargedPoints)) return task.chargedPoints ?? '';
  return total && formatExactPoints(Number(total) / count);
}
