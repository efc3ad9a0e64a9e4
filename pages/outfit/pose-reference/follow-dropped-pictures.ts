import { accountScopedKey } from '../../core/base/account-scope.ts';
import { pageStorage, readStoredJson, type TextStore, writeStoredJson } from '../../core/base/page-storage.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { accountKeys } from '../../core/base/storage-keys.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { type Clock, pageClock } from '../../core/tasks/clock.ts';
import { storedOrders } from '../../core/tasks/last-orders.ts';
import { pageTasks } from '../../core/tasks/store/page-tasks.ts';
import * as taskStore from '../../core/tasks/store/task-store.ts';
import { ordersAsListed } from './ordered-pictures.ts';

type TaskList = Pick<taskStore.TaskStore, 'loadGenerationTasks' | 'droppedGenerationTasks' | 'watchGenerationTasks'>;

const lookPauseMs = 60_000;

/**
 * Writes into the draft what the list of tasks drops by itself: the list remembers that until the program ends, and the form
 * comes back after a restart. Goes on for as long as somebody is signed in. Gives what ends it.
 */
export function followDroppedPictures(
  storage: TextStore = pageStorage,
  tasks: TaskList = taskStore,
  clock: Clock = pageClock,
): () => void {
  let noted: ReadonlySet<string> = new Set();
  const note = () => {
    const listed = tasks.loadGenerationTasks();
    const dropped = tasks.droppedGenerationTasks().filter(({ page }) => page === 'pose_generation');
    const isNew = dropped.some(({ id }) => !noted.has(id));
    noted = new Set(dropped.map(({ id }) => id));
    // The draft may hold thousands of poses, and this is asked at every change of the list.
    if (!isNew) return;
    for (const mode of ['domestic', 'crossBorder'] as const) {
      const key = accountScopedKey(`${accountKeys.poseReferenceWorkspace}:${mode}`);
      const draft = readStoredJson(storage, key);
      if (!isRecord(draft)) continue;
      const known = storedOrders(draft.orders);
      const ownOf = (records: readonly StoredGenerationTask[]) => pageTasks('pose_generation', mode, records);
      const orders = ordersAsListed(known, ownOf(listed), ownOf(dropped));
      if (orders !== known) writeStoredJson(storage, key, { ...draft, orders });
    }
  };
  const unfollow = tasks.watchGenerationTasks(note);
  let isFollowed = true;
  /** What the list drops on reading, for its age, it tells nobody, and the program may end without a warning. */
  const look = async () => {
    for (; isFollowed; await clock.pause(lookPauseMs)) note();
  };
  void look();
  return () => {
    isFollowed = false;
    unfollow();
  };
}
