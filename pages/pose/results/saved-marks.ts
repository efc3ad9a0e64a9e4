import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import { type TextStore, writeStoredJson } from '../../core/base/page-storage.ts';
import { hasAllResults } from './task-view.ts';

export const savedMarkKey = (accountScope: string, taskId: string) => `pose:auto-saved:${accountScope}:${taskId}`;

/** Whether every result of the task has reached the seller's folder. */
export const isAutoSaved = (store: TextStore, accountScope: string, taskId = ''): boolean =>
  taskId !== '' && store.getItem(savedMarkKey(accountScope, taskId)) === '1';

/** Notes that all results of the task as it is are in the seller's folder, whoever has saved them. */
export function markSaved(store: TextStore, accountScope: string, task: PoseTaskView): void {
  // On a full store the next start saves once more, and finds the files.
  if (hasAllResults(task)) writeStoredJson(store, savedMarkKey(accountScope, task.mainTaskId), 1);
}
