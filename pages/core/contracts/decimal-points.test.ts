/*
 * Checks that amounts of points are accepted, compared, multiplied and written by their decimal
 * digits, without the errors of binary fractions.
 */
import { expect, test } from 'vitest';
import { decimalPointsProduct, decimalText, isPointAmount, samePoints } from './decimal-points.ts';

test('an amount of points is a number or plain decimal digits', () => {
  expect([0, 1.5, '1.5', '12', '007.50'].every(isPointAmount)).toBe(true);
  const refused = [
    -1,
    Number.NaN,
    Number.POSITIVE_INFINITY,
    '',
    '-1',
    '+1',
    '1e3',
    '.5',
    '5.',
    '1,5',
    ' 1',
    '１',
    null,
  ];
  expect(refused.filter(isPointAmount)).toEqual([]);
});

// The long fraction would equal 5 if it were read as a number, and 1e21 has to be spread out from
// its exponent. Texts that are no amount equal nothing.
test.each([
  [5, '5.00', true],
  ['05', 5, true],
  [0.1, '0.10', true],
  [5, '5.0000000000000000001', false],
  [1e21, '1000000000000000000000', true],
  [0, '', false],
  [5, null, false],
])('%j and %j have the same value: %s', (one, other, same) => {
  expect(samePoints(one, other)).toBe(same);
});

// Halves go to the even hundredth: 1.005 × 3 is 3.015, which lies between 3.01 and 3.02 and
// becomes 3.02, while 0.125 becomes 0.12.
test.each([
  [1, 2.5, '2.5'],
  [2, 3, '6'],
  [10, 10, '100'],
  [0, 5, '0'],
  [0.125, 1, '0.12'],
  [0.135, 1, '0.14'],
  [1, 7.345, '7.34'],
  [1, 7.355, '7.36'],
  [1.005, 3, '3.02'],
  [1e-7, 1e7, '1'],
  [1e21, 1, '1000000000000000000000'],
  [-1, 1, undefined],
  [Number.POSITIVE_INFINITY, 1, undefined],
])('%d × %d points are %s', (one, other, product) => {
  expect(decimalPointsProduct(one, other)).toBe(product);
});

test('a number is written without an exponent', () => {
  expect([3, 1.25, 0, 5e-7, 1e21].map(decimalText)).toEqual(['3', '1.25', '0', '0.0000005', '1000000000000000000000']);
});
