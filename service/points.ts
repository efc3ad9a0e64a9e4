import type { Hundredths } from './records.ts';

export const points = (amount: Hundredths): number => amount / 100;
export const decimalPoints = (amount: Hundredths): string => (amount / 100).toFixed(2);
/** A limit as the client sends it: points as number or decimal text; null means none. */
export function hundredths(value: unknown): Hundredths | null {
  if (value === null || value === undefined || value === '') return null;
  const amount = Number(value);
  return Number.isFinite(amount) && amount >= 0 ? Math.round(amount * 100) : null;
}
