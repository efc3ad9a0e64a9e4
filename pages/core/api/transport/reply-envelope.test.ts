/*
 * Checks how a parsed reply becomes a value or a refusal, which texts are emptied while parsing,
 * and which replies count as a charge. The functions are called directly with plain values, so no
 * network is involved.
 */
import { expect, it } from 'vitest';
import { isChargedPostReply } from './quota-event.ts';
import { parseReply, unwrapApiEnvelope } from './reply-envelope.ts';

/**
 * Marks the rows that must throw; it is compared by value and never appears as a reply.
 */
const refused = 'refused';
/**
 * Code 7 is a refusal, but `allowed` and a task id keep the task. The inner status 'queued' then
 * replaces the outer 'old'.
 */
const accepted = { code: 7, task_id: 't1', status: 'old', allowed: true, data: { status: 'queued' } };

// Null data yields the whole frame, while false and 0 are values and come out as they are. A code
// of 299.5 still lies below 300.
it.each<[reply: unknown, value: unknown]>([
  ['text', 'text'],
  [null, null],
  [[1], [1]],
  [{ code: 0, data: { a: 1 } }, { a: 1 }],
  [{ data: false }, false],
  [
    { code: '201', data: null },
    { code: '201', data: null },
  ],
  [{ code: 299.5, data: 0 }, 0],
  [{ code: 300, data: 1 }, refused],
  [{ code: null, data: 1 }, refused],
  [{ code: '', data: 1 }, refused],
  [accepted, { ...accepted, status: 'queued' }],
  [
    { code: 7, data: { taskId: 't1', status: 'Submitted' } },
    { code: 7, data: { taskId: 't1', status: 'Submitted' }, taskId: 't1', status: 'Submitted' },
  ],
  [
    { code: 7, taskId: 't1', status: 1 },
    { code: 7, taskId: 't1', status: 1 },
  ],
  [{ ...accepted, task_id: 12 }, refused],
  [{ ...accepted, allowed: 'true' }, refused],
])('unwraps %j', (reply, value) => {
  const unwrap = () => unwrapApiEnvelope(reply);
  if (value === refused) expect(unwrap).toThrow(expect.objectContaining({ status: 200, payload: reply }));
  else expect(unwrap()).toEqual(value);
});

it('an endless id, amount, account name or address counts as empty; what a seller has paid for stays whole', () => {
  // One character above the limit of 200,000.
  const long = 'x'.repeat(200_001);
  const whole = { script: long, qr: `data:image/png;base64,${long}`, id: 't1', urls: [`https://${'x'.repeat(100)}`] };
  // The leading blank shows that an address is recognised after white space too.
  const endless = { taskId: long, charged_points: long, actor_user_name: long, urls: [` https://${long}`] };
  expect(parseReply(JSON.stringify({ data: [whole, endless] }))).toEqual({
    data: [whole, { taskId: '', charged_points: '', actor_user_name: '', urls: [''] }],
  });
});

// A failed or refunded status cancels the charge at the level where it stands.
it.each([
  ['POST', { charged_points: 2 }, true],
  ['post', { data: { status: 'running', chargedPoints: '0.5' } }, true],
  ['POST', { status: 'refunded', charged_points: 2 }, false],
  ['POST', { charged_points: 0, data: { status: '已退款', charged_points: 2 } }, false],
  ['POST', [{ charged_points: 2 }], false],
  ['GET', { charged_points: 2 }, false],
])('%s %j charged: %s', (method, reply, charged) => {
  expect(isChargedPostReply(method, reply)).toBe(charged);
});
