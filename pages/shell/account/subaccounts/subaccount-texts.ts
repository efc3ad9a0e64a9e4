/*
 * Reads single facts out of a sub-account record whose fields may come under several names, and
 * words them for the list. The id, the limit as edited and the test for inactive serve the code
 * that acts on a record; the other exported functions give texts to show. A value that cannot be
 * read gets a text of its own instead of an error, so one odd record does not break the table.
 */
import type { Fields } from '../../../core/base/read-first.ts';
import { firstNonBlankValue, idText } from '../../../core/base/reply-readers.ts';
import { permissionSummary } from '../permission-summary.ts';

/** A sub-account as the service lists it; its fields come under several names. */
export type SubaccountRecord = Fields;

const unlimited = '不限制';

/** '' for a record without one: nothing can be done with it. */
export function subaccountIdOf({ id, user_id, userId }: SubaccountRecord): string {
  // Only null and undefined pass on to the next name. An id of 0 or '' is taken as it is, and
  // user_id is not tried.
  return idText(id ?? user_id ?? userId);
}

export function subaccountName(record: SubaccountRecord): string {
  return String(firstNonBlankValue(record, ['name', 'display_name', 'username', 'phone']) ?? '未命名子账号');
}

export function subaccountLogin(record: SubaccountRecord): string {
  return String(firstNonBlankValue(record, ['username', 'phone']) ?? '');
}

export function subaccountPermissionText(record: SubaccountRecord): string {
  // Presence decides, not the value: a workspace_permissions of null still wins and reads
  // '权限暂未获取', whatever permissions holds.
  return permissionSummary('workspace_permissions' in record ? record.workspace_permissions : record.permissions);
}

function subaccountPointsText(value: unknown, fallback = '-'): string {
  // Blank has to be sorted out before the conversion, since Number('') is 0 and would show as "0
  // 点".
  const text = String(value ?? '').trim();
  if (text === '') return fallback;
  const number = Number(text);
  // toFixed rounds to two places and the outer Number drops trailing zeros: '10.50' gives "10.5
  // 点". A text that is no number is shown as it came.
  return Number.isFinite(number) ? `${Number(number.toFixed(2))} 点` : text;
}

const limitNames = ['total_point_limit', 'totalPointLimit'];

/** The limit as it is edited; '' without one. */
export function subaccountPointLimitValue(record: SubaccountRecord): string {
  // Without unit or rounding, since this text goes into the input and is read back by
  // parsePointAmount.
  return String(firstNonBlankValue(record, limitNames) ?? '');
}

export function subaccountPointLimitText(record: SubaccountRecord): string {
  return subaccountPointsText(firstNonBlankValue(record, limitNames), unlimited);
}

export function subaccountUsedPointsText(record: SubaccountRecord): string {
  return subaccountPointsText(firstNonBlankValue(record, ['used_points', 'usedPoints']));
}

export function subaccountRemainingPointsText(record: SubaccountRecord): string {
  const names = ['remaining_points', 'remainingPoints'];
  // A field that is there but null or '' means no limit, while one that is absent is merely
  // unknown and reads '-'. One such name is enough, even if the other holds a number.
  const isUnlimited = names.some((name) => record[name] === null || record[name] === '');
  return isUnlimited ? unlimited : subaccountPointsText(firstNonBlankValue(record, names));
}

const statusLabels = new Map([
  ['active', '正常'],
  ['disabled', '已停用'],
  ['deleted', '已删除'],
]);

const deletedAt = (record: SubaccountRecord) => firstNonBlankValue(record, ['deleted_at', 'deletedAt']);
const disabledAt = (record: SubaccountRecord) => firstNonBlankValue(record, ['disabled_at', 'disabledAt']);
const statusOf = ({ status }: SubaccountRecord) => idText(status).toLowerCase();

export function subaccountStatusText(record: SubaccountRecord): string {
  // The dates outrank the status, and deletion outranks disabling: a record with deleted_at and
  // the status 'active' reads '已删除'.
  if (deletedAt(record)) return '已删除';
  if (disabledAt(record)) return '已停用';
  return statusLabels.get(statusOf(record)) ?? '状态待确认';
}

export function isSubaccountInactive(record: SubaccountRecord): boolean {
  // Wider than the labels above, as 'delete' and 'disable' match anywhere in the status.
  // 'soft_deleted' is inactive here although its text is '状态待确认'. An unknown status without these
  // words counts as active.
  return Boolean(deletedAt(record) || disabledAt(record)) || /delete|disable|^inactive$/.test(statusOf(record));
}
