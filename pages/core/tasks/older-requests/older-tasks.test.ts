/*
 * Drives runOlderTasks through whole presses and checks what endsOf makes of them. The helper
 * order starts a press and hands back its unfinished run, so that a test can answer, refuse, patch
 * or close requests while others wait. Replies stay open in waiting until the test gives them, and
 * tasks with a number are followed once pass has moved the clock. After a reply, settled lets the
 * pending work finish before records or counts are looked at. One table feeds endsOf directly,
 * without a press.
 */
import { beforeEach, expect, test } from 'vitest';
import type { OnBody } from '../../api/client/send.ts';
import { beginAccountScope } from '../../base/account-scope.ts';
import type { Fields } from '../../base/read-first.ts';
import { ApiRequestError } from '../../base/request-errors.ts';
import { movedClock, settled } from '../moved-clock.fixture.ts';
import { noFolder, savingHost } from '../saving/saving-host.fixture.ts';
import { pageStore } from '../store/memory-storage.fixture.ts';
import { createTaskStore } from '../store/task-store.ts';
import { newOlderTask } from './older-task.ts';
import { endsOf, type PressCounts, runOlderTasks } from './older-tasks.ts';

beforeEach(() => {
  // One test ends signed in as actor 8, so the account is set anew before each.
  beginAccountScope({ actor_user_id: 7 });
});

/** Orders so many pictures. The test answers the requests that have left, one after another. */
function order(count: number) {
  const { clock, pass } = movedClock();
  const tasks = createTaskStore({ storage: pageStore(), now: clock.now, announce: () => undefined });
  const waiting: { id: string; answer: (reply: unknown) => void; refuse: (error: unknown) => void }[] = [];
  const api = {
    submitGeneration: async (body: Fields, onBody?: OnBody) => {
      // onBody comes first: it writes the body into the record, and if it throws, the request
      // never gets into waiting.
      await onBody?.(body);
      return new Promise<unknown>((answer, refuse) => waiting.push({ id: String(body.id), answer, refuse }));
    },
    queryTask: async (id: string) => ({ status: 'completed', result_urls: [`https://img.example/${id}.png`] }),
  };
  const ids = Array.from({ length: count }, (_, index) => `white-${index + 1}-1766635506007-000000ff`);
  const own = { businessMode: 'domestic', page: 'white', workspace: '白底图', outputDir: 'D:\\out' } as const;
  const requests = ids.map((id) => ({ task: newOlderTask({ ...own, id }), body: { id } }));
  const counts: PressCounts[] = [];
  // Held in an object because the function given to savingHost reads it when called: a test can
  // change how later saves end during a run.
  const answers = { save: '' };
  const parts = {
    tasks,
    clock,
    ...savingHost(() => answers.save),
    keepPreviews: () => undefined,
    announceQuotaChange: () => undefined,
  };
  // Each call brings a copy of the counts, so earlier entries stay as they were and at(-1) is the
  // latest state.
  const onCount = (count: PressCounts) => counts.push(count);
  const run = runOlderTasks(api, requests, { atOnce: 3, onCount }, parts);
  // Closing a card takes its record out of the list, and that is what assertKept looks for before
  // a request leaves.
  const close = (id = '') => tasks.writeGenerationTasks(tasks.loadGenerationTasks().filter((task) => task.id !== id));
  const { loadGenerationTasks, patchGenerationTask: patch } = tasks;
  return { run, ids, waiting, pass, tasks: loadGenerationTasks, patch, close, counts, answers };
}

test('seven requests leave three at a time, are followed together, and stand each for itself', async () => {
  const { run, waiting, pass, tasks, counts } = order(7);
  // Nothing has been awaited yet: the records are written in the synchronous part of
  // runOlderTasks.
  expect(tasks()).toHaveLength(7);
  const sent: string[] = [];
  while (sent.length < 7) {
    await settled();
    expect(waiting.length).toBeLessThanOrEqual(3);
    const { id, answer, refuse } = waiting.shift() ?? {};
    sent.push(id ?? '');
    // A 402 is a refusal and ends as failed. A 502 leaves open whether the service has taken the
    // request, so that one ends as recover and isn't sent again. The other five get the numbers t1
    // and t4 to t7.
    if (sent.length === 2) refuse?.(new ApiRequestError(402, {}, '点数不足'));
    else if (sent.length === 3) refuse?.(new ApiRequestError(502, {}, ''));
    else answer?.({ task_id: `t${sent.length}` });
  }
  await settled();
  expect(new Set(sent).size).toBe(7);
  // The refused and the lost request count as answered too: 5 + 2 = 7. None is made yet, since
  // following waits for the clock.
  expect(counts.at(-1)).toMatchObject({ accepted: 5, answered: 7, made: 0 });
  expect(tasks().filter(({ status }) => status === '已完成')).toHaveLength(0);

  await pass(1_000);
  expect(endsOf(await run)).toMatchObject({ saved: 5, open: 1, failed: 1, reason: '点数不足' });
  expect(counts.at(-1)?.made).toBe(5);
});

test('the end of a press counts what was found, or has come into another folder, before the last picture', async () => {
  const { run, ids, waiting, pass, tasks, patch, answers } = order(4);
  await settled();
  // Losing the first request frees a place for the fourth, so waiting then holds the second, third
  // and fourth.
  waiting.shift()?.refuse(new ApiRequestError(502, {}, ''));
  await settled();
  // The run of this request has ended as recover, but endOf goes by the record first and counts it
  // as saved.
  patch(ids[0] ?? '', { status: '已完成' });
  answers.save = noFolder;
  // These replies bring finished pictures, so lastReply takes them as final without a query, and
  // the saves fail before the clock moves.
  for (const { answer } of waiting.splice(0, 2))
    answer({ status: 'completed', result_urls: ['https://img.example/1.png'] });
  await settled();
  expect(tasks().filter(({ status }) => status === '保存失败')).toHaveLength(2);
  patch(ids[1] ?? '', { status: '已完成' });
  waiting[0]?.answer({ task_id: 't' });
  await settled();
  await pass(1_000);
  // The first and second count as saved by their records. The third and fourth have failed, as
  // answers.save still holds noFolder when the fourth gets its picture.
  expect(endsOf(await run)).toMatchObject({ saved: 2, open: 0, failed: 2 });
});

// The status names no end here, so endOf turns to the outcome. With recover, a number in the
// record means that the task can be followed, and it stays open; without one, the reason makes it
// a failure. A failed outcome keeps its reason whatever the number.
test.each([
  ['recover', '', { failed: 1, reason: '请保留任务编号' }],
  ['recover', 't1', { open: 1, failed: 0 }],
  ['failed', 't1', { failed: 1, reason: '请保留任务编号' }],
] as const)(
  'what a full list of tasks could not take down (%s) once its record has the task "%s"',
  (state, taskId, ends) => {
    const record = { status: '生成中', taskId } as const;
    expect(endsOf([{ id: 'order', state, reason: '请保留任务编号', record }])).toMatchObject(ends);
  },
);

test('what waits for its turn stays here once another account has signed in', async () => {
  const { run, waiting } = order(5);
  await settled();
  // Three requests have left by now. The two that wait meet the account check in send and end as
  // abandoned without a call of runOlderTask.
  beginAccountScope({ actor_user_id: 8 });
  for (const { answer } of waiting) answer({ task_id: 't' });
  // The length is read after the run has ended. The loop took nothing out of waiting, so 3 means
  // that no further request has left.
  expect([endsOf(await run), waiting.length]).toEqual([undefined, 3]);
});

test('what the seller closes before its turn has come is never sent', async () => {
  const { run, ids, waiting, pass, tasks, close, counts } = order(5);
  await settled();
  close(ids[4]);
  // Five rounds for four replies: the closed request never gets into waiting, so the last shift
  // finds nothing.
  for (let sent = 0; sent < 5; sent += 1) {
    waiting.shift()?.answer({ task_id: `t${sent}` });
    await settled();
  }
  await pass(1_000);
  expect(endsOf(await run)).toMatchObject({ saved: 4, failed: 1, reason: '任务卡片已关闭，本次未提交' });
  // Noting the failure must not bring the closed record back into the list.
  expect(tasks().map(({ id }) => id)).not.toContain(ids[4]);
  expect(counts.at(-1)).toMatchObject({ accepted: 4, answered: 5 });
});

test('more requests than the list of tasks can hold are refused before anything leaves', async () => {
  // An empty list has no room for 121 records. The check comes before upsertGenerationTasks, so no
  // record is left behind either.
  const { run, waiting, tasks } = order(121);
  await expect(run).rejects.toThrow('进行中的任务过多');
  expect([waiting, tasks()]).toEqual([[], []]);
});
