import { currentAccountScope, isAccountScopeCurrent, taskAccountScope } from '../../core/base/account-scope.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { isTaskDone, isTaskFailed } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { saveOutcomeMessage, saveResultsForPreview } from '../../core/tasks/saving/save-results.ts';
import { cacheResultImages } from '../../core/tasks/store/preview-cache.ts';
import { patchGenerationTask } from '../../core/tasks/store/task-store.ts';

export type OnResave = (task: StoredGenerationTask, folder: string) => unknown;

/** Saves what a card shows once more. Gives the line for the card; nothing when the work isn't wanted any longer. */
export async function resaveResults(
  task: StoredGenerationTask,
  images: readonly string[],
  onResave?: OnResave,
): Promise<string | undefined> {
  const account = currentAccountScope();
  if (taskAccountScope(task) !== account.accountScope) return undefined;
  const { id, page = '', businessMode, status = '' } = task;
  const isAboutSaving = status.includes('保存');

  let folder = task.outputDir || initialOutputDir(page, businessMode);
  if (isTaskFailed(status) && isAboutSaving) {
    folder = (await desktopBridge()?.selectDirectory?.(folder)) ?? '';
    if (!folder || !isAccountScopeCurrent(account)) return undefined;
  }
  if (onResave) {
    await onResave(task, folder);
    return undefined;
  }

  const baseName = `resave_${id.replace(/[^\w-]/g, '_')}`;
  const outcome = await saveResultsForPreview({ images: [...images], outputDir: folder, baseName });
  if (!isAccountScopeCurrent(account)) return undefined;
  const message = saveOutcomeMessage(outcome);
  const saved = { status: outcome.complete ? '已完成' : '保存失败' };
  cacheResultImages(id, outcome.previewImages, account.accountScope);
  patchGenerationTask(id, {
    outputDir: folder,
    resultImages: outcome.previewImages,
    ...((isTaskDone(status) || isAboutSaving) && saved),
    message,
  });
  return message;
}
