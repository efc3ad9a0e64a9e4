/*
 * Pins how a notice's time and a message's tone read: an empty time gives 刚刚, a text that is no
 * time stays, an empty message counts as danger.
 */
import { expect, test } from 'vitest';
import { messageTextClass, noticeTimeText } from './notice-texts.ts';

test.each([
  ['2024-05-01T08:09:00', '05/01 08:09'],
  ['2024-05-01T00:05:00', '05/01 00:05'],
  ['', '刚刚'],
  ['昨天', '昨天'],
])('the time "%s" reads "%s"', (time, text) => {
  expect(noticeTimeText(time)).toBe(text);
});

test.each([
  ['验证码已发送', 'success'],
  ['保存失败', 'danger'],
  ['', 'danger'],
])('the message "%s" has the tone %s', (message, tone) => {
  expect(messageTextClass(message)).toBe(tone);
});
