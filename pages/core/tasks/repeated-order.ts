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

/** How the things stand that the next press would order, by the last requests of each (`last-orders.ts`). */
export interface OrderStanding {
  /** Requests that have cost points, or may have. */
  paid: number;
  /** Those that have failed, and what is missing of those that brought only some of their pictures. */
  failed: number;
  /** Things that were never ordered. */
  added: number;
  /** Of the paid ones those with the same prompt, model and size: still being made, and made without being saved. */
  running: number;
  unsaved: number;
  /** Those that no card shows any more, though nobody has closed one. */
  gone?: number;
  /** Of the running ones those of which nobody knows whether the service has them. */
  lost: number;
}

const someFailedText = '再次生成会重做并重新扣点，请只保留失败的商品和内容';
/** Also before requests are sent that were left, where some of their things have been ordered anew since. */
export const someMadeText = '其中已生成的会重做并重新扣点';

/**
 * What the seller reads before a press that makes again what is paid for. It never bars the press. A page on which single
 * things can be ordered names the way to it in `someFailed`. While the button sends what was left unsent, or sends nothing,
 * the page doesn't ask.
 */
export function repeatWarning(standing: OrderStanding, someFailed = someFailedText, results = '图片'): string {
  const { paid, failed, added, running, unsaved, lost, gone = 0 } = standing;
  if (paid === 0) return '';
  if (failed > 0) return someFailed;
  if (running > 0 && running === lost) return '上次提交的结果正在核对，再次生成会重新扣点';
  if (running > 0) return '上一批仍在生成，再次提交会全部重做并重新扣点';
  if (added > 0 || gone > 0) return someMadeText;
  return unsaved > 0 ? `${results}已生成，只需重新保存；再次生成会重新扣点` : '';
}
