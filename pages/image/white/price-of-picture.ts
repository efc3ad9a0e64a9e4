import { estimatedPointsForCount, formatPointNumber } from '../../core/tasks/image-requests/point-prices.ts';

const families = new Map([
  ['image_nanoBanana2', 'nano'],
  ['image_gpt', 'gpt'],
]);

/** Stands beside a button that orders pictures of the older models. Of some only the service knows the price. */
export function priceOfPicture(model: string, tier: string): string {
  const family = families.get(model);
  const points = family && estimatedPointsForCount(family, tier, 1);
  return points ? `每张预计 ${formatPointNumber(points)} 点，实际扣点以服务端为准` : '最终扣点以服务端确认为准';
}
