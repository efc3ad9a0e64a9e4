import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { PoseSubTask, PoseTaskView } from '../../core/api/pose/task-view.ts';
import { pressedSave } from '../../core/tasks/saving/save-press.ts';
import type { ResultsToSave, SaveOutcome } from '../../core/tasks/saving/save-results.ts';
import { mergeListByKey } from '../assets/pose-lists.ts';
import { createPoseAutoSaver, type SaveReport } from '../results/auto-save.ts';
import { resolveResults, resultBaseName } from '../results/result-address.ts';
import { markSaved } from '../results/saved-marks.ts';
import { isStillShown, poseResultFingerprint, resultsOf } from '../results/task-view.ts';
import type { CurrentTask } from './current-task.ts';
import type { Paging } from './paging.ts';
import type { PoseBase } from './pose-base.ts';
import type { TaskItems } from './task-items.ts';

/** Read at one press at most. */
const mostPages = 10;

/** Earlier tasks of the account. */
export function createTaskHistory({ apiClient, view, isWanted, showFailure, page }: PoseBase, paging: Paging) {
  return {
    /** The newest tasks in place of what is listed; without an answer that stays. */
    async refresh(): Promise<void> {
      const { items, nextCursor } = await apiClient.listPoseTasks().catch(() => ({ items: undefined, nextCursor: '' }));
      if (items && isWanted()) view.setState({ historyItems: items, historyCursor: nextCursor });
    },

    /** Reads on until something comes: whole pages of the account's history may hold no poses. */
    async loadMoreHistory(): Promise<void> {
      const known = view.getState().historyItems.length;
      await paging.during(async () => {
        try {
          for (let pages = 0; pages < mostPages; pages += 1) {
            const { historyItems: listed, historyCursor } = view.getState();
            if (!historyCursor || listed.length > known || !page().isSignedIn) return;
            const { items, nextCursor } = await apiClient.listPoseTasks(historyCursor);
            if (!isWanted()) return;
            view.setState(({ historyItems }) => ({
              historyItems: mergeListByKey(historyItems, items, ({ mainTaskId }) => mainTaskId),
              historyCursor: nextCursor,
            }));
          }
        } catch (error) {
          if (isWanted()) showFailure(error);
        }
      });
    },
  };
}

export type TaskHistory = ReturnType<typeof createTaskHistory>;

/** Brings results into the seller's folder: by itself once a task has ended, and whenever the seller asks. */
export function createResultSaving(base: PoseBase, items: TaskItems, current: CurrentTask) {
  const { apiClient, accountScope, storage, save, view, page, isWanted } = base;
  const autoSaver = createPoseAutoSaver({ accountScope, storage, client: apiClient, save, isCurrent: isWanted });
  const latestCurrent = () => view.getState().currentTask;

  /** The seller has pressed for it. Where the folder has gone, he chooses another one. */
  async function savePressed(results: Omit<ResultsToSave, 'outputDir'>): Promise<SaveOutcome> {
    const { businessMode, outputDir } = page();
    const saveIn = (folder: string) => save({ ...results, outputDir: folder });
    return (await pressedSave(apiClient).saveIn({ page: 'pose_studio', businessMode, outputDir }, saveIn)).outcome;
  }

  /** What the seller reads before he orders a run of one picture again depends on it. */
  function noteOfSingle({ mainTaskId }: PoseTaskView, saved: SaveReport): void {
    const single = view.getState().taskItems.find((item) => item.isSingle && item.mainTaskId === mainTaskId);
    if (single) items.patchTaskItem(single.clientRequestId, { saved });
  }

  return {
    async selectHistoryTask(taskId: string): Promise<void> {
      try {
        await current.select(taskId);
      } catch (error) {
        if (isWanted()) base.showFailure(error);
      }
    },

    /** Asked at every change: each task is saved once. */
    saveFinishedTasks(): void {
      const { currentTask, taskItems } = view.getState();
      const { outputDir } = page();
      // On a hidden page nobody reads what went well, and it would take the place of what didn't.
      const tell = ({ text, tone }: SaveReport) => (tone === 'danger' || base.isShown()) && base.show(text, tone);
      if (currentTask) {
        void autoSaver.saveTask(currentTask, outputDir).then((saved) => {
          if (!saved) return;
          tell(saved);
          noteOfSingle(currentTask, saved);
        });
      }
      for (const { clientRequestId, task, isSingle } of taskItems) {
        if (!task || (isSingle && task.mainTaskId === currentTask?.mainTaskId)) continue;
        void autoSaver.saveTask(task, outputDir).then((saved) => {
          if (!saved) return;
          // It has no card that could say so.
          if (isSingle) tell(saved);
          items.patchTaskItem(clientRequestId, { saved });
        });
      }
    },

    async saveCurrentTaskResults(): Promise<void> {
      const { currentTask: task, busy } = view.getState();
      if (!task || busy || resultsOf(task).length === 0 || !isWanted()) return;
      const isSame = sameResults(task, latestCurrent, isWanted);
      const turn = current.turn();
      view.setState({ busy: true, notice: undefined });
      try {
        const images = await resolveResults(apiClient, task);
        if (!isSame() || turn !== current.turn()) return;
        const outcome = await savePressed({ images, baseName: 'pose_studio' });
        if (outcome.complete) markSaved(storage, accountScope, task);
        if (!isSame()) return;
        if (!outcome.complete) {
          base.show(outcome.failureMessage || '保存未完成，请检查保存目录', 'danger');
          return;
        }
        const text = `已保存 ${outcome.savedCount} 张图片`;
        base.show(text);
        noteOfSingle(task, { text, tone: 'info' });
      } catch (error) {
        if (isSame()) base.showFailure(error);
      } finally {
        if (isWanted()) view.setState({ busy: false });
      }
    },

    async saveTaskItemResults(id: string): Promise<void> {
      const { task, saving } = items.find(id) ?? {};
      if (!task || saving || resultsOf(task).length === 0 || !isWanted()) return;
      const isSame = sameResults(task, () => items.find(id)?.task, isWanted);
      items.patchTaskItem(id, { saving: true, saved: undefined });
      const tell = (text: string, tone: SaveReport['tone']) =>
        isSame() && items.patchTaskItem(id, { saved: { text, tone } });
      try {
        const images = await resolveResults(apiClient, task);
        if (!isSame()) return;
        const baseName = resultBaseName(task.mainTaskId);
        const outcome = await savePressed({ images, baseName });
        if (outcome.complete) markSaved(storage, accountScope, task);
        if (outcome.complete) tell(`已保存 ${outcome.savedCount} 张图片`, 'info');
        else tell(outcome.failureMessage || '保存未完成，请检查目录后重试', 'danger');
      } catch (error) {
        tell(messageForSeller(error), 'danger');
      } finally {
        if (isWanted()) items.patchTaskItem(id, { saving: false });
      }
    },

    /** Whether a picture that was drawn of `drawn` may still be opened. */
    isCurrentItemResult: (id: string, drawn: PoseTaskView, item: PoseSubTask): boolean =>
      isWanted() && isStillShown(drawn, item.subTaskId, items.find(id)?.task),
    isCurrentTaskResult: (drawn: PoseTaskView, item: PoseSubTask): boolean =>
      isWanted() && isStillShown(drawn, item.subTaskId, latestCurrent()),

    openResultPreview(mainTaskId: string, item: PoseSubTask, isCurrentResult: () => boolean): void {
      if (base.isShown() && isCurrentResult()) view.setState({ previewRequest: { mainTaskId, item, isCurrentResult } });
    },
    closeResultPreview: (): void => view.setState({ previewRequest: undefined }),
  };
}

function sameResults(task: PoseTaskView, latest: () => PoseTaskView | undefined, isWanted: () => boolean) {
  const fingerprint = poseResultFingerprint(task);
  return () => {
    const known = latest();
    return isWanted() && known !== undefined && poseResultFingerprint(known) === fingerprint;
  };
}
