/*
 * Checks how stored tasks and entries of the service become rows, how failure reasons are worded,
 * and which result addresses lead to a file of this computer. The functions are called directly
 * with small objects, without a page or a store.
 */
import { expect, test } from 'vitest';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { taskCenterFailureText } from './failure-text.ts';
import { localMediaPath } from './open-result.ts';
import { taskCenterRowFromLocal, taskCenterRowFromServer } from './task-rows.ts';

const local = (changes: Partial<StoredGenerationTask>) =>
  taskCenterRowFromLocal({ id: 'r', businessMode: 'domestic', workspace: '图片生成', ...changes });

test('a stored task', () => {
  // Zero points are a known value and read '0', while the missing estimate reads '-'. The title
  // 'poster' isn't shown as a name; the type takes its place.
  const row = local({ status: '保存部分失败', message: 'timeout', chargedPoints: 0, title: 'poster', page: 'poster' });
  expect(row).toMatchObject({
    id: 'local-r',
    taskId: 'r',
    type: '图片生成',
    name: '图片生成',
    status: 'failed',
    statusText: '保存部分失败',
    estimatedPoints: '-',
    chargedPoints: '0',
    failureReason: '处理超时，请稍后重试',
  });
});

test('a film that could not be saved was not a failure to make it', () => {
  // '保存失败' keeps the film's message away from publicVideoFailureMessage, so the advice about the
  // folder survives word for word.
  const message = '目录没有写入权限，请重新选择目录';
  expect(local({ page: 'video', status: '保存失败', message }).failureReason).toBe(message);
});

test.each([
  ['部分完成', 'succeeded'],
  ['等待恢复', 'running'],
  ['保存中', 'unknown'],
] as const)('%s counts as %s', (status, kind) => {
  expect(local({ status }).status).toBe(kind);
});

test('an entry of the service', () => {
  // Without any id the position serves twice, hence 'server-3-3'. A missing status counts as
  // finished.
  expect(taskCenterRowFromServer({ workspace: 'white-bg', points: 2 }, 3)).toMatchObject({
    id: 'server-3-3',
    type: '白底图',
    name: '白底图',
    status: 'succeeded',
    statusText: '已完成',
    createdAt: '',
    chargedPoints: '2',
    failureReason: '',
  });
  // Every plain object inherits a member called 'constructor', so a careless lookup of the label
  // would give a function instead of this text.
  expect(taskCenterRowFromServer({ workspace: 'constructor', status: 'error' }, 0)).toMatchObject({
    type: 'constructor',
    failureReason: '任务失败',
  });
  expect(taskCenterRowFromServer({ status: 'awaiting_manual_review' }, 0).status).toBe('running');
});

test.each([
  ['', ''],
  ['成功', '任务状态异常，请重新提交或联系客服'],
  ['Input Moderation', '提交内容未通过安全审核，请调整素材或描述后重试'],
  ['the model-not configured yet', '该功能处理通道暂未开通，请联系客服处理'],
  ['upstream timed out', '处理超时，请稍后重试'],
  ['could not generate the image', '图片生成失败，请稍后重试或调整素材'],
  ['generation failed', '生成失败，请稍后重试'],
  ['生成超时', '生成超时'],
  ['素材 error，已退回', '素材 error，已退回'],
])('the reason "%s" reads "%s"', (reason, text) => {
  expect(taskCenterFailureText(reason)).toBe(text);
});

/**
 * The path is encoded as UTF-8 bytes in base64url, so Chinese names and backslashes fit into an
 * address.
 */
const preview = (path: string) => `plrn-local://preview/${Buffer.from(path).toString('base64url')}`;

test.each([
  [preview('D:\\素材\\红鞋.PNG'), 'D:\\素材\\红鞋.PNG'],
  [`${preview('D:\\素材\\红鞋.PNG')}?v=k1`, 'D:\\素材\\红鞋.PNG'],
  ['E:/out/1.mp4', 'E:/out/1.mp4'],
  [preview('D:\\setup.exe'), ''],
  ['https://img.example/1.png', ''],
  ['plrn-local://preview/%', ''],
])('%s can be opened as the file "%s"', (address, file) => {
  expect(localMediaPath(address)).toBe(file);
});
