import { readStoredJson, type TextStore, writeStoredJson } from '../../core/base/page-storage.ts';
import { installationKeys } from '../../core/base/storage-keys.ts';
import { idList } from '../reply-fields.ts';

/** Tasks that the seller has removed from this computer, whoever is signed in. The service keeps them. */
export function readHiddenTaskIds(store: TextStore): string[] {
  const stored = readStoredJson(store, installationKeys.hiddenPresenterTasks);
  return Array.isArray(stored) ? idList(stored) : [];
}

/** A full store loses them with the program, and then they show again. */
export function hideTask(store: TextStore, hiddenIds: readonly string[], taskId: string): string[] {
  const ids = [...new Set([...hiddenIds, taskId])].filter(Boolean);
  writeStoredJson(store, installationKeys.hiddenPresenterTasks, ids);
  return ids;
}
