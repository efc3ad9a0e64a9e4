/*
 * Pins which typed texts are amounts, full-width digits and the ideographic full stop included.
 */
import { expect, test } from 'vitest';
import { parsePointAmount } from './point-amount.ts';

test.each([
  ['', null],
  [' 0 ', 0],
  ['10.50', 10.5],
  ['１００', 100],
  ['12。5', 12.5],
])('%j is an amount of %s points', (text, amount) => expect(parsePointAmount(text, '总额度')).toBe(amount));

// Only the first '。' is replaced, so '1。2。5' becomes '1.2。5' and fails the pattern.
test.each(['10.555', '1。2。5', '1e2', '-1', '三'])('%s is no amount of points', (text) =>
  expect(() => parsePointAmount(text, '总额度')).toThrow('总额度必须是大于等于 0 的数字，最多保留 2 位小数'),
);
