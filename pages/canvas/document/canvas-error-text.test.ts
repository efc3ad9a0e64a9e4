/*
 * Checks which failure texts reach the seller and which give way to the caller's fallback.
 */
import { expect, test } from 'vitest';
import { canvasErrorText } from './canvas-error-text.ts';

// In the third row the detail has no Chinese characters, so the message is taken.
test.each([
  [new Error('参考图缺少当前账号的上传证明，请重新上传'), '参考图缺少当前账号的上传证明，请重新上传'],
  [{ detail: { message: '画布已归档' } }, '画布已归档'],
  [Object.assign(new Error('节点正在生成'), { detail: 'node is busy' }), '节点正在生成'],
  [new TypeError("Cannot read properties of undefined (reading 'groups')"), '读取分组失败'],
  [new TypeError('Failed to fetch'), '网络连接失败，请检查网络后重试'],
  [new Error('操作失败，请稍后重试'), '读取分组失败'],
  [undefined, '读取分组失败'],
])('of %s the seller reads %s', (failure, text) => {
  expect(canvasErrorText(failure, '读取分组失败')).toBe(text);
});
