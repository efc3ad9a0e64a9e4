/*
 * Runs the notes of running tasks against a real task store over storage in memory, with a clock
 * that the tests move by hand. Notes gather during a pause of 1,000 ms and then go to the store
 * together, while steps share a write that their callers await. The spy `announce` stands for the
 * store's news of a write, so its calls count the writes.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { beginAccountScope } from '../base/account-scope.ts';
import { movedClock } from './moved-clock.fixture.ts';
import { progressNotesOf } from './progress-notes.ts';
import { memoryStorage } from './store/memory-storage.fixture.ts';
import { storedTask } from './store/stored-task.fixture.ts';
import { createTaskStore } from './store/task-store.ts';

// A note is bound to the account scope current when its pause begins, so a scope must be open
// before each test.
beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
});

test('the progress of many tasks is one write, and never takes back a step that came after it', async () => {
  const { clock, pass } = movedClock();
  const announce = vi.fn();
  const tasks = createTaskStore({ storage: memoryStorage(), now: clock.now, announce });
  tasks.upsertGenerationTasks([storedTask({ id: 'a' }), storedTask({ id: 'b' }), storedTask({ id: 'c' })]);
  announce.mockClear();

  const notes = progressNotesOf(tasks, clock);
  for (const progress of [60, 62]) for (const id of ['a', 'b', 'c']) notes.note(id, { status: '生成中', progress });
  // Taking hands over the merged note and leaves an empty entry behind. The later write skips
  // empty entries, so the old 生成中 can't replace the 保存中 set next.
  expect(notes.take('a')).toMatchObject({ progress: 62 });
  tasks.patchGenerationTask('a', { status: '保存中' });
  announce.mockClear();
  await pass(1_000);
  expect(announce).toHaveBeenCalledOnce();
  const stored = Object.fromEntries(tasks.loadGenerationTasks().map(({ id, status }) => [id, status]));
  expect(stored).toEqual({ a: '保存中', b: '生成中', c: '生成中' });

  // The write emptied the waiting notes, so this one begins a new pause.
  notes.note('a', { progress: 99 });
  await pass(1_000);
  expect(tasks.loadGenerationTasks().find(({ id }) => id === 'a')?.progress).toBe(99);
});

test('what was to be told before the seller signed in anew isn’t written: his tasks would seem to be followed', async () => {
  const { clock, pass } = movedClock();
  const tasks = createTaskStore({ storage: memoryStorage(), now: clock.now, announce: () => undefined });
  tasks.upsertGenerationTasks([storedTask({ id: 'a', progress: 55 })]);
  const notes = progressNotesOf(tasks, clock);
  notes.note('a', { progress: 60 });
  // Signing in again counts as a new scope even for the same user, so the waiting 60 is dropped
  // and 55 stays.
  beginAccountScope({ actor_user_id: 7 });
  await pass(1_000);
  expect(tasks.loadGenerationTasks()).toMatchObject([{ progress: 55 }]);
  notes.note('a', { progress: 62 });
  await pass(1_000);
  expect(tasks.loadGenerationTasks()).toMatchObject([{ progress: 62 }]);
});

test('steps that tasks reach together are one write, and where only some have room, these are written', async () => {
  const { clock } = movedClock();
  const announce = vi.fn();
  const storage = memoryStorage();
  const tasks = createTaskStore({ storage, now: clock.now, announce });
  tasks.upsertGenerationTasks([storedTask({ id: 'a' }), storedTask({ id: 'b' })]);
  const notes = progressNotesOf(tasks, clock);
  const reach = (message: string) => Promise.all(['a', 'b'].map((id) => notes.step(id, { message })));

  announce.mockClear();
  expect(await reach('已提交')).toEqual([true, true]);
  expect(announce).toHaveBeenCalledOnce();

  // Each long message adds 997 characters to the list. Both together exceed the 1,500 free, so the
  // shared write fails and each step tries alone: the first fits, the second keeps its 3
  // characters.
  storage.room = JSON.stringify(tasks.loadGenerationTasks()).length + 1_500;
  expect(await reach('长'.repeat(1_000))).toEqual([true, false]);
  expect(tasks.loadGenerationTasks().map(({ message }) => message?.length)).toEqual([1_000, 3]);
});
