/*
 * Compares the facts as one map from label to value, first without a session and then for a
 * sub-account with only some fields filled. The day cut out of a time text is checked on its own.
 */
import { expect, test } from 'vitest';
import { accountFacts, formatDateOnly } from './account-facts.tsx';

const factsOf = (session: Parameters<typeof accountFacts>[0]) =>
  Object.fromEntries(accountFacts(session).map(({ label, value }) => [label, value]));

test('shows what the service reports, and says so when it reports nothing', () => {
  expect(factsOf(null)).toEqual({
    当前登录: '未登录',
    账号类型: '未登录',
    主账号: '未登录',
    当前权限: '权限暂未获取',
    图片余额: '--',
    视频余额: '--',
    视频点有效期至: '—',
    今日已用: '0 点',
    单日上限: '不限制',
    单次上限: '不限制',
  });
  // The two limits part ways here: 0 is a real limit and reads "0 点", while null means none.
  // toMatchObject leaves the labels not listed here unchecked.
  expect(
    factsOf({
      role: 'sub',
      billing_account_balance: 12.5,
      video_remaining_balance: '0.10',
      daily_point_limit: 0,
      single_task_point_limit: null,
    }),
  ).toMatchObject({
    账号类型: '子账号',
    图片余额: '12.5 点',
    视频余额: '0.1 点',
    单日上限: '0 点',
    单次上限: '不限制',
  });
});

test.each([
  ['2026-03-18T23:59:00+08:00', '2026-03-18'],
  [' 2026-03-18 ', '2026-03-18'],
  ['Wed, 18 Mar 2026 23:00:00 GMT', '2026-03-18'],
  ['长期有效', '长期有效'],
  [' ', ''],
])('the day of "%s" is "%s"', (time, day) => {
  expect(formatDateOnly(time)).toBe(day);
});
