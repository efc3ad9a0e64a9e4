/*
 * Checks the wording on either side of its limits, and for future and unreadable times.
 */
import { expect, test } from 'vitest';
import { relativeTimeText } from './relative-time.ts';

/**
 * Local noon, so an hour's clock change can't move the date: 31 days before 7 April is 7 March.
 */
const now = new Date(2025, 3, 7, 12).getTime();
const minute = 60_000;

test.each([
  [-5 * minute, '刚刚'],
  [59_000, '刚刚'],
  [59 * minute, '59 分钟前'],
  [61 * minute, '1 小时前'],
  [29 * 1440 * minute, '29 天前'],
  [31 * 1440 * minute, '2025-03-07'],
])('%i ms ago reads %s', (passed, text) => {
  expect(relativeTimeText(new Date(now - passed).toISOString(), now)).toBe(text);
});

test('an unknown time has no text', () => {
  expect([relativeTimeText(undefined), relativeTimeText('gestern')]).toEqual(['', '']);
});
