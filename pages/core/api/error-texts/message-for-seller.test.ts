/*
 * Pins which failures keep their own sentence, which are put into general words, and when the
 * page's fallback takes over.
 */
import { expect, test } from 'vitest';
import { Refusal } from '../../base/refusal.ts';
import { ApiRequestError } from '../../base/request-errors.ts';
import { apiErrorMessage } from './cloud-failure.ts';
import { messageForSeller } from './message-for-seller.ts';

const failedCall = (status: number) => new ApiRequestError(status, {}, apiErrorMessage(status, {}));

// The recovery refusal must skip customerMessage, whose recovery wording would turn it into
// 正在恢复连接. The system error ends as the general failure, which gives way to 读取失败.
test.each([
  ['a failed call', failedCall(502), '生成服务暂时不可用，请稍后重试'],
  ['a failed call that says nothing', failedCall(500), '读取失败'],
  ['a refusal with a name in it', new Refusal('SKU 数量必须为 1–12 的整数'), 'SKU 数量必须为 1–12 的整数'],
  ['a refusal that asks for a recovery', new Refusal('请从原工作流恢复'), '请从原工作流恢复'],
  ['an error of the system', new Error("ENOENT: no such file 'C:\\a.png'"), '读取失败'],
  ['an error with a known sense', new TypeError('Failed to fetch'), '网络连接失败，请检查网络后重试'],
])('%s', (_what, error, message) => {
  expect(messageForSeller(error, '读取失败')).toBe(message);
});
