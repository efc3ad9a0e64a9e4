import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import type { PollPacing } from '../requests/poll-pacing.ts';
import { hasNewAttempt, isStaleTaskUpdate, mergePoseTaskView } from '../results/task-view.ts';
import type { PoseBase } from './pose-base.ts';
import type { TaskItems } from './task-items.ts';

/** The one task that the page shows with all its results. */
export function createCurrentTask(base: PoseBase, items: TaskItems) {
  const { apiClient, view, isWanted } = base;
  /** Rises with each task that is shown or asked for: answers about an earlier one are dropped. */
  let turn = 0;
  /** By task: when it is asked about next. */
  const pacing = new Map<string, PollPacing>();

  function showCurrentTask(task: PoseTaskView): void {
    if (!isWanted()) return;
    const { currentTask, taskItems } = view.getState();
    const known = currentTask?.mainTaskId === task.mainTaskId ? currentTask : undefined;
    if (isStaleTaskUpdate(known, task)) return;
    if (hasNewAttempt(known, task)) pacing.delete(task.mainTaskId);
    view.setState({ currentTask: mergePoseTaskView(known, task) });
    const followed = taskItems.find(({ isSingle, mainTaskId }) => isSingle && mainTaskId === task.mainTaskId);
    if (followed) items.patchTaskItem(followed.clientRequestId, { task });
  }

  return {
    show(task: PoseTaskView): void {
      turn += 1;
      showCurrentTask(task);
    },
    /** Brings another task up, unless the seller has turned to one meanwhile. */
    async select(taskId: string, route?: string): Promise<void> {
      turn += 1;
      const own = turn;
      const task = await apiClient.queryPoseTask(taskId, route);
      if (own === turn) showCurrentTask(task);
    },
    /** Asks about the shown task again. */
    async refresh(taskId: string): Promise<void> {
      const own = turn;
      const task = await apiClient.queryPoseTask(taskId);
      if (own === turn) showCurrentTask(task);
    },
    turn: () => turn,
    pacing,
  };
}

export type CurrentTask = ReturnType<typeof createCurrentTask>;
