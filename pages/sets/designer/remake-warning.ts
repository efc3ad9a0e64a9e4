import type { LastOrders } from '../../core/tasks/last-orders.ts';
import { repeatWarning } from '../../core/tasks/repeated-order.ts';
import { canContinue, generationBlocker } from './button-rules.ts';
import type { DesignerState } from './designer-state.ts';
import { productsOf, referencesForRow } from './materials.ts';
import { shownOrder } from './ordered-images.ts';

const remakeText = '整套生成会重做已完成的图片并重新扣点';

/** A press would order what is on the page. */
const ordersNewSet = (state: DesignerState, draftKey: string): boolean =>
  !generationBlocker(state, draftKey) && !canContinue(state, draftKey);

/** A new set moves the analysis aside that the page waits for. One whose reply was lost brings nothing anyway. */
export function analysisWarning(state: DesignerState, draftKey: string): string {
  const { pending, isUnanswered } = state;
  const isComing = pending?.kind === 'analysis' && (isUnanswered || pending.taskId);
  return isComing && ordersNewSet(state, draftKey) ? '商品图正在分析，现在生成会使用当前提示词，分析结果不再显示' : '';
}

/** What an order by his own prompts leaves out, and what they may still speak of. An analysis has seen all of it. */
export function promptWarnings(state: DesignerState, draftKey: string): string[] {
  const { analysisId, analysedPrompts, analysedPhotos, rows, materials, notes } = state;
  if (analysisId || !ordersNewSet(state, draftKey)) return [];
  const products = productsOf(materials).map(({ signature }) => signature);
  const isOfOthers = rows.some(({ index, prompt }) => {
    const photos = analysedPhotos[index - 1];
    return photos && photos !== products.join() && prompt === analysedPrompts[index - 1];
  });
  const named = rows.flatMap((row) => referencesForRow(row, state));
  const left = materials.flatMap(({ token }) => (named.includes(token) ? [] : token));
  return [
    isOfOthers ? '提示词来自之前商品图的分析，换了商品请重新分析' : '',
    left.length > 0 ? `提示词未引用 ${left.join('、')}，生成时不会带上；需要时请在提示词中用 @ 引用` : '',
    notes.trim() ? '提示词上方的补充说明只用于分析，生成时不会带上' : '',
  ].filter(Boolean);
}

/** What the seller reads before a press that makes again what is paid for. It never bars the press. */
export function remakeWarning(state: DesignerState, draftKey: string, lastOrders: LastOrders): string {
  if (!ordersNewSet(state, draftKey)) return '';
  const order = shownOrder(state);
  // The page goes on showing pictures whose records the list has dropped.
  const standing = { ...lastOrders.standing(order), gone: 0 };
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
