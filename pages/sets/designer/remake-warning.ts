import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import type { LastOrders } from '../../core/tasks/last-orders.ts';
import { repeatWarning, someMadeText } from '../../core/tasks/repeated-order.ts';
import { generationBlocker, unsentImages } from './button-rules.ts';
import type { DesignerState } from './designer-state.ts';
import { shownOrder } from './ordered-images.ts';

const remakeText = '整套生成会重做已完成的图片并重新扣点';

/** What the seller reads before a press that makes again what is paid for. It never bars the press. */
export function remakeWarning(state: DesignerState, draftKey: string, lastOrders: LastOrders): string {
  if (generationBlocker(state, draftKey)) return '';
  const unsent = unsentImages(state, draftKey);
  if (unsent.length > 0) return lastOrders.isPaidSince(unsent) ? someMadeText : '';
  const standing = lastOrders.standing(shownOrder(state));
  const { failed, added, running } = standing;
  const alone = aloneOf(state, lastOrders, failed > 0);
  const text = alone ? `${remakeText}；只需重做${alone}的图片时，请用该行的重新生成` : remakeText;
  return repeatWarning(running > 0 ? standing : { ...standing, failed: failed + added }, text);
}

/** The same beside the button for all that was left unsent, of whichever set. */
export const restWarning = ({ perImageWorkflow }: DesignerState, lastOrders: LastOrders): string =>
  lastOrders.isPaidSince(perImageWorkflow.pending.filter(isUnsent)) ? someMadeText : '';

/** The rows that can be ordered alone, which takes a button that comes with their first image. */
function aloneOf(state: DesignerState, lastOrders: LastOrders, hasFailed: boolean): string {
  const { rows, slots } = state;
  if (hasFailed) return rows.some(({ index }) => slots[index]?.status === 'failed') ? '失败' : '';
  const { things, wishes } = shownOrder(state);
  const isChanged = rows.some(
    ({ index }, place) => slots[index]?.url && !lastOrders.lastOf(things[place] ?? '', wishes),
  );
  return isChanged ? '改过提示词' : '';
}
