/*
 * Runs one older request against scripted answers and compares its outcome and the exact order of
 * its steps. The order matters as much as the outcome: the request is noted before it leaves, and
 * its task is claimed while it is queried and saved. The error cases draw the line between a
 * refusal, which ends as failed, and a reply that leaves open whether the service took the
 * request, which has to end as recover so that nobody pays twice.
 */
import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../base/account-scope.ts';
import { Refusal } from '../base/refusal.ts';
import { ApiRequestError, TaskQueryRecoveryError, transportError } from '../base/request-errors.ts';
import { type OlderRequest, runOlderRequest } from './older-request-run.ts';
import { acquireBatchPollTask, activeBatchPollTaskIds, releaseBatchPollTask } from './poll-claims.ts';

const running = { task_id: 't1', status: 'processing', estimated_points: '2' };
const done = { task_id: 't1', status: 'completed', result_urls: ['https://img.example/1.png'], charged_points: '2' };

/** Runs a request that is answered in turn, and notes what happened in which order. */
async function run(answers: unknown[], changes: Partial<OlderRequest> = {}) {
  const events: string[] = [];
  const answer = () => {
    // The last answer is never used up, so it is repeated however often the run asks. An error
    // among the answers is thrown in its turn.
    const next = answers.length > 1 ? answers.shift() : answers[0];
    if (next instanceof Error) throw next;
    return next;
  };
  const queryTask = async () => {
    events.push(`query, held: ${[...activeBatchPollTaskIds]}`);
    return answer();
  };
  const request: OlderRequest = {
    id: 'r1',
    async send(onBody) {
      // Marks the instant of leaving: what fails after this call may have reached the service.
      onBody({});
      events.push(`send, held: ${[...activeBatchPollTaskIds]}`);
      return answer();
    },
    onLeaving: () => events.push('leaving'),
    onSubmitted: ({ taskId, estimatedPoints }) => events.push(`submitted ${taskId} ${estimatedPoints}`),
    onProgress: (_reply, attempt) => events.push(`progress ${attempt}`),
    async onFinished() {
      events.push(`save, held: ${[...activeBatchPollTaskIds]}`);
    },
    isSettled: () => false,
    ...changes,
  };
  const clock = {
    now: () => 0,
    async pause(ms: number) {
      // No time really passes. Only waits of 3,000 ms are noted, so that others don't blur the
      // order of events.
      if (ms === 3_000) events.push('pause');
    },
  };
  const outcome = await runOlderRequest({ queryTask }, request, clock);
  // Checked after each run, also a failed one: a claim left behind would keep other loops from the
  // task.
  expect([...activeBatchPollTaskIds]).toEqual([]);
  return { outcome, events };
}

beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
});

test('what may have left is written down first, and no other loop follows the task until it is saved', async () => {
  const { outcome, events } = await run([running, running, done]);
  expect(outcome.state).toBe('done');
  expect(events).toEqual([
    'leaving',
    'send, held: r1',
    'submitted t1 2',
    'query, held: t1',
    'progress 1',
    'pause',
    'query, held: t1',
    'progress 2',
    'save, held: t1',
  ]);
});

test('a task that another loop follows is left to it when that one brings it to its end', async () => {
  let isSettled = false;
  const { events } = await run([running, done], {
    isSettled: () => isSettled,
    onSubmitted() {
      // Another loop takes the task before the run can claim it, so the run has to wait. The claim
      // is given back just afterwards, and as the task counts as settled by then, neither a query
      // nor a save follows.
      acquireBatchPollTask('t1');
      isSettled = true;
      queueMicrotask(() => releaseBatchPollTask('t1'));
    },
  });
  expect(events).toEqual(['leaving', 'send, held: r1', 'pause']);
});

const refused = (status: number, payload: unknown = {}) => new ApiRequestError(status, payload, '余额不足');

// Below 500 a status is a refusal, 408 aside, so 402 and 429 fail while 504 is recovered. A status
// of 200 is recovered only when its body was unreadable; code 1001 is a clear no. Without a task
// id there is nothing to query, so the first reply is judged itself, and 'processing' is no end.
// The failed task is final at once and isn't queried either.
test.each<[what: string, answers: unknown[], state: string, message: string]>([
  ['a refusal', [refused(402)], 'failed', '余额不足'],
  ['too many requests', [refused(429)], 'failed', '余额不足'],
  ['a lost connection', [transportError('network_error')], 'recover', '提交状态同步中'],
  ['a gateway that gave up', [refused(504)], 'recover', '提交状态同步中'],
  ['a reply that can not be read', [refused(200, { code: 'invalid_json' })], 'recover', '提交状态同步中'],
  ['a refusal inside a reply', [refused(200, { code: 1001 })], 'failed', '余额不足'],
  ['a task without a number', [{ status: 'processing' }], 'recover', '提交状态同步中'],
  ['a failed task', [{ ...running, status: 'failed', message: '图片违规' }], 'failed', '图片违规'],
])('%s ends as it has to', async (_what, answers, state, message) => {
  const { outcome } = await run(answers);
  expect(outcome).toMatchObject({ state, error: { message } });
});

test('before it has left, a lost connection is a failure', async () => {
  // This send rejects without calling onBody, so the same error that is recovered after leaving
  // counts as a plain failure here, and not even 'leaving' is noted.
  const { outcome, events } = await run([], { send: () => Promise.reject(transportError('network_error')) });
  expect([outcome.state, events]).toEqual(['failed', []]);
});

test('results that are still missing are waited for elsewhere', async () => {
  const missing = new TaskQueryRecoveryError('t1', '结果同步中');
  // An error that already asks for recovery is passed on as the same object.
  const { outcome } = await run([running, done], { onFinished: () => Promise.reject(missing) });
  expect(outcome).toMatchObject({ state: 'recover', error: missing, submitted: { taskId: 't1' } });
});

test('a picture that can not be cut or saved is no failed generation', async () => {
  // Any other error from saving is wrapped as one to recover from and keeps its text. The pictures
  // are made by then, so the outcome also carries the submission with its task id.
  const { outcome } = await run([running, done], { onFinished: () => Promise.reject(new Refusal('结果下载失败')) });
  expect(outcome).toMatchObject({ state: 'recover', error: { message: '结果下载失败' }, submitted: { taskId: 't1' } });
});

test('after a change of account nothing is written', async () => {
  const { outcome, events } = await run([running], {
    async send() {
      // The account changes while the request is under way. Although the reply is a good one,
      // onSubmitted isn't called, and the outcome carries no submission.
      beginAccountScope({ actor_user_id: 8 });
      return running;
    },
  });
  expect([outcome, events]).toEqual([{ state: 'abandoned' }, []]);
});
