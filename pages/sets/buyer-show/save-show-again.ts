/*
 * Saves the pictures of a stored show again, by one of two roads that the task's own fields
 * decide. A newer show goes to the page's saveOriginal, and the result is read back from the task
 * record. An older one is saved here from the image addresses passed in. Errors on both roads come
 * back as text for the row, so a caller needn't catch them.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { currentAccountScope, taskAccountScope } from '../../core/base/account-scope.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { copyUnlessMissing } from '../../core/tasks/saving/result-files.ts';
import { pressedSave } from '../../core/tasks/saving/save-press.ts';
import { saveOutcomeMessage } from '../../core/tasks/saving/save-results.ts';
import { saveTaskResults } from '../../core/tasks/saving/save-task-results.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';

export type SaveOriginal = (task: StoredGenerationTask, images: readonly string[]) => Promise<void>;

interface ShowPage {
  apiClient: Pick<ApiClient, 'queryTask'>;
  /** Saves pictures of the newer road through the page's own workflow. */
  saveOriginal: SaveOriginal;
  isWanted: () => boolean;
}

const isOwnAccount = (task: StoredGenerationTask) => taskAccountScope(task) === currentAccountScope().accountScope;

/** Made on the newer road: its page can save it whole, also from what only the service still has. */
function isNewerShow({ generationRoute, regenerateRequest }: StoredGenerationTask): boolean {
  const isNewer = generationRoute === 'v2' && regenerateRequest?.submitMethod === 'generation-v2';
  // The payload is read only after submitMethod has matched, so a task without a regenerateRequest
  // gives false.
  return isNewer && regenerateRequest.payload.workspace === 'buyer_show';
}

export function maySaveShow(task: StoredGenerationTask, images: readonly string[]): boolean {
  // Pictures at hand are enough on either road. Without them, only a newer show that has a taskId
  // and hasn't failed can be saved.
  return images.length > 0 || (isNewerShow(task) && Boolean(task.taskId) && !isAt(task, 'failed'));
}

/** Saves the photos of a row once more. Gives the line for the row; '' where only the page can say why nothing came of it. */
export async function saveShowAgain(
  task: StoredGenerationTask,
  images: readonly string[],
  { apiClient, saveOriginal, isWanted }: ShowPage,
): Promise<string> {
  if (!isOwnAccount(task)) return '';
  try {
    if (isNewerShow(task)) {
      await saveOriginal(task, images);
      // Read again because task is still the copy from before the save.
      const saved = loadGenerationTasks().find(({ id }) => id === task.id);
      // An unchanged updatedAt means that the record wasn't written, so its message is an old one
      // and '' is returned. A record that has gone gives '' as well.
      return (saved?.updatedAt !== task.updatedAt && saved?.message) || '';
    }
    if (images.length === 0) throw new Refusal('图片暂未就绪，系统将继续处理');
    const { id, progress } = task;
    // Only a settled task takes a new status from the save. One still at 生成中 gets the message but
    // stays as it is, even when a picture fails.
    const isSettled = isAt(task, 'made', 'unsaved', 'saved', 'partly');
    const outcome = await saveTaskResults(task, undefined, {
      sources: [async () => images],
      press: pressedSave(apiClient),
      copy: copyUnlessMissing(task, { baseName: `buyer_history_${id.replace(/[^\w-]/g, '_')}`, isPlain: true }),
      describe: (saved) => ({
        progress,
        ...(isSettled && { status: saved.complete ? '已完成' : '保存失败' }),
        message: saveOutcomeMessage(saved),
      }),
      isWanted,
    });
    return outcome ? saveOutcomeMessage(outcome) : '';
  } catch (error) {
    return messageForSeller(error);
  }
}
