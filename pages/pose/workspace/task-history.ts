import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { PoseSubTask, PoseTaskView } from '../../core/api/pose/task-view.ts';
import { pressedSave } from '../../core/tasks/saving/save-press.ts';
import type { SaveOutcome } from '../../core/tasks/saving/save-results.ts';
import { mergeListByKey } from '../assets/pose-lists.ts';
import { createPoseAutoSaver, type SaveReport } from '../results/auto-save.ts';
import { resolveResults, resultBaseName } from '../results/result-address.ts';
import { isAutoSaved, markSaved } from '../results/saved-marks.ts';
import { isStillShown, poseResultFingerprint, resultsOf } from '../results/task-view.ts';
import type { CurrentTask } from './current-task.ts';
import type { Paging } from './paging.ts';
import type { PoseBase } from './pose-base.ts';
import type { Notice } from './pose-view.ts';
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
  const { apiClient, accountScope, storage, pending, save, view, page, isWanted } = base;
  /** Tasks that the seller is saving himself. What else saved them meanwhile would bring a second copy. */
  const pressed = new Set<string>();
  const autoSaver = createPoseAutoSaver({
    accountScope,
    storage,
    client: apiClient,
    save,
    isWanted: (taskId) => isWanted() && !pressed.has(taskId),
    folderOf: (taskId) => pending.readAll().find(({ mainTaskId }) => mainTaskId === taskId)?.outputDir,
    shownFolder: () => page().outputDir,
  });
  const latestCurrent = () => view.getState().currentTask;
  /** What the page has shown last of a task that could not be saved. */
  let failure: { taskId: string; notice: Notice | undefined } | undefined;

  function showUnsaved({ mainTaskId: taskId }: PoseTaskView, text: string): void {
    base.show(text, 'danger');
    failure = { taskId, notice: view.getState().notice };
  }

  /** Its card says so, or the page does. What the seller reads before he orders the same again depends on it, too. */
  function noteSave(task: PoseTaskView, saved: SaveReport): void {
    const { mainTaskId: taskId } = task;
    const cards = view.getState().taskItems.filter((item) => item.mainTaskId === taskId);
    for (const { clientRequestId } of cards) items.patchTaskItem(clientRequestId, { saved });
    const isTold = latestCurrent()?.mainTaskId === taskId || cards.every(({ isSingle }) => isSingle);
    if (saved.tone === 'danger') {
      if (isTold) showUnsaved(task, saved.text);
      return;
    }
    if (failure?.taskId === taskId && failure.notice === view.getState().notice) base.show('');
    // On a hidden page nobody reads what went well, and it would take the place of what didn't.
    if (isTold && base.isShown()) base.show(saved.text);
  }

  /** Asked at every change: each task is saved once. `hasChosen`: what could not be saved may come into this folder. */
  function saveFinishedTasks(hasChosen = false): void {
    const { currentTask, taskItems } = view.getState();
    for (const task of [currentTask, ...taskItems.map((item) => item.task)]) {
      if (task) void autoSaver.saveTask(task, hasChosen).then((saved) => saved && noteSave(task, saved));
    }
  }

  /** The seller has pressed for it. Where the folder has gone, he chooses another one. Nothing: that is no longer wanted. */
  async function savePressed(
    task: PoseTaskView,
    baseName: string,
    isSame: () => boolean,
  ): Promise<SaveOutcome | undefined> {
    const { mainTaskId } = task;
    // What the program has begun to save is completed. Of what is there already he gets a copy.
    const isCopy = isAutoSaved(storage, accountScope, mainTaskId);
    pressed.add(mainTaskId);
    try {
      const images = await resolveResults(apiClient, task);
      if (!isSame()) return undefined;
      const files = isCopy ? { images, baseName } : { images, baseName: resultBaseName(mainTaskId), onlyOnce: true };
      const { businessMode, outputDir } = page();
      const saveIn = (folder: string) => save({ ...files, outputDir: folder });
      const { outcome } = await pressedSave(apiClient).saveIn({ page: 'pose_studio', businessMode, outputDir }, saveIn);
      if (outcome.complete) {
        markSaved(storage, accountScope, task);
        if (isWanted()) noteSave(task, { text: `已保存 ${outcome.savedCount} 张图片`, tone: 'info' });
      }
      return outcome;
    } finally {
      pressed.delete(mainTaskId);
    }
  }

  return {
    async selectHistoryTask(taskId: string): Promise<void> {
      try {
        await current.select(taskId);
      } catch (error) {
        if (isWanted()) base.showFailure(error);
      }
    },

    saveFinishedTasks,

    async saveCurrentTaskResults(): Promise<void> {
      const { currentTask: task, busy } = view.getState();
      if (!task || busy || resultsOf(task).length === 0 || !isWanted()) return;
      const isSame = sameResults(task, latestCurrent, isWanted);
      const turn = current.turn();
      view.setState({ busy: true, notice: undefined });
      try {
        const outcome = await savePressed(task, 'pose_studio', () => isSame() && turn === current.turn());
        const text = outcome?.failureMessage || '保存未完成，请检查保存目录';
        if (outcome?.complete === false && isSame()) showUnsaved(task, text);
      } catch (error) {
        if (isSame()) base.showFailure(error);
      } finally {
        if (isWanted()) view.setState({ busy: false });
        saveFinishedTasks();
      }
    },

    async saveTaskItemResults(id: string): Promise<void> {
      const { task, saving } = items.find(id) ?? {};
      if (!task || saving || resultsOf(task).length === 0 || !isWanted()) return;
      const isSame = sameResults(task, () => items.find(id)?.task, isWanted);
      items.patchTaskItem(id, { saving: true, saved: undefined });
      const tellFailure = (text: string) => isSame() && items.patchTaskItem(id, { saved: { text, tone: 'danger' } });
      try {
        const outcome = await savePressed(task, resultBaseName(task.mainTaskId), isSame);
        if (outcome?.complete === false) tellFailure(outcome.failureMessage || '保存未完成，请检查目录后重试');
      } catch (error) {
        tellFailure(messageForSeller(error));
      } finally {
        if (isWanted()) items.patchTaskItem(id, { saving: false });
        saveFinishedTasks();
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
