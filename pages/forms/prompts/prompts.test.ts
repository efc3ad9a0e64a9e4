/*
 * Pins how form values become what a generation request carries: prompt texts are split, merged
 * and ranked, and a chosen ratio or model is mapped to one that the page can send. The functions
 * are called with plain values, so no form is rendered.
 */
import { expect, test } from 'vitest';
import { lockedValuesOverSubmitted } from './locked-values.ts';
import { generationModelForPage, productRatioForModel } from './model-choices.ts';
import {
  combinedPromptFromValues,
  productMainPromptChunksFromValues,
  promptChunksFromValues,
} from './prompt-chunks.ts';

/**
 * The keys stand out of order on purpose: the result follows the scheme numbers, drops the compact
 * `_mini` copy beside its full text and ignores the name without the `prompt_` prefix.
 */
const fields = { prompt_方案2: 'y', prompt_方案1_mini: 'short', prompt_方案1: 'long', 提示词: 'no' };

test.each([
  ['a\n\nb\n\n\nc', {}, ['a', 'b', 'c']],
  ['a\nb', fields, ['a b']],
  [' \n\n ', fields, ['long', 'y']],
])('the prompt %j gives its paragraphs, else the prompt fields', (prompt, values, chunks) => {
  expect(promptChunksFromValues(prompt, values)).toEqual(chunks);
});

test('each main-image scheme carries its note', () => {
  expect(productMainPromptChunksFromValues('a', { '方案 1 补充要求': 'n', '方案 3 补充要求': 'm' })).toEqual([
    'a\nn',
    'm',
  ]);
});

test('a template locks its prompts and fills blanks', () => {
  const locked = { 风格: '极简', 场景: '海边', prompt_a: '新', '方案 1 补充要求': '' };
  // Covers four cases: a filled setting stays 复古, a blank one takes 海边, a locked prompt replaces
  // 旧, and an empty lock leaves 留 alone.
  const submitted = { 风格: '复古', 场景: ' ', prompt_a: '旧', '方案 1 补充要求': '留' };
  expect(lockedValuesOverSubmitted(locked, submitted)).toEqual({ ...submitted, 场景: '海边', prompt_a: '新' });
});

test.each([
  ['image_gpt', '16:9', '1:1'],
  ['image_nanoBanana2_1', '8:1', '8:1'],
  ['image_nanoBanana2_1', 'auto', '1:1'],
  ['image_ombrix2_5', '5:4', '1:1'],
])('the model %s makes of the ratio %s %s', (model, ratio, expected) => {
  expect(productRatioForModel(model, ratio)).toBe(expected);
});

test.each([
  ['product', 'image_gpt', 'image_nanoBanana2'],
  ['product', 'image_ombrix2_5', 'image_ombrix2_5'],
  ['poster', 'image_gpt_fast', 'image_gpt'],
  ['video', 'image_gpt', 'video_omni'],
])('the page %s submits %s as %s', (page, imageModel, expected) => {
  expect(generationModelForPage(page, imageModel, 'video_omni')).toBe(expected);
});

test('the combined prompt of the form goes before the general one', () => {
  expect(combinedPromptFromValues('红色\n 运动鞋', { 综合提示词: ' ' })).toBe('红色 运动鞋');
  expect(combinedPromptFromValues('红色', { 综合提示词: '蓝色', prompt_主图综合提示词_mini: '绿色' })).toBe('绿色');
});
