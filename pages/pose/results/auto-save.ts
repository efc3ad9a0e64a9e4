import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import type { ResultsToSave, SaveOutcome } from '../../core/tasks/saving/save-results.ts';
import { inSavingTurn } from '../../core/tasks/saving/saving-turns.ts';
import type { PoseStorage } from '../requests/pending-storage.ts';
import { type ResultReader, resolveResults, resultBaseName } from './result-address.ts';
import { isAutoSaved, markSaved, savedMarkKey } from './saved-marks.ts';
import { hasAllResults } from './task-view.ts';

interface AutoSaveParts {
  accountScope: string;
  storage: PoseStorage;
  client: ResultReader;
  save(results: ResultsToSave): Promise<SaveOutcome>;
  isCurrent(): boolean;
}

/** What the seller is told of a save. */
export interface SaveReport {
  text: string;
  tone: 'info' | 'danger';
}

type Saves = Map<string, Promise<SaveReport | null> | 'tried'>;

/** By store: saves of each task, begun or ended. A page that is opened anew finds those of the last one. */
const savesOf = new WeakMap<PoseStorage, Saves>();

const failed = '自动保存失败，请点击保存结果重试';

/**
 * Saves the results of each finished task once. What fails isn't tried again before the program's next start; then a save
 * that was cut short goes on where it ended.
 */
export function createPoseAutoSaver({ accountScope, storage, client, save, isCurrent }: AutoSaveParts) {
  const saves: Saves = savesOf.get(storage) ?? new Map();
  savesOf.set(storage, saves);

  /** Null: nobody wants the results here any more, and nothing was saved. */
  async function saveResults(task: PoseTaskView, outputDir: string): Promise<SaveReport | null> {
    // The seller may have saved it while it waited for its turn.
    if (!isCurrent() || isAutoSaved(storage, accountScope, task.mainTaskId)) return null;
    try {
      const images = await resolveResults(client, task);
      if (!isCurrent()) return null;
      const outcome = await save({ images, outputDir, baseName: resultBaseName(task.mainTaskId), onlyOnce: true });
      if (!outcome.complete || outcome.savedCount !== images.length) {
        return { text: outcome.failureMessage || failed, tone: 'danger' };
      }
      markSaved(storage, accountScope, task);
      return { text: `已自动保存 ${images.length} 张图片`, tone: 'info' };
    } catch (error) {
      return isCurrent() ? { text: messageForSeller(error, failed), tone: 'danger' } : null;
    }
  }

  /** What the seller is to be told; null: nothing. */
  async function saveTask(task: PoseTaskView, outputDir: string): Promise<SaveReport | null> {
    const { mainTaskId } = task;
    if (!isCurrent() || !hasAllResults(task)) return null;
    if (isAutoSaved(storage, accountScope, mainTaskId)) return null;
    const mark = savedMarkKey(accountScope, mainTaskId);
    const known = saves.get(mark);
    if (known === 'tried') return null;
    const saving = known ?? inSavingTurn({ taskId: mainTaskId, outputDir }, () => saveResults(task, outputDir));
    saves.set(mark, saving);
    const report = await saving;
    if (report !== null) saves.set(mark, 'tried');
    else if (saves.get(mark) === saving) saves.delete(mark);
    // The page that had begun it has gone, and has saved nothing.
    if (report === null) return saveTask(task, outputDir);
    return isCurrent() ? report : null;
  }

  return { saveTask };
}
