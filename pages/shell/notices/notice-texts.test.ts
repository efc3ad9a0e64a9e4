/*
 * Times without a zone are read as local, so these expectations hold in any time zone.
 */
import { expect, test } from 'vitest';
import { noticeTimeText } from './notice-texts.ts';

test.each([
  ['2024-05-01T08:09:00', '05/01 08:09'],
  ['2024-05-01T00:05:00', '05/01 00:05'],
  ['', '刚刚'],
  ['昨天', '昨天'],
])('the time "%s" reads "%s"', (time, text) => {
  expect(noticeTimeText(time)).toBe(text);
});
