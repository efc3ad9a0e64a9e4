/*
 * Pins the exact wording and percentages that a seller sees for a task: stored statuses, reasons
 * of failure, the short code of a task, and the progress line shown while polling. Most cases are
 * tables of input and expected text, run through the real functions with no stubs. Progress is
 * worked out from the poll number, so no clock is needed.
 */
import { expect, test } from 'vitest';
import {
  displayTaskProgress,
  publicGenerationProgressDetail,
  simulatedTaskProgress,
  statusProgress,
} from './progress-texts.ts';
import {
  publicImageTaskStatus,
  publicTaskCode,
  publicTaskFailureMessage,
  publicTaskStatus,
  publicVideoFailureMessage,
} from './public-texts.ts';

// The columns are the stored status, its general text and its text for an image. They part where
// images have wording of their own: 报价变化 stays as it is in general but reads 价格已更新 for an image.
test.each([
  ['已完成', '生成完成', '生成完成'],
  ['部分保存失败', '保存部分失败', '保存部分失败'],
  ['保存失败', '保存失败', '保存失败'],
  ['Pending', '排队中', '排队中'],
  ['上传中', '上传处理中', '上传处理中'],
  ['', '生成中', '生成中'],
  ['报价变化', '报价变化', '价格已更新'],
  ['已取消报价', '已取消报价', '已取消'],
  ['待恢复', '正在恢复连接', '正在恢复连接'],
  ['提交中', '生成中', '提交中'],
  ['500', '生成失败', '生成失败'],
  ['awaiting_manual_review', '生成中', '生成中'],
  ['submit_outcome_unknown', '生成中', '生成中'],
])('the status "%s" reads %s, of an image %s', (status, text, imageText) => {
  expect(publicTaskStatus(status)).toBe(text);
  expect(publicImageTaskStatus(status)).toBe(imageText);
});

// Code 503 outweighs whatever the message says. With no message inside `data`, the outer `reason`
// is used, and the outer `message` is passed over.
test.each([
  [{ data: { message: '生成失败或超时，预扣积分已返还' } }, '生成失败，预扣积分已返还。'],
  [{ data: { message: ' 生成失败或超时，预扣积分已返还。 ' } }, '生成失败，预扣积分已返还。'],
  [{ data: { message: '随便什么' }, status_code: 503 }, '该功能处理通道暂未开通，请联系客服处理'],
  [{ data: { status: 'processor_not_configured' } }, '该功能处理通道暂未开通，请联系客服处理'],
  [{ data: { status: 'failed' }, message: '外层说明', reason: '图片尺寸过小' }, '图片尺寸过小'],
  [{ data: { message: 'Traceback in worker' } }, '生成失败，请稍后重试'],
  [null, '生成失败'],
])('a failed task %j says %s', (reply, text) => {
  expect(publicTaskFailureMessage(reply)).toBe(text);
});

test('an endless reason of a failed task leaves room for the others', () => {
  // Six characters repeated 1,000 times make 6,000, of which the first 1,000 remain.
  const message = '图片尺寸过小'.repeat(1_000);
  expect(publicTaskFailureMessage({ data: { message } })).toBe(message.slice(0, 1_000));
});

test('a video failure never names who made the video', () => {
  expect(publicVideoFailureMessage({ data: { message: '上游通道异常' } })).toBe('视频生成失败，请稍后重试');
  expect(publicVideoFailureMessage({ data: { message: '图片尺寸过小' } })).toBe('图片尺寸过小');
  expect(publicVideoFailureMessage(new Error('图片尺寸过小'))).toBe('图片尺寸过小');
});

test('a task is named by the end of its id', () => {
  // An id shorter than six characters is shown whole, and an empty one gives no text at all.
  expect(['v2_123456789', '12', ''].map(publicTaskCode)).toEqual(['任务尾号 456789', '任务尾号 12', '']);
});

// Poll 101 means 100 polls of three seconds, or 300 s. That is a quarter of an image's 1,200 s,
// whose root is a half: 72 + 22 × 0.5 = 83. Numbers below 1 count as the first poll.
test.each([
  [1, 72, 35],
  [101, 83, 55],
  [401, 94, 75],
  [801, 94, 92],
  [5_000, 94, 92],
  [-3, 72, 35],
])('the poll number %s shows %s %% of an image and %s %% of a video', (poll, image, video) => {
  expect(simulatedTaskProgress(poll, 'image')).toBe(image);
  expect(simulatedTaskProgress(poll, 'video')).toBe(video);
});

const url = 'https://media.example/1.png';

// Without result addresses an image stops at 94, and a reported value below the simulated one is
// ignored.
test.each([
  ['a reported 100 without results', { data: { status: 'processing', progress: 100 } }, 94],
  ['a reported 97 with results', { data: { status: 'processing', progress: 97, result_urls: [url] } }, 97],
  ['less than the time says', { data: { status: 'processing', progress: 10 } }, 72],
  ['a failed task', { data: { status: 'failed' } }, 100],
])('progress of %s', (_title, reply, expected) => {
  expect(displayTaskProgress(reply, 1, 'image')).toBe(expected);
});

// Poll 8 has seven polls before it: 7 % 6 picks the second line, and 7 × 3 s gives the 21 seconds.
// Poll 7 is still one short of showing the wait.
test.each([
  [1, 'AI理解中，正在分析商品素材 72%'],
  [7, 'AI理解中，正在分析商品素材 75%'],
  [8, '正在读取提示词，整理生成要求，已等待21秒，仍在自动查询 75%'],
  [10, '正在规划文案与视觉层级，已等待27秒，仍在自动查询 75%'],
  [41, '正在生成高清大图，请保持软件开启，已等待约2分钟，仍在自动查询 79%'],
  [43, 'AI理解中，正在分析商品素材，已等待约2分6秒，仍在自动查询 79%'],
])('the line at poll %s is "%s"', (poll, line) => {
  expect(publicGenerationProgressDetail({ data: { status: 'processing' } }, poll, 'image')).toBe(line);
});

test('the line at the end says how it ended', () => {
  // Result addresses end the rotation even while the status still says processing.
  const line = (data: object) => publicGenerationProgressDetail({ data }, 9, 'video');
  expect(line({ status: 'failed', message: '图片尺寸过小' })).toBe('图片尺寸过小');
  expect(line({ status: 'processing', result_urls: [url] })).toBe('视频生成完成，正在准备本地预览');
});

test('the progress of a stored status', () => {
  expect(['生成失败', '上传中', '提交中', '排队中', '生成中'].map((status) => statusProgress(status))).toEqual([
    100, 25, 40, 50, 45,
  ]);
});
