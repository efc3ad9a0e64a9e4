/*
 * Words a permissions value of any shape as one line, with separate texts for not reported,
 * unreadable and empty.
 */
import { subaccountPermissionOptions } from '../../core/base/option-lists.ts';

/** Beside what can be granted, the service reports workspaces of its own. */
const labels = new Map([
  ...subaccountPermissionOptions.map(({ value, label }) => [value, label] as const),
  ['detail', '详情页图片'],
  ['poster', '图片生成'],
  ['hot_clone', '一键复刻爆款'],
  ['hot_clone_fast', '一键复刻爆款'],
  ['multi_image', '图片生成'],
  ['sku_image', 'SKU 图片生成'],
]);

const unknown = '权限待确认';

/** What an account may do. */
export function permissionSummary(permissions: unknown): string {
  if (permissions === undefined || permissions === null) return '权限暂未获取';
  if (!Array.isArray(permissions)) return unknown;
  if (permissions.length === 0) return '未设置权限';
  // A value without a label adds nothing to this list; it is counted in the next step instead.
  const known = permissions.flatMap((value) => labels.get(value) ?? []);
  const others = permissions.some((value) => value !== '*' && !labels.has(value)) ? [unknown] : [];
  // The wildcard takes the place of the single names, yet an unknown entry is still told. The Set
  // joins values that share a label: 'poster' and 'multi_image' give one '图片生成'.
  const names = permissions.includes('*') ? ['全部权限'] : new Set(known);
  return [...names, ...others].join(' / ');
}
