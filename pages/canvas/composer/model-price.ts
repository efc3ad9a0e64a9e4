import type { CanvasModelRoute } from '../settings/model-routes.ts';

/** What a picture or a second costs, as far as the service says so; '' otherwise. */
export function modelPriceLabel({ key, points_per_second, charge_rule }: CanvasModelRoute): string {
  if (key === 'image_gpt_2_5') return '1.50 点/张';
  if (Number(points_per_second) > 0) return `${points_per_second} 点/秒`;
  return charge_rule?.trim().match(/按\s*\d+(?:\.\d+)?\s*点\/秒/)?.[0] ?? '';
}
