import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import { writeStoredJson } from '../../core/base/page-storage.ts';
import type { ResultsToSave, SaveOutcome } from '../../core/tasks/saving/save-results.ts';
import type { PoseStorage } from '../requests/pending-storage.ts';
import { type ResultReader, resolveResults, resultBaseName } from './result-address.ts';
import { isAutoSaved, savedMarkKey } from './saved-marks.ts';
import { isFinished, isSuccess, resultsOf } from './task-view.ts';

interface AutoSaveParts {
  accountScope: string;
  storage: PoseStorage;
  client: ResultReader;
  save(results: ResultsToSave): Promise<SaveOutcome>;
  isCurrent(): boolean;
}

/** By store: saves of each task, begun or ended. A page that is opened anew finds those of the last one. */
const savesOf = new WeakMap<PoseStorage, Map<string, Promise<string | null> | 'tried'>>();

const failed = '自动保存失败，请点击保存结果重试';

/**
 * Saves the results of each finished task once. What fails isn't tried again before the program's next start; then a save
 * that was cut short goes on where it ended.
 */
export function createPoseAutoSaver({ accountScope, storage, client, save, isCurrent }: AutoSaveParts) {
  const saves = savesOf.get(storage) ?? new Map<string, Promise<string | null> | 'tried'>();
  savesOf.set(storage, saves);

  /** Null: nobody wants the results here any more, and nothing was saved. */
  async function saveResults(task: PoseTaskView, outputDir: string, mark: string): Promise<string | null> {
    try {
      const images = await resolveResults(client, task);
      if (!isCurrent()) return null;
      const outcome = await save({ images, outputDir, baseName: resultBaseName(task.mainTaskId), onlyOnce: true });
      if (!outcome.complete || outcome.savedCount !== images.length) return outcome.failureMessage || failed;
      // On a full store the next start saves once more, and finds the files.
      writeStoredJson(storage, mark, 1);
      return `已自动保存 ${images.length} 张图片`;
    } catch (error) {
      return isCurrent() ? messageForSeller(error, failed) : null;
    }
  }

  /** What the seller is to be told; null: nothing. */
  async function saveTask(task: PoseTaskView, outputDir: string): Promise<string | null> {
    const { mainTaskId, status } = task;
    // Saved with an address missing, the task would count as saved for good.
    if (!isCurrent() || !isSuccess(status) || !isFinished(task) || resultsOf(task).length === 0) return null;
    if (isAutoSaved(storage, accountScope, mainTaskId)) return null;
    const mark = savedMarkKey(accountScope, mainTaskId);
    const known = saves.get(mark);
    if (known === 'tried') return null;
    const saving = known ?? saveResults(task, outputDir, mark);
    saves.set(mark, saving);
    const message = await saving;
    if (message !== null) saves.set(mark, 'tried');
    else if (saves.get(mark) === saving) saves.delete(mark);
    // The page that had begun it has gone, and has saved nothing.
    if (message === null) return saveTask(task, outputDir);
    return isCurrent() ? message : null;
  }

  return { saveTask };
}
