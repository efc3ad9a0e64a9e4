/*
 * Checks the six texts that one service item becomes, with the fallbacks for missing fields, and
 * which of several times is shown.
 */
import { expect, test } from 'vitest';
import { usageLogTime, usageRowsFromPayload } from './usage-rows.ts';

const settledByService = '最终扣点以服务端确认为准';

test.each<[what: string, item: object, row: string[]]>([
  [
    'a video’s points are its charge',
    { workspace: '视频生成', points: 3 },
    ['-', '我', '视频生成', '1', '3', '生成完成'],
  ],
  [
    'those of an image are not',
    { workspace: 'poster', points: 3 },
    ['-', '我', '图片生成', '1', settledByService, '生成完成'],
  ],
  [
    'an employee’s failure costs nothing',
    { account: '美工小林', task_type: 'ecommerce_set', status: 'failed', charged_points: 0, count: 8 },
    ['-', '美工小林', '商品套图', '8', '未扣点', '生成失败'],
  ],
])('%s', (_, item, row) => {
  // '我' is the operator for items that name none, as in the first two cases.
  expect(usageRowsFromPayload([item], '我')).toEqual([row]);
});

test('the time is that of the charge', () => {
  // Built from local parts and passed on as a UTC text, so the expected local time holds in any
  // zone. Month 2 is March.
  const charged = new Date(2026, 2, 18, 0, 5, 8);
  expect(usageLogTime({ created_at: '昨天', charged_at: charged.toISOString() })).toBe('2026/3/18 00:05:08');
  expect(usageLogTime({ created_at: '昨天' })).toBe('昨天');
});
