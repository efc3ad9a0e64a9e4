/*
 * Pins the text for a value that is missing, no list, empty, holds the wildcard or unknown
 * entries, or is made of known names.
 */
import { expect, test } from 'vitest';
import { permissionSummary } from './permission-summary.ts';

test.each([
  [undefined, '权限暂未获取'],
  ['video', '权限待确认'],
  [[], '未设置权限'],
  [['*', 'video'], '全部权限'],
  [['video', '*', 7], '全部权限 / 权限待确认'],
  [['poster', 'new_tool', 'multi_image', null], '图片生成 / 权限待确认'],
  [['video', 'product_main'], '视频生成 / 四图生成'],
])('%j reads "%s"', (permissions, text) => {
  expect(permissionSummary(permissions)).toBe(text);
});
