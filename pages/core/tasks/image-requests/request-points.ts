/** The exact total with two decimals; null when there is nothing to add or a value is no amount of points. */
export function sumDecimalPoints(values: readonly unknown[]): string | null {
  const amounts = values.map((value) =>
    typeof value === 'number' || typeof value === 'string'
      ? /^(\d+)(?:\.(\d{1,2}))?$/.exec(String(value).trim())
      : undefined,
  );
  if (amounts.length === 0 || !amounts.every(Boolean)) return null;
  const hundredths = amounts
    .map((amount) => BigInt(`${amount?.[1]}${(amount?.[2] ?? '').padEnd(2, '0')}`))
    .reduce((sum, amount) => sum + amount);
  const digits = hundredths.toString().padStart(3, '0');
  return `${digits.slice(0, -2)}.${digits.slice(-2)}`;
}

/** What the service says it charged, as text; '' when that is no number. */
export function chargedPointsText(value: unknown): string {
  const text = typeof value === 'number' || typeof value === 'string' ? String(value).trim() : '';
  return Number.isFinite(Number(text)) ? text : '';
}
