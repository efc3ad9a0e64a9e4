/*
 * Reads the account's stored tasks and turns single records into what the dashboard shows: name,
 * kind, cost, and whether a status counts as running or failed. The records are loosely typed, so
 * the functions for texts fall back to a general word or a dash where a field is missing.
 */
import { accountScopedKey } from '../../core/base/account-scope.ts';
import { readStoredJson } from '../../core/base/page-storage.ts';
import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { recordOrEmpty, recordText } from '../../core/base/reply-readers.ts';
import { accountKeys } from '../../core/base/storage-keys.ts';
import { formatExactPoints, formatVideoEstimatedPoints, isZeroPointValue } from '../../core/tasks/points.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';

/** The account's tasks as they lie in the store, also in the forms of older versions. Failures that were made good don't count. */
export function dashboardStoredTasks(): Fields[] {
  const stored = readStoredJson(localStorage, accountScopedKey(accountKeys.generationTasks));
  const { tasks, items } = recordOrEmpty(stored);
  // The store may hold a bare list or a record with the list under tasks or items. The first array
  // wins; without one the result is empty. Entries that aren't records go before isMadeGood sees
  // them.
  return ([stored, tasks, items].find(Array.isArray) ?? []).filter(isRecord).filter((task) => !isMadeGood(task));
}

/** The words that count here, and nowhere else. Both tests may hold for one status. */
export function isDashboardRunningStatus(status = ''): boolean {
  // 上传失败, for instance, matches 上传 here and 失败 below.
  return /排队|上传|生成中|处理中|保存中|等待|running|pending/i.test(status);
}

export function isDashboardFailedStatus(status = ''): boolean {
  return /失败|超时|异常|failed|error/i.test(status);
}

export function dashboardTaskName(task: Fields): string {
  return recordText(task, ['taskName', 'title']) || publicTaskCode(recordText(task, ['taskId'])) || '生成任务';
}

const workspaceLabels = new Map([
  ['product_main', '四图生成'],
  ['detail', '详情页'],
  ['white', '白底图'],
  ['sku_image', 'SKU'],
  ['buyer_show', '买家秀'],
  ['multi_image', '图片生成'],
  ['video', '视频'],
  ['poster', '单图'],
]);

export function dashboardWorkspaceLabel(task: Fields): string {
  const workspace = recordText(task, ['workspace'], '-');
  return workspaceLabels.get(workspace) ?? workspace;
}

export function dashboardTaskCostText(task: Fields): string {
  const { chargedPoints, estimatedPoints, workspace } = task;
  const isPresent = (points: unknown) => (points ?? '') !== '';
  if (isPresent(chargedPoints)) {
    // It takes both: a failed task charged '0' reads 未扣点, a failed one charged 0.5 reads 0.5 点.
    const isFree = isDashboardFailedStatus(recordText(task, ['status'])) && isZeroPointValue(chargedPoints);
    return isFree ? '未扣点' : `${formatExactPoints(chargedPoints)} 点`;
  }
  if (!isPresent(estimatedPoints)) return '-';
  // An estimate of 2.1 reads 3 点 for a video, and 2.1 点 elsewhere.
  const format = workspace === 'video' ? formatVideoEstimatedPoints : formatExactPoints;
  return `${format(estimatedPoints)} 点`;
}
