/*
 * Checks how a task is followed until it ends, and how the wait is broken off. Queries are
 * answered from a list and time comes from a simulated clock, so limits of many minutes pass at
 * once. A finished or failed task resolves with its reply; running out of time, lasting errors and
 * a change of account reject with an error that names the task, so that it can be asked for again.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { beginAccountScope } from '../base/account-scope.ts';
import { ApiRequestError, TaskQueryRecoveryError, transportError } from '../base/request-errors.ts';
import { imageTaskPollOptions, type PollOptions, pollTaskStatus } from './poll-task.ts';

const running = { status: 'processing' };
const done = { status: 'completed' };
const offline = transportError('network_error');
const interrupted = '任务查询暂时中断，系统会继续查询原任务，不会重新生成。';

/** Follows a task whose queries are answered in turn; the last answer repeats. */
async function poll(answers: unknown[], options?: PollOptions) {
  // Time moves only while the poller pauses; the queries themselves take none.
  let time = 0;
  const pauses: number[] = [];
  const clock = {
    now: () => time,
    pause: async (ms: number) => {
      pauses.push(ms);
      time += ms;
    },
  };
  const onUpdate = vi.fn();
  const queryTask = vi.fn(async () => {
    // The mock has already recorded the current call here, so the first query reads answer 0.
    const answer = answers[Math.min(queryTask.mock.calls.length, answers.length) - 1];
    if (answer instanceof Error) throw answer;
    return answer;
  });
  // A rejection becomes a value, so end holds either the last reply or the error.
  const end = await pollTaskStatus({ queryTask }, 't1', onUpdate, options, clock).catch((error: unknown) => error);
  return { end, queries: queryTask.mock.calls.length, updates: onUpdate.mock.calls, pauses, queryTask };
}

// The interruption tests replace the account scope, so each test begins its own.
beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
});

test('asks at its pace until the task is finished, and tells of every reply', async () => {
  const { end, updates, pauses, queryTask } = await poll([running, offline, done], {
    generationRoute: 'v2',
    generationModel: 'image_gpt_2_5',
    intervalMs: 100,
  });
  // The requested 100 ms are raised to 500, after a first pause of 800.
  expect([end, pauses]).toEqual([done, [800, 500, 500]]);
  // The second argument counts queries, not updates: the failed second query tells nobody, yet
  // done comes as number 3.
  expect(updates).toEqual([
    [running, 1],
    [done, 3],
  ]);
  expect(queryTask).toHaveBeenLastCalledWith('t1', 'v2', 'image_gpt_2_5');
});

test('a failed task is an answer, not an error', async () => {
  const failed = { status: 'failed', message: '内容违规' };
  expect((await poll([running, failed])).end).toBe(failed);
});

const failures = (count: number) => Array<unknown>(count).fill(offline);
const notReady = { isPayloadReady: () => false };

// The last answer repeats, so a single failure in the list means that every query fails. A reply
// starts the count of failures anew: 99, a reply and 99 more make 199 queries without ever
// reaching 100 in a row. If the time runs out on failures alone, the text speaks of the
// interruption, even with failOnTimeout.
test.each<[string, unknown[], PollOptions, number, string]>([
  ['one query only', [running], { maxAttempts: 1 }, 1, interrupted],
  ['a task that never ends', [running], {}, 199, interrupted],
  ['an image task that never ends', [running], imageTaskPollOptions(), 400, '处理超时，结果将自动更新'],
  ['results that never come', [done], imageTaskPollOptions(notReady), 400, '处理超时，结果将自动更新'],
  [
    'a time-out without a text',
    [running],
    { failOnTimeout: true },
    199,
    '生成任务等待超过10分钟仍未返回结果，请稍后重试',
  ],
  ['the 100th failure in a row', failures(100), {}, 100, interrupted],
  ['99 failures, a reply, 99 failures', [...failures(99), running, ...failures(99), running], {}, 199, interrupted],
  ['only failures until the time is up', failures(1), { maxAttempts: 3, failOnTimeout: true }, 2, interrupted],
  [
    'a lost right to ask',
    [new ApiRequestError(403, {}, '')],
    {},
    1,
    '查询授权已失效。重新登录原账号后，系统会继续查询原任务。',
  ],
  ['an error that waiting cannot mend', [new Error('broken reply')], {}, 1, interrupted],
  ['an error that already says so', [new TaskQueryRecoveryError('t1', '待核对')], {}, 1, '待核对'],
])('%s ends as work to be asked for again', async (_name, answers, options, queries, message) => {
  const outcome = await poll(answers, options);
  expect(outcome.end).toMatchObject({ code: 'task_query_recovery_required', taskId: 't1', message });
  expect(outcome.queries).toBe(queries);
});

test('after a sleep of the computer the time is up without another query', async () => {
  let time = 0;
  const clock = {
    now: () => time,
    pause: async () => {
      // Each pause takes an hour, whatever was asked for, so the limit has to go by the clock and
      // not by the number of queries.
      time += 3_600_000;
    },
  };
  const queryTask = vi.fn(async () => running);
  const polling = pollTaskStatus({ queryTask }, 't1', vi.fn(), imageTaskPollOptions(), clock);
  await expect(polling).rejects.toThrow('处理超时，结果将自动更新');
  expect(queryTask).toHaveBeenCalledOnce();
});

// Signing in again to the same account counts as a change too: the scope is compared, not the user
// id.
test.each([
  ['a sign-out', () => void beginAccountScope()],
  ['a new sign-in to the same account', () => void beginAccountScope({ actor_user_id: 7 })],
  ['a cancellation', (caller: AbortController) => caller.abort()],
])('%s during a query ends the wait and drops the reply', async (_name, interrupt) => {
  const caller = new AbortController();
  const onUpdate = vi.fn();
  const queryTask = async () => {
    // The interruption comes while the query is under way, so its reply arrives too late and even
    // a finished task is not reported.
    interrupt(caller);
    return done;
  };
  // No clock is passed, so a first delay of 0 spares the test a real wait.
  const polling = pollTaskStatus({ queryTask }, 't1', onUpdate, { firstDelayMs: 0, signal: caller.signal });
  await expect(polling).rejects.toMatchObject({ taskId: 't1', message: '登录状态已变化' });
  expect(onUpdate).not.toHaveBeenCalled();
});

test('pacing of image tasks', () => {
  // The caller's 100 ms and 9 attempts are both raised: 2400 attempts at 500 ms span 20 minutes.
  // As many errors in a row are allowed, so failures alone don't end the wait early.
  expect(imageTaskPollOptions({ intervalMs: 100, maxAttempts: 9, generationRoute: 'v2' })).toEqual({
    generationRoute: 'v2',
    firstDelayMs: 800,
    intervalMs: 500,
    maxAttempts: 2400,
    maxConsecutiveErrors: 2400,
    failOnTimeout: true,
    timeoutMessage: '处理超时，结果将自动更新',
  });
  expect(imageTaskPollOptions({ timeoutMessage: '请稍候' })).toMatchObject({
    maxAttempts: 401,
    maxConsecutiveErrors: 400,
    timeoutMessage: '请稍候',
  });
});
