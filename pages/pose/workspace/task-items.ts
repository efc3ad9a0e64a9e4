import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import { notifyQuotaChanged } from '../../core/api/transport/quota-event.ts';
import type { PollPacing } from '../requests/poll-pacing.ts';
import {
  hasAllResults,
  hasNewAttempt,
  isFinished,
  isStaleTaskUpdate,
  mergePoseTaskView,
} from '../results/task-view.ts';
import type { PoseBase } from './pose-base.ts';
import type { PoseTaskItem } from './pose-view.ts';

/** The requests that the page follows. Answers overtake each other, so each is compared with what is known. */
export function createTaskItems({ view, pending }: PoseBase) {
  /** By request: when its task is asked about next. */
  const pacing = new Map<string, PollPacing>();
  const find = (id: string) => view.getState().taskItems.find(({ clientRequestId }) => clientRequestId === id);

  /** Undefined: the answer says less than what is known. */
  function learn(id: string, known: PoseTaskView | undefined, task: PoseTaskView): PoseTaskView | undefined {
    if (isStaleTaskUpdate(known, task)) return undefined;
    if (hasNewAttempt(known, task)) pacing.delete(id);
    // The service gives back what it took for it.
    if (isFinished(task) && !hasAllResults(task) && pending.noteEnd(id)) notifyQuotaChanged();
    return mergePoseTaskView(known, task);
  }

  /** Takes all that is given for a known request, empty values too. */
  function patchTaskItem(id: string, changes: Partial<PoseTaskItem>): void {
    const known = find(id);
    const task = changes.task ? learn(id, known?.task, changes.task) : known?.task;
    if (!known || (changes.task && !task)) return;
    const changed = { ...known, ...changes, task };
    view.setState(({ taskItems }) => ({ taskItems: taskItems.map((item) => (item === known ? changed : item)) }));
  }

  return {
    find,
    pacing,
    patchTaskItem,

    /** Adds a request, or takes what is told of a known one; what isn't told stays. */
    upsertTaskItem(item: PoseTaskItem): void {
      const { clientRequestId: id, task } = item;
      if (find(id)) {
        const told = Object.entries(item).filter(([, value]) => value !== undefined);
        patchTaskItem(id, Object.fromEntries(told));
        return;
      }
      view.setState(({ taskItems }) => ({ taskItems: [...taskItems, item] }));
      if (task) learn(id, undefined, task);
    },
  };
}

export type TaskItems = ReturnType<typeof createTaskItems>;

/** The newest run first, each in its own order. */
export function taskItemsByBatch(items: readonly PoseTaskItem[]): PoseTaskItem[] {
  const batches = new Map<string, PoseTaskItem[]>();
  for (const item of items) {
    if (!item.isSingle) batches.set(item.batchId, [...(batches.get(item.batchId) ?? []), item]);
  }
  return [...batches.values()].reverse().flatMap((batch) => batch.sort((a, b) => a.batchIndex - b.batchIndex));
}
