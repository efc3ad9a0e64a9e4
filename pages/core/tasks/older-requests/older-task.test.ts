/*
 * Plays whole runs of runOlderTask against scripted answers, an in-memory task store and a clock
 * moved by hand, and checks the outcome, the record left behind, the order of events and the
 * pictures handed over for saving. A run puts its answers into a list that sending and querying
 * draw from alike, and notes each event with the record's status at that moment. The store and the
 * time are made anew before each test, so two runs within one test share a record. Claims on tasks
 * live in one set outside the store, so each run ends by checking that it is empty.
 */
import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../../base/account-scope.ts';
import type { Fields } from '../../base/read-first.ts';
import { Refusal } from '../../base/refusal.ts';
import { ApiRequestError, TaskQueryRecoveryError, transportError } from '../../base/request-errors.ts';
import { acquireBatchPollTask, activeBatchPollTaskIds, releaseBatchPollTask } from '../poll-claims.ts';
import { savingHost, takeAllTurns } from '../saving/saving-host.fixture.ts';
import { memoryStorage } from '../store/memory-storage.fixture.ts';
import { createTaskStore, type TaskStore } from '../store/task-store.ts';
import { newOlderTask, type OlderTask, runOlderTask } from './older-task.ts';

const id = 'domestic-package-main-1766635506007-000000ff';
const image = 'https://img.example/1.png';
const record = newOlderTask({
  id,
  businessMode: 'domestic',
  page: 'product_package',
  workspace: '主图',
  outputDir: 'D:\\红帆布鞋',
  saveAs: { baseName: 'domestic_package_main', subDirs: ['主图'] },
});
const running = { task_id: 't1', status: 'processing', estimated_points: '2' };
const done = { task_id: 't1', status: 'completed', result_urls: [image], charged_points: 2 };

let time: number;
let tasks: TaskStore;
const clock = {
  now: () => time,
  async pause(ms: number) {
    // Waiting costs no real time: polling through twenty minutes only adds up numbers here.
    time += ms;
  },
};
const stored = () => tasks.loadGenerationTasks()[0];

beforeEach(() => {
  // One test signs in as account 8, so the account has to be set again each time, before the store
  // is created.
  beginAccountScope({ actor_user_id: 7 });
  time = Date.now();
  tasks = createTaskStore({ storage: memoryStorage(), now: clock.now, announce: () => undefined });
});

/**
 * Runs a request that is answered in turn, the last answer again and again. Notes what happened in which order, with what
 * the record said then and which tasks were kept from other loops.
 */
async function run(answers: unknown[], changes: Partial<OlderTask> = {}) {
  const events: string[] = [];
  const note = (event: string) => events.push(`${event}, ${stored()?.status}, held: ${[...activeBatchPollTaskIds]}`);
  const answer = () => {
    // Sending takes the first answer and queries take the next ones. With [running, done] the
    // request gets running, the first query gets done, and so would any later one, since the last
    // entry is never shifted out.
    const next = answers.length > 1 ? answers.shift() : answers[0];
    // An Error in the list is thrown instead of returned, so one script can mix replies with
    // refusals and lost connections.
    if (next instanceof Error) throw next;
    return next;
  };
  const host = savingHost();
  const sentWith: unknown[] = [];
  const api = {
    async submitGeneration(body: Fields, onBody?: (body: Fields) => void) {
      // Awaited before the event is noted, so that whatever the caller writes to the record about
      // the body is there by the time the request counts as sent.
      await onBody?.(body);
      note('send');
      // Read at the moment of sending, because the submission state is cleared once the service
      // has named a task.
      sentWith.push([stored()?.generationSubmissionState, stored()?.regenerateRequest?.payload]);
      return answer();
    },
    async queryTask() {
      note('query');
      return answer();
    },
  };
  const save: typeof host.save = (files) => {
    note('save');
    return host.save(files);
  };
  const parts = { tasks, clock, save, keepPreviews: () => undefined, announceQuotaChange: () => undefined };
  // The changes come last, so a test can replace the task or the body as well as add hooks.
  const outcome = await runOlderTask(api, { task: record, body: { client_request_id: id }, ...changes }, parts);
  expect([...activeBatchPollTaskIds]).toEqual([]);
  return { outcome, events, stored: stored(), saved: host.saveGeneratedImages.mock.calls.flat(), sentWith };
}

test('a request stands in its record before it leaves, and its pictures land where the record says', async () => {
  const { stored, saved, sentWith } = await run([running, done]);
  // 'unknown' matters here: the sweep looks such a request up by the client_request_id in its
  // payload, whereas a record left at 'unconfirmed' is ended as never sent.
  expect(sentWith).toEqual([['unknown', { client_request_id: id }]]);
  expect(saved).toMatchObject([{ images: [image], outputDir: 'D:\\红帆布鞋', ...record.saveAs, onlyOnce: true }]);
  expect(stored).toMatchObject({ taskId: 't1', status: '已完成', chargedPoints: '2', progress: 100 });
  expect(stored?.generationSubmissionState).toBeUndefined();
});

test('no other loop follows the task until it is saved', async () => {
  const { outcome, events } = await run([running, running, done]);
  expect(outcome).toMatchObject({ state: 'done', submitted: { taskId: 't1', estimatedPoints: '2' } });
  // The claim moves from the record's id to the task's number once that is known. The sweep builds
  // its key the same way, number first and id otherwise, so it is kept out in both phases.
  expect(events).toEqual([
    `send, 上传素材, held: ${id}`,
    'query, 生成中, held: t1',
    'query, 生成中, held: t1',
    // What died then is taken for left behind, and saved by the sweep.
    'save, 保存中, held: t1',
  ]);
});

test('a task that the service looks at by hand is still being made, whatever it says about it', async () => {
  const review = { ...running, status: 'submit_outcome_unknown', message: '提交超时，等待人工核对' };
  const { outcome, events, saved } = await run([
    running,
    review,
    { ...review, status: 'awaiting_manual_review' },
    done,
  ]);
  expect(outcome.state).toBe('done');
  expect(events.filter((event) => event.startsWith('query'))).toEqual(Array(3).fill('query, 生成中, held: t1'));
  expect(saved).toHaveLength(1);
});

test('a task that another loop follows is left to it when that one brings it to its end', async () => {
  const { events, saved } = await run([running, done], {
    onAnswered() {
      acquireBatchPollTask('t1');
      setTimeout(() => {
        // The record is ended before the claim is released, so whoever gets the claim next finds
        // nothing left to do.
        tasks.patchGenerationTask(id, { status: '已完成' });
        releaseBatchPollTask('t1');
      });
    },
  });
  expect([events, saved]).toEqual([[`send, 上传素材, held: ${id}`], []]);
});

const refused = (status: number, payload: unknown = {}) => new ApiRequestError(status, payload, '点数不足');
const lostConnection = transportError('network_error');
const neverLeft = transportError('network_error', { neverLeft: true });
const open = { status: '等待恢复', message: '提交状态同步中' };
const noUpload = { body: () => Promise.reject(new Error('素材上传失败')) };
const noConnection = { body: () => Promise.reject(lostConnection) };

// What decides is whether the service may have the request. A 402 or 429 is a clear no and ends as
// failed; a 504 or a lost connection leaves it open and ends as recover. The same lost connection
// while the body is still being prepared is a failure, as nothing was sent.
test.each<[what: string, answers: unknown[], changes: Partial<OlderTask>, state: string, after: object]>([
  ['a refusal', [refused(402)], {}, 'failed', { status: '提交失败', message: '点数不足', chargedPoints: '0' }],
  ['too many requests', [refused(429)], {}, 'failed', { status: '提交失败', message: '点数不足' }],
  ['a refusal inside a reply', [refused(200, { code: 1001 })], {}, 'failed', { message: '点数不足' }],
  ['an upload that fails', [], noUpload, 'failed', { status: '提交失败', message: '素材上传失败' }],
  ['a connection lost before it has left', [], noConnection, 'failed', { status: '提交失败' }],
  ['a request that never left', [neverLeft], {}, 'failed', { status: '提交失败', chargedPoints: '0' }],
  ['a failed task', [{ ...running, status: 'failed', message: '图片违规' }], {}, 'failed', { message: '图片违规' }],
  ['a lost connection', [lostConnection], {}, 'recover', { ...open, generationSubmissionState: 'unknown' }],
  ['a gateway that gave up', [refused(504)], {}, 'recover', { ...open, generationSubmissionState: 'unknown' }],
  ['a reply that can not be read', [refused(200, { code: 'invalid_json' })], {}, 'recover', open],
  ['an answer that the page can not accept', [new Refusal('任务响应不完整')], {}, 'recover', open],
  ['twenty minutes', [running], {}, 'recover', { status: '等待恢复', message: '处理超时，结果将自动更新' }],
  ['a task without a number', [{ status: 'processing' }], {}, 'recover', open],
  [
    'words of its page',
    [lostConnection],
    { words: { recovering: () => ({ progress: 85 }) } },
    'recover',
    { status: '等待恢复', progress: 85 },
  ],
])('after %s the record says so', async (_, answers, changes, state, after) => {
  const { outcome, stored, saved } = await run(answers, changes);
  expect([outcome.state, saved]).toEqual([state, []]);
  expect(stored).toMatchObject(after);
});

const closeCard = async () => {
  // The card goes while the body is being prepared. A usable body is returned all the same, so
  // only the missing record can stop the sending.
  tasks.closeGenerationTask(id);
  return {};
};

test.each<[what: string, upload: () => Promise<Fields>, sentCount: number, after: object | undefined]>([
  ['is over', async () => ({}), 1, { status: '已完成' }],
  ['has failed', noUpload.body, 0, { status: '提交失败', message: '素材上传失败' }],
  ['is over, and whose card was closed', closeCard, 0, undefined],
])('a request whose upload %s after a weekend says and does the same as any other', async (_, upload, count, after) => {
  const body = () => {
    // Three days pass during the upload. A limit of twenty minutes counted from before it would
    // have run out, yet the request must still be sent and followed to its end.
    time += 3 * 86_400_000;
    return upload();
  };
  const { sentWith, stored } = await run([running, done], { body });
  expect(sentWith).toHaveLength(count);
  if (after) expect(stored).toMatchObject(after);
  else expect(stored).toBeUndefined();
});

test.each([
  ['are still missing', new TaskQueryRecoveryError('t1', '结果同步中'), '结果同步中'],
  ['can not be cut or saved', new Refusal('结果下载失败'), '结果下载失败'],
])('results that %s are waited for elsewhere', async (_, failure, message) => {
  // The pictures exist at the service by now, so even a Refusal from finish leads to recover and
  // not to failed.
  const { outcome } = await run([running, done], { finish: () => Promise.reject(failure) });
  expect(outcome).toMatchObject({ state: 'recover', error: { message }, submitted: { taskId: 't1' } });
});

test('a picture that is made and not named yet is waited for elsewhere, from that moment on', async () => {
  const firstSaid = new Date(time - 60_000).toISOString();
  const made = { ...running, status: 'completed' };
  const first = await run([made]);
  expect(first).toMatchObject({ outcome: { state: 'recover' }, stored: { status: '等待恢复', message: '结果同步中' } });
  // A missing time parses to NaN, which fails this comparison too.
  expect(Date.parse(first.stored?.resultsLateSince ?? '')).toBeGreaterThanOrEqual(Date.parse(firstSaid));
  // Sets the time back by a minute. The second run meets the same state again and must keep this
  // earlier moment instead of writing its own.
  tasks.patchGenerationTask(id, { resultsLateSince: firstSaid });
  expect((await run([made])).stored?.resultsLateSince).toBe(firstSaid);
});

test.each([
  [60_000, image],
  [600_000, 'https://img.example/1.png?signed=anew'],
])('after %i ms of waiting for their turn pictures are fetched from %s', async (ms, address) => {
  const end = takeAllTurns();
  const running = run([done, { ...done, result_urls: ['https://img.example/1.png?signed=anew'] }]);
  // The time may move only once the run is waiting for its turn, or the wait would not count as
  // one. The local running is the promise of this run, not the reply of that name above.
  await expect.poll(() => stored()?.status).toBe('保存中');
  time += ms;
  end();
  expect((await running).saved).toMatchObject([{ images: [address] }]);
});

test('a task that was left is followed and saved, and never sent again', async () => {
  const sending = { body: () => Promise.reject(new Error('sent again')) };
  const left = await run([done], { task: { ...record, taskId: 't1', status: '生成中' }, ...sending });
  expect([left.sentWith, left.stored?.status, left.saved.length]).toEqual([[], '已完成', 1]);
  // The record passed in here has no number; that the task is done stands only in the store.
  // Trying to prepare a body would reject, so a result of done shows that nothing was sent again.
  const saved = await run([done], sending);
  expect([saved.outcome.state, saved.saved]).toEqual(['done', []]);
});

/** Another account signs in while this is waited for. */
const changeAccount = async () => {
  // The account changes in the middle of an await, and a good body or reply still comes back, so
  // only a check of the account after the wait can end the run.
  beginAccountScope({ actor_user_id: 8 });
  return running;
};

test.each([
  ['nothing leaves', { body: changeAccount }],
  ['nothing is written', { submit: changeAccount }],
])('%s once another account has signed in', async (_, changes) => {
  const steps: string[] = [];
  const { outcome, sentWith } = await run([running], { ...changes, onStep: (step) => steps.push(step) });
  // No step is reported either: a page must not hear of progress that belongs to the account
  // before.
  expect([outcome, sentWith, steps]).toEqual([{ state: 'abandoned' }, [], []]);
});
