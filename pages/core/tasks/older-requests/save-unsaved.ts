import type { ApiClient } from '../../api/client/create-client.ts';
import type { BusinessMode } from '../../base/business-mode.ts';
import { settleWithConcurrency } from '../concurrency.ts';
import { imagesOfReply } from '../saving/reply-images.ts';
import { pressedSave } from '../saving/save-press.ts';
import { saveTaskResults } from '../saving/save-task-results.ts';
import { pageTasks } from '../store/page-tasks.ts';
import { isUnsaved } from '../store/task-records.ts';

/** On a slow line none would arrive in time if all came at once. */
const mostAtOnce = 3;

/**
 * The seller has chosen another folder for a page: what could not be saved comes there, too. For the 3.5 model its workflow
 * does it (`moveUnsaved`).
 */
export async function saveUnsavedIn(
  outputDir: string,
  page: string,
  { apiClient, businessMode }: { apiClient: Pick<ApiClient, 'queryTask'>; businessMode: BusinessMode },
): Promise<void> {
  const press = pressedSave(apiClient, outputDir);
  const unsaved = pageTasks(page, businessMode).filter((task) => isUnsaved(task) && task.generationRoute !== 'v2');
  await settleWithConcurrency(unsaved, mostAtOnce, (task) => {
    const results = { result_urls: task.generationOriginalResultImages };
    return saveTaskResults({ ...task, outputDir }, undefined, { press, sources: [() => imagesOfReply(task, results)] });
  });
}
