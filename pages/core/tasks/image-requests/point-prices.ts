/** Prices that a page can name before it asks the service. The service decides every charge. */

export const pointsSettledNote = '扣点以实际结算为准';

/** Points for one image, by resolution tier. */
const tierPointPrices: Readonly<Record<string, number>> = { '1K': 0.5, '2K': 0.5, '4K': 0.8 };

/** Undefined where only the service knows the price. */
function perImagePointsForTier(family: string, tier: string): number | undefined {
  if (family === 'gpt25') return undefined;
  return family === 'gpt' ? 0.5 : (tierPointPrices[tier] ?? tierPointPrices['1K']);
}

export function estimatedPointsForCount(family: string, tier: string, count: unknown): number | undefined {
  const price = perImagePointsForTier(family, tier);
  const images = Math.min(Math.max(Math.round(Number(count)) || 1, 1), 10);
  return price === undefined ? undefined : price * images;
}

export function formatPointNumber(points: number): string {
  return String(Number(points.toFixed(1)));
}
