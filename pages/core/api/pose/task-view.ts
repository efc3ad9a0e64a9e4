import { isReceiptResultUrl } from '../../contracts/web-address.ts';
import { poseReceiptDecimalOrEmpty, poseReceiptObject, poseReceiptText, requireReceipt } from './receipts.ts';

export type PoseMode = 'smart' | 'text' | 'image';
/** The pose route has words of its own, which the other routes don't use. */
export type PoseTaskStatus =
  | 'queued'
  | 'processing'
  | 'completed'
  | 'failed'
  | 'needs_reconcile'
  | 'success'
  | 'partial_success'
  | 'quality_pending'
  | 'quality_failed'
  | 'timeout_refunded'
  | 'unverified';

interface PosePoints {
  /** Decimal texts; empty when the reply has none. */
  chargedPoints: string;
  refundedPoints: string;
}

export interface PoseSubTask extends PosePoints {
  subTaskId: string;
  status: PoseTaskStatus;
  genericResultUrl?: string;
  resultAccessPath?: string;
  /** How often the service has drawn it. */
  attemptCount?: number;
  /** There is a picture that can't be fetched yet. */
  imageUrl?: string;
  errorCode?: string;
  /** "unmatched": no pose fits the seller's words. */
  poseMatchStatus?: string;
  poseWarning?: string;
}

/** One pose run. The pose route answers in this form itself; other replies are converted to it. */
export interface PoseTaskView extends PosePoints {
  mainTaskId: string;
  mode: PoseMode;
  status: PoseTaskStatus;
  estimatedGenerationPoints: string;
  subTasks: PoseSubTask[];
  queryRoute?: 'v2';
  /** What the service says of a task that failed. */
  message?: string;
}

const statusWords: readonly (readonly [status: PoseTaskStatus, words: readonly string[]])[] = [
  ['queued', ['0', 'queued', 'pending', 'submitted']],
  ['processing', ['1', 'running', 'processing', 'generating']],
  ['completed', ['2', 'completed', 'complete', 'success', 'succeeded']],
  ['failed', ['3', 'failed', 'failure', 'error']],
];

/** A run that claims to be done without a result has to be looked at again. */
export function normalizePoseTaskStatus(value: unknown, hasResult: boolean): PoseTaskStatus {
  const word = String(value ?? '')
    .trim()
    .toLowerCase();
  const status = statusWords.find(([, words]) => words.includes(word))?.[0] ?? 'needs_reconcile';
  return status === 'completed' && !hasResult ? 'needs_reconcile' : status;
}

export function poseTaskViewFromReply(taskId: string, value: unknown): PoseTaskView {
  const reply = poseReceiptObject(value);
  const namedTask = reply.task_id ?? reply.taskId ?? taskId;
  requireReceipt(poseReceiptText(namedTask) === taskId);
  const results = reply.result_urls ?? reply.resultUrls ?? [];
  requireReceipt(Array.isArray(results) && results.length <= 1 && results.every(isReceiptResultUrl));
  const [genericResultUrl] = results;
  const status = normalizePoseTaskStatus(reply.status ?? reply.task_status ?? reply.state, results.length > 0);
  const points = {
    chargedPoints: poseReceiptDecimalOrEmpty(reply.charged_points ?? reply.chargedPoints),
    refundedPoints: poseReceiptDecimalOrEmpty(reply.refunded_points ?? reply.refundedPoints),
  };
  return {
    mainTaskId: taskId,
    ...(status === 'failed' && typeof reply.message === 'string' && { message: reply.message }),
    mode: 'image',
    status,
    estimatedGenerationPoints: poseReceiptDecimalOrEmpty(reply.estimated_points ?? reply.estimatedPoints),
    ...points,
    subTasks: [{ subTaskId: taskId, status, ...points, ...(genericResultUrl && { genericResultUrl }) }],
  };
}
