/*
 * Pins down what a page orders when it wants several tiles: one large picture, which the grid
 * divides. The first table sends page requests through legacySubmission, the second calls
 * detailCollageSubmission directly. Both check the pixel size together with a telling part of the
 * prompt.
 */
import { expect, it } from 'vitest';
import type { Fields } from '../../base/read-first.ts';
import { detailCollageSubmission } from './detail-collage.ts';
import { legacySubmission } from './dispatch.ts';

const marketLine = '面向国内电商，文案语言：中文。';
const grid = (columns: number, rows: number, more: Fields = {}) => ({ slice_cols: columns, slice_rows: rows, ...more });
/**
 * Pages outside "detail" ask for 4 pictures here, so the expected output_count of 1 shows that the
 * count is replaced and not passed on.
 */
const request = (workspace: string, aspectRatio: string, params: Fields, prompt = '亮一点') => ({
  model: 'image_gpt',
  workspace,
  aspectRatio,
  output_count: workspace === 'detail' ? 1 : 4,
  prompt,
  params,
});

it.each([
  [request('product', '3:4', grid(2, 2, { 商品名称: '杯子' })), '2160x2880', '商品名称 / 类型：杯子。'],
  [request('product', '9:16', grid(2, 2)), '2016x3584', '用户补充要求：\n亮一点'],
  [request('product', '1:1', grid(2, 2), `四格母图\n${marketLine}`), '2880x2880', /^四格母图$/],
  [request('detail', '3:4', grid(3, 3, { display_output_count: '9' })), '2448x3264', '包含 9 张独立详情页方案'],
  [request('detail', '3:4', grid(3, 3)), '2448x3264', '包含 6 张独立详情页方案'],
  [
    request('buyer_show', '3:4', grid(2, 2, { 图片说明: '客厅' })),
    '2448x3264',
    `${marketLine}\n用户补充要求：\n客厅\n亮`,
  ],
])('one image is ordered for all tiles: %j', (page, size, order) => {
  const { body } = legacySubmission(page);
  // A text in the table is read as a pattern found anywhere. /^四格母图$/ has to cover the whole
  // prompt, so that row also proves the market line is gone.
  expect(body).toMatchObject({ output_count: 1, size, prompt: expect.stringMatching(order) });
  expect(body.user_requirements).toBe(body.prompt);
});

it.each([
  [grid(3, 2), '3024x2688', '包含 6 张独立详情页方案'],
  [grid(3, 3), '2448x3264', '包含 9 张独立详情页方案'],
])('detail pages on a grid of their own: %j', (params, size, order) => {
  const { body } = detailCollageSubmission({ prompt: '亮一点', params });
  expect(body).toMatchObject({ size, resolution: size, prompt: expect.stringContaining(order) });
});
