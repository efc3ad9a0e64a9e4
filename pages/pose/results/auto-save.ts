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
  /** False while the seller saves the task himself, too. */
  isWanted(taskId: string): boolean;
  /** That of the press that has ordered the task. Undefined: nobody knows it any more. */
  folderOf(taskId: string): string | undefined;
  /** The one that the page shows now. */
  shownFolder(): string;
}

/** What the seller is told of a save. */
export interface SaveReport {
  text: string;
  tone: 'info' | 'danger';
}

/** A save that goes on, or how it has ended. `unwritable`: nothing could be written there, so another folder may do. */
type Save = Promise<SaveReport | null> | { unwritable?: string | undefined };

/** By store: the saves of each task. A page that is opened anew finds those of the last one. */
const savesOf = new WeakMap<PoseStorage, Map<string, Save>>();

const failed = '自动保存失败，请点击保存结果重试';

/**
 * Saves the results of each finished task once, into the folder of its press. Where nothing can be written there, they come
 * into the one that the page shows by then, or into the next one chosen. What fails otherwise isn't tried again before the
 * program's next start; then a save that was cut short goes on where it ended.
 */
export function createPoseAutoSaver(parts: AutoSaveParts) {
  const { accountScope, storage, client, save, isWanted, folderOf, shownFolder } = parts;
  const saves = savesOf.get(storage) ?? new Map<string, Save>();
  savesOf.set(storage, saves);

  const isOpen = (taskId: string) => isWanted(taskId) && !isAutoSaved(storage, accountScope, taskId);

  /** Null: somebody else saves the results, or nobody wants them here any more. */
  async function saveInto(
    task: PoseTaskView,
    outputDir: string,
  ): Promise<{ report: SaveReport; isUnwritable?: boolean } | null> {
    const { mainTaskId } = task;
    // The seller may have saved it while it waited for its turn.
    if (!isOpen(mainTaskId)) return null;
    try {
      const images = await resolveResults(client, task);
      if (!isOpen(mainTaskId)) return null;
      const outcome = await save({ images, outputDir, baseName: resultBaseName(mainTaskId), onlyOnce: true });
      if (outcome.complete && outcome.savedCount === images.length) {
        markSaved(storage, accountScope, task);
        return { report: { text: `已自动保存 ${images.length} 张图片`, tone: 'info' } };
      }
      if (!isOpen(mainTaskId)) return null;
      const isUnwritable = outcome.savedCount === 0 && !outcome.isUnfetched;
      return { report: { text: outcome.failureMessage || failed, tone: 'danger' }, isUnwritable };
    } catch (error) {
      return isOpen(mainTaskId) ? { report: { text: messageForSeller(error, failed), tone: 'danger' } } : null;
    }
  }

  async function bring(task: PoseTaskView, outputDir: string): Promise<SaveReport | null> {
    const { mainTaskId: taskId } = task;
    const saved = await inSavingTurn({ taskId, outputDir }, () => saveInto(task, outputDir));
    const shown = shownFolder();
    if (saved?.isUnwritable && shown !== outputDir) return bring(task, shown);
    const mark = savedMarkKey(accountScope, taskId);
    if (saved) saves.set(mark, { unwritable: saved.isUnwritable ? outputDir : undefined });
    else saves.delete(mark);
    return saved?.report ?? null;
  }

  /**
   * Gives what the seller is to be told; null: nothing. `hasChosen`: he has just chosen the folder that shows, which may be
   * the same again, since its drive is back.
   */
  async function saveTask(task: PoseTaskView, hasChosen = false): Promise<SaveReport | null> {
    const { mainTaskId } = task;
    if (!isOpen(mainTaskId) || !hasAllResults(task)) return null;
    const mark = savedMarkKey(accountScope, mainTaskId);
    const shown = shownFolder();
    let saving = saves.get(mark) ?? bring(task, folderOf(mainTaskId) || shown);
    if (!(saving instanceof Promise)) {
      const { unwritable } = saving;
      if (unwritable === undefined || (unwritable === shown && !hasChosen)) return null;
      saving = bring(task, shown);
    }
    saves.set(mark, saving);
    const report = await saving;
    // The page that had begun it has gone, and has saved nothing.
    if (report === null) return saveTask(task);
    return isWanted(mainTaskId) ? report : null;
  }

  return { saveTask };
}
