/*
 * Runs both functions over one table: the base name loses `_mini` only behind `prompt_`, and a
 * label without Chinese characters or digits falls back to 提示词.
 */
import { expect, test } from 'vitest';
import { promptFieldBaseName, promptFieldLabel } from './prompt-fields.ts';

test.each([
  ['prompt_主图方案1提示词_mini', 'prompt_主图方案1提示词', '主图方案1提示词'],
  ['prompt_3', 'prompt_3', '提示词 3'],
  ['prompt_卖点（选填）', 'prompt_卖点（选填）', '卖点（选填）'],
  ['prompt_video_theme', 'prompt_video_theme', '提示词'],
  ['param_mini', 'param_mini', '提示词'],
  ['prompt_', 'prompt_', '提示词'],
])('%s belongs to %s and is called %s', (name, base, label) => {
  expect(promptFieldBaseName(name)).toBe(base);
  expect(promptFieldLabel(name)).toBe(label);
});
