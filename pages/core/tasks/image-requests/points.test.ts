/*
 * Checks exact sums of decimal points, the reading of a charge and the local price estimate, all
 * pure functions that need no setup.
 */
import { expect, test } from 'vitest';
import { estimatedPointsForCount, formatPointNumber } from './point-prices.ts';
import { chargedPointsText, sumDecimalPoints } from './request-points.ts';

// Without the decimal dot, 90071992547409.93 becomes 9007199254740993, one above 2^53, so this row
// fails if the sum uses plain numbers instead of BigInt.
test.each([
  [['1.50', '2.5'], '4.00'],
  [[1.5, ' 0.50 '], '2.00'],
  [['0.01', '0.02'], '0.03'],
  [['90071992547409.93', '0.01'], '90071992547409.94'],
  [['1.005'], null],
  [['-1'], null],
  [['1.'], null],
  [[undefined], null],
  [[], null],
])('the sum of %j is %s', (values, sum) => {
  expect(sumDecimalPoints(values)).toBe(sum);
});

test('a charge is taken as the service wrote it, unless it is no number', () => {
  expect([' 1.50 ', 2, ' ', 'free', null].map(chargedPointsText)).toEqual(['1.50', '2', '', '', '']);
});

test('estimates by model family, tier and count', () => {
  // The count is capped at 10, so 0.8 * 10 gives 8.
  expect(estimatedPointsForCount('nano', '4K', 12)).toBe(8);
  expect(estimatedPointsForCount('nano', '8K', 'many')).toBe(0.5);
  expect(estimatedPointsForCount('gpt', '4K', 2)).toBe(1);
  expect(estimatedPointsForCount('gpt25', '1K', 1)).toBeUndefined();
  expect([0.8, 1.25, 2, 1.5].map(formatPointNumber)).toEqual(['0.8', '1.3', '2', '1.5']);
});
