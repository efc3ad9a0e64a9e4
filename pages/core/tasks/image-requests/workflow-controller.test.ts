/*
 * Runs the image workflow from the seller's side, against a scripted service, storage, saving and
 * clock. Each test gets a fresh started page, sets how the service or the disk answers, presses,
 * lets time pass and then reads the view, the list of tasks, the ledger and the lists of what was
 * sent and saved. The answers can be replaced in the middle of a test, and time moves only through
 * pass, so the order of these steps is the scenario itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { beginAccountScope } from '../../base/account-scope.ts';
import { Refusal } from '../../base/refusal.ts';
import { ApiRequestError, transportError } from '../../base/request-errors.ts';
import { buildGenerationV2Body } from '../../contracts/generation-v2/request/canonical-body.ts';
import { acquireBatchPollTask, releaseBatchPollTask } from '../poll-claims.ts';
import type { ResultsToSave } from '../saving/save-results.ts';
import { noDownload, noFolder, savingHost, sellerWhoChooses } from '../saving/saving-host.fixture.ts';
import { pageStore } from '../store/memory-storage.fixture.ts';
import { createTaskStore } from '../store/task-store.ts';
import { requeryDelayMs } from './follow-up.ts';
import { imageService, lookupAnswer, taskReply } from './image-service.fixture.ts';
import { createImageRecoveryLedger } from './ledger.ts';
import { unsentOfDraft } from './pending-request.ts';
import { posterRequests, posterWorkflow } from './poster-requests.fixture.ts';
import { createImageWorkflow } from './workflow-controller.ts';

const session = { access_token: 't', actor_user_id: 7 };

/** A poster page without a page, on a clock that moves only when it is told to. */
function posterPage() {
  const account = beginAccountScope(session);
  const service = imageService();
  const storage = pageStore();
  const saved: ResultsToSave[] = [];
  // An empty string from save means that the picture was saved, any other text is the reason why
  // not. The promise in saving holds back each try that reads it until it resolves.
  const answers = { save: (_image: string, _folder: string) => '', saving: Promise.resolve() };
  // Every pause of the workflow waits here with the time at which it is due; nothing but pass lets
  // it go on.
  const waiting = new Set<{ until: number; go: () => void }>();
  let time = Date.now();
  const clock = {
    now: () => time,
    pause: (ms: number) => new Promise<void>((go) => waiting.add({ until: time + ms, go })),
  };
  // The answer is looked up at each call, so a test can replace answers.save after the workflow
  // has been created.
  const host = savingHost((image, _, folder) => answers.save(image, folder));
  // Results are noted before the wait, so saved counts tries to save, including those that fail or
  // are still held back.
  const save = async (results: ResultsToSave) => {
    saved.push(results);
    await answers.saving;
    return host.save(results);
  };
  const options = posterWorkflow(service.api, session);
  const tasks = createTaskStore({ storage, now: clock.now, announce: () => {} });
  const ledger = createImageRecoveryLedger(storage);
  const workflow = createImageWorkflow({
    account,
    settings: options,
    // The workflow gets the same object that the tests change, which is how a later change of
    // keepsUnsent or prepareResult reaches it.
    options: () => options,
    parts: {
      ledger,
      tasks,
      clock,
      save,
      canSave: () => true,
      keepPreviews: () => {},
      announceQuotaChange: () => {},
    },
  });
  workflow.start();
  return {
    account,
    service,
    saved,
    answers,
    options,
    storage,
    ledger,
    tasks,
    workflow,
    ...workflow.operations,
    view: workflow.view,
    /** What a later start would find. */
    ledgerIds: () =>
      createImageRecoveryLedger(storage)
        .readImageRecoveryLedger('domestic', account, options.pendingWorkflow)
        .map(({ id }) => id),
    // Each press uses the same draft key, so a second one is a press for the same draft. Tests
    // that need an independent order call beginQuote with another key.
    press: (count = 1) =>
      workflow.operations.beginQuote(async () => posterRequests(count, '/out'), { draftKey: 'draft' }),
    /** Lets time pass, and then everything happen that was due. */
    async pass(ms: number) {
      // The time moves in one step before any pause ends. A pause that begins as a consequence is
      // therefore counted from the new time and needs another pass: 60 s at once are one look, not
      // twenty looks of 3 s.
      time += ms;
      for (const pause of waiting) {
        if (pause.until > time) continue;
        waiting.delete(pause);
        pause.go();
      }
      // This is a real timer, not the page's clock. The promise callbacks that are ready run
      // before it fires, so the caller finds their effects done.
      await new Promise((resolve) => setTimeout(resolve));
    },
  };
}

let page: ReturnType<typeof posterPage>;
beforeEach(() => {
  page = posterPage();
});
// A workflow that isn't stopped could go on working beside the page of the next test.
afterEach(() => page.workflow.stop());

/** What the seller does with cards on the wall. */
const close = (...ids: string[]) =>
  page.tasks.writeGenerationTasks(page.tasks.loadGenerationTasks().filter(({ id }) => !ids.includes(id)));

// The rows fit a wait of 3 s that doubles with each failure after the first and ends at 300 s: 4
// failures give 24 s, and 8 would give 384 s but get 300. From 900 s on, no wait is shorter than
// 60 s, which lifts the 48 s of 5 failures to 60 and leaves the 96 s of 6 as they are.
test.each([
  [0, 0, 3],
  [1, 0, 3],
  [4, 0, 24],
  [5, 900, 60],
  [6, 900, 96],
  [7, 0, 192],
  [8, 0, 300],
  [50, 900, 300],
  [0, 899, 3],
  [0, 900, 60],
])('after %i failures in a row and %i s the next look comes in %i s', (failures, seconds, delay) => {
  expect(requeryDelayMs(failures, seconds * 1000)).toBe(delay * 1000);
});

test('what the service offers is asked for again after a lost connection', async () => {
  const { api } = page.service;
  const { getGenerationV2Capabilities: read } = api;
  api.getGenerationV2Capabilities = () => Promise.reject(new ApiRequestError(502, {}, ''));
  // The failed read is reported as false and doesn't reject, so a page can call this without
  // catching.
  expect(await page.refreshCapability()).toBe(false);
  api.getGenerationV2Capabilities = read;
  // Nobody asks again here; the workflow's own retry has to come due within these 30 s.
  await page.pass(30_000);
  expect(page.view().capability.available).toBe(true);
});

test('a picture is sent for, saved and remembered', async () => {
  await page.press();
  // No time has to pass between the press and the saved picture; this only lets the outstanding
  // work finish.
  await page.pass(0);
  expect(page.view()).toMatchObject({ pending: [], busy: false, message: '已自动保存 1 张图片' });
  expect(page.tasks.loadGenerationTasks()).toMatchObject([
    {
      status: '已完成',
      chargedPoints: '1.5',
      details: { 保存目录: '/out', 已保存路径: `/out\\${page.service.sent[0]}_0.png` },
    },
  ]);
  // A save that the program starts by itself carries onlyOnce. Saving again at the seller's wish
  // goes without it, as a later test shows.
  expect(page.saved).toMatchObject([{ outputDir: '/out', onlyOnce: true }]);
});

test('the same said of lost requests is news as the answer to a press', async () => {
  // A network error without neverLeft leaves open whether the request arrived, so it is looked up
  // and not sent a second time.
  page.service.answers.submit = () => Promise.reject(transportError('network_error'));
  page.service.answers.lookup = (id) => lookupAnswer(id, 'not_found');
  await page.press(2);
  // The place tells a new message from an old one with the same words: it grows when something is
  // news and stays when a later look only repeats it. The second pass lets what the first one has
  // set off come to its end.
  const placeAfter = async (ms: number) => {
    await page.pass(ms);
    await page.pass(0);
    expect(page.view().message).toBe('暂未查到原请求，稍后自动查询；不会重复提交');
    return page.view().place;
  };
  const first = await placeAfter(3_000);
  expect(await placeAfter(6_000)).toBe(first);
  // Both requests are selected, so the following press asks about each of them and its answer
  // counts as news.
  for (const task of page.tasks.loadGenerationTasks()) page.selectTask(task);
  await page.saveSelected();
  expect(await placeAfter(0)).toBeGreaterThan(first);
});

test('what is told again and again of lost requests replaces nothing newer, and answers whoever asks', async () => {
  const lost = '暂未查到原请求，稍后自动查询；不会重复提交';
  // The first pass finishes what is outstanding, the second makes the waiting looks due, and the
  // third completes what they started.
  const later = async () => {
    for (const ms of [0, 60_000, 0]) await page.pass(ms);
    return page.view().message;
  };
  page.service.answers.submit = () => Promise.reject(transportError('network_error'));
  page.service.answers.lookup = (id) => lookupAnswer(id, 'not_found');
  await page.press(2);
  expect(await later()).toBe(lost);
  expect(await later()).toBe(lost);
  page.service.answers.submit = (id) => taskReply(id, 'running');
  // Another draft key keeps the two lost requests from holding up this order. Its success is the
  // newer message that their repeated looks must not replace.
  await page.beginQuote(async () => posterRequests(1, '/out', 'other'), { draftKey: 'other' });
  expect(await later()).toBe('已自动保存 1 张图片');
  expect(await later()).toBe('已自动保存 1 张图片');
  // Here the seller asks, so the old words are an answer and may replace the message of success.
  await page.recoverPending();
  expect(await later()).toBe(lost);
});

test('each picture of a press that fails is news, also with the same words', async () => {
  let failed = 0;
  // The variable is read at every query: with failed at 2, the first two requests sent have failed
  // and the third is still running.
  page.service.answers.query = (id) => taskReply(id, page.service.sent.indexOf(id) < failed ? 'failed' : 'running');
  await page.press(3);
  let { place } = page.view();
  // The loop counts with the outer variable, so each round lets exactly one more picture fail. The
  // words stay the same, and only the growing place shows that there is news.
  for (failed = 1; failed <= 3; failed += 1) {
    for (const ms of [0, 3_000, 0]) await page.pass(ms);
    expect(page.view()).toMatchObject({ hasFailed: true, message: '生成失败' });
    expect(page.view().place).toBeGreaterThan(place);
    place = page.view().place;
  }
});

test('that a picture can’t be saved is read again once the others of its press are saved, until the next press', async () => {
  const later = async () => {
    for (const ms of [0, 60_000, 0]) await page.pass(ms);
    return page.view().message;
  };
  // The id of the first request also appears in the address of its picture, so one test serves for
  // both the query and the save.
  const isFirst = (text: string) => text.includes(page.service.sent[0] ?? '');
  page.answers.save = (image) => (isFirst(image) ? noDownload : '');
  page.service.answers.query = (id) => taskReply(id, isFirst(id) ? 'completed' : 'running');
  await page.press(2);
  expect(await later()).toBe(noDownload);
  // The second picture is now finished and saved. Its success may be told in between, but the
  // trouble of the first is still open and has to be readable again afterwards.
  page.service.answers.query = (id) => taskReply(id, 'completed');
  await later();
  expect(await later()).toBe(noDownload);
  // The next press takes over the message, although the first picture still can't be saved.
  await page.beginQuote(async () => posterRequests(1, '/out', 'other'), { draftKey: 'other' });
  await later();
  expect(await later()).toBe('已自动保存 1 张图片');
});

test('what could not be saved is saved later, without generating it again', async () => {
  page.answers.save = () => '磁盘空间不足';
  await page.press();
  await page.pass(0);
  expect(page.view()).toMatchObject({
    pending: [{ status: '保存失败', message: '磁盘空间不足，请清理空间或重新选择目录' }],
  });
  page.answers.save = () => '';
  // Any query would now fail, so the second try can only succeed from the receipt stored with the
  // request.
  page.service.answers.query = () => Promise.reject(new Error('the stored receipt says it all'));
  await page.pass(3_000);
  expect(page.view().pending).toEqual([]);
  // Two tries to save stand against one request sent: the retry must not cost a second generation.
  expect([page.saved.length, page.service.sent.length]).toEqual([2, 1]);
});

test('a picture whose address has expired before it could be saved comes from its new one', async () => {
  // Only the renewed address can be downloaded, so repeating the save with the stored one never
  // succeeds; the service has to be asked for the result again.
  page.answers.save = (image) => (image.includes('renewed') ? '' : '资源下载失败，可重新保存');
  await page.press();
  await page.pass(0);
  page.service.answers.query = (id) =>
    taskReply(id, 'completed', { data: { status: 2, result_urls: ['https://media.example/renewed.png'] } });
  await page.pass(3_000);
  await page.pass(6_000);
  expect(page.view()).toMatchObject({ pending: [], message: '已自动保存 1 张图片' });
  expect(page.service.sent).toHaveLength(1);
});

test('an accepted request that found no room in the ledger is followed once there is some', async () => {
  const { room } = page.storage;
  page.service.answers.submit = (id) => {
    // The storage fills up only while the request is on its way. It could thus still be written
    // down before it left, and what fails is the record of its acceptance.
    page.storage.room = 0;
    return taskReply(id, 'running');
  };
  await page.press();
  // The seller is told that the service has the task although the local record failed; otherwise a
  // new order would seem the obvious thing to do.
  expect(page.view().message).toContain('任务已受理，但本地记录保存失败');
  page.storage.room = room;
  await page.pass(3_000);
  expect(page.view().pending).toEqual([]);
  expect([page.saved.length, page.service.sent.length]).toEqual([1, 1]);
});

test('a saved picture whose task could not be recorded is not saved again', async () => {
  const { upsertGenerationTasks } = page.tasks;
  let isFull = true;
  // While isFull is set, writing a finished task returns true but stores nothing. The return value
  // alone thus doesn't prove that the task was recorded.
  page.tasks.upsertGenerationTasks = (tasks) =>
    (isFull && tasks[0]?.status === '已完成') || upsertGenerationTasks(tasks);
  await page.press();
  await page.pass(0);
  expect(page.view().pending).toMatchObject([{ status: '保存失败' }]);
  isFull = false;
  await page.pass(3_000);
  expect(page.view()).toMatchObject({ pending: [], message: '已自动保存 1 张图片' });
  // The second round only makes up for the missing record; the files themselves are not written
  // again.
  expect(page.saved).toHaveLength(1);
});

test('a request that is older than the list of tasks keeps anything is closed all the same', async () => {
  page.service.answers.submit = () => Promise.reject(transportError('network_error'));
  await page.press();
  // After 31 days the list no longer keeps a task of that age, so the finished one can't be found
  // there. The request must still leave the ledger, or it would be followed and saved again
  // without end.
  await page.pass(31 * 86_400_000);
  expect(page.view()).toMatchObject({ pending: [], message: '已自动保存 1 张图片' });
  expect([page.saved.length, page.tasks.loadGenerationTasks()]).toEqual([1, []]);
});

test('while the history page follows a task, this one waits for its turn', async () => {
  page.service.answers.query = (id) => taskReply(id, 'running');
  await page.press();
  await page.pass(0);
  page.service.answers.query = (id) => taskReply(id, 'completed');
  const taskId = page.view().pending[0]?.taskId ?? '';
  // The test takes the claim in place of the history page. Whoever holds it is the only one to
  // follow the task, which keeps two pages from saving the same picture.
  expect(acquireBatchPollTask(taskId)).toBe(true);
  await page.pass(3_000);
  expect(page.saved).toEqual([]);
  // This isn't awaited yet, because it can't finish before the claim is released below.
  const wanted = page.recoverPending();
  await page.pass(0);
  expect(page.saved).toEqual([]);
  releaseBatchPollTask(taskId);
  await wanted;
  expect(page.saved).toHaveLength(1);
  // The workflow must have given its own claim back. The test then releases the one it took here,
  // since claims are not tied to a page and would reach into later tests.
  expect(acquireBatchPollTask(taskId)).toBe(true);
  releaseBatchPollTask(taskId);
});

test('a request that the history page has closed meanwhile needs nothing more', async () => {
  page.service.answers.query = (id) => taskReply(id, 'running');
  await page.press();
  await page.pass(0);
  const [request] = page.view().pending;
  if (!request?.taskId) throw new Error('The request has gone');
  acquireBatchPollTask(request.taskId);
  const { account, ledger } = page;
  const workflow = page.options.pendingWorkflow;
  const wanted = page.recoverPending();
  // The record is marked as finished before it is removed, and both happen while the claim is
  // held. The waiting recovery thus finds the request gone when its turn comes and must not report
  // it as missing.
  ledger.mergeImageRecoveryRecords('domestic', [{ ...request, status: '已完成' }], account, workflow);
  ledger.removeImageRecoveryRecords('domestic', [request.id], 'terminal-recorded', account, workflow);
  releaseBatchPollTask(request.taskId);
  await wanted;
  expect(page.view().message).not.toContain('缺失');
});

test('tiles that don’t make up the whole collage are not saved', async () => {
  // One picture was ordered but two tiles come back. A wrong number is refused before anything is
  // written, so no incomplete collage reaches the folder.
  page.options.prepareResult = () => ['https://media.example/1.png', 'https://media.example/2.png'];
  await page.press();
  await page.pass(0);
  const message = '图片处理结果数量与原任务不一致，请重试处理原结果；原结果已保留，系统会重试保存';
  expect(page.view()).toMatchObject({ pending: [{ status: '保存失败', message }], message });
  expect(page.saved).toEqual([]);
});

test('after a change of price the same request is sent, not a new one', async () => {
  page.service.answers.submit = () => Promise.reject(new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, ''));
  await page.press();
  page.service.answers.submit = (id) => taskReply(id, 'running');
  await page.press();
  const [first, second] = page.service.sent;
  // Two sends with one id: the request wasn't accepted at the old price, so the second press
  // repeats it instead of creating another.
  expect([page.service.sent.length, second]).toEqual([2, first]);
});

test.each([402, 429])(
  'a request refused with %i that the service does not know ends with the reason',
  async (status) => {
    page.service.answers.submit = () => Promise.reject(new ApiRequestError(status, {}, '点数不足，请充值后再试'));
    // The refusal alone doesn't end the request; the lookup confirms that the service doesn't have
    // it. Only then is it safe to let the next press order under a new id.
    page.service.answers.lookup = (id) => lookupAnswer(id, 'not_found');
    await page.press();
    const refused = { status: '生成失败', message: '点数不足，请充值后再试' };
    expect(page.tasks.loadGenerationTasks()).toMatchObject([refused]);
    expect(page.view()).toMatchObject({ pending: [], message: refused.message });
    await page.press();
    expect(new Set(page.service.sent).size).toBe(2);
  },
);

test('a request that never left for want of a connection ends at once, and the next press orders', async () => {
  // With neverLeft it is certain that nothing arrived. The request can end without a lookup, which
  // would fail here as well, and its card shows 0 points charged.
  page.service.answers.submit = () => Promise.reject(transportError('network_error', { neverLeft: true }));
  page.service.answers.lookup = () => Promise.reject(transportError('network_error'));
  await page.press();
  const message = '服务器连接失败，请稍后重试';
  expect(page.tasks.loadGenerationTasks()).toMatchObject([{ status: '生成失败', message, chargedPoints: '0' }]);
  expect(page.view()).toMatchObject({ pending: [], message });
  page.service.answers.submit = (id) => taskReply(id, 'running');
  await page.press();
  expect(new Set(page.service.sent).size).toBe(2);
});

test('the view says while requests leave, and a change of the form then stops none of them', async () => {
  const replies: (() => void)[] = [];
  // Each request hangs until the test calls its entry in replies, which makes visible how many are
  // on their way at once.
  page.service.answers.submit = (id) => new Promise((resolve) => replies.push(() => resolve(taskReply(id, 'running'))));
  const pressed = page.press(5);
  // Four requests leave together, and the fifth waits until one of them has been answered.
  await expect.poll(() => replies.length).toBe(4);
  page.invalidateQuote();
  await page.pass(0);
  expect(page.view().isSending).toBe(true);
  expect(page.tasks.loadGenerationTasks().filter(({ status }) => status === '提交中')).toHaveLength(4);
  replies[0]?.();
  await expect.poll(() => replies.length).toBe(5);
  await page.pass(0);
  // As soon as the last one has left, isSending ends, while busy lasts until the replies are in.
  expect(page.view()).toMatchObject({ busy: true, isSending: false });
  // This calls the first reply a second time, which has no effect, as a promise settles only once.
  for (const reply of replies) reply();
  await pressed;
  expect(page.service.sent).toHaveLength(5);
});

test.each([
  ['the form changes', 1],
  ['they are given up', 0],
] as const)('what an earlier press has left is sent as it was, and meanwhile %s', async (_, sent) => {
  const { submit } = page.service.answers;
  page.service.answers.submit = () => Promise.reject(transportError('network_error', { neverLeft: true }));
  // With this option a request that never left stays in the ledger for a later press instead of
  // ending as failed.
  page.options.keepsUnsent = true;
  await page.press();
  page.service.answers.submit = submit;
  page.service.sent.length = 0;
  // Sending isn't awaited, so the change or the cancellation below comes in between. A changed
  // form leaves the old request as it was and it is sent once; giving up lets none leave. The
  // ledger is empty in both cases.
  const sending = page.recoverPending(page.ledgerIds());
  if (sent) page.invalidateQuote();
  else await page.cancelPending();
  await sending;
  await page.pass(0);
  expect([page.service.sent.length, page.ledgerIds()]).toEqual([sent, []]);
});

test('what was never sent can be given up from any form, beside a request that may have left', async () => {
  // A changed price leaves both requests unsent but waiting, so they can still be given up.
  page.service.answers.submit = () => Promise.reject(new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, ''));
  await page.press(2);
  page.service.answers.submit = () => Promise.reject(transportError('network_error'));
  // The answer 'accepting' doesn't settle whether the service will have the request, so it must
  // neither be sent again nor given up.
  page.service.answers.lookup = (id) => lookupAnswer(id, 'accepting');
  await page.beginQuote(async () => posterRequests(1, '/out', 'another draft'), { draftKey: 'another draft' });
  // The request of this draft may have left and doesn't count as unsent. Without a draft key the
  // two of the first press are found, whichever form is open.
  expect(unsentOfDraft(page.view().pending, 'another draft')).toEqual([]);
  expect(unsentOfDraft(page.view().pending)).toHaveLength(2);
  await page.cancelPending();
  expect(page.view()).toMatchObject({ pending: [{ generationSubmissionState: 'unknown' }] });
});

test('giving up also stops a batch whose photos are still uploaded, whatever another request is waiting for', async () => {
  page.service.answers.submit = () => Promise.reject(transportError('network_error'));
  page.service.answers.lookup = (id) => lookupAnswer(id, 'accepting');
  await page.press();
  let upload = () => {};
  // The executor runs at once, so upload already holds the real resolver when it is called further
  // down.
  const uploaded = new Promise<void>((resolve) => (upload = resolve));
  const pressed = page.beginQuote(() => uploaded.then(() => posterRequests(3, '/out', 'next')), { draftKey: 'next' });
  await page.pass(0);
  // At this moment the batch has no requests yet. The cancellation must be remembered until the
  // upload ends, or its three pictures would still be ordered.
  await page.cancelPending();
  upload();
  await pressed;
  expect([page.service.sent.length, page.view().pending.length]).toEqual([1, 1]);
});

test('answers that say nothing new are not written, and those of one turn are written together', async () => {
  page.service.answers.query = (id) => taskReply(id, 'running');
  await page.press(12);
  await page.pass(0);
  let writes = 0;
  const { setItem } = page.storage;
  // Counting starts only after the first answers have been recorded, so it covers nothing but the
  // later looks.
  page.storage.setItem = (key, text) => {
    writes += 1;
    setItem.call(page.storage, key, text);
  };
  await page.pass(3_000);
  // The same answer for twelve requests changes nothing in their records, so the storage isn't
  // touched.
  expect(writes).toBe(0);
  page.service.answers.query = (id) => taskReply(id, 'needs_review');
  await page.pass(3_000);
  const isOfTasks = ({ status }: { status?: string }) => status === '等待恢复';
  await page.pass(0);
  expect(page.tasks.loadGenerationTasks().filter(isOfTasks)).toHaveLength(12);
  // One for each request in its ledger, and one for the list of tasks.
  expect(writes).toBe(13);
});

test('a draft whose picture is being made starts nothing new, unless its page lets it', async () => {
  page.service.answers.query = (id) => taskReply(id, 'running');
  await page.press();
  await page.press();
  expect(page.view()).toMatchObject({ message: '这份任务正在处理，结果会自动更新', hasFailed: true });
  expect(page.service.sent).toHaveLength(1);
  // The permission to repeat applies to this press alone and lets the same draft order a second
  // picture beside the first.
  await page.beginQuote(async () => posterRequests(1, '/out'), { draftKey: 'draft', mayRepeat: true });
  expect(page.service.sent).toHaveLength(2);
});

test('giving up stops what has not left; what has left is followed and saved', async () => {
  const replies: (() => void)[] = [];
  page.service.answers.submit = (id) => new Promise((resolve) => replies.push(() => resolve(taskReply(id, 'running'))));
  const pressed = page.press(6);
  await expect.poll(() => replies.length).toBe(4);
  // Four of the six are on their way and two still wait. Only those two can be stopped; the four
  // stay pending and are saved later.
  await page.cancelPending();
  expect(page.view().message).toBe('已停止后续提交，正在结束当前准备操作');
  for (const reply of replies) reply();
  await pressed;
  await page.pass(0);
  const cancelled = page.tasks.loadGenerationTasks().filter(({ status }) => status === '已取消生成');
  expect([page.service.sent.length, page.view().pending.length, cancelled.length]).toEqual([4, 4, 2]);
  // Nothing is left that could be stopped, so this second attempt only explains why the tasks go
  // on.
  await page.cancelPending();
  expect(page.view().message).toBe('已发出的任务不能放弃，系统会继续查询结果');
  await page.pass(3_000);
  expect(page.view().pending).toEqual([]);
  expect(page.saved).toHaveLength(4);
});

test('a picture whose card is closed before it leaves is given up at once, and alone', async () => {
  const { submit } = page.service.answers;
  const ids = () => page.tasks.loadGenerationTasks().map(({ id }) => id);
  let closed: string[] = [];
  let isKept = true;
  page.service.answers.submit = (id) => {
    // While the first four are on their way: one that has left, and one whose turn is still to come.
    if (page.service.sent.length === 4) {
      // The first id belongs to the request just leaving, the second to one that hasn't been sent.
      // Closing the card cancels only the second.
      closed = [id, ids().find((other) => !page.service.sent.includes(other)) ?? ''];
      close(...closed);
      // The ledger is read directly after the closing, without any wait, to show that the request
      // is removed at once and not only when its turn comes.
      isKept = page.ledgerIds().includes(closed[1] ?? '');
    }
    return submit(id);
  };
  await page.press(7);
  await page.pass(0);
  expect([isKept, page.service.sent.length, page.saved.length]).toEqual([false, 6, 6]);
  // The card of the request that had already left is back, because its picture was still made and
  // saved. Of the seven ids only the one never sent is missing.
  expect(ids().toSorted()).toEqual(page.service.sent.toSorted());
  expect(closed.map((id) => ids().includes(id))).toEqual([true, false]);
  expect(page.view()).toMatchObject({ pending: [], hasFailed: false, message: '已自动保存 6 张图片' });
});

/** What the next press would send, and the seller sees waiting on its cards. */
async function leaveUnsent(count: number): Promise<string[]> {
  // The option stays set for the rest of the test. The submit answer is restored and the list of
  // sent ids emptied, so what follows sees only the requests of the next press.
  page.options.keepsUnsent = true;
  const { submit } = page.service.answers;
  page.service.answers.submit = () => Promise.reject(transportError('network_error', { neverLeft: true }));
  await page.press(count);
  page.service.answers.submit = submit;
  page.service.sent.length = 0;
  return page.view().pending.map(({ id }) => id);
}

test('what got no connection waits for the seller on its card, also where an earlier version wrote of a failure', async () => {
  await leaveUnsent(2);
  const cards = () => page.tasks.loadGenerationTasks().map(({ status }) => status);
  expect(cards()).toEqual(['等待继续生成', '等待继续生成']);

  // The status 准备失败 is written to the ledger and to the list of tasks, as both are read at the
  // start. Restarting must turn it back into a request that waits to be continued.
  const earlier = page.view().pending.map((request) => ({ ...request, status: '准备失败' }) as const);
  page.ledger.mergeImageRecoveryRecords('domestic', earlier, page.account, page.options.pendingWorkflow);
  page.tasks.upsertGenerationTasks(earlier);
  page.workflow.stop();
  page.workflow.start();
  expect(cards()).toEqual(['等待继续生成', '等待继续生成']);
});

test('a card that is closed between the press and the first request holds the others back at no point', async () => {
  const { getGenerationV2Capabilities: read } = page.service.api;
  // The service is asked when the seller presses, before the requests are written down, and once more before they leave.
  for (const moment of [1, 2, 3]) {
    // Each round leaves three requests and closes the first card at a different question to the
    // service. The press then sends the two others under their old ids, not the one new picture it
    // was called with.
    const [first = '', ...others] = await leaveUnsent(3);
    let asked = 0;
    page.service.api.getGenerationV2Capabilities = () => {
      asked += 1;
      if (asked === moment) close(first);
      return read();
    };
    await page.press();
    await page.pass(0);
    expect([asked, page.service.sent]).toEqual([3, others]);
    expect([page.view().pending, page.tasks.loadGenerationTasks().some(({ id }) => id === first)]).toEqual([[], false]);
    // The original reader has to be back before the next round, whose preparation presses as well
    // and would otherwise be counted and close a card too early.
    page.service.api.getGenerationV2Capabilities = read;
  }
});

test('when all waiting cards are closed during the press, nothing is ordered in their place', async () => {
  const ids = await leaveUnsent(2);
  const { getGenerationV2Capabilities: read } = page.service.api;
  page.service.api.getGenerationV2Capabilities = () => {
    // The cards are closed at every question, which changes nothing after the first time. The
    // press was meant for these requests, so it must not fall back on ordering new ones.
    close(...ids);
    return read();
  };
  await page.press();
  expect([page.service.sent, page.view()]).toMatchObject([[], { pending: [], busy: false, hasFailed: false }]);
});

test('a card that is closed after the list of tasks has dropped its record gives the picture up all the same', async () => {
  const [first = '', ...others] = await leaveUnsent(2);
  // After three days the list has dropped the records, though the requests still wait in the
  // ledger. A missing record alone therefore doesn't mean that the seller closed the card; closing
  // has to be noted separately.
  await page.pass(3 * 86_400_000);
  page.tasks.closeGenerationTask(first);
  await page.press();
  expect(page.service.sent).toEqual(others);
});

test('a request whose card never found room in the list of tasks isn’t closed', async () => {
  // No card is ever written here. A request without a card must still be sent, since only a card
  // that was closed gives it up.
  page.tasks.upsertGenerationTasks = () => false;
  await page.press(2);
  expect(page.service.sent).toHaveLength(2);
});

test('pictures whose requests are never answered come all the same, the first before the last is sent', async () => {
  page.service.answers.submit = () => new Promise(() => {});
  const pressed = page.press(5);
  await expect.poll(() => page.service.sent).toHaveLength(4);
  // A minute without a reply ends the wait for these four and frees their places for the fifth.
  // The next look then finds their pictures, while the fifth keeps the press busy.
  await page.pass(60_000);
  await page.pass(3_000);
  expect([page.saved.length, page.view().busy]).toEqual([4, true]);
  await page.pass(60_000);
  await pressed;
  await page.pass(3_000);
  expect(page.view()).toMatchObject({ pending: [], busy: false });
  expect([page.saved.length, page.service.sent.length]).toEqual([5, 5]);
});

test('what was refused in a long batch and has ended by its last reply keeps nothing of the others', async () => {
  const replies: (() => void)[] = [];
  page.service.answers.submit = (id) => {
    // The first request is refused as soon as it is sent, which frees its place. Four of the other
    // five hang, and the last waits for one of their replies.
    if (id === page.service.sent[0]) throw new ApiRequestError(402, {}, '点数不足，请充值后再试');
    return new Promise((reply) => replies.push(() => reply(taskReply(id, 'running'))));
  };
  page.service.answers.lookup = (id) => lookupAnswer(id, 'not_found');
  // Taking the replies out of the list leaves it empty, so the next poll sees only the request
  // sent afterwards.
  const answer = () => {
    for (const reply of replies.splice(0)) reply();
  };
  const pressed = page.press(6);
  await expect.poll(() => replies).toHaveLength(4);
  await page.pass(40_000);
  answer();
  await expect.poll(() => replies).toHaveLength(1);
  // A minute has now passed since the refusal, but only 20 s since the last request left. The
  // refused one can thus end long before the batch does and must still appear in the final count
  // of 5 saved and 1 failed.
  await page.pass(20_000);
  await page.pass(3_000);
  answer();
  await pressed;
  await page.pass(0);
  expect(page.view()).toMatchObject({ pending: [], message: '已自动保存 5 张图片，失败 1 张：点数不足，请充值后再试' });
});

test.each([
  ['lies', 'E:\\new', '已自动保存 1 张图片'],
  ['is gone, too, and the seller chooses none', '', `${noFolder}，请重新选择目录`],
])(
  'a press for the selected picture leaves its files where its card has saved them, when that folder %s',
  async (_state, sound, message) => {
    await page.press();
    await page.pass(0);
    // Only the folder named in the row accepts files. With an empty one every folder is refused,
    // which stands for a folder that has gone.
    page.answers.save = (_, folder) => (folder === sound ? '' : noFolder);
    const saved = { outputDir: 'E:\\new', resultImages: ['plrn-local://preview/E:\\new\\1.png'] };
    const [task] = page.tasks.loadGenerationTasks();
    // The card now names another folder than the /out of the order. The press has to go by the
    // card, as that is where the files were last saved.
    page.tasks.patchGenerationTask(task?.id ?? '', saved);
    const selectDirectory = sellerWhoChooses('');
    await page.saveSelected();
    // The stub is removed before the checks, so a failing one doesn't carry it into later tests.
    vi.unstubAllGlobals();
    expect(page.view().message).toBe(message);
    expect(selectDirectory).toHaveBeenCalledTimes(sound ? 0 : 1);
    const [after] = page.tasks.loadGenerationTasks();
    expect(after).toMatchObject({ outputDir: 'E:\\new', status: '已完成' });
    // If the seller chooses no folder, the card keeps its finished state and its pictures; a
    // failed copy must not spoil what was saved before.
    if (!sound) expect(after).toMatchObject(saved);
  },
);

test('where the folder is gone, a press for the selected picture asks for another', async () => {
  page.answers.save = (_, folder) => (folder === '/out' ? noFolder : '');
  await page.press();
  await page.pass(0);
  // The new folder replaces the old one on the card and in its details, so later presses start
  // from there.
  sellerWhoChooses('E:\\new');
  await page.saveSelected();
  vi.unstubAllGlobals();
  expect(page.view()).toMatchObject({ pending: [], message: '已自动保存 1 张图片' });
  expect(page.tasks.loadGenerationTasks()).toMatchObject([{ outputDir: 'E:\\new', details: { 保存目录: 'E:\\new' } }]);
});

test('the seller may save the selected pictures again, and into another folder', async () => {
  page.answers.save = () => '目录没有写入权限，请重新选择目录';
  await page.press();
  await page.pass(0);
  const [request] = page.view().pending;
  if (!request) throw new Error('The request has gone');
  page.answers.save = () => '';
  // The selected task names another folder than the stored request, and the save follows the
  // selection.
  page.selectTask({ ...request, outputDir: 'D:\\elsewhere' });
  await page.saveSelected();
  expect(page.view().pending).toEqual([]);
  await page.saveSelected();
  // The seller has deleted the file.
  page.answers.save = (image) => (image.startsWith('https:') ? '' : '资源读取失败或格式不支持');
  await page.saveSelected();
  expect(page.view().message).toBe('已自动保存 1 张图片');
  // Five tries come from four occasions: the automatic one, the press that succeeds elsewhere, one
  // more press, and the last press with its two tries. Once the picture has been saved, onlyOnce
  // is dropped, or saving it again would do nothing.
  expect(page.saved.map(({ outputDir, onlyOnce }) => [outputDir, onlyOnce])).toEqual([
    ['/out', true],
    ['D:\\elsewhere', true],
    ['D:\\elsewhere', undefined],
    ['D:\\elsewhere', undefined],
    ['D:\\elsewhere', undefined],
  ]);
});

test.each([
  [false, '', '已完成'],
  [true, '', '部分完成'],
  [false, noFolder, '保存失败'],
] as const)(
  'after its card could not save it (of the service only a part: %s), a press for the picture that ends with "%s" says %s',
  async (partial_success, refusal, status) => {
    await page.press();
    await page.pass(0);
    const [{ id = '', generationTerminalReceipt: receipt } = {}] = page.tasks.loadGenerationTasks();
    // The flag in the stored receipt decides between 已完成 and 部分完成 after a successful save. A
    // refused save leaves 保存失败, whatever the receipt says.
    const generationTerminalReceipt = { ...receipt, partial_success };
    page.tasks.patchGenerationTask(id, { status: '保存失败', message: noFolder, generationTerminalReceipt });
    page.answers.save = () => refusal;
    sellerWhoChooses('');
    await page.saveSelected();
    vi.unstubAllGlobals();
    expect(page.tasks.loadGenerationTasks()).toMatchObject([{ status }]);
  },
);

test.each([
  ['a new price', new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, ''), '服务端价格已更新，本次已停止', false],
  ['a full disk', new Refusal('磁盘空间不足，请清理空间后重试', { code: 'disk_full' }), '磁盘空间不足', true],
  ['no connection', transportError('network_error', { neverLeft: true }), '服务器连接失败', true],
])('a press that made nothing says why until the form changes: %s', async (_, error, reason, hasFailed) => {
  page.service.api.submitGenerationV2 = async (form, onBody) => {
    // The full disk fails before a body has been handed over, the other two errors after it. The
    // press has to give its reason in both cases.
    if (!(error instanceof Refusal)) onBody?.(buildGenerationV2Body(form, 'submit'));
    throw error;
  };
  // The second press fails in the same way and must say so again, not end silently because the
  // reason is already known.
  for (const _press of ['first', 'second']) {
    await page.press();
    await page.pass(0);
    expect(page.view()).toMatchObject({ message: expect.stringContaining(reason), hasFailed });
  }
  page.invalidateQuote();
  expect(page.view().message).toBe('');
});

test('whoever types on during the uploads reads until the next press that nothing was ordered', async () => {
  await page.beginQuote(async () => {
    // The form changes while the uploads run, so the finished batch no longer matches it and is
    // not sent.
    page.invalidateQuote();
    return posterRequests(1, '/out');
  });
  // Other reasons are cleared by a change of the form. This one stays until the next press,
  // because someone who is typing would otherwise never see it.
  page.invalidateQuote();
  expect([page.service.sent, page.view().message]).toEqual([[], '生成参数已变化，尚未提交；请重新点击生成']);
  await page.press();
  expect(page.view().message).not.toContain('参数已变化');
});

test('a picture that the seller has saved from its card is done at once, and nothing more is said of it', async () => {
  page.answers.save = () => noFolder;
  await page.press();
  await page.pass(0);
  expect(page.view()).toMatchObject({ pending: [{}], message: expect.stringContaining(noFolder), hasFailed: true });
  page.tasks.patchGenerationTask(page.view().pending[0]?.id ?? '', { status: '已完成' });
  // The view is read without letting time pass: it has to take the state of the card into account
  // at once, not only at the next look.
  expect(page.view()).toMatchObject({ pending: [], message: '' });
  await page.pass(3_000);
  expect(page.saved).toHaveLength(1);
});

test.each(['已完成', '部分完成'] as const)(
  'what the seller has saved elsewhere while the program was trying the same stays %s',
  async (status) => {
    let endOwnTry = () => {};
    // The program's own try hangs until endOwnTry is called, so the seller's save can be recorded
    // in between.
    page.answers.saving = new Promise<void>((resolve) => {
      endOwnTry = resolve;
    });
    page.answers.save = () => noFolder;
    await page.press();
    await page.pass(0);
    page.tasks.patchGenerationTask(page.view().pending[0]?.id ?? '', { status, outputDir: 'E:\\new' });
    // The program's try now ends with a refusal. It must find that the card has been finished
    // meanwhile and leave its status and folder alone.
    endOwnTry();
    await page.pass(3_000);
    await page.pass(3_000);
    expect(page.tasks.loadGenerationTasks()).toMatchObject([{ status, outputDir: 'E:\\new' }]);
    expect(page.view()).toMatchObject({ pending: [], message: '' });
    expect(page.saved).toHaveLength(1);
  },
);

test('a request that the history page has saved and closed while the program was trying the same is no longer shown', async () => {
  let endOwnTry = () => {};
  page.answers.saving = new Promise<void>((resolve) => {
    endOwnTry = resolve;
  });
  await page.press();
  await page.pass(0);
  const [request] = page.view().pending;
  if (!request) throw new Error('The request has gone');
  const { account, ledger, options } = page;
  // Here the request is finished and removed in the ledger instead of on the card. When the
  // program's try ends, it must not put the request back among the pending ones.
  ledger.mergeImageRecoveryRecords('domestic', [{ ...request, status: '已完成' }], account, options.pendingWorkflow);
  ledger.removeImageRecoveryRecords('domestic', [request.id], 'terminal-recorded', account, options.pendingWorkflow);
  endOwnTry();
  await page.pass(0);
  expect(page.view().pending).toEqual([]);
});

test('a press brings the selected picture while the program still tries to save it on a drive that has gone', async () => {
  let endOwnTry = () => {};
  page.answers.saving = new Promise<void>((resolve) => {
    endOwnTry = resolve;
  });
  page.answers.save = (_, folder) => (folder === '/out' ? noFolder : '');
  await page.press();
  await page.pass(0);
  const [request] = page.view().pending;
  if (!request) throw new Error('The request has gone');
  // Only later tries read this new promise. The one already running still waits for the old
  // promise, so the press overtakes it.
  page.answers.saving = Promise.resolve();
  page.selectTask({ ...request, outputDir: 'E:\\new' });
  await page.saveSelected();
  const saved = [{ status: '已完成', outputDir: 'E:\\new' }];
  expect(page.tasks.loadGenerationTasks()).toMatchObject(saved);
  // The slow try for /out fails only now, after the picture has been saved elsewhere, and must
  // change neither the card nor the message.
  endOwnTry();
  await page.pass(3_000);
  expect(page.tasks.loadGenerationTasks()).toMatchObject(saved);
  expect(page.view()).toMatchObject({ pending: [], message: '已自动保存 1 张图片' });
});

test('the pictures of a press are counted together, however many the list of tasks keeps', async () => {
  const refused = new ApiRequestError(402, {}, '点数不足，请充值后再试');
  const { submit } = page.service.answers;
  page.service.answers.lookup = (id) => lookupAnswer(id, 'not_found');
  // The request being submitted is already counted, so the 131st and the 132nd are refused and 130
  // succeed.
  page.service.answers.submit = (id) => (page.service.sent.length > 130 ? Promise.reject(refused) : submit(id));
  await page.press(132);
  await page.pass(0);
  await page.pass(3_000);
  expect(page.saved).toHaveLength(130);
  // The total has to be kept apart from the list of tasks, which may hold fewer cards than the
  // press had pictures.
  const message = '已自动保存 130 张图片，失败 2 张：点数不足，请充值后再试';
  expect(page.view()).toMatchObject({ pending: [], message, hasFailed: true });
});

test('the trouble of a lost reply is told until the service is known to have the request', async () => {
  page.service.answers.submit = () => Promise.reject(transportError('network_error'));
  page.service.answers.query = (id) => taskReply(id, 'running');
  // The lookup fails as well, so nothing is known about the request, and the message has to stay.
  page.service.answers.lookup = () => Promise.reject(transportError('network_error'));
  await page.press();
  await page.pass(0);
  expect(page.view().message).toContain('不会重复生成');
  // Once the service confirms the request, it is followed like any other, and the running picture
  // needs no message.
  page.service.answers.lookup = (id) => lookupAnswer(id, 'accepted');
  await page.pass(3_000);
  await page.pass(3_000);
  expect(page.view()).toMatchObject({ pending: [{ status: '生成中' }], message: '' });
});
