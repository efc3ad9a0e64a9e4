import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { isUnsaved } from './store/task-records.ts';

/** The longest that a reply may take. What has none by then will never get one. */
const replyLimitMs = 20 * 60_000;

export const mayStillCome = (waitedMs: number): boolean => waitedMs < replyLimitMs;

type SentOrder = Pick<StoredGenerationTask, 'taskId' | 'createdAt' | 'leftAt' | 'generationSubmissionState'>;

/** How long a sent order has had for its reply. */
export const waitedFor = ({ leftAt, createdAt = '' }: SentOrder, now: number): number =>
  now - Date.parse(leftAt ?? createdAt);

/** May have left, and the service hasn't been found to have it in all that time: the same may be ordered once more. */
export const isLostForLong = (order: SentOrder, now: number): boolean =>
  !order.taskId && order.generationSubmissionState === 'unknown' && !mayStillCome(waitedFor(order, now));

/**
 * Why an order isn't sent again while nobody knows what became of it. That may stay open for good, so in the end the seller
 * also reads how to place it all the same.
 */
export function repeatRefusal(reason: string, waitedMs: number, way = '改动任一设置可重新提交，会重新扣点'): string {
  return mayStillCome(waitedMs) ? reason : `${reason}。${way}`;
}

/**
 * The same from what is open of the order. Its pictures may only wait to be saved; and as long as the service has any of it,
 * that comes to an end by itself.
 */
export function openOrderText(
  reason: string,
  open: readonly (SentOrder & Pick<StoredGenerationTask, 'status'>)[],
  now = Date.now(),
): string {
  if (open.some(isUnsaved)) return '保存图片后可再次生成';
  const isLost = open.length > 0 && !open.some(({ taskId }) => taskId);
  // What was left unsent at first has left later.
  return isLost ? repeatRefusal(reason, Math.min(...open.map((order) => waitedFor(order, now)))) : reason;
}
