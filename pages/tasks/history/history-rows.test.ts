/*
 * Pins down what a history row says and which rows a market gets. Service items and local tasks go
 * through the row builders, and the cells are compared as plain texts in the order of
 * historyHeads. Two more tables cover how a workspace name leads to a page and which field of an
 * item counts as its task id.
 */
import { expect, test } from 'vitest';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { historyEntries, historyRows, localHistoryRows, serverHistoryRows } from './history-rows.ts';
import { historyTaskId } from './listed-task.ts';
import { historyPageFromWorkspace } from './server-items.ts';

/**
 * Expected in the points column when an image item brings no charge of its own.
 */
const settledByService = '最终扣点以服务端确认为准';

// Every case gives one item and its eight cells. In the second, the id abc123456 becomes a code
// with its last six characters, which fills both the name and the log; in the last, the public
// status replaces the item's own message.
test.each<[what: string, item: object, cells: string[]]>([
  [
    'with everything',
    {
      task_id: 'task_abc123456',
      task_name: '主图/商详设计 红鞋',
      workspace: 'poster',
      output_count: 4,
      actor_user_name: '美工小林',
      status: 'completed',
      charged_points: '2.00',
      output_dir: 'D:\\out',
      message: '已保存 4 张',
    },
    ['商品套图 红鞋', '图片生成', '4', '美工小林', '2', '生成完成', 'D:\\out', '已保存 4 张'],
  ],
  [
    'with almost nothing',
    { id: 'abc123456' },
    ['任务尾号 123456', '生成任务', '1', '我', settledByService, '生成中', '-', '任务尾号 123456'],
  ],
  [
    'of a video, whose points are its charge',
    { workspace: 'video_generation', points: 3, status: 'queued' },
    ['生成任务', '视频生成', '1', '我', '3', '排队中', '-', '-'],
  ],
  [
    'of a set, by its kind',
    { task_type: 'ecommerce_set', workspace: 'poster', status: '报价变化', message: 'quote changed' },
    ['生成任务', '商品套图', '1', '我', settledByService, '价格已更新', '-', '价格已更新'],
  ],
])('an entry of the service %s', (_, item, cells) => {
  // The items name no market and still get a row. The operator passed here appears wherever an
  // item names none.
  expect(serverHistoryRows({ items: [item] }, 'domestic', '我')).toEqual([cells]);
});

test('every market has its own rows, and what both sides know shows twice', () => {
  // Task r and item t1 are the same task at the service, yet they have different keys and both
  // stay.
  const task: StoredGenerationTask = { id: 'r', taskId: 't1', businessMode: 'domestic', workspace: '图片生成' };
  const items = [{ task_id: 't1' }, { task_id: 't2', business_mode: 'cross' }];
  const keysOf = (mode: 'domestic' | 'crossBorder') =>
    historyRows(historyEntries([task], items), mode, '').map(({ key }) => key);
  // t1 names no market and so shows in both; t2 says `cross` and shows in the cross-border one
  // only.
  expect(keysOf('domestic')).toEqual(['local-r', 'server-t1']);
  expect(keysOf('crossBorder')).toEqual(['server-t1', 'server-t2']);
});

test.each([
  ['a quote that was given up', 'unconfirmed', '已放弃报价', '已取消'],
  ['a request that got no connection and waits to be sent', 'quote_changed', '等待继续生成', '等待继续生成'],
] as const)('%s costs nothing', (_what, generationSubmissionState, status, shown) => {
  const task = { id: 'r', businessMode: 'domestic', workspace: '图片生成', title: '云朵台灯' } as const;
  const [cells] = localHistoryRows([{ ...task, generationRoute: 'v2', generationSubmissionState, status }], 'domestic');
  // Cells 4 and 5 are the points and the status.
  expect(cells?.slice(4, 6)).toEqual(['未扣点', shown]);
});

test.each([
  ['detail_white', 'detail'],
  ['SKU 图片', 'sku_image'],
  ['爆款复刻', 'hot_clone'],
  ['image', 'sku_image'],
  ['product_main_fast', 'product'],
  ['跨境主图', 'product'],
  ['ecommerce_set', 'poster'],
])('%s belongs to the page %s', (workspace, page) => {
  expect(historyPageFromWorkspace(workspace)).toBe(page);
});

// Digits alone under `id`, as a string or a number, give no task id, while task-9 does.
test.each([
  [{ taskId: 't1', id: 'x' }, 't1'],
  [{ id: 'task-9' }, 'task-9'],
  [{ id: '1234' }, ''],
  [{ id: 1234 }, ''],
])('the task of %j is "%s"', (item, id) => {
  expect(historyTaskId(item)).toBe(id);
});
