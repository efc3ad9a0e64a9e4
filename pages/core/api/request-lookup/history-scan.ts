/*
 * Pages through an account's history for the one entry that bears both a given request id and a
 * given account id. The caller supplies the reading function, so paging, checking and judging
 * happen here without knowledge of the transport. Each page passes through historyPage before its
 * entries are compared, and a single match goes to scanResult, which decides whether it leads to a
 * task. A search that cannot be completed ends with a reason instead of an error, though a
 * rejection from the reading function passes through.
 */
import { type Fields, isRecord } from '../../base/read-first.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { isLegacyTaskId } from '../client/legacy-names.ts';

/** One entry of the account's history. Older replies write some of its fields under other names. */
export type AccountHistoryItem = Partial<
  Record<
    | 'task_id'
    | 'client_request_id'
    | 'actor_user_id'
    | 'actor_user_name'
    | 'model_id'
    | 'workspace'
    | 'business_mode'
    | 'status'
    | 'output_count'
    | 'task_name'
    | 'created_at'
    | 'estimated_points'
    | 'charged_points'
    | 'output_dir'
    | 'query_path'
    | 'message'
    | 'reason'
    | 'log'
    | 'error_message'
    | 'result_url'
    | 'duration'
    | 'task_kind'
    | 'pose_mode',
    unknown
  >
>;

/**
 * `not_found` means the listed total was read to its end, while `scan_incomplete` leaves open
 * whether an entry exists.
 */
export type UnresolvedReason = 'not_found' | 'conflict' | 'no_task_id' | 'scan_incomplete';

export type HistoryScan =
  | { kind: 'found'; taskId: string; record: AccountHistoryItem }
  | { kind: 'unresolved'; reason: UnresolvedReason };

type ReadHistory = (limit: number, offset: number) => Promise<unknown>;

const pageSize = 200;
/**
 * At 200 entries a page, five pages cover at most the first 1000 entries.
 */
const mostPages = 5;

/** Looks for a request among the account's newest entries. */
export async function findOriginalGenerationInHistory(
  readHistory: ReadHistory,
  clientRequestId: string,
  actorUserId: number,
): Promise<HistoryScan> {
  const isKnown = isExactText(clientRequestId) && isAccountId(actorUserId);
  refuseUnless(isKnown, '原请求或账号标识无效');
  let offset = 0;
  for (let page = 0; page < mostPages; page++) {
    const read = historyPage(await readHistory(pageSize, offset));
    if (!read) break;
    // Strict equality: an account id of '7' does not match the number 7.
    const matches = read.items.filter(
      (item) => isRecord(item) && item.client_request_id === clientRequestId && item.actor_user_id === actorUserId,
    );
    if (matches.length > 1) return { kind: 'unresolved', reason: 'conflict' };
    if (matches[0]) return scanResult(matches[0]);
    // Advances by what arrived, not by pageSize, so a short page leaves no gap before the next
    // one.
    offset += read.items.length;
    if (offset >= read.total) return { kind: 'unresolved', reason: 'not_found' };
    // An empty page below the total would leave the offset unchanged and repeat the same read.
    if (read.items.length === 0) break;
  }
  return { kind: 'unresolved', reason: 'scan_incomplete' };
}

export const isExactText = (value: unknown): value is string =>
  typeof value === 'string' && value !== '' && value === value.trim();

export const isAccountId = (value: unknown) => Number.isSafeInteger(value) && Number(value) > 0;

function historyPage(page: unknown): { items: Fields[]; total: number } | undefined {
  if (!isRecord(page)) return undefined;
  const { items, total } = page;
  // More entries than were asked for make the page unusable, and the scan ends as incomplete.
  if (!Array.isArray(items) || items.length > pageSize) return undefined;
  return Number.isInteger(total) && Number(total) >= 0 ? { items, total: Number(total) } : undefined;
}

/** An entry without a task yet: the service had only reserved the request, or failed before it began. */
const withoutTask = ['reserving', 'failed_pre_upstream'];

function scanResult(record: Fields): HistoryScan {
  const { task_id: taskId, status } = record;
  // The status is compared in lower case, so 'Reserving' counts as well, even when the entry
  // carries a usable task id.
  if (!isLegacyTaskId(taskId) || withoutTask.includes(String(status).toLowerCase())) {
    return { kind: 'unresolved', reason: 'no_task_id' };
  }
  return { kind: 'found', taskId, record };
}
