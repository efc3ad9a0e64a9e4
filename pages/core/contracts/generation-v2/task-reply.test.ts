/*
 * Tests which task replies are accepted, how a task's query path is built and how an error code is
 * found. The reply cases start from one valid running reply and change a few fields at a time, so
 * each refusal can be traced to its difference.
 */
import { expect, test } from 'vitest';
import { ApiRequestError } from '../../base/request-errors.ts';
import { generationV2ErrorCode } from './error-code.ts';
import { assertGenerationV2Task, generationV2QueryPath } from './task-reply.ts';

const running = {
  success: true,
  model_id: 'image_gpt_2_5',
  client_request_id: 'r1',
  task_id: 'v2_1',
  query_path: '/client/generation-v2/tasks/v2_1',
  terminal: false,
  status: 'running',
  data: { status: 1 },
};
const stranger = '专用任务响应不完整或身份不一致，请保留原请求标识并恢复查询；不要重新生成';
const badId = '专用任务标识无效，不能改用旧查询接口';
const unsettled = '任务状态暂未同步';

test('a reply counts for the task, model and request that were asked about', () => {
  expect(assertGenerationV2Task(running, 'v2_1', 'image_gpt_2_5', 'r1')).toBe(running);
  expect(assertGenerationV2Task(running)).toBe(running);
  // Each row differs from the reply in one value. The empty request id must be refused too, since
  // only undefined skips that comparison.
  const asked = [
    ['v2_2', 'image_gpt_2_5', 'r1'],
    ['v2_1', 'video_minimax_h3', 'r1'],
    ['v2_1', 'image_gpt_2_5', 'r2'],
    ['v2_1', 'image_gpt_2_5', ''],
  ] as const;
  for (const expected of asked) expect(() => assertGenerationV2Task(running, ...expected)).toThrow(stranger);
});

// Identity is judged before state, which decides the message. A status of '2' fails because codes
// are compared as numbers. With task id '1' the path builder throws its own message, unless
// success is false, which ends the check before the path is built.
test.each([
  [{ status: 'submitted', data: { status: 0 } }, undefined],
  [{ status: 'needs_review' }, undefined],
  [{ status: 'completed', terminal: true, data: { status: 2 } }, undefined],
  [{ status: 'failed', terminal: true, data: { status: 3 } }, undefined],
  [{ data: { status: 2 } }, unsettled],
  [{ status: 'completed', terminal: true, data: { status: '2' } }, unsettled],
  [{ status: 'completed', terminal: true, data: { status: 3 } }, unsettled],
  [{ status: 'completed', data: { status: 2 } }, unsettled],
  [{ status: 'unheard of' }, unsettled],
  [{ success: false }, stranger],
  [{ model_id: 'image_gpt' }, stranger],
  [{ query_path: '/client/generation/tasks/v2_1' }, stranger],
  [{ terminal: 'false' }, stranger],
  [{ data: null }, stranger],
  [{ task_id: '1', query_path: '/client/generation-v2/tasks/1' }, badId],
  [{ task_id: '1', success: false }, stranger],
])('a reply with %j: %s', (difference, refusal) => {
  // The spread is shallow, so a difference in data replaces the whole object.
  const check = () => assertGenerationV2Task({ ...running, ...difference }, 'v2_1');
  // An Error object makes the whole message count; a plain string would match a part of it.
  if (refusal) expect(check).toThrow(new Error(refusal));
  else expect(check).not.toThrow();
});

test('a task of this route is asked about at one address only', () => {
  // The slash, question mark and other reserved characters are escaped, but encodeURIComponent
  // leaves the apostrophe as it is.
  expect(generationV2QueryPath("v2_a/b?$&'图")).toBe("/client/generation-v2/tasks/v2_a%2Fb%3F%24%26'%E5%9B%BE");
  // These fail for an empty rest, a capital prefix, a blank, a control character, half a surrogate
  // pair, a missing prefix and a value that isn't text.
  for (const id of ['v2_', 'V2_1', 'v2_a b', 'v2_a\u0001', 'v2_\ud800', '', 5]) {
    expect(() => generationV2QueryPath(id)).toThrow(badId);
  }
});

// Codes come back in capitals. Detail wins over data, a code that isn't text is passed over, and
// an error that is itself a text gives ''.
test.each([
  [new ApiRequestError(409, { error_code: 'quote_changed' }, '报价已变化'), 'QUOTE_CHANGED'],
  [{ payload: { code: 1 }, detail: { error_code: 'a' }, data: { error_code: 'b' } }, 'A'],
  [{ error_code: 7, data: { error_code: 'b' } }, 'B'],
  [{ detail: 'TASK_PROTOCOL_UNVERIFIED' }, ''],
  ['QUOTE_CHANGED', ''],
])('the code of %j is "%s"', (error, code) => {
  expect(generationV2ErrorCode(error)).toBe(code);
});
