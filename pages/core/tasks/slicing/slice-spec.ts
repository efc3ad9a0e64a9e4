import { type FormParams, paramValue } from '../../base/form-values.ts';
import type { SliceSpec } from '../../base/stored-generation-task.ts';
import { pageFacts } from '../page-facts.ts';

/** Not among the facts of its page: there, a picture that only the service lists is used as it comes. */
const buyerShowGrid = { rows: 2, cols: 2, ratio: '1:1' };

export function legacySliceSpec(page: string, values: FormParams): SliceSpec {
  const grid = page === 'buyer_show' ? buyerShowGrid : pageFacts(page).grid;
  const { rows, cols, ratio } = grid ?? { rows: 1, cols: 1, ratio: '1:1' };
  const ratioField = page === 'video' ? '画面比例' : '输出比例';
  return {
    serverOutputCount: 1,
    displayOutputCount: rows * cols,
    rows,
    cols,
    tileRatio: page === 'white' ? ratio : paramValue(values, ratioField, ratio),
    sourceBaseName: `${page}_source`,
    singleOutput: !grid,
  };
}
