import type { ChoiceOption } from '../../core/contracts/image-models/catalogue.ts';

/** Pictures that show a product as a pack of a certain size. Ids are the service's, names the seller's. */

export interface SkuStyle extends ChoiceOption {
  /** Only for the seller: the service has its own. */
  description: string;
}

export const skuStyleTemplates: readonly SkuStyle[] = [
  {
    value: 'minimal_premium',
    label: '高级极简 SKU 图',
    description: '奶油白背景、柔和自然光、干净高级、产品摄影、浅色台面',
  },
  {
    value: 'white_background',
    label: '电商白底 SKU 图',
    description: '纯白背景、产品居中、数量清楚、无多余装饰',
  },
  {
    value: 'skincare_clean',
    label: '护肤氛围 SKU 图',
    description: '浅绿色、奶油白、植物、泡沫、水润感、清爽护肤氛围',
  },
  {
    value: 'stock_up_set',
    label: '囤货套装 SKU 图',
    description: '多件产品整齐排列、前后错落、套装感、商品丰富但不杂乱',
  },
  {
    value: 'detail_page_premium',
    label: '高端详情页 SKU 图',
    description: '高级产品摄影、统一光影、轻微装饰、留白充足',
  },
];

export const skuReferenceModes: readonly ChoiceOption[] = [
  { value: 'auto', label: '自动匹配' },
  { value: 'background', label: '只参考背景' },
  { value: 'lighting', label: '只参考光影' },
  { value: 'composition', label: '只参考摆放构图' },
  { value: 'overall_style', label: '参考整体风格' },
];

export const skuQuantityOptions: readonly { value: number; label: string }[] = [
  { value: 1, label: '单支装' },
  { value: 2, label: '两支装' },
  { value: 3, label: '三支装' },
  { value: 5, label: '五支装' },
];

export const skuRatioOptions: readonly string[] = ['1:1', '4:5', '3:4', '16:9'];
export const skuDefaultResolution = '1K';
export const mostSkuReferences = 3;

export const skuStyleName = (id: string): string => skuStyleTemplates.find(({ value }) => value === id)?.label ?? id;

export const skuReferenceModeName = (id: string): string =>
  skuReferenceModes.find(({ value }) => value === id)?.label ?? id;

export const skuQuantityLabel = (quantity: number): string =>
  skuQuantityOptions.find(({ value }) => value === quantity)?.label ?? `${quantity}支装`;

/** The pack sizes that are made, from the smallest. What can't be a size becomes the nearest one. */
export function skuSizes(chosen: readonly number[], custom?: number): number[] {
  const sizes = [...chosen, ...(custom === undefined ? [] : [custom])].map((size) =>
    Math.min(Math.max(Math.round(size) || 1, 1), 12),
  );
  return [...new Set(sizes)].sort((one, other) => one - other);
}
