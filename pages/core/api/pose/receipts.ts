/*
 * Holds the strict readers for pose replies, which either return a usable value or throw one
 * common sentence. parsePoseSubmitReceipt combines them to accept a submitted run.
 */
import { type Fields, isRecord } from '../../base/read-first.ts';
import { decimalText } from '../../contracts/decimal-points.ts';
import { isOnNewerRoad } from '../../contracts/generation-v2/models.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';

const invalidReceipt = '姿势任务回执无效';

export function requireReceipt(holds: boolean): asserts holds {
  refuseUnless(holds, invalidReceipt);
}

export function poseReceiptObject(value: unknown): Fields {
  requireReceipt(isRecord(value));
  return value;
}

export function poseReceiptText(value: unknown): string {
  // Blank text is refused, but a good one is returned untrimmed, since ids are compared exactly.
  requireReceipt(typeof value === 'string' && value.trim() !== '');
  return value;
}

/** An amount of points without sign, exponent or needless zeros in front. */
export function isPlainDecimal(value: unknown): value is string {
  return typeof value === 'string' && /^(?:0|[1-9]\d*)(?:\.\d+)?$/.test(value);
}

export function poseReceiptDecimal(value: unknown): string {
  // A text keeps its form, so "0.00" stays "0.00"; only numbers are converted.
  if (isPlainDecimal(value)) return value;
  requireReceipt(typeof value === 'number' && Number.isFinite(value) && value >= 0);
  return decimalText(value);
}

export function poseReceiptDecimalOrEmpty(value: unknown): string {
  // Only null and undefined count as absent. An empty text goes on to the strict reader and is
  // refused.
  return (value ?? null) === null ? '' : poseReceiptDecimal(value);
}

export interface PoseSubmitReceipt {
  mainTaskId: string;
  chargedPoints: string;
  queryRoute?: 'v2';
}

/** A receipt counts only when it names the address at which exactly its task is queried. */
export function parsePoseSubmitReceipt(value: unknown): PoseSubmitReceipt {
  const reply = poseReceiptObject(value);
  // Only a literal false refuses; a reply without these flags passes.
  requireReceipt(reply.allowed !== false && reply.success !== false);
  const mainTaskId = poseReceiptText(reply.task_id ?? reply.taskId);
  const isNewer = isOnNewerRoad(reply.model_id);
  const route = isNewer ? '/client/generation-v2/tasks/' : '/client/generation/tasks/';
  // Older receipts may omit the path, but one that is given must still match.
  const isPathOptional = !isNewer && (reply.query_path ?? null) === null;
  requireReceipt(isPathOptional || reply.query_path === route + encodeURIComponent(mainTaskId));
  const chargedPoints = poseReceiptDecimal(reply.charged_points ?? reply.chargedPoints);
  return { mainTaskId, chargedPoints, ...(isNewer && { queryRoute: 'v2' }) };
}
