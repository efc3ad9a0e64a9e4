import { type Fields, isRecord } from '../../base/read-first.ts';
import { recordOrEmpty } from '../../base/reply-readers.ts';
import { isOnNewerRoad } from '../../contracts/generation-v2/models.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { poseReceiptDecimalOrEmpty, poseReceiptObject } from './receipts.ts';
import { normalizePoseTaskStatus, type PoseMode, type PoseTaskStatus } from './task-view.ts';

export interface PoseTaskSummary {
  mainTaskId: string;
  mode: PoseMode;
  status: PoseTaskStatus;
  count: number;
  chargedPoints: string;
  /** Empty when unknown. */
  createdAt: string;
  queryRoute?: 'v2';
}

/** Pose runs come from two lists: the account's history and the pose route's own. Each keeps its place. */
export interface PoseHistoryPlace {
  genericOffset: number;
  genericDone: boolean;
  legacyCursor: string;
  legacyDone: boolean;
}

const cursorPrefix = 'posehist:';
const isOffset = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 0;

/** A cursor without the prefix belongs to the pose route. */
export function readPoseHistoryCursor(cursor: string): PoseHistoryPlace {
  if (!cursor.startsWith(cursorPrefix)) {
    return { genericOffset: 0, genericDone: false, legacyCursor: cursor, legacyDone: false };
  }
  const place = parsedCursor(cursor.slice(cursorPrefix.length));
  const { genericOffset, genericDone, legacyCursor, legacyDone } = recordOrEmpty(place);
  const isComplete =
    isOffset(genericOffset) &&
    typeof genericDone === 'boolean' &&
    typeof legacyCursor === 'string' &&
    typeof legacyDone === 'boolean';
  refuseUnless(isComplete, '姿势历史游标无效');
  return { genericOffset, genericDone, legacyCursor, legacyDone };
}

function parsedCursor(text: string): unknown {
  try {
    return JSON.parse(decodeURIComponent(text));
  } catch {
    return undefined;
  }
}

/** Empty when both lists have ended. */
function writePoseHistoryCursor(place: PoseHistoryPlace): string {
  return place.genericDone && place.legacyDone ? '' : cursorPrefix + encodeURIComponent(JSON.stringify(place));
}

const isPoseMode = (value: unknown): value is PoseMode => value === 'smart' || value === 'text' || value === 'image';

/** The pose runs of one page of the account's history, and where the next page begins. */
function poseHistoryPageFromAccountHistory(page: unknown, offset: number) {
  const { items, total } = recordOrEmpty(page);
  refuseUnless(Array.isArray(items) && isOffset(total) && isOffset(offset), '姿势历史回执无效');
  const nextOffset = offset + items.length;
  return { items: items.map(poseReceiptObject).flatMap(summaryOf), nextOffset, hasMore: nextOffset < total };
}

function summaryOf(item: Fields): PoseTaskSummary[] {
  const taskId = item.task_id ?? item.taskId;
  const isPoseRun =
    item.task_kind === 'pose' &&
    typeof item.client_request_id === 'string' &&
    item.client_request_id.startsWith('pose:') &&
    typeof taskId === 'string' &&
    taskId.trim() !== '';
  if (!isPoseRun) return [];
  const isNewer = isOnNewerRoad(item.model_id);
  if (isNewer && !(taskId.startsWith('v2_') && isPoseMode(item.pose_mode))) return [];
  const summary: PoseTaskSummary = {
    mainTaskId: taskId,
    mode: isPoseMode(item.pose_mode) ? item.pose_mode : 'image',
    // The history names no result addresses: a run that is done counts as having one.
    status: normalizePoseTaskStatus(item.status, true),
    count: 1,
    chargedPoints: poseReceiptDecimalOrEmpty(item.charged_points ?? item.chargedPoints),
    createdAt: typeof item.created_at === 'string' ? item.created_at : '',
    ...(isNewer && { queryRoute: 'v2' }),
  };
  return [summary];
}

/** The runs of one page of both lists, and the cursor of the next. A list that has ended isn't read: its page is absent. */
export function readPoseHistoryPages(place: PoseHistoryPlace, accountPage: unknown, posePage: unknown) {
  const account = place.genericDone
    ? { items: [], nextOffset: place.genericOffset, hasMore: false }
    : poseHistoryPageFromAccountHistory(accountPage, place.genericOffset);
  const { items, nextCursor } = recordOrEmpty(posePage);
  const own = Array.isArray(items) ? (items.filter(isRecord) as unknown as PoseTaskSummary[]) : [];
  const legacyCursor = typeof nextCursor === 'string' ? nextCursor : '';
  const next = {
    genericOffset: account.nextOffset,
    genericDone: !account.hasMore,
    legacyCursor,
    legacyDone: legacyCursor === '',
  };
  return { runs: [...account.items, ...own], nextCursor: writePoseHistoryCursor(next) };
}

/** Each run once, with what is said of it last; newest first. */
export function newestPoseRuns(runs: readonly PoseTaskSummary[]): PoseTaskSummary[] {
  const byTask = new Map(runs.map((run) => [run.mainTaskId, run]));
  const time = (run: PoseTaskSummary) => run.createdAt ?? '';
  return [...byTask.values()].sort((a, b) => (time(a) === time(b) ? 0 : time(a) < time(b) ? 1 : -1));
}
