/*
 * Checks that the record summing up several clones follows from the clones alone. Most tests build
 * a list of one summary and its clones, pass it to changedSummaries and compare the state that
 * comes back, or find that nothing is to be written. They cover running and ended clones, and the
 * few ways in which an ended summary may still change. The last test goes through a task store, to
 * see that patching a clone writes the summary, too.
 */
import { expect, test } from 'vitest';
import { beginAccountScope } from '../../base/account-scope.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { changedSummaries, cloneDetails, summaryDetails } from './clone-summary.ts';
import { memoryStorage } from './memory-storage.fixture.ts';
import { type StoredChanges, storedTask } from './stored-task.fixture.ts';
import { createTaskStore } from './task-store.ts';

type Clone = Pick<StoredChanges, 'status' | 'taskId' | 'message' | 'resultImages' | 'generationSubmissionState'>;

const saved: Clone = { status: '已完成', taskId: 't', resultImages: ['https://img.example/1.png'] };
const unsaved: Clone = { ...saved, status: '保存失败', message: '磁盘空间不足' };
const making: Clone = { status: '生成中', taskId: 't' };
const lost: Clone = { status: '等待恢复' };
/**
 * Sent perhaps, but without a task id yet: enough to say that the tasks are being submitted, not
 * that any was.
 */
const leaving: Clone = { status: '提交中', generationSubmissionState: 'unknown' };
const failed: Clone = { status: '提交失败', message: '点数不足' };

/**
 * Still running itself, which is why it may change even when all its clones have ended.
 */
const summary = storedTask({ id: 's', status: '上传素材', progress: 20, details: summaryDetails });

/**
 * The index becomes sourceIndex, which orders the clones and numbers the picture in a failure
 * message.
 */
function listOf(clones: Clone[]): StoredGenerationTask[] {
  return [summary, ...clones.map((clone, index) => storedTask({ ...clone, details: cloneDetails('s', index) }))];
}

// While clones run, progress is 55 plus 35 times the ended share: one of four gives 63.75, so 64,
// and one of two 72.5, so 73. When the only open ones are lost it stays at 95. The 3 uploaded
// files are the two clones plus one.
test.each<[clones: Clone[], status: string, progress: number, message: string]>([
  [[leaving, leaving], '提交任务', 40, '已上传 3 个文件'],
  [[making, making], '生成中', 55, '已提交 2/2 个复刻任务'],
  [[saved, making, making, making], '生成中', 64, '已处理 1/4 张'],
  // Its picture is still to come.
  [[saved, { status: '生成完成', taskId: 't' }], '生成中', 73, '已处理 1/2 张'],
  [[failed, lost, saved], '等待恢复', 95, '已生成 1/3 张，其他任务正在处理'],
  [[lost, lost, failed], '等待恢复', 95, '2 个任务正在恢复连接'],
  [[failed, failed], '提交失败', 100, '图片 1：点数不足'],
  [[saved, failed], '部分失败', 100, '部分失败：已生成 1/2 张'],
  [[saved, unsaved], '保存部分失败', 100, '磁盘空间不足'],
  [[unsaved, unsaved], '保存失败', 100, '磁盘空间不足'],
  [[saved, saved], '已完成', 100, '已自动保存 2 张图片'],
])('the summary of %j', (clones, status, progress, message) => {
  const [changed] = changedSummaries(listOf(clones));
  expect(changed).toMatchObject({ id: 's', state: { status, progress, message } });
  // Said once, it isn't written again.
  const known = listOf(clones).map((task) => (task.id === 's' ? { ...task, ...changed?.state } : task));
  // A second pass over the written state must find no difference, or each save would cause
  // another.
  expect(changedSummaries(known)).toEqual([]);
});

// The state is empty here, so no field can differ and the summary keeps what it says.
test('nothing is said before anything was sent', () => {
  expect(changedSummaries(listOf([{ status: '上传素材' }, { status: '上传素材' }]))).toEqual([]);
});

test('once the seller has saved what could not be saved, nothing has failed', () => {
  // An ended summary is compared with its outputCount: it may change to a saved or unsaved state
  // only while all 2 clones are listed.
  const ended = storedTask({ ...summary, status: '保存失败', outputCount: '2' });
  // Leaves out the running summary of the list, so that the ended one stands alone.
  const half = listOf([saved, unsaved]).slice(1);
  expect(changedSummaries([ended, ...half])).toMatchObject([{ state: { status: '保存部分失败' } }]);
  // Both clones share the new folder, so the summary can name it as well.
  const [, ...clones] = listOf([saved, saved]).map((task) => ({ ...task, outputDir: 'E:\\new' }));
  const state = { status: '已完成', outputDir: 'E:\\new' };
  expect(changedSummaries([ended, ...clones])).toMatchObject([{ id: 's', state }]);
  // What the seller has closed says nothing about it.
  expect(changedSummaries([ended, ...clones.slice(1)])).toEqual([]);
});

// The clone in recovery counts as running, which alone reopens a summary that had failed;
// outputCount doesn't matter for that.
test('a clone that the service has after all takes the summary with it', () => {
  const ended = storedTask({ ...summary, status: '提交失败', outputCount: '2' });
  const [, ...clones] = listOf([failed, { ...making, status: '正在恢复连接' }]);
  expect(changedSummaries([ended, ...clones])).toMatchObject([{ id: 's', state: { status: '等待恢复' } }]);
});

test('whoever ends the last clone ends the summary, too', () => {
  beginAccountScope({ actor_user_id: 7 });
  const store = createTaskStore({ storage: memoryStorage(), now: Date.now, announce: () => undefined });
  const [, ...clones] = listOf([saved, making]);
  // The clones get ids of their own, so that one of them can be patched by name.
  store.upsertGenerationTasks([summary, ...clones.map((clone, index) => ({ ...clone, id: `c${index}` }))]);
  // Only the clone is patched; the summary has to end through the store itself.
  store.patchGenerationTask('c1', storedTask({ ...saved, id: 'c1' }));
  expect(store.loadGenerationTasks()).toContainEqual(expect.objectContaining({ id: 's', status: '已完成' }));
});
