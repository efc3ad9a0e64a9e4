import { accountScopedKey } from '../../base/account-scope.ts';
import type { BusinessMode } from '../../base/business-mode.ts';
import { readStoredJson, type TextStore, writeStoredJson } from '../../base/page-storage.ts';
import { recordOrEmpty } from '../../base/reply-readers.ts';
import { accountKeys } from '../../base/storage-keys.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isAt } from '../../base/task-states.ts';
import { batchStorageGroupId } from '../request-ids.ts';
import { pageTasks } from './page-tasks.ts';
import { isTaskRunning, longestRetentionMs } from './task-records.ts';
import { loadGenerationTasks } from './task-store.ts';

function batchStorageIndex(id: string): number {
  return Number(/-(\d+)$/.exec(id)?.[1] ?? 0);
}

/**
 * The tasks of the run that changed last, in the order of its rows. What the list has dropped of it belongs to it; where
 * nothing is left of a run, it counts as long as the page still shows something of it.
 */
export function storedBatchTasksFromLatestGroup(
  businessMode: BusinessMode,
  workspace: string,
  tasks = loadGenerationTasks(),
  dropped: readonly StoredGenerationTask[] = [],
  isStillShown: (task: StoredGenerationTask) => boolean = () => false,
): StoredGenerationTask[] {
  const ofKind = (records: readonly StoredGenerationTask[]) =>
    pageTasks('batch', businessMode, records).filter((task) => task.workspace === workspace);
  const changedAt = ({ updatedAt = '' }: StoredGenerationTask) => Date.parse(updatedAt) || 0;
  const [latest] = [...ofKind(tasks), ...ofKind(dropped).filter(isStillShown)].sort(
    (one, other) => changedAt(other) - changedAt(one),
  );
  if (!latest) return [];
  return ofKind([...tasks, ...dropped])
    .filter(({ id }) => batchStorageGroupId(id) === batchStorageGroupId(latest.id))
    .sort((one, other) => batchStorageIndex(one.id) - batchStorageIndex(other.id));
}

/** What is asked of the rows of a batch: their tasks will do. */
type RowStatus = Pick<StoredGenerationTask, 'status'>;

export function batchRowsFinished(rows: readonly RowStatus[]): boolean {
  return rows.length > 0 && !batchRowsRunning(rows);
}

export function batchRowsRunning(rows: readonly RowStatus[]): boolean {
  return rows.some(isTaskRunning);
}

export function batchRowsSummary(rows: readonly RowStatus[]): string {
  const done = rows.filter((row) => isAt(row, 'saved', 'partly')).length;
  const failed = rows.filter((row) => isAt(row, 'unsaved', 'failed', 'cancelled')).length;
  return failed > 0 ? `批量任务完成 ${done} 条，失败 ${failed} 条` : `批量任务已全部完成，共 ${done} 条`;
}

/** Names the notice that a run has ended. */
export function batchCompletionNoticeKey(rows: readonly Pick<StoredGenerationTask, 'id'>[]): string {
  const group = batchStorageGroupId(rows.find(({ id }) => id)?.id ?? '');
  return group && `batch:${group}`;
}

/** When the seller closed each notice. */
function readBatchCompletionAcks(storage: TextStore = localStorage): Record<string, unknown> {
  return recordOrEmpty(readStoredJson(storage, accountScopedKey(accountKeys.batchCompletionsAcked)));
}

export function isBatchCompletionAcked(key: string, storage?: TextStore): boolean {
  return key !== '' && key in readBatchCompletionAcks(storage);
}

/** Notes of notices whose tasks can't be there any more go. */
export function markBatchCompletionAcked(key: string, storage: TextStore = localStorage): void {
  if (!key) return;
  const oldest = Date.now() - longestRetentionMs;
  const known = Object.entries(readBatchCompletionAcks(storage)).filter(
    ([, time]) => Date.parse(String(time)) >= oldest,
  );
  const acks = { ...Object.fromEntries(known), [key]: new Date().toISOString() };
  writeStoredJson(storage, accountScopedKey(accountKeys.batchCompletionsAcked), acks);
}
