/*
 * Tests the record of ordered films together with a list of tasks, both on storage in memory, and
 * how a new order is matched with earlier ones. `film` makes a fresh, open task unless told
 * otherwise, and `shop` joins the two lists so that a change of one tidies the other. The first
 * tests rest on one rule: a film comes back only while it isn't known to have ended and isn't too
 * old.
 */
import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../core/base/account-scope.ts';
import type { StoredGenerationTask } from '../core/base/stored-generation-task.ts';
import { memoryStorage } from '../core/tasks/store/memory-storage.fixture.ts';
import { storedTask } from '../core/tasks/store/stored-task.fixture.ts';
import { createTaskStore } from '../core/tasks/store/task-store.ts';
import { repetitionOf } from './motion/earlier-order.ts';
import { createPendingFilms } from './pending-films.ts';

// The pending list is stored under a key of the current account, so there has to be one before a
// test writes.
beforeEach(() => beginAccountScope({ actor_user_id: 7 }));

/**
 * The times are now, so that the film counts as fresh. `regenerateRequest` can't be left out: a
 * pending record without it makes the whole list unreadable.
 */
const film = (changes: Partial<StoredGenerationTask> = {}) =>
  storedTask({
    page: 'video',
    status: '提交任务',
    createdAt: new Date().toISOString(),
    updatedAt: new Date().toISOString(),
    regenerateRequest: { submitMethod: 'generation', payload: { prompt: '一' } },
    ...changes,
  });

/** Every change of the list of tasks tidies, as in the program. */
function shop() {
  const storage = memoryStorage();
  // `pending` is named here before it exists. That works because the callback runs on a change of
  // the list, by which time both have been made.
  const tasks = createTaskStore({ storage, now: Date.now, announce: () => pending.tidy('domestic') });
  const pending = createPendingFilms(storage, tasks);
  return { storage, tasks, pending };
}

test('a film that the list of tasks has lost comes back, and one that has ended doesn’t', () => {
  const { tasks, pending } = shop();
  pending.add(film({ id: 'lost' }));
  pending.add(film({ id: 'done' }));
  tasks.upsertGenerationTask(film({ id: 'done', status: '已完成' }));
  pending.tidy('domestic');
  // Takes the finished film out by hand. The tidy before has already forgotten it, so only `lost`
  // is left to come back.
  tasks.writeGenerationTasks(tasks.loadGenerationTasks().filter(({ id }) => id !== 'done'));
  pending.tidy('domestic');
  expect(tasks.loadGenerationTasks().map(({ id }) => id)).toEqual(['lost']);
});

test('a film that the list of tasks drops as soon as it has ended doesn’t come back either', () => {
  const { tasks, pending } = shop();
  // They were made before the clock was put back.
  const updatedAt = new Date(Date.now() + 3_600_000).toISOString();
  const others = Array.from({ length: 120 }, (_, place) => film({ id: `other-${place}`, status: '已完成', updatedAt }));
  tasks.upsertGenerationTasks(others);
  const made = film({ id: 'made', generationSubmissionState: 'unknown' });
  pending.add(made);
  tasks.upsertGenerationTask(made);
  // The 120 others are dated an hour ahead, so `made` is the oldest and leaves the list as it
  // ends. The tidy can learn of that end only from the dropped tasks.
  tasks.patchGenerationTask('made', { status: '已完成', taskId: 't1' });
  expect(tasks.loadGenerationTasks().filter(({ id }) => id === 'made')).toEqual([]);
});

test('a film that never ended leaves after a month, and doesn’t come back', () => {
  const { storage, tasks, pending } = shop();
  const createdAt = new Date(Date.now() - 31 * 86_400_000).toISOString();
  pending.add(film({ id: 'endless', createdAt, generationSubmissionState: 'unknown' }));
  // Nothing calls `tidy` in this test. Adding `new` announces a change, and that makes the record
  // forget the film of 31 days ago.
  tasks.upsertGenerationTask(film({ id: 'new' }));
  expect(tasks.loadGenerationTasks().map(({ id }) => id)).toEqual(['new']);
  expect([...storage.texts.values()].join()).not.toContain('endless');
});

test('nothing is ordered beside a damaged or full list, which stays as it is', () => {
  const { storage, pending } = shop();
  // One prompt of 300,000 characters stays within the limit of 512,000, and two go beyond it. So
  // `a` is taken and `b` is refused.
  const long = { submitMethod: 'generation', payload: { prompt: '长'.repeat(300_000) } } as const;
  pending.add(film({ id: 'a', regenerateRequest: long }));
  expect(() => pending.add(film({ id: 'b', regenerateRequest: long }))).toThrow('超过本地容量');
  const [key = ''] = [...storage.texts.keys()].filter((name) => name.includes('video.pending'));
  storage.setItem(key, '{damaged');
  expect(() => pending.add(film({ id: 'c' }))).toThrow('无法读取');
  expect(storage.getItem(key)).toBe('{damaged');
});

test.each<[what: string, task: Partial<StoredGenerationTask>, kind: string]>([
  ['is being made', { status: '生成中', taskId: 't1' }, 'running'],
  ['may have arrived', { status: '等待恢复', generationSubmissionState: 'unknown' }, 'running'],
  ['was refused', { status: '提交失败' }, 'again'],
  ['has failed', { status: '生成失败', taskId: 't1' }, 'new'],
  ['is done', { status: '已完成', taskId: 't1' }, 'new'],
])('an unchanged order that %s', (_what, task, kind) => {
  const tasks = [film({ details: { film: 'f', signature: 's' }, ...task })];
  const kindOf = (film: string, signature: string) => repetitionOf(tasks, { film, signature }).kind;
  // The same signature with another film is `new`: the signature doesn't count when the stored
  // task names a different film.
  expect([kindOf('f', 's'), kindOf('other', 's')]).toEqual([kind, 'new']);
  // The same files after another upload: only the very same request keeps its id.
  expect(kindOf('f', 'other')).toBe(kind === 'again' ? 'new' : kind);
});

test('an order that is under way counts before an earlier one that was written to since', () => {
  const ofOrder = (changes: Partial<StoredGenerationTask>) => film({ details: { signature: 's' }, ...changes });
  // The finished order stands first on purpose. A search that stopped at the first match would
  // answer `new`, and the film could be paid for twice.
  const tasks = [
    ofOrder({ id: 'first', status: '已完成', taskId: 't1' }),
    ofOrder({ id: 'second', status: '等待恢复', generationSubmissionState: 'unknown' }),
  ];
  expect(repetitionOf(tasks, { film: 'f', signature: 's' }).kind).toBe('running');
});
