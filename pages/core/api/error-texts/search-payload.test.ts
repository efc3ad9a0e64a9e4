/*
 * Pins how codes, statuses and texts are found in nested error payloads, and which sentence the
 * video pages get from them. The searches rest on one depth-first walk, so its depth limit, its
 * guard against cycles and its order of keys decide the results here.
 */
import { describe, expect, it } from 'vitest';
import { ApiRequestError } from '../../base/request-errors.ts';
import { collectErrorTexts, errorCodeFromPayload, errorHttpStatus, httpStatusFromError } from './search-payload.ts';
import { classifyVideoFailureMessage } from './video-failure.ts';

const denied = { code: 'account_permission_denied' };

it('finds a code four levels down and no deeper, also in a payload that contains itself', () => {
  const error = (payload: unknown) => new ApiRequestError(400, payload, '');
  // The error is level 0, payload 1, data 2, error 3 and detail 4, the last one read; result would
  // be level 5.
  expect(errorCodeFromPayload(error({ data: { error: { detail: denied } } }))).toBe('account_permission_denied');
  expect(errorCodeFromPayload(error({ data: { error: { detail: { result: denied } } } }))).toBe('');
  const ring: Record<string, unknown> = { message: 'x' };
  ring.data = ring;
  expect(errorCodeFromPayload(ring)).toBe('');
});

// An underscore belongs to the word, so my_upstream_failed holds no known code. An unknown code
// such as other doesn't end the search.
it.each([
  [{ message: 'failed: upstream_failed.' }, 'upstream_failed'],
  [{ message: 'my_upstream_failed' }, ''],
  [{ code: 'other', error: { reason_code: ' Processor_Not_Configured ' } }, 'processor_not_configured'],
])('reads the code of %j', (payload, code) => {
  expect(errorCodeFromPayload(payload)).toBe(code);
});

// A status of 1 lies outside 100–599 and is passed over, so the text HTTP502 decides.
it.each([
  [{ status: 'failed', data: { upstream_status: '503' } }, 503],
  [{ message: 'got HTTP 404 there', status: 'x' }, 404],
  [{ status: 1, error: 'HTTP502' }, 502],
  [{ message: 'HTTP 5021' }, undefined],
])('reads the status of %j', (payload, status) => {
  expect(httpStatusFromError(payload)).toBe(status);
});

it('takes the status of a failed call before any that its payload names', () => {
  expect(errorHttpStatus(new ApiRequestError(0, { status: 502 }, ''))).toBe(0);
});

it('collects the message of an error and all texts below it', () => {
  const error = new ApiRequestError(400, { reason: 'a', error: { raw: 'b', msg: 'c' }, detail: 'd' }, 'top');
  // msg comes before raw because the list of keys sets the order, not the payload.
  expect(collectErrorTexts(error)).toEqual(['top', 'a', 'c', 'b', 'd']);
});

describe('video failures', () => {
  // A known sentence beats a code, and a code beats the status 502.
  it.each([
    [{ status: 502, message: '当前账号没有视频生成功能权限' }, '当前账号没有视频生成功能权限'],
    [{ code: 'processor_not_configured', status: 502 }, '视频生成通道尚未配置'],
    [{ code: 'upstream_permission_denied' }, '视频生成通道暂时不可用，积分已返还，请稍后重试'],
    [{ message: 'HTTP 503' }, '视频生成通道暂时不可用，积分已返还，请稍后重试'],
    [{ message: 'HTTP 500' }, ''],
  ])('%j: %s', (error, sentence) => {
    expect(classifyVideoFailureMessage(error)).toBe(sentence);
  });
});
