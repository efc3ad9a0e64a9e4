import type { LastOrders } from '../../core/tasks/last-orders.ts';
import { repeatWarning } from '../../core/tasks/repeated-order.ts';
import { canContinue, generationBlocker } from './button-rules.ts';
import type { DesignerState } from './designer-state.ts';
import { shownOrder } from './ordered-images.ts';

const remakeText = '整套生成会重做已完成的图片并重新扣点';

/** What the seller reads before a press that makes again what is paid for. It never bars the press. */
export function remakeWarning(state: DesignerState, draftKey: string, lastOrders: LastOrders): string {
  if (generationBlocker(state, draftKey) || canContinue(state, draftKey)) return '';
  const order = shownOrder(state);
  const standing = lastOrders.standing(order);
  const { failed, added, running } = standing;
  const isNew = (place: number) => !lastOrders.lastOf(order.things[place] ?? '', order.wishes);
  const slots = state.rows.map(({ index }) => state.slots[index]);
  const hasFailed = slots.some((slot) => slot?.status === 'failed');
  // An added row has no button of its own yet.
  const isChanged = slots.some((slot, place) => (slot?.url || slot?.status === 'failed') && isNew(place));
  const alone = failed > 0 ? hasFailed && '失败' : isChanged && '改过提示词';
  const text = alone ? `${remakeText}；只需重做${alone}的图片时，请用该行的重新生成` : remakeText;
  return repeatWarning(running > 0 ? standing : { ...standing, failed: failed + added }, text);
}
