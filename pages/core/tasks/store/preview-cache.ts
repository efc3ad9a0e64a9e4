import { accountScopedKey, currentAccountScope, registeredTaskScope } from '../../base/account-scope.ts';
import { readStoredJson, type TextStore, writeStoredJson } from '../../base/page-storage.ts';
import { accountRunKeys } from '../../base/storage-keys.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';

/** The pictures that a page shows for a task, until the program ends. What doesn't fit is left out. */

const maxImages = 12;

const cacheKey = (id: string) => accountScopedKey(accountRunKeys.resultImages + id);

export function cacheResultImages(
  id: string,
  images: readonly string[],
  scope: string = registeredTaskScope(id),
  storage: TextStore = sessionStorage,
): void {
  if (!id || images.length === 0 || scope !== currentAccountScope().accountScope) return;
  writeStoredJson(storage, cacheKey(id), images.slice(0, maxImages));
}

export function loadCachedResultImages(id: string, storage: TextStore = sessionStorage): string[] {
  const images = readStoredJson(storage, cacheKey(id));
  return Array.isArray(images) ? images.filter((image) => typeof image === 'string') : [];
}

/** From now on the page shows what the record says. */
export function forgetResultImages(
  task: Pick<StoredGenerationTask, 'id' | 'taskId'>,
  storage: TextStore = sessionStorage,
): void {
  for (const key of cacheKeysForTask(task)) writeStoredJson(storage, cacheKey(key), []);
}

function cacheKeysForTask({ id, taskId = '' }: Pick<StoredGenerationTask, 'id' | 'taskId'>): string[] {
  return [...new Set([id, taskId])].filter(Boolean);
}

/** Pictures kept under the service's id belong to all outputs of that task; the record may be about one of them. */
export function cachedResultImagesForTask(task: StoredGenerationTask, storage: TextStore = sessionStorage): string[] {
  for (const key of cacheKeysForTask(task)) {
    const images = loadCachedResultImages(key, storage);
    if (images.length === 0) continue;
    const { resultIndex = -1 } = task;
    const isAboutOne = key === task.taskId && Number.isInteger(resultIndex) && resultIndex >= 0;
    return isAboutOne ? images.slice(resultIndex, resultIndex + 1) : images;
  }
  return [];
}
