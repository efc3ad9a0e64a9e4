/*
 * Holds the wording and the rules of task cards to tables of records: badge and status text,
 * whether a task may be removed or generated again, and how many preview slots it gets. Each row
 * changes a stored task from the shared fixture. Status, task id and submission state count
 * together, so a change to how one status word is read can show up in several tables.
 */
import { expect, test } from 'vitest';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { type StoredChanges as Changes, storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { previewSlotCount, taskPreviewMode } from './card-images.ts';
import { mayRegenerate, mayRemoveTask, taskCardState } from './card-state.ts';

const task = storedTask;

const v2 = (generationSubmissionState: StoredGenerationTask['generationSubmissionState'], status: string): Changes => ({
  generationRoute: 'v2',
  generationSubmissionState,
  status,
});

// '查询失败' awaits recovery, which rules out failed, so its badge falls through to 'run'. '价格已更新' is
// in waitsForSeller and gives 'wait'.
test.each<[what: string, changes: Changes, badge: string, text: string]>([
  ['a running task turns', { status: '生成中', taskId: 't1' }, 'run', '生成中'],
  ['a finished one is quiet', { status: '部分完成', taskId: 't1' }, 'done', '生成完成'],
  ['a failure is loud', { status: '提交失败' }, 'fail', '生成失败'],
  ['a failed save says so', { status: '保存部分失败', taskId: 't1' }, 'fail', '保存部分失败'],
  ['a lost connection is no failure', { status: '查询失败', taskId: 't1' }, 'run', '正在恢复连接'],
  ['nor is that of a film', { page: 'video', status: '操作失败，请稍后重试', taskId: 't1' }, 'run', '正在恢复连接'],
  ['nor is a request of unknown outcome', v2('unknown', '等待恢复'), 'run', '正在恢复连接'],
  ['a quote that was given up costs nothing', v2('unconfirmed', '已放弃报价'), 'cancelled', '已取消'],
  ['nor does a request that was given up', v2('unconfirmed', '已取消生成'), 'cancelled', '已取消生成'],
  ['a new price waits for the seller', v2('quote_changed', '价格已更新'), 'wait', '价格已更新'],
  ['a result that was found again is saved by itself', { status: '待保存结果', taskId: 't1' }, 'run', '保存中'],
  ['a batch says so', { page: 'outfit_batch', status: '待保存结果' }, 'run', '保存中'],
  ['a film comes for long after it was made', { page: 'video', status: '保存中', taskId: 't1' }, 'run', '保存中'],
])('%s', (_what, changes, badge, text) => {
  const state = taskCardState(task(changes));
  expect([state.badge, state.statusText]).toEqual([badge, text]);
  // The text of the failure must be filled exactly when the badge is 'fail'.
  expect(state.failureText === '').toBe(badge !== 'fail');
});

// A task id blocks removal unless the task is done or its status is exactly '生成失败', so '保存失败' with
// 't1' has to stay. Without an id, 'unknown' blocks until the task counts as failed.
test.each<[what: string, changes: Changes, mayGo: boolean]>([
  ['accepted and running', { status: '生成中', taskId: 't1' }, false],
  ['perhaps on its way', v2('unknown', '等待恢复'), false],
  ['never sent', v2('unconfirmed', '准备生成'), true],
  ['unknown to the service for long', { status: '提交失败', generationSubmissionState: 'unknown' }, true],
  ['failed after it was accepted', { status: '生成失败', taskId: 't1' }, true],
  ['generated but not saved', { status: '保存失败', taskId: 't1' }, false],
  ['done', { status: '已完成', taskId: 't1' }, true],
])('a task that is %s may go: %s', (_what, changes, mayGo) => {
  expect(mayRemoveTask(task(changes))).toBe(mayGo);
});

// The last two rows differ by the task id alone: with one, the service has the request, so
// 'unknown' no longer counts as open.
test.each<[changes: Changes, allowed: boolean]>([
  [{ status: '已完成' }, true],
  [{ status: '生成失败' }, true],
  [{ status: '提交失败' }, false],
  [{ status: '生成完成，保存失败' }, false],
  [{ status: '已完成', generationTerminalReceipt: { terminal: false } }, false],
  [{ status: '已完成', generationSubmissionState: 'unknown' }, false],
  [{ status: '已完成', generationSubmissionState: 'unknown', taskId: 't' }, true],
])('%j may be generated again: %s', (changes, allowed) => {
  expect(mayRegenerate(task(changes))).toBe(allowed);
});

test('only pages with four pictures for a product show more than one', () => {
  // max(9, 1) is 9 and is cut to 4; 'multi_image' is single-square and gets 1 slot whatever the
  // counts.
  expect(previewSlotCount(task({ outputCount: '9' }), 1, taskPreviewMode('product'))).toBe(4);
  expect(previewSlotCount(task({}), 0, taskPreviewMode('buyer_show'))).toBe(1);
  expect(previewSlotCount(task({ outputCount: '9' }), 9, taskPreviewMode('multi_image'))).toBe(1);
});
