/*
 * Checks both directions of a template's payload: stored names are spread to the fields that a
 * form reads, and prompts and notes are read back out of a payload or edited in it. The cases lean
 * on blanks, compact copies and older names, where one text could wrongly replace another.
 */
import { expect, test } from 'vitest';
import { expandTemplatePayloadAliases, normalizeTemplatePayloadForForm } from './payload-aliases.ts';
import {
  editableTemplateNotes,
  mergeEditableTemplateNotes,
  templatePayloadHasPromptContent,
  templatePromptDetails,
  templatePromptSummary,
} from './template-payload.ts';

const mode = 'param_product_prompt_mode_提示词模式';

// The match is partial, so a row lists just the fields that matter to it; further aliases may be
// present.
test.each([
  [
    'a plain prompt for the main image',
    'product',
    { prompt: '极简' },
    { prompt: '极简', prompt_主图综合提示词: '极简', prompt_主图综合提示词_mini: '极简', [mode]: '综合填写' },
  ],
  ['a plain prompt elsewhere', 'poster', { user_requirements: '海边' }, { prompt_模板提示词: '海边' }],
  [
    'only the compact copy of a scheme',
    'product',
    { prompt_主图方案2提示词_mini: '侧光' },
    {
      '方案 2 补充要求': '侧光',
      prompt_主图方案2提示词: '侧光',
      prompt_主图方案2提示词_mini: '侧光',
      [mode]: '分开控制',
    },
  ],
  [
    'an older name beside a blank field',
    'product',
    { prompt_主图综合提示词: ' ', 综合提示词: '暖色' },
    { prompt_主图综合提示词: '暖色', [mode]: '综合填写' },
  ],
  [
    'a detail scheme under its bare name',
    'detail',
    { 详情页方案9提示词: '尺码表' },
    {
      prompt_详情页方案9提示词: '尺码表',
      prompt_详情页方案9提示词_mini: '尺码表',
      param_detail_mode_生成方式: '自由填写提示词',
    },
  ],
  [
    'texts that differ stay as they are',
    'detail',
    { prompt_详情页方案1提示词: '长', prompt_详情页方案1提示词_mini: '短', param_detail_mode_生成方式: 'AI全自动匹配' },
    {
      详情页方案1提示词: '长',
      prompt_详情页方案1提示词_mini: '短',
      param_detail_mode_生成方式: 'AI全自动匹配',
    },
  ],
])('%s reaches the fields of the form', (_what, page, payload, expected) => {
  expect(expandTemplatePayloadAliases(page, payload)).toMatchObject(expected);
});

test('settings and an empty payload gain no fields', () => {
  expect(normalizeTemplatePayloadForForm('product', {})).toEqual({});
  // The name `template_提示词` reads like a prompt, but its prefix marks it as a setting, so it gets
  // no `prompt_` copy.
  const settings = { param_2_输出比例: '1:1', template_提示词: 'x' };
  expect(normalizeTemplatePayloadForForm('poster', settings)).toEqual(settings);
});

test('the prompt mode is no prompt', () => {
  // The name of this setting contains 提示词 too, so it must neither count as content nor gain
  // aliases.
  const payload = { [mode]: '分开控制' };
  expect(templatePayloadHasPromptContent(payload)).toBe(false);
  expect(expandTemplatePayloadAliases('product', payload)).toEqual(payload);
});

test('prompts are read in order, each once and in its full form', () => {
  const payload = {
    prompt_方案2: 'y',
    prompt_方案1_mini: 'short',
    prompt_方案1: 'long\n  text',
    param_1_比例: '1:1',
    补充要求: '无字',
  };
  const values = templatePromptDetails({ payload }).map(({ value }) => value);
  // The unnumbered 无字 is taken out since its place in the order isn't pinned; the length below
  // proves that it is there once. `short` is gone because 方案1 has a full text, whose line break
  // and spaces shrink to one space.
  expect(values.filter((value) => value !== '无字')).toEqual(['long text', 'y']);
  expect(values).toHaveLength(3);
  // One character over the limit: 97 become 96 and three dots.
  expect(templatePromptSummary({ payload: { prompt_a: '字'.repeat(97) } })).toBe(`${'字'.repeat(96)}...`);
});

test('edited notes are written under both names, and an emptied one leaves both', () => {
  const payload = { '方案 1 补充要求': '旧', prompt_主图方案1提示词: '旧', prompt_主图方案2提示词: '留', param_x: '' };
  // The second note is found although only its prompt field holds it; schemes without a text give
  // empty strings.
  expect(editableTemplateNotes(payload)).toEqual(['旧', '留', '', '']);
  // The emptied first note loses both names instead of keeping a blank, and the second is trimmed
  // and written twice. `param_x` is no note, so it stays even though it is empty.
  expect(mergeEditableTemplateNotes(payload, ['', ' 新 ', '', ''], '全部')).toEqual({
    param_x: '',
    '方案 2 补充要求': '新',
    prompt_主图方案2提示词: '新',
    prompt_主图综合提示词: '全部',
  });
});
