/*
 * Narrows the task list to one page and business mode, then takes the first task that is running
 * or, for restoring, has cached pictures.
 */
import type { BusinessMode } from '../../base/business-mode.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { cachedResultImagesForTask } from './preview-cache.ts';
import { isTaskRunning } from './task-records.ts';
import { loadGenerationTasks } from './task-store.ts';

/** How a page finds its own work again. */

export function pageTasks(
  page: string,
  businessMode: BusinessMode,
  tasks: readonly StoredGenerationTask[] = loadGenerationTasks(),
): StoredGenerationTask[] {
  return tasks.filter((task) => task.page === page && task.businessMode === businessMode);
}

export function findActiveTask(page: string, businessMode: BusinessMode): StoredGenerationTask | undefined {
  return pageTasks(page, businessMode).find(isTaskRunning);
}

/** Also a finished task whose pictures are still at hand. */
export function findAutoRestorableTask(page: string, businessMode: BusinessMode): StoredGenerationTask | undefined {
  // The order of the list decides, not the state: a finished task with cached pictures wins over a
  // running one further down.
  return pageTasks(page, businessMode).find(
    (task) => isTaskRunning(task) || cachedResultImagesForTask(task).length > 0,
  );
}
