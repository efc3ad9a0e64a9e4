/**
 * Amounts of points come as numbers or as texts that may carry words. Every place shows them by its own rule; the
 * roundings differ on purpose.
 */

export function hasPointValue(value: unknown): boolean {
  return String(value ?? '').trim() !== '';
}

/** An explicit 0; a missing amount is none. */
export function isZeroPointValue(value: unknown): boolean {
  return hasPointValue(value) && Number(value) === 0;
}

export function pointValueOrFallback(value: unknown, fallback: string): string {
  return hasPointValue(value) ? String(value).trim() : fallback;
}

/** The text as a number, else the first number inside it. */
function amountOf(value: unknown): number | undefined {
  const text = pointValueOrFallback(value, '');
  const number = Number(text);
  if (text !== '' && Number.isFinite(number)) return number;
  const found = /[-+]?\d+(?:\.\d+)?/.exec(text);
  return found ? Number(found[0]) : undefined;
}

export function compactPointText(value: unknown, digits = 2): string {
  const number = Number(value);
  return Number.isFinite(number) ? String(Number(number.toFixed(digits))) : '0';
}

export function formatExactPoints(value: unknown): string {
  return compactPointText(amountOf(value) ?? 0);
}

export function formatVideoEstimatedPoints(value: unknown): string {
  return String(Math.ceil(amountOf(value) ?? 0));
}

export function formatPointsPerSecond(value: unknown): string {
  return (amountOf(value) ?? 0).toFixed(2);
}

/** A balance. */
export function pointsLabel(value: unknown): string {
  return hasPointValue(value) ? `${formatExactPoints(value)} 点` : '--';
}

export function pointsOrDashes(value: unknown): string {
  return (value ?? '') === '' ? '--' : `${formatExactPoints(value)} 点`;
}
