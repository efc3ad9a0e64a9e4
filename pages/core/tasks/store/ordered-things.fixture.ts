import { beforeEach } from 'vitest';
import { beginAccountScope } from '../../base/account-scope.ts';
import { memoryStorage } from './memory-storage.fixture.ts';
import { type StoredChanges, storedTask } from './stored-task.fixture.ts';
import { createTaskStore } from './task-store.ts';

/** As the records of requests have them. */
export const states: Record<string, StoredChanges> = {
  made: { status: '已完成', taskId: 't' },
  unsaved: { status: '保存失败', taskId: 't' },
  failed: { status: '生成失败', taskId: 't' },
  // It has failed, and the service has made some of its pictures.
  broken: { status: '生成失败', taskId: 't', resultImages: ['https://img.example/1.png'] },
  partly: { status: '部分完成', taskId: 't', resultImages: ['plrn-local://a', 'plrn-local://b', 'plrn-local://c'] },
  // The seller may order it once more, and it is looked for all the same.
  askedFor: { status: '提交失败', generationSubmissionState: 'unknown' },
  running: { status: '生成中', taskId: 't' },
  lost: { status: '等待恢复', generationSubmissionState: 'unknown' },
  leaving: { status: '上传素材', generationSubmissionState: 'unconfirmed' },
  onItsWay: { status: '提交中', generationSubmissionState: 'unknown' },
  unsent: { status: '等待继续生成', generationSubmissionState: 'unconfirmed', generationRoute: 'v2' },
  cancelled: { status: '已取消生成', generationSubmissionState: 'unconfirmed' },
};

const storage = memoryStorage();
export const clock = { now: 0 };

/** The list of an account. Whoever imports this file gets a new one for each test. */
export let tasks: ReturnType<typeof createTaskStore>;

/** The program starts, and knows only what is stored. */
export function start(): void {
  tasks = createTaskStore({ storage, now: () => clock.now, announce: () => undefined });
}

beforeEach(() => {
  storage.clear();
  beginAccountScope({ actor_user_id: 7 });
  clock.now = Date.parse('2025-03-10T12:00:00.000Z');
  start();
});

/** A request for the thing `a`, unless the changes name another one. */
export function put(id: string, state: string, changes: StoredChanges = {}): void {
  clock.now += 1_000;
  const known = tasks.loadGenerationTasks().find((task) => task.id === id);
  const time = new Date(clock.now).toISOString();
  const { details, ...others } = { createdAt: time, updatedAt: time, ...known, ...states[state], ...changes };
  tasks.upsertGenerationTask(storedTask({ ...others, id, details: { orderedThing: 'a', ...details } }));
}

/** Other pages make so much that the list drops what was finished before. */
export function fillList(): void {
  clock.now += 60_000;
  const updatedAt = new Date(clock.now).toISOString();
  const others = Array.from({ length: 120 }, (_, place) =>
    storedTask({ id: `other-${place}`, status: '已完成', updatedAt }),
  );
  tasks.upsertGenerationTasks(others);
}

export function passWeekend(): void {
  clock.now += 3 * 86_400_000;
  start();
}
