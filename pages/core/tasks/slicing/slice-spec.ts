import { type FormParams, paramValue } from '../../base/form-values.ts';
import type { SliceSpec } from '../../base/stored-generation-task.ts';

const grids = new Map([
  ['product', { rows: 2, cols: 2, ratio: '1:1' }],
  ['detail', { rows: 3, cols: 3, ratio: '3:4' }],
  ['buyer_show', { rows: 2, cols: 2, ratio: '1:1' }],
]);

export function legacySliceSpec(page: string, values: FormParams): SliceSpec {
  const { rows, cols, ratio } = grids.get(page) ?? { rows: 1, cols: 1, ratio: '1:1' };
  const ratioField = page === 'video' ? '画面比例' : '输出比例';
  return {
    serverOutputCount: 1,
    displayOutputCount: rows * cols,
    rows,
    cols,
    tileRatio: page === 'white' ? ratio : paramValue(values, ratioField, ratio),
    sourceBaseName: `${page}_source`,
    singleOutput: !grids.has(page),
  };
}
