/** Sellers write amounts with these words. */
const metricMultipliers = new Map([
  ['亿', 100_000_000],
  ['万', 10_000],
  ['千', 1_000],
  ['w', 10_000],
  ['k', 1_000],
]);

/** Made once: a new one for each number would take most of the time in which a table is read. */
const plainNumber = new Intl.NumberFormat('en-US', { useGrouping: false, maximumFractionDigits: 6 });

/** To six decimals, without an exponent or zeros at the end; '' for what is no number. */
function roundedNumberText(value: number): string {
  return Number.isFinite(value) ? plainNumber.format(value).replace(/^-0$/, '0') : '';
}

/** A price, turnover or sales range in plain numbers: "5k~1w件" becomes "5000 - 10000". */
export function normalizeMetricText(value: unknown): string {
  return String(value ?? '')
    .trim()
    .replace(/(-?\d[\d,]*(?:\.\d+)?)\s*([亿万千wk])/gi, (_all, number: string, word: string) =>
      roundedNumberText(Number(number.replaceAll(',', '')) * (metricMultipliers.get(word.toLowerCase()) ?? 1)),
    )
    .replaceAll(',', '')
    .replace(/人民币|[¥￥元件单名]/g, '')
    .replace(/\s*[至~～—]\s*/g, ' - ')
    .replace(/\s+/g, ' ')
    .trim();
}

/** NaN without one. */
export function metricFirstNumber(value: unknown): number {
  return Number(/-?\d+(?:\.\d+)?/.exec(normalizeMetricText(value))?.[0] ?? Number.NaN);
}

export function metricFirstNumberText(value: unknown): string {
  return roundedNumberText(metricFirstNumber(value));
}
