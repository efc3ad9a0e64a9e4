import { type Fields, isRecord } from '../../base/read-first.ts';
import { sameClientRequestId } from '../../base/task-status.ts';

/** The set designer's one unfinished request of an owner. */
export interface EcommerceSetPendingTask {
  version: 1;
  ownerKey: string;
  kind: 'analysis' | 'generation';
  status: 'submitting' | 'deferred' | 'polling' | 'query_interrupted' | 'completed_analysis';
  clientRequestId: string;
  taskId?: string;
  startedAt: number;
  /** When the page stops waiting in the foreground. */
  deadlineAt: number;
  mode: 'main_image_set' | 'detail_page_set';
  imageCount: number;
  outputRatio: string;
  /** Tokens of the product photos. */
  references: string[];
  /** What tells the photos behind `references` from others. Older records don't have it. */
  photos?: string[];
  /** Empty for an analysis. */
  items: unknown[];
  selectedModel: string;
  resolution: string;
  format: string;
  /** The reply of a completed analysis, or the record of its failure. */
  analysisSnapshot?: unknown;
  analysisId?: string;
  localTaskId?: string;
  outputDir?: string;
}

/** Holds the requests of all owners in one text. */
export const ecommerceSetPendingTaskKey = 'plrn.ecommerce-set.pending-task.v1';

export interface PendingTaskChange {
  /** The text to store. */
  raw: string;
  changed: boolean;
}

export interface PendingTaskPut extends PendingTaskChange {
  /** The owner's record as it is now. */
  task: EcommerceSetPendingTask | undefined;
}

/**
 * Without a record it only reads. With an expected request id the record is written only in place of that request's
 * own: a late step of an earlier request must never replace a newer one.
 */
export function ecommerceSetPendingTaskPut(
  stored: string | null,
  ownerKey: string,
  record?: EcommerceSetPendingTask | null,
  expectedClientRequestId?: string,
): PendingTaskPut {
  const tasks = readTasks(stored) ?? {};
  const current = ownTask(tasks, ownerKey);
  const isAllowed =
    expectedClientRequestId === undefined || sameClientRequestId(current?.clientRequestId, expectedClientRequestId);
  if (!record || !isAllowed) return { task: current, raw: storedText(tasks), changed: false };
  return { task: record, raw: storedText({ ...tasks, [ownerKey]: record }), changed: true };
}

/** A text that can't be read stays as it is. */
export function ecommerceSetPendingTaskRemove(
  stored: string | null,
  ownerKey: string,
  clientRequestId: string,
): PendingTaskChange {
  const tasks = stored ? readTasks(stored) : undefined;
  if (!tasks) return { raw: stored ?? '', changed: false };
  if (!sameClientRequestId(ownTask(tasks, ownerKey)?.clientRequestId, clientRequestId)) {
    return { raw: storedText(tasks), changed: false };
  }
  const { [ownerKey]: _removed, ...others } = tasks;
  return { raw: storedText(others), changed: true };
}

/** Keeps the result of an analysis for the next time that its owner opens the page. */
export function markEcommerceSetAnalysisCompleted(
  stored: string | null,
  ownerKey: string,
  clientRequestId: string,
  analysisSnapshot: unknown,
): PendingTaskChange {
  const { task, raw } = ecommerceSetPendingTaskPut(stored, ownerKey);
  if (!task || !sameClientRequestId(task.clientRequestId, clientRequestId)) return { raw, changed: false };
  const completed: EcommerceSetPendingTask = { ...task, status: 'completed_analysis', analysisSnapshot };
  return ecommerceSetPendingTaskPut(stored, ownerKey, completed, clientRequestId);
}

/** From owners to their records; nothing when the text is no JSON. An older version stored one owner's record alone. */
function readTasks(stored: string | null): Fields | undefined {
  if (!stored) return {};
  let blob: unknown;
  try {
    blob = JSON.parse(stored);
  } catch {
    return undefined;
  }
  if (!isRecord(blob)) return {};
  if (blob.version === 2 && isRecord(blob.tasks)) return blob.tasks;
  return blob.version === 1 && typeof blob.ownerKey === 'string' ? { [blob.ownerKey]: blob } : {};
}

function ownTask(tasks: Fields, ownerKey: string): EcommerceSetPendingTask | undefined {
  return Object.hasOwn(tasks, ownerKey) ? (tasks[ownerKey] as EcommerceSetPendingTask) : undefined;
}

function storedText(tasks: Fields): string {
  return JSON.stringify({ version: 2, tasks });
}
