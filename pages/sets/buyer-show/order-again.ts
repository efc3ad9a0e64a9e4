import type { LastOrders } from '../../core/tasks/last-orders.ts';
import { repeatWarning } from '../../core/tasks/repeated-order.ts';
import type { BuyerShowCommentCard } from './comment-cards.ts';

/** What the next press would make and charge again: photos and comment are paid for apart, and ordered together. */
export function warningBefore(
  lastOrders: LastOrders,
  cards: readonly BuyerShowCommentCard[],
  { product, wishes, withComment }: { product: string; wishes: string; withComment: boolean },
): string {
  const order = lastOrders.known.getState()[product]?.at(-1);
  const commentOf = (requests: object = {}) =>
    cards.find(({ generationTaskId }) => generationTaskId in requests)?.status;
  // Only photos that the service has taken have one.
  const ownComment = commentOf(order?.requests);
  if (order && ownComment && ownComment !== 'failed' && Object.values(order.requests).includes('failed')) {
    return withComment ? '照片生成失败；再次生成会重做评语并重新扣点，不需要时请取消勾选' : '';
  }
  const last = lastOrders.lastOf(product, wishes);
  const comment = commentOf(last?.requests);
  const photos = lastOrders.standing({ things: [product], wishes });
  const failed = comment === 'failed' ? 1 : 0;
  const isAlike = last?.wishes === wishes;
  const running = photos.running + (isAlike && comment === 'submitting' ? 1 : 0);
  /** The photos were ordered without one. */
  const added = isAlike && withComment && !comment ? 1 : 0;
  return repeatWarning({ ...photos, failed, running, added }, '评语生成失败；再次生成会重做照片并重新扣点');
}
