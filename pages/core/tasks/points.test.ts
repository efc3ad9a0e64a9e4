/*
 * Checks how amounts of points are shown, from single numbers up to button labels and the charge
 * of a task. The formatters read the same loose input but round and treat blanks differently, so
 * the tables compare exact texts: 1, 1.0 and 1.00 are not interchangeable here.
 */
import { expect, test } from 'vitest';
import {
  estimatedPointsForPage,
  estimatedVideoPoints,
  submitCostLabelForPage,
  submitLabelWithCost,
  taskPointDisplay,
} from './cost-labels.ts';
import {
  compactPointText,
  formatExactPoints,
  formatPointsPerSecond,
  formatVideoEstimatedPoints,
  pointsLabel,
  pointsOrDashes,
} from './points.ts';

// 3.50 loses its zero, is rounded up to 4 as a video estimate and keeps two decimals per second.
// Blanks part the last two columns: pointsLabel trims before it looks for a value, while
// pointsOrDashes gives dashes only for '', null and undefined, so two spaces become 0 点.
test.each([
  // value, exact, video estimate, per second, balance, used
  ['3.50', '3.5', '4', '3.50', '3.5 点', '3.5 点'],
  [0.125, '0.13', '1', '0.13', '0.13 点', '0.13 点'],
  [100, '100', '100', '100.00', '100 点', '100 点'],
  ['共 12 点', '12', '12', '12.00', '12 点', '12 点'],
  [-0, '0', '0', '0.00', '0 点', '0 点'],
  ['abc', '0', '0', '0.00', '0 点', '0 点'],
  ['  ', '0', '0', '0.00', '--', '0 点'],
  [null, '0', '0', '0.00', '--', '--'],
])('%j points', (value, exact, video, perSecond, balance, used) => {
  const formats = [formatExactPoints, formatVideoEstimatedPoints, formatPointsPerSecond, pointsLabel, pointsOrDashes];
  expect(formats.map((format) => format(value))).toEqual([exact, video, perSecond, balance, used]);
});

test('a compact number keeps the zeros that count', () => {
  // -0.001 is rounded to -0, which as a text is 0, so no minus sign is shown.
  expect([
    compactPointText(100, 0),
    compactPointText(-0.001),
    compactPointText('2.50'),
    compactPointText(1.25, 1),
    compactPointText('x'),
  ]).toEqual(['100', '0', '2.5', '1.3', '0']);
});

// An unreadable duration still yields an estimate, and a negative one never goes below 0.
test.each([
  ['video_grok_imagine', '6', '1'],
  ['video_grok_imagine', '7', '2'],
  ['video_grok_imagine', '11', '3'],
  ['video_grok_imagine', 'abc', '1'],
  ['video_google_omni', '10', '5'],
  ['video_google_omni', '-4', '0'],
  ['video_omni', '10', '0'],
  ['veo3.1-fast', '10', '5'],
  ['another', '10', '0.8'],
])('%s for %s seconds is estimated at %s', (model, duration, points) => {
  expect(estimatedVideoPoints(model, duration)).toBe(points);
});

// A resolution is recognised despite spaces and small letters; a combination without an estimate
// gives a text in place of a number.
test.each([
  ['video', '4K', 'image_gpt', '3'],
  ['product', '4K', 'image_ombrix2_5', '1.00'],
  ['poster', '2K', 'image_nanoBanana2_1', '0.60'],
  ['poster', '8K', 'image_nanoBanana2_1', '等待服务端估算'],
  ['product', '4K', 'image_gpt_fast', '2'],
  ['poster', ' 2 k ', 'image_gpt', '0.5'],
  ['poster', '4K', 'image_gpt', '0.8'],
  ['hot_clone', '4K', 'image_gpt', '等待服务端估算'],
  ['white', '4K', 'image_ombrix2_5', '1.0'],
])('the page %s at %s with %s is estimated at %s', (page, resolution, imageModel, points) => {
  expect(estimatedPointsForPage(page, undefined, undefined, resolution, imageModel)).toBe(points);
});

// The single prices agree with the grids in pageFacts: 9 points over 3 by 3 pictures make 1, and
// 1.0 over 2 by 2 makes 0.25. For poster with image_ombrix2_5 the label shows 1.00 and not the
// cost passed in.
test.each([
  ['detail', '9', 'image_gpt', '单张 1 点，预计 9 点'],
  ['product', '1.0', 'image_gpt', '单张 0.25 点，预计 1 点'],
  ['product', '等待服务端估算', 'image_gpt', '扣点以服务端为准'],
  ['product', ' 0.60 ', 'image_nanoBanana2_1', '预计 0.60 点/张母图，实际扣点以服务端为准'],
  ['poster', '9', 'image_ombrix2_5', '预计 1.00 点/张，实际扣点以服务端为准'],
  ['white', '1.0', 'image_gpt', '预计 1 点'],
  ['video', '5', 'image_gpt', ''],
  ['white', '', 'image_gpt', ''],
])('below the button of %s with cost "%s" and %s: "%s"', (page, cost, imageModel, label) => {
  expect(submitCostLabelForPage(page, cost, imageModel)).toBe(label);
});

test('a button carries the cost only when there is one', () => {
  // Both the cost and its emptiness are judged after trimming, so a lone space adds no brackets.
  expect(submitLabelWithCost('开始生成', ' 预计 1 点 ')).toBe('开始生成（预计 1 点）');
  expect(submitLabelWithCost('开始生成', ' ')).toBe('开始生成');
});

const unsettled = '最终扣点以服务端确认为准';

// A readable charge wins, even for a quote that was given up. Without one, a failure alone doesn't
// prove that nothing was charged; giving up does. Negative or wordless charges count as unsettled,
// and only a video falls back to its estimate, 2.4 rounded up to 3.
test.each([
  ['生成失败', '0', '1', 'image', false, '未扣点'],
  ['生成失败', '1.50', '1', 'image', false, '1.5'],
  ['生成失败', null, '1', 'image', false, unsettled],
  ['已放弃报价', '', '1', 'image', true, '未扣点'],
  ['已取消报价', '2', '1', 'image', true, '2'],
  ['生成中', undefined, '2', 'image', false, unsettled],
  ['已完成', 'abc', '2', 'image', false, unsettled],
  ['已完成', '-1', '2', 'image', false, unsettled],
  ['已完成', '共 12 点', '2', 'video', false, '12'],
  ['生成中', undefined, '2.4', 'video', false, '3'],
])('%s, charged %j, estimated %j, %s, given up %j: %s', (status, charged, estimated, kind, givenUp, text) => {
  expect(taskPointDisplay(status, charged, estimated, kind === 'video', givenUp)).toBe(text);
});
