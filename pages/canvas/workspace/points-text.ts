/** "12" and "12.50"; "—" for what isn't an amount. */
export function canvasPointsText(value: unknown): string {
  // A blank string stays a string here and ends as the dash; Number('') would make it 0.
  const points = typeof value === 'string' && value.trim() ? Number(value) : value;
  if (typeof points !== 'number' || !Number.isFinite(points)) return '—';
  return Number.isInteger(points) ? String(points) : points.toFixed(2);
}
