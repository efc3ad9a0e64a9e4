const pointsByTier = new Map([
  ['1K', '0.50'],
  ['2K', '0.60'],
  ['4K', '0.80'],
]);

/** Points per image of the 2.1 model. */
export function ombrix21PointEstimate(tier: string): string {
  return pointsByTier.get(tier) ?? '等待服务端估算';
}
