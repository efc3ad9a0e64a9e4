/*
 * Feeds whole replies to normalizeTaskResponse and assertNoUpstreamFailure and checks what comes
 * back or is thrown. The cases for the first go from replies that can be joined into one task,
 * through replies that contradict themselves, to the stricter reading in query mode. The last
 * table looks for forwarding failures behind a reply that seems fine. No case depends on another.
 */
import { describe, expect, it } from 'vitest';
import { assertNoUpstreamFailure, normalizeTaskResponse } from './task-reply.ts';

describe('a task reply', () => {
  // Of the fields outside `data` only the listed ones are copied: task_id and terminal come over,
  // message is dropped. An outer status counts only beside a boolean terminal, so "ok" vanishes.
  // Outer charged_points "3" pushes out chargedPoints 5 from the data, while estimated_points 4
  // stays.
  it.each<[what: string, reply: unknown, task: unknown]>([
    ['is no record', { data: ['a'] }, ['a']],
    ['is flat', { status: 'running', task_id: 't' }, { status: 'running', task_id: 't' }],
    [
      'has its ids outside',
      { task_id: 't', terminal: false, message: 'm', data: { status: 1, taskId: 't' } },
      { status: 1, taskId: 't', task_id: 't', terminal: false },
    ],
    [
      'has its status outside',
      { status: 'Completed', terminal: true, data: { status: ' ', result_urls: ['u'] } },
      { status: 'Completed', terminal: true, result_urls: ['u'] },
    ],
    ['has an outer status that means nothing', { status: 'ok', data: { a: 1 } }, { a: 1 }],
    [
      'has points outside under the other name',
      { charged_points: '3', data: { status: 2, chargedPoints: 5, estimated_points: 4 } },
      { status: 2, charged_points: '3', estimated_points: 4 },
    ],
    ['has failed for good', { allowed: false, data: { status: 'failed' } }, { status: 'failed', allowed: false }],
    ['is unknown yet', { terminal: false, status: 'unknown' }, { terminal: false, status: 'unknown' }],
  ])('that %s', (_, reply, task) => {
    expect(normalizeTaskResponse(reply)).toEqual(task);
  });

  it.each<[what: string, reply: object]>([
    ['is refused without a status', { success: false, data: {} }],
    ['is refused and done', { allowed: false, data: { status: 'Success' } }],
    ['goes on after a failure', { terminal: false, status: 'failed' }],
    ['goes on without a status', { data: { terminal: false } }],
    ['names two tasks', { task_id: 'a', data: { status: 1, taskId: 'b' } }],
    ['names two requests', { status: 1, client_request_id: 'a', clientRequestId: 'b' }],
    ['ends and goes on', { terminal: true, data: { status: 1, terminal: false } }],
    ['charges twice', { status: 1, charged_points: 2, chargedPoints: 3 }],
  ])('that %s is refused', (_, reply) => {
    expect(() => normalizeTaskResponse(reply)).toThrow(expect.objectContaining({ status: 200, payload: reply }));
  });

  it('of unknown state is good for a query only while it reports no failure', () => {
    const unknown = { terminal: false, status: 'unknown' };
    expect(normalizeTaskResponse({ ...unknown, message: ' ' }, 'query')).toMatchObject(unknown);
    // A number such as 502 explains a failure by itself; the blank message above does not, as
    // texts are trimmed first.
    expect(() => normalizeTaskResponse({ ...unknown, data: { ...unknown, http_status: 502 } }, 'query')).toThrow();
    // A running status skips that check, so a message about the queue does no harm.
    expect(normalizeTaskResponse({ ...unknown, status: 'running', message: '排队' }, 'query')).toBeTruthy();
  });
});

// Only `raw` and the named text fields are searched, so a numeric `code` of 500 passes. In `raw`,
// 5021 is not taken for 502, and the match minds upper case.
it.each([
  [{ message: '转发请求失败' }, true],
  [{ raw: '{"code" : 502, "x": 1}' }, true],
  [{ detail: 'ok', status: 'upstream_failed' }, true],
  [{ detail: ['系统错误'] }, true],
  [{ raw: '{"code":5021}', message: 'UPSTREAM_FAILED' }, false],
  [{ code: 500, status: 'running' }, false],
])('%j hides a forwarding failure: %s', (reply, hides) => {
  const check = () => assertNoUpstreamFailure(reply);
  if (hides) expect(check).toThrow(expect.objectContaining({ status: 422, payload: reply }));
  else expect(check()).toBe(reply);
});
