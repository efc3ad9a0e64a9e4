/*
 * Pins, without drawing a page, which page a typed wish opens and how a stored task's cost and
 * name read.
 */
import { expect, test } from 'vitest';
import { pageCalled } from '../navigation/pages.ts';
import { dashboardCommandTarget } from './command-target.ts';
import { dashboardTaskCostText, dashboardTaskName } from './dashboard-tasks.ts';

// Wishes can hold the words of several pages, so these rows also fix which one wins: 做一张白底图片 goes
// to multi_image, 换成白底 to white. Blanks open nothing, and an unknown word opens the task center.
test.each([
  ['  ', undefined],
  ['做一张白底图片', 'multi_image'],
  ['换成白底', 'white'],
  ['SKU 组合', 'sku_image'],
  ['做口播视频', 'content_agent'],
  ['暗水印去除', 'hidden_watermark_remove'],
  ['去水印', 'watermark_remove'],
  ['动作迁移', 'video'],
  ['换装', 'outfit_batch'],
  ['打开商品套图', 'ecommerce_set_designer'],
  ['历史记录', 'history'],
  ['历史结果', 'history'],
  ['agent', 'ai_agent_workflow'],
  ['hello', 'task_center'],
])('"%s" opens %s', (wish, page) => {
  expect(dashboardCommandTarget(wish, pageCalled)).toBe(page);
});

// An empty chargedPoints counts as absent, so the third row falls back to its estimate.
test.each([
  [{ status: '生成失败', chargedPoints: '0' }, '未扣点'],
  [{ status: '生成失败', chargedPoints: 0.5 }, '0.5 点'],
  [{ workspace: 'video', chargedPoints: '', estimatedPoints: 2.1 }, '3 点'],
  [{ workspace: 'poster', estimatedPoints: '2.10' }, '2.1 点'],
  [{}, '-'],
])('%j cost %s', (task, text) => {
  expect(dashboardTaskCostText(task)).toBe(text);
});

test('a task without a name goes by the end of its id', () => {
  expect(dashboardTaskName({ taskId: 'task_7c21e0' })).toBe('任务尾号 7c21e0');
  expect(dashboardTaskName({})).toBe('生成任务');
});
