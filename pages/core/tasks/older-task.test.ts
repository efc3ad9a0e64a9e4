/*
 * Checks `runOlderTask` from the first record to the saved files, against a real task store in
 * memory and a service that answers as each test wants. `run` does the work for every test: it
 * builds store, clock, service and saving host afresh, runs one request, and returns the outcome
 * together with what was stored, sent and saved. Two values are caught midway, because the final
 * record no longer shows them: the record at the moment of sending, and its status when saving
 * begins.
 */
import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../base/account-scope.ts';
import type { Fields } from '../base/read-first.ts';
import { ApiRequestError, transportError } from '../base/request-errors.ts';
import { newOlderTask, type OlderTask, runOlderTask } from './older-task.ts';
import type { ResultsToSave } from './saving/save-results.ts';
import { savingHost } from './saving/saving-host.fixture.ts';
import { memoryStorage } from './store/memory-storage.fixture.ts';
import { createTaskStore } from './store/task-store.ts';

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

// The last test signs in user 8, so each test has to start from user 7 again.
beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
});

/** Runs a request to which the service gives this answer; the reply to every query is a finished task. */
async function run(answer: () => unknown, changes: Partial<OlderTask> = {}) {
  // Moves only when somebody pauses, so waiting between queries costs no real time.
  let time = Date.now();
  const clock = {
    now: () => time,
    async pause(ms: number) {
      time += ms;
    },
  };
  const tasks = createTaskStore({ storage: memoryStorage(), now: clock.now, announce: () => undefined });
  // The store is new in each run and holds a single record, so the first one is the right one.
  const stored = () => tasks.loadGenerationTasks()[0];
  const host = savingHost();
  const sentWith: unknown[] = [];
  let statusWhileSaving: string | undefined;
  const api = {
    async submitGeneration(body: Fields, onBody?: (body: Fields) => void) {
      // Must come before the line below: it is this call that makes the run write the body into
      // the record.
      onBody?.(body);
      sentWith.push([stored()?.generationSubmissionState, stored()?.regenerateRequest?.payload]);
      return answer();
    },
    queryTask: async () => ({ status: 'completed', result_urls: [image], charged_points: 2 }),
  };
  const parts = {
    tasks,
    clock,
    save(files: ResultsToSave) {
      statusWhileSaving = stored()?.status;
      return host.save(files);
    },
    keepPreviews: () => undefined,
    announceQuotaChange: () => undefined,
  };
  // `changes` comes last and can replace the record, the body or the words.
  const outcome = await runOlderTask(api, { task: record, body: { client_request_id: id }, ...changes }, parts);
  return { outcome, stored: stored(), saved: host.saveGeneratedImages.mock.calls.flat(), sentWith, statusWhileSaving };
}

test('a request stands in its record before it leaves, and its pictures land where the record says', async () => {
  const { stored, saved, sentWith, statusWhileSaving } = await run(() => ({ task_id: 't1' }));
  // One entry means one sending. The state was already `unknown` then, so a crash from here on
  // leaves a record that has to be looked up.
  expect(sentWith).toEqual([['unknown', { client_request_id: id }]]);
  expect(saved).toMatchObject([{ images: [image], outputDir: 'D:\\红帆布鞋', ...record.saveAs, onlyOnce: true }]);
  expect(stored).toMatchObject({
    taskId: 't1',
    status: '已完成',
    chargedPoints: '2',
    progress: 100,
  });
  expect(stored?.generationSubmissionState).toBeUndefined();
  // What died then is taken for left behind, and saved by the sweep.
  expect(statusWhileSaving).toBe('保存中');
});

/**
 * 402 and 429 say that the request was turned down, and the record ends as failed. After 502
 * nobody knows whether it was taken, so the record waits for recovery.
 */
const refuse = (status: number) => () => {
  throw new ApiRequestError(status, {}, '点数不足');
};
/**
 * Fails while the body is being made, before `submitGeneration` is called.
 */
const noUpload = { body: () => Promise.reject(new Error('素材上传失败')) };

// In none of these cases may a file be saved, which is checked for every row below.
test.each<[what: string, answer: () => unknown, changes: Partial<OlderTask>, after: object]>([
  ['a refusal', refuse(402), {}, { status: '提交失败', message: '点数不足', chargedPoints: '0' }],
  ['too many requests', refuse(429), {}, { status: '提交失败', message: '点数不足' }],
  ['an upload that fails', () => undefined, noUpload, { status: '提交失败', message: '素材上传失败' }],
  ['a lost reply', refuse(502), {}, { status: '等待恢复', generationSubmissionState: 'unknown' }],
  [
    'words of its page',
    () => {
      throw transportError('network_error');
    },
    { words: { recovering: () => ({ progress: 85 }) } },
    { status: '等待恢复', progress: 85 },
  ],
])('after %s the record says so', async (_, answer, changes, after) => {
  const { stored, saved } = await run(answer, changes);
  expect(stored).toMatchObject(after);
  expect(saved).toEqual([]);
});

test('a task that was left is followed and saved, and never sent again', async () => {
  // Would end the run as failed if a body were asked for, so the expected ends also prove that
  // none was.
  const sending = { body: () => Promise.reject(new Error('sent again')) };
  const left = await run(() => undefined, { task: { ...record, taskId: 't1', status: '生成中' }, ...sending });
  expect([left.sentWith, left.stored?.status, left.saved.length]).toEqual([[], '已完成', 1]);
  // The record is no longer running, so the run counts as done without saving its picture a second
  // time.
  const saved = await run(() => undefined, { task: { ...record, taskId: 't1', status: '已完成' }, ...sending });
  expect([saved.outcome.state, saved.saved]).toEqual(['done', []]);
});

test('nothing leaves once another account has signed in', async () => {
  const body = async () => {
    // The account changes while the body is being made, the last moment before the request would
    // leave.
    beginAccountScope({ actor_user_id: 8 });
    return {};
  };
  const { outcome, sentWith } = await run(() => undefined, { body });
  expect([outcome.state, sentWith]).toEqual(['abandoned', []]);
});
