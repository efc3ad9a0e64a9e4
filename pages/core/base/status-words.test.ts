/*
 * Pins how status texts of the service and of the pages are read. The first table runs one text
 * through three predicates and compares their combined answer, so that overlaps and silence count
 * as much as hits. The remaining tests ask one predicate each for yes or no.
 */
import { expect, test } from 'vitest';
import {
  isCancelledGenerationQuote,
  isDeviceReplacedText,
  isMissingFirstFrameText,
  isTaskDone,
  isTaskFailed,
  isTaskUnavailable,
} from './status-words.ts';

const done = 'done';
const failed = 'failed';
/**
 * An unavailable text is a failure too, because isTaskFailed ends by asking isTaskUnavailable.
 */
const unavailable = 'failed unavailable';
const both = 'done failed';
const running = '';

test.each([
  ['SUCCESS', done],
  ['Task Done', done],
  ['2', done],
  ['已完成', done],
  ['部分完成', done],
  ['生成完成但保存失败', both],
  ['500', failed],
  ['-1', failed],
  ['3', failed],
  ['Timed_Out', failed],
  ['cancelled', failed],
  ['已取消报价', failed],
  ['保存失败', failed],
  ['Channel Not Configured', unavailable],
  ['processor not   configured', unavailable],
  ['model-not-configured', unavailable],
  ['model disabled by admin', unavailable],
  ['接口暂不可用', unavailable],
  ['unsuccessful', failed],
  ['未成功', failed],
  ['incomplete', running],
  ['任务未完成', running],
  ['', running],
  ['1', running],
  ['399', running],
  ['accepted', running],
  ['生成中', running],
])('"%s" means "%s"', (text, meaning) => {
  // The order has to match the words in the constants: 生成完成但保存失败 gives "done failed", and a text
  // that no predicate recognises joins to ''.
  const found = [isTaskDone(text) && 'done', isTaskFailed(text) && 'failed', isTaskUnavailable(text) && 'unavailable'];
  expect(found.filter(Boolean).join(' ')).toBe(meaning);
});

// A frame name and a demand are both needed: 首帧图已生成 lacks the demand, 请上传参考图片 the frame.
test.each([
  ['必须提供首帧图', true],
  ['first_frame is Required', true],
  ['missing firstframe', true],
  ['首帧图已生成', false],
  ['请上传参考图片', false],
])('"%s" asks for a first frame: %s', (text, expected) => {
  expect(isMissingFirstFrameText(text)).toBe(expected);
});

test.each([
  ['账号已在其他设备登录', true],
  ['Device was kicked', true],
  ['signed in on another device', true],
  ['device not found', false],
  ['登录已失效', false],
])('"%s" tells of another device: %s', (text, expected) => {
  expect(isDeviceReplacedText(text)).toBe(expected);
});

test('only a quote that was never sent can be given up', () => {
  const quote = { generationRoute: 'v2', generationSubmissionState: 'quote_changed', status: '已放弃报价' };
  expect(isCancelledGenerationQuote(quote)).toBe(true);
  // A task id is enough to refuse, even with the other three fields matching.
  expect(isCancelledGenerationQuote({ ...quote, taskId: 'v2_1' })).toBe(false);
  expect(isCancelledGenerationQuote({ ...quote, generationSubmissionState: 'unknown' })).toBe(false);
});
