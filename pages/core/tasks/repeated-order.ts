import { isTaskFailed } from '../base/status-words.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { mayHaveLeft } from './image-requests/pending-request.ts';
import { isUnsaved } from './store/task-records.ts';

/** The longest that a reply may take. What has none by then will never get one. */
const replyLimitMs = 20 * 60_000;

/**
 * Why an order isn't sent again while nobody knows what became of it. That may stay open for good, so in the end the seller
 * also reads how to place it all the same.
 */
export function repeatRefusal(reason: string, waitedMs: number, way = '改动任一设置可重新提交，会重新扣点'): string {
  return waitedMs < replyLimitMs ? reason : `${reason}。${way}`;
}

/**
 * What a page adds to the outcome of a press when its next press orders again all that it shows. `paid` has been made, or is
 * still being made.
 */
export const remakeWarning = ({ paid, failed }: { paid: number; failed: number }): string =>
  paid > 0 && failed > 0 ? '再次生成会重做并重新扣点，请只保留失败的商品和内容' : '';

/** The same from the records of that press. */
export function remakeWarningOf(records: readonly StoredGenerationTask[]): string {
  const failed = records.filter((task) => isTaskFailed(task.status ?? '') && !isUnsaved(task));
  const paid = records.filter((task) => mayHaveLeft(task) && !failed.includes(task));
  return remakeWarning({ paid: paid.length, failed: failed.length });
}
