import type { TextStore } from '../../core/base/page-storage.ts';

export const savedMarkKey = (accountScope: string, taskId: string) => `pose:auto-saved:${accountScope}:${taskId}`;

/** Whether every result of the task has reached the seller's folder. */
export const isAutoSaved = (store: TextStore, accountScope: string, taskId = ''): boolean =>
  taskId !== '' && store.getItem(savedMarkKey(accountScope, taskId)) === '1';
