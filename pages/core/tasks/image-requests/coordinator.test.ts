/*
 * Runs the coordinator against a ledger in memory and a scripted service, and checks that a paid
 * request is sent once, or again only after a refusal for its price. A test sets the service's
 * answers, quotes and confirms, then compares three things: the events announced, the records left
 * in the ledger, and the ids in `service.sent`. The shared variables are made anew before each
 * test, and the helpers read them when called, so a test may swap an answer, the scope or the
 * draft halfway.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { type AccountScopeSnapshot, beginAccountScope } from '../../base/account-scope.ts';
import { ApiRequestError, transportError } from '../../base/request-errors.ts';
import { pageClock } from '../clock.ts';
import { isLostForLong } from '../repeated-order.ts';
import { memoryStorage } from '../store/memory-storage.fixture.ts';
import { createImageRequestCoordinator } from './coordinator.ts';
import { imageService, lookupAnswer, taskReply } from './image-service.fixture.ts';
import { createImageRecoveryLedger } from './ledger.ts';
import { posterRequests } from './poster-requests.fixture.ts';
import type { ImageRequestEvent } from './request-events.ts';

const pendingWorkflow = { page: 'poster', workspace: 'poster' };

let scope: AccountScopeSnapshot;
let storage: ReturnType<typeof memoryStorage>;
let ledger: ReturnType<typeof createImageRecoveryLedger>;
let service: ReturnType<typeof imageService>;
/**
 * Stands for the revision of the form; raising it after a quote makes that quote's draft outdated.
 */
let draft: number;
let events: ImageRequestEvent[];

beforeEach(() => {
  scope = beginAccountScope({ actor_user_id: 7 });
  storage = memoryStorage();
  ledger = createImageRecoveryLedger(storage);
  service = imageService();
  draft = 0;
  events = [];
});

/**
 * Each call gives a coordinator with its own review and busy flag over the same ledger and
 * service, so a second one acts like another screen or a restart.
 */
const coordinator = () =>
  createImageRequestCoordinator({
    api: service.api,
    ledger,
    scope,
    businessMode: 'domestic',
    pendingWorkflow,
    capabilityWorkflowId: 'poster',
    isLifecycleCurrent: () => true,
    isDraftCurrent: (revision) => revision === draft,
    ensureOutputDirectory: async () => true,
    // Looks up `events` at each call, so a test that assigns a new array sees only what comes
    // after.
    onTasksChanged: (changes) => events.push(...changes),
    clock: pageClock,
  });

/**
 * Reads with the test's `scope`, even while another account is signed in.
 */
const pending = () => ledger.readImageRecoveryLedger('domestic', scope, pendingWorkflow);
const states = () => pending().map(({ generationSubmissionState, status }) => [generationSubmissionState, status]);
const requests = (count = 1) => posterRequests(count, '/out');

/** Quotes and sends; gives the events of the sent requests. */
async function send(count = 1, work = coordinator()) {
  const { reviewKey } = await work.quote(requests(count), draft);
  return work.confirm(reviewKey);
}

const httpError = (status: number, payload: unknown = {}) => new ApiRequestError(status, payload, '失败');
/**
 * Throws when the answer is called, not when it is set up. It serves for the service's answers and
 * for a storage that is full.
 */
const failing = (error: Error) => () => {
  throw error;
};

describe('what the seller reads after a failed submit', () => {
  // Six of the seven rows end with this pair. Even a 402 leaves the request waiting to be looked
  // up; only the changed quote is stored as settled.
  const waits = ['unknown', '等待恢复'];
  test.each<[Error, string[], string, string]>([
    [
      httpError(409, { error_code: 'quote_changed' }),
      ['quote_changed', '报价变化'],
      'quote_changed',
      '服务端价格已更新，本次已停止；请再次点击生成继续原请求',
    ],
    [
      httpError(502, { error_code: 'TASK_PROTOCOL_UNVERIFIED' }),
      waits,
      'query_paused',
      '任务回执暂不可用，系统将继续查询；不会重复生成',
    ],
    [transportError('request_timeout'), waits, 'unknown', '提交响应超时，正在查询原请求；不会重复生成'],
    [transportError('network_error'), waits, 'unknown', '提交连接中断，正在查询原请求；不会重复生成'],
    [
      httpError(200, { code: 'invalid_json' }),
      waits,
      'unknown',
      '服务端回执格式异常（200），正在查询原请求；不会重复生成',
    ],
    [httpError(402), waits, 'unknown', '服务端拒绝请求（402），系统将查询原请求；不会重复生成'],
    [httpError(503), waits, 'unknown', '生成服务暂时异常（503），正在查询原请求；不会重复生成'],
  ])('%s', async (error, stored, state, message) => {
    service.answers.submit = failing(error);
    expect(await send()).toMatchObject([{ state, message }]);
    // The event's state and the stored one can differ: the 502 is announced as 'query_paused' but
    // stored as 'unknown'.
    expect(states()).toEqual([stored]);
  });
});

test('a request whose reply is lost is found again, and never sent again', async () => {
  service.answers.submit = failing(transportError('request_timeout'));
  const [lost] = await send();
  const id = lost?.task.id ?? '';
  await expect(coordinator().quote(pending(), draft)).rejects.toThrow('原请求已发送，只能按原任务恢复');
  // These requests haven't left, so they pass the check of each record. They are refused because
  // they share the batch id of a stored request that is still 'unknown' and has no task id.
  const sameBatch = requests().map((request) => ({
    ...request,
    generationBatchId: pending()[0]?.generationBatchId ?? '',
  }));
  await expect(coordinator().quote(sameBatch, draft)).rejects.toThrow('本批原请求仍在自动恢复，不能重复提交同一批次');

  expect(await coordinator().recover([id])).toMatchObject([{ state: 'result_ready', taskId: `v2_${id}` }]);
  expect(pending()).toMatchObject([{ status: '待保存结果', chargedPoints: '1.5' }]);
  // With status queries now failing, a second recovery must still give the finished result.
  service.answers.query = failing(httpError(500));
  expect(await coordinator().recover([id])).toMatchObject([{ state: 'result_ready' }]);
  expect(service.sent).toEqual([id]);
});

test('a lost reply is waited for from when its request left, however long that had been written down', async () => {
  service.answers.submit = failing(transportError('request_timeout'));
  const work = coordinator();
  const written = requests().map((request) => ({ ...request, createdAt: '2026-01-01T00:00:00.000Z' }));
  const { reviewKey } = await work.quote(written, draft);
  await work.confirm(reviewKey);
  // The written creation time is long past, so counting from it would already give true at 19
  // minutes. Counting from the sending gives false at 19 and true at 20.
  const isLostAfter = (minutes: number) => pending().map((lost) => isLostForLong(lost, Date.now() + minutes * 60_000));
  expect([isLostAfter(19), isLostAfter(20)]).toEqual([[false], [true]]);
});

test('a request that was refused for its price is sent again under the same id', async () => {
  service.answers.submit = failing(httpError(409, { error_code: 'QUOTE_CHANGED' }));
  await send();
  service.answers.submit = (id) => taskReply(id, 'running');
  const again = coordinator();
  const { reviewKey, totalPoints } = await again.quote(pending(), draft);
  expect(totalPoints).toBe('1.50');
  expect(await again.confirm(reviewKey)).toMatchObject([{ state: 'accepted' }]);
  // The id is there twice because the service also counts the sending that it refused.
  expect(service.sent).toEqual([pending()[0]?.id, pending()[0]?.id]);
});

test('a refusal of the first time doesn’t close a request that was sent again', async () => {
  service.answers.submit = failing(httpError(409, { error_code: 'QUOTE_CHANGED' }));
  await send();
  let reply = () => {};
  service.answers.submit = (id) => new Promise((resolve) => (reply = () => resolve(taskReply(id, 'running'))));
  const again = coordinator();
  const { reviewKey } = await again.quote(pending(), draft);
  const sending = again.confirm(reviewKey);
  await expect.poll(() => service.sent).toHaveLength(2);
  service.answers.lookup = (id) => lookupAnswer(id, 'rejected');
  // Both entries are the same id, so the slice hands it over once. The look-up says 'rejected'
  // while the second sending is still open, and that must not close the record.
  expect(await coordinator().recover(service.sent.slice(1))).toMatchObject([{ state: 'unknown' }]);
  reply();
  expect(await sending).toMatchObject([{ state: 'accepted' }]);
  expect(pending()).toMatchObject([{ status: '生成中' }]);
});

describe('answers to a look-up', () => {
  // Each row gives a title, the look-up's answer, and the state and message expected. The two rows
  // about refusal differ in the task id: with 'v2_1' the answer contradicts itself and the request
  // is kept, with null it is let go.
  test.each<[string, (id: string) => unknown, string, string]>([
    ['accepting', (id) => lookupAnswer(id, 'accepting'), 'unknown', '原请求仍在受理中，稍后自动查询；不会重复提交'],
    ['not found', (id) => lookupAnswer(id, 'not_found'), 'unknown', '暂未查到原请求，稍后自动查询；不会重复提交'],
    ['no route', failing(httpError(404)), 'unknown', '服务器暂不能按原请求查找；记录已保留，不会重新提交'],
    [
      'may be sent again',
      (id) => lookupAnswer(id, 'rejected', { can_resubmit: true }),
      'unknown',
      '原请求查询暂时失败；记录已保留，不会重新提交',
    ],
    [
      'of another request',
      () => lookupAnswer('x', 'accepted'),
      'unknown',
      '原请求查询暂时失败；记录已保留，不会重新提交',
    ],
    [
      'a path that is not the task’s',
      (id) => lookupAnswer(id, 'accepted', { query_path: '/x' }),
      'unknown',
      '原请求查询回执不完整；记录已保留，不会重新提交',
    ],
    [
      'refused and accepted',
      (id) => lookupAnswer(id, 'rejected', { task_id: 'v2_1' }),
      'unknown',
      '原请求查询状态不一致；记录已保留，不会重新提交',
    ],
    [
      'refused',
      (id) => lookupAnswer(id, 'rejected', { task_id: null }),
      'rejected',
      '服务端确认请求未受理、未扣点；可重新发起任务',
    ],
  ])('%s', async (_, answer, state, message) => {
    // The reply has to be lost first, so that recovery has no task id and must look the request
    // up.
    service.answers.submit = failing(transportError('network_error'));
    const [lost] = await send();
    service.answers.lookup = answer;
    expect(await coordinator().recover([lost?.task.id ?? ''])).toMatchObject([{ state, message }]);
    // A confirmed refusal empties the ledger; every other answer leaves the one record waiting.
    expect(states()).toEqual(state === 'rejected' ? [] : [['unknown', '等待恢复']]);
  });
});

test('a request that the program was cut off from sending waits to be found, and is no longer said to be leaving', async () => {
  service.answers.submit = failing(transportError('network_error'));
  await send();
  // Puts the record back to how it stands while a request is leaving, as if the program had ended
  // before any reply.
  const leaving = pending().map((request) => ({ ...request, status: '提交中' as const, message: '正在提交原请求' }));
  ledger.mergeImageRecoveryRecords('domestic', leaving, scope, pendingWorkflow);
  const lookUp = () => coordinator().recover(leaving.map(({ id }) => id));
  // A failed look-up says nothing about the request, so the stored status stays. Only the
  // 'not_found' answer below moves it on to waiting.
  service.answers.lookup = failing(httpError(503));
  await lookUp();
  expect(states()).toEqual([['unknown', '提交中']]);
  service.answers.lookup = (id) => lookupAnswer(id, 'not_found');
  const found = { status: '等待恢复', message: '暂未查到原请求，稍后自动查询；不会重复提交' };
  expect(await lookUp()).toMatchObject([{ state: 'unknown', task: found }]);
  expect(pending()).toMatchObject([{ ...found, generationSubmissionState: 'unknown' }]);
});

test('nothing leaves unless the ledger could say so first', async () => {
  const work = coordinator();
  const { reviewKey } = await work.quote(requests(), draft);
  const { setItem } = storage;
  // Only texts with the status of a leaving request fail. The quote is already stored, and the
  // failed preparation can still be written down afterwards.
  storage.setItem = (key, text) => {
    if (text.includes('提交中')) throw new DOMException('full', 'QuotaExceededError');
    setItem.call(storage, key, text);
  };
  const message = '本地准备未通过，本次未提交；请检查参数后重试';
  expect(await work.confirm(reviewKey)).toMatchObject([{ state: 'awaiting_confirmation', message }]);
  expect(service.sent).toEqual([]);
  expect(states()).toEqual([['unconfirmed', '准备失败']]);
});

test('a change of the form stops nothing that is being sent, but giving up does', async () => {
  const work = coordinator();
  const { reviewKey } = await work.quote(requests(6), draft);
  draft = 1;
  // The refusal comes before the review is dropped, so the same key works again once the draft is
  // back.
  await expect(work.confirm(reviewKey)).rejects.toThrow('生成参数已变化');
  draft = 0;
  service.answers.submit = (id) => {
    draft = 1;
    // The fifth request has already reached the service and its reply still counts. That leaves
    // five records with a task id and the sixth unconfirmed.
    if (service.sent.length === 5) work.holdBack();
    return taskReply(id, 'running');
  };
  await expect(work.confirm(reviewKey)).rejects.toThrow('已停止后续提交');
  expect(service.sent).toHaveLength(5);
  expect(pending().filter(({ taskId }) => taskId)).toHaveLength(5);
  expect(pending().filter(({ generationSubmissionState: state }) => state === 'unconfirmed')).toHaveLength(1);
});

test('a request that was given up while others were sent doesn’t come back', async () => {
  const replies: (() => void)[] = [];
  service.answers.submit = (id) => new Promise((resolve) => replies.push(() => resolve(taskReply(id, 'running'))));
  const sending = send(5);
  // Four of the five leave at once when no concurrency is given; the fifth waits for a free place.
  await expect.poll(() => replies).toHaveLength(4);
  // Done by a second coordinator, since the one that is sending is busy and would refuse. The ids
  // already sent are filtered out, which leaves the fifth.
  coordinator().cancelUnconfirmed(pending().flatMap(({ id }) => (service.sent.includes(id) ? [] : id)));
  for (const reply of replies) reply();
  await sending;
  expect([service.sent.length, pending().length]).toEqual([4, 4]);
});

test('a reply that comes while another account is signed in waits in the ledger of its own', async () => {
  let reply = () => {};
  service.answers.submit = (id) => new Promise((resolve) => (reply = () => resolve(taskReply(id, 'running'))));
  const sending = send();
  await expect.poll(() => service.sent).toHaveLength(1);
  beginAccountScope({ actor_user_id: 8 });
  // Taken before the reply arrives, to show that the old account's reply announces nothing under
  // the new one.
  const { length } = events;
  reply();
  await expect(sending).rejects.toThrow('账号已切换，原操作已停止；登录原账号后会继续查询');
  expect([events.length, states()]).toEqual([length, [['unknown', '提交中']]]);

  // Signing in again gives a new scope for the same account, and its record is still found there.
  // Recovery finishes it without a second sending.
  scope = beginAccountScope({ actor_user_id: 7 });
  expect(await coordinator().recover(service.sent)).toMatchObject([{ state: 'result_ready' }]);
  expect(service.sent).toHaveLength(1);
});

test('pressing twice sends once', async () => {
  const work = coordinator();
  const { reviewKey } = await work.quote(requests(), draft);
  // Not awaited: the busy flag is set before `confirm` first waits, so the second press meets it.
  // After the first has finished, the review is used up and the same key is refused for that
  // reason.
  const first = work.confirm(reviewKey);
  await expect(work.confirm(reviewKey)).rejects.toThrow('原操作正在进行，请勿重复提交');
  await first;
  await expect(work.confirm(reviewKey)).rejects.toThrow('生成准备已失效，请重新点击生成或继续原请求');
  expect(service.sent).toHaveLength(1);
});

test('two screens that have quoted the same request send it once', async () => {
  const [one, other] = [coordinator(), coordinator()];
  const first = await one.quote(requests(), draft);
  // Quotes the tasks that the first screen stored, so both reviews stand for the same id. Which of
  // the two wins is left open; one must be refused.
  const second = await other.quote(first.tasks, draft);
  const sent = await Promise.allSettled([one.confirm(first.reviewKey), other.confirm(second.reviewKey)]);
  expect(service.sent).toHaveLength(1);
  expect(sent.filter(({ status }) => status === 'rejected')).toHaveLength(1);
});

test('a reply that comes after the request was found and closed changes nothing', async () => {
  let reply = () => {};
  service.answers.submit = (id) => new Promise((resolve) => (reply = () => resolve(taskReply(id, 'running'))));
  const late = send();
  await expect.poll(() => service.sent).toHaveLength(1);
  const other = coordinator();
  const [found] = await other.recover(service.sent);
  // Closing needs the task in its saved status, so the copy sets it; the record then leaves the
  // ledger while the first sending still waits for its reply.
  other.acknowledgeTerminal({ ...(found as ImageRequestEvent).task, status: '已完成' });
  // Cleared just before the late reply, so that anything it announced would show up below.
  events = [];
  reply();
  await late;
  expect([pending(), events]).toEqual([[], []]);
});

test('a reply that the ledger can’t take down names the task, and bars the request from being sent again', async () => {
  const work = coordinator();
  const { reviewKey } = await work.quote(requests(), draft);
  service.answers.submit = (id) => {
    // Storage breaks only once the request has reached the service. The record was written as
    // leaving before that, and it stays 'unknown' because the reply can't be stored.
    storage.setItem = failing(new DOMException('full', 'QuotaExceededError'));
    return taskReply(id, 'running');
  };
  const [event] = await work.confirm(reviewKey);
  expect(event).toMatchObject({ state: 'storage_blocked', message: expect.stringContaining(`v2_${event?.task.id}`) });
  expect(states()).toEqual([['unknown', '提交中']]);
});

test('a finished task is asked about again until its results are there', async () => {
  const [accepted] = await send();
  const id = accepted?.task.id ?? '';
  // Completed, but with no result addresses: the request is paused rather than ready, and the next
  // recovery asks again.
  service.answers.query = () => taskReply(id, 'completed', { data: { status: 2, result_urls: [] } });
  expect(await coordinator().recover([id])).toMatchObject([{ state: 'query_paused', message: '结果正在同步' }]);
  service.answers.query = () => taskReply(id, 'completed');
  expect(await coordinator().recover([id])).toMatchObject([{ state: 'result_ready' }]);
});
