/*
 * Checks which reference addresses are accepted and when a signed one counts as expired. The time
 * is passed in, so no result depends on the clock.
 */
import { expect, test } from 'vitest';
import { assertReferenceUrlsFresh, isUsableReferenceUrl } from './reference-addresses.ts';

// Decoding is repeated: `dw%2565n` becomes `dw%65n`, then `dwen`, and is refused. `%zz` can't be
// decoded at all. In the last path `pose` doesn't directly follow `dwen`, so it passes.
test.each([
  ['https://media.example/a%20b.png?x=1', true],
  ['http://media.example/a.png', false],
  ['https://user@media.example/a.png', false],
  [' https://media.example/a.png', false],
  ['https://media.example/a\\b.png', false],
  ['https://media.example/%zz.png', false],
  ['https://media.example/x/DWEN/pose/a.png', false],
  ['https://media.example/x/dw%2565n/pose/a.png', false],
  ['https://media.example/x/dwen/other/pose/a.png', true],
  ['', false],
])('%s', (address, isUsable) => {
  expect(isUsableReferenceUrl(address)).toBe(isUsable);
});

test('a signed address is fresh until the very second it names', () => {
  const now = Date.UTC(2026, 0, 2, 3, 4, 5);
  const seconds = now / 1000;
  const check = (query: string) => () => assertReferenceUrlsFresh([`https://media.example/a.png?${query}`], now);
  const expired = '图片已过期，请重新准备后生成';
  expect(check(`Signature=s&Expires=${seconds}`)).toThrow(expired);
  expect(check(`signature=s&EXPIRES=${seconds + 1}`)).not.toThrow();
  expect(check(`Expires=${seconds}`)).not.toThrow();
  // 03:04:00 plus 5 seconds is exactly `now`, which already counts as expired; 6 seconds leave
  // one.
  expect(check('x-oss-signature=s&x-oss-date=20260102T030400Z&x-oss-expires=5')).toThrow(expired);
  expect(check('X-Amz-Signature=s&X-Amz-Date=20260102T030400Z&X-Amz-Expires=6')).not.toThrow();
  expect(check('x-oss-signature=s&x-oss-date=20260102&x-oss-expires=5')).not.toThrow();
});
