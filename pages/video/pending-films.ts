import { accountScopedKey } from '../core/base/account-scope.ts';
import type { BusinessMode } from '../core/base/business-mode.ts';
import { pageStorage, type TextStore } from '../core/base/page-storage.ts';
import { isRecord } from '../core/base/read-first.ts';
import { Refusal } from '../core/base/refusal.ts';
import { accountKeys } from '../core/base/storage-keys.ts';
import type { StoredGenerationTask } from '../core/base/stored-generation-task.ts';
import { refuseUnless } from '../core/contracts/refuse-unless.ts';
import { createRequestLists } from '../core/tasks/request-lists.ts';
import { isGenerationTaskFresh, isTaskRunning } from '../core/tasks/store/task-records.ts';
import * as taskStore from '../core/tasks/store/task-store.ts';

/** New requests need a list that stays within this. */
const maxLength = 512_000;

type TaskList = Pick<taskStore.TaskStore, 'loadGenerationTasks' | 'droppedGenerationTasks' | 'upsertGenerationTasks'>;

/**
 * Films that were ordered and aren't in the seller's folder yet. What the list of tasks has lost comes back from here, unless
 * it is too old for both. A list that can't be read is left as it is, and holds up new orders.
 */
export function createPendingFilms(storage: TextStore, tasks: TaskList) {
  const lists = createRequestLists<StoredGenerationTask>(storage);
  const keyOf = (mode: BusinessMode) => accountScopedKey(`${accountKeys.pendingFilms}:${mode}`);

  function read(mode: BusinessMode): readonly StoredGenerationTask[] {
    try {
      return lists.read(keyOf(mode), assertPendingFilm);
    } catch (cause) {
      throw new Refusal('视频原请求记录无法读取；请保留本地数据并联系支持，为避免重复扣点暂不创建新任务', { cause });
    }
  }

  return {
    /** Before the request leaves. What it throws has to keep the request back. */
    add(task: StoredGenerationTask): void {
      const { businessMode: mode } = task;
      const records = [...read(mode).filter(({ id }) => id !== task.id), task];
      const text = lists.textOf(records);
      refuseUnless(text.length <= maxLength, '待处理视频请求超过本地容量，暂不能提交新任务；旧任务仍会继续查询');
      try {
        lists.write(keyOf(mode), records, text, false);
      } catch (cause) {
        throw new Refusal('视频原请求记录无法完整保存，本次未提交；请检查本地存储空间后重试', { cause });
      }
    },

    /** Forgets what has come to its end, and gives back to the list of tasks what that has lost. */
    tidy(mode: BusinessMode): void {
      const pending = read(mode);
      if (pending.length === 0) return;
      const listed = new Map(tasks.loadGenerationTasks().map((task) => [task.id, task]));
      // What has ended may have left the list at once.
      const dropped = new Map(tasks.droppedGenerationTasks().map((task) => [task.id, task]));
      const isOpen = (film: StoredGenerationTask) =>
        isTaskRunning(listed.get(film.id) ?? dropped.get(film.id) ?? {}) && isGenerationTaskFresh(film);
      const open = pending.filter(isOpen);
      if (open.length < pending.length) lists.write(keyOf(mode), open, lists.textOf(open), true);
      const lost = open.filter(({ id }) => !listed.has(id));
      if (lost.length > 0) tasks.upsertGenerationTasks(lost);
    },
  };
}

function assertPendingFilm(record: unknown): asserts record is StoredGenerationTask {
  const isWhole = isRecord(record) && typeof record.id === 'string' && isRecord(record.regenerateRequest);
  refuseUnless(isWhole, 'not the record of a request');
}

export const pendingFilms = createPendingFilms(pageStorage, taskStore);

/**
 * Goes on for as long as somebody is signed in, whichever pages are open: the list of tasks drops films that have ended, and
 * those must not come back.
 */
export function followPendingFilms(): () => void {
  const tidy = () => {
    for (const mode of ['domestic', 'crossBorder'] as const) {
      try {
        pendingFilms.tidy(mode);
      } catch {
        // A list that can't be read stays as it is. The next order says so.
      }
    }
  };
  tidy();
  window.addEventListener(taskStore.taskStoreChangeEvent, tidy);
  return () => window.removeEventListener(taskStore.taskStoreChangeEvent, tidy);
}
