import { canContinue, generationBlocker } from './button-rules.ts';
import type { DesignerState } from './designer-state.ts';
import { productsOf, referencesForRow } from './materials.ts';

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
