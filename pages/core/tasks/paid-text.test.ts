/*
 * Checks what the seller reads when a paid text fails. Canned replies go through the client and
 * paidText, and the error that comes out is turned into its message. The note that points may be
 * gone belongs only to lost replies that don't settle the matter themselves.
 */
import { expect, test } from 'vitest';
import { recordedClient } from '../api/client/recorded-client.fixture.ts';
import { messageForSeller } from '../api/error-texts/message-for-seller.ts';
import { transportError } from '../base/request-errors.ts';
import { paidText } from './paid-text.ts';

/**
 * Success gives '', which matches no expected text, so a reply that wrongly succeeds fails the
 * test.
 */
const toldOf = (reply: Promise<unknown>) => paidText(reply).then(() => '', messageForSeller);

// A 501 or too few points passes through without the note; a reason that already contains 扣点 is
// kept as it is.
test.each([
  [501, { detail: '尚未实现' }, '文案接口暂未上线，请联系管理员'],
  [500, { detail: '主账号余额不足，请充值' }, '主账号余额不足，请充值。'],
  [503, { message: 'insufficient balance' }, '主账号余额不足，请充值后再试'],
  [500, { detail: '积分不足' }, '积分不足。'],
  [500, { code: 'insufficient_points' }, '额度不足或扣点校验未通过'],
  [503, { detail: '系统维护中。' }, '系统维护中，本次可能已扣点'],
  [503, { detail: 'AI 服务维护中' }, 'AI 服务维护中，本次可能已扣点'],
  [503, { detail: '生成失败，本次未扣点' }, '生成失败，本次未扣点'],
  [500, { reason: '服务暂不可用' }, '服务暂不可用，本次可能已扣点'],
  [502, { message: 'Bad Gateway' }, '连接中断，本次可能已扣点'],
  [500, { message: '上游返回错误' }, '连接中断，本次可能已扣点'],
  [500, { error: 500 }, '连接中断，本次可能已扣点'],
  [422, { detail: '内容不合规' }, '内容不合规。'],
])('a text that ends with %i %j: %s', async (status, reply, told) => {
  const { client } = recordedClient([status, reply]);
  expect(await toldOf(client.generateContentPackage({}))).toBe(told);
});

test('a text that has never left can have cost nothing', async () => {
  const lost = (neverLeft: boolean) => toldOf(Promise.reject(transportError('network_error', { neverLeft })));
  expect(await lost(false)).toBe('连接中断，本次可能已扣点');
  expect(await lost(true)).toBe('服务器连接失败，请稍后重试');
});
