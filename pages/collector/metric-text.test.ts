/*
 * Tables of input and expected text pin how sellers' amounts become plain numbers: a unit word
 * multiplies the number before it, so 1.2万 gives 12000, and null gives an empty text.
 */
import { expect, test } from 'vitest';
import { metricFirstNumberText, normalizeMetricText } from './metric-text.ts';

test.each([
  ['1.2万', '12000'],
  ['1.2万-2.5万', '12000-25000'],
  ['5k~1w', '5000 - 10000'],
  ['￥39.9至59.9元', '39.9 - 59.9'],
  ['1,234件', '1234'],
  ['2.5 亿', '250000000'],
  ['1,234.5678901千', '1234567.8901'],
  [null, ''],
])('%s is %s', (text, normal) => {
  expect(normalizeMetricText(text)).toBe(normal);
});

test.each([
  ['第3名', '3'],
  ['-0.50', '-0.5'],
  ['', ''],
])('the first number of "%s" is "%s"', (text, number) => {
  expect(metricFirstNumberText(text)).toBe(number);
});
