/*
 * Checks the way from a workspace text to its label, and the round trip from a page to a label and
 * back to the page.
 */
import { expect, test } from 'vitest';
import { displayWorkspaceLabel, pageForTemplate, workspaceLabelForTemplate } from './workspace-labels.ts';

// Several rows match more than one rule, so they pin the order of the rules: "detail_batch" must
// count as detail, not as batch, and "videoBatch" as video.
test.each([
  ['', '生成任务', '生成任务'],
  ['product main', '四图生成', '跨境主图'],
  ['Product-Main', '四图生成', '跨境主图'],
  ['商品主图', '四图生成', '跨境主图'],
  ['主图/商详设计', '商品套图', '商品套图'],
  ['multi_image', '图片生成', '图片生成'],
  ['批量 买家秀', '买家秀批量', '买家秀批量'],
  ['buyer_show', '买家秀生成', '买家秀生成'],
  ['detail_batch', '详情页图片', '跨境详情页'],
  ['videoBatch', '视频生成', '跨境视频'],
  [' 模特换姿 ', '模特换姿', '模特换姿'],
])('the workspace "%s" is shown as %s, cross-border as %s', (workspace, domestic, crossBorder) => {
  expect(displayWorkspaceLabel(workspace, 'domestic')).toBe(domestic);
  expect(displayWorkspaceLabel(workspace, 'crossBorder')).toBe(crossBorder);
});

test.each([
  ['white', 'main'],
  ['poster', 'main'],
  ['buyer_show', 'buyer_show'],
  ['hot_clone', 'hot_clone'],
  ['detail', 'detail'],
  ['video', 'video'],
  ['product', 'main'],
])('a template saved on the page %s is listed there', (page, group) => {
  // The label differs with the mode, and either one must lead back to the same page.
  for (const businessMode of ['domestic', 'crossBorder'] as const) {
    const workspace = workspaceLabelForTemplate(page, businessMode);
    expect(pageForTemplate({ workspace, group })).toBe(page);
  }
});
