/*
 * Pins how the step list looks in both of its lives: moved on by setRuntimeStep, and rebuilt from
 * a stored record. The tables write the statuses of the list in order, so that one row shows which
 * step a record has reached. Times are checked too, since a step reached earlier must not take the
 * time of a later call.
 */
import { expect, test } from 'vitest';
import { createRuntime, setRuntimeStep, validationRuntime } from './run-steps.ts';
import { type StoredChanges, storedTask } from './store/stored-task.fixture.ts';
import { runtimeFromStoredTask, runtimeLogsForStoredTask } from './stored-run-steps.ts';

/**
 * Dates without an offset are read by Date as local time, so the hours expected below don't hang
 * on the time zone of the machine.
 */
const stored = (fields: StoredChanges) =>
  storedTask({ page: 'poster', createdAt: '2024-05-01T08:00:00', updatedAt: '2024-05-01T08:09:07', ...fields });

test('reaching a step finishes the earlier ones, but a failed one stays failed', () => {
  const failed = setRuntimeStep(createRuntime(), 0, 'failed', '读不了');
  const { logs } = setRuntimeStep(failed, 2, 'active');
  expect(logs.map(({ status }) => status)).toEqual(['failed', 'done', 'active', 'pending', 'pending']);
  expect(logs[1]?.time).toMatch(/^\d\d:\d\d:\d\d$/);
  expect(logs[3]?.time).toBe('--:--:--');

  // With every time preset to 01:02:03, a fresh clock reading would show. No detail is passed, and
  // toEqual takes the undefined one for a missing key.
  const again = setRuntimeStep({ ...failed, logs: logs.map((step) => ({ ...step, time: '01:02:03' })) }, 2, 'done');
  expect(again.logs[2]).toEqual({ label: '提交任务', status: 'done', time: '01:02:03' });
});

test('refused input fails at the first step', () => {
  const runtime = validationRuntime('请先选择图片');
  expect(runtime).toMatchObject({ status: 'failed', message: '请先选择图片' });
  expect(runtime.logs[0]).toMatchObject({ status: 'failed', detail: '请先选择图片' });
});

// For failures the progress picks the step: 30 the second, 49 the third, 60 the fourth, 96 the
// last. Saving outweighs progress, so 保存中 at 10 still shows the last step. The batch page has four
// steps instead of five.
test.each([
  [{ status: '生成失败', progress: 30 }, 'done failed pending pending pending', '任务失败'],
  [{ status: '生成失败', progress: 49 }, 'done done failed pending pending', '任务失败'],
  [{ status: '生成失败', progress: 60, message: '超时' }, 'done done done failed pending', '超时'],
  [{ status: '生成失败', progress: 96 }, 'done done done done failed', '任务失败'],
  [{ status: '已完成', page: 'batch' }, 'done done done done', '已完成'],
  [{ status: '生成失败', progress: 96, page: 'batch' }, 'done done done failed', '任务失败'],
  [{ status: '保存中', progress: 10 }, 'done done done done active', '正在保存本地结果'],
  [{ status: '生成中', resultImages: ['a'] }, 'done done done done active', '正在保存本地结果'],
  [{ status: '生成中', progress: 55 }, 'done done done active pending', '正在等待服务端返回'],
  [{ status: '生成中', taskId: 'v2_123456' }, 'done done active pending pending', '任务尾号 123456'],
  [{ status: '生成中', progress: 40 }, 'done done active pending pending', '已提交'],
  [{ progress: 20, details: { 上传图片: '3 张' } }, 'done active pending pending pending', '已上传 3 张'],
  [{ status: '准备生成' }, 'active pending pending pending pending', '已读取素材'],
  [{}, 'pending pending pending pending pending', undefined],
])('the stored task %j shows %s', (fields, statuses, detail) => {
  const steps = runtimeLogsForStoredTask(stored(fields));
  expect(steps.map(({ status }) => status).join(' ')).toBe(statuses);
  // In the last row no step has been reached, so findLast gives undefined, and so does the detail.
  const reached = steps.findLast(({ status }) => status !== 'pending');
  expect(reached?.detail).toBe(detail);
});

test('stored steps keep their times, and an earlier step never stays active', () => {
  const first = stored({ status: '生成中', progress: 20 });
  const runtimeLogs = runtimeLogsForStoredTask(first);
  // The second step was active at 08:09:07 and keeps that time as it turns done. The two steps
  // reached only by progress 60 take the new 08:30:00.
  const later = { ...first, runtimeLogs, progress: 60, updatedAt: '2024-05-01T08:30:00' };
  expect(runtimeLogsForStoredTask(later).map(({ status, time }) => `${status} ${time}`)).toEqual([
    'done 08:00:00',
    'done 08:09:07',
    'done 08:30:00',
    'active 08:30:00',
    'pending --:--:--',
  ]);
});

// With 生成中 the task id decides: generating with one, submitted without.
test.each([
  [{ status: '保存失败' }, 'failed'],
  [{ status: '已完成' }, 'completed'],
  [{ status: '生成中', taskId: 'v2_1' }, 'generating'],
  [{ status: '生成中' }, 'submitted'],
])('the page finds %j again as %s', (fields, status) => {
  expect(runtimeFromStoredTask(stored(fields))).toMatchObject({ status, message: fields.status });
});
