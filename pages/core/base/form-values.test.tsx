/*
 * Checks how a form's fields become draft values and how the prompt modes are read from them.
 * Forms are built from markup, so the tests run through real `FormData` and need a DOM.
 */
import { expect, test } from 'vitest';
import {
  detailPromptModeFromParams,
  formValues,
  paramValue,
  productPromptModeFromParams,
  readFormValue,
} from './form-values.ts';

function formOf(html: string): HTMLFormElement {
  const form = document.createElement('form');
  form.innerHTML = html;
  return form;
}

test('a form gives its texts and one prompt, but no secret', () => {
  const form = formOf(`
    <input name="prompt_a" value=" X ">
    <textarea name="prompt_b">  </textarea>
    <input name="param_1_风格" value="复古"><input name="param_1_风格" value="极简">
    <input name="prompt_c" value="Y">
    <input name="password" type="password" value="hidden">
    <input name="shown" data-secret="true" value="shown password">
    <input name="file" type="file">
    <input name="off" type="checkbox" value="1">
  `);
  // Of two fields with one name the later value wins. Params keep their spaces, while the prompt
  // joins trimmed texts and skips the blank one. The unchecked box has no entry at all.
  expect(formValues(form)).toEqual({
    params: { prompt_a: ' X ', prompt_b: '  ', param_1_风格: '极简', prompt_c: 'Y' },
    prompt: 'X\n\nY',
    locked: {},
  });
  // Reading by name does return secrets; a file field gives '' because its value isn't text.
  expect(['password', 'shown', 'file', 'missing'].map((name) => readFormValue(form, name))).toEqual([
    'hidden',
    'shown password',
    '',
    '',
  ]);
  expect(readFormValue(null, 'password')).toBe('');
});

test('a parameter is found by a word of its label', () => {
  const params = { param_1_比例: ' ', param_2_输出比例: '1:1' };
  expect(paramValue(params, '输出比例')).toBe('1:1');
  // The first name containing the word decides, even when its value is blank: param_1_比例 matches,
  // so the fallback is used and the 1:1 of the second field isn't.
  expect(paramValue(params, '比例', '3:4')).toBe('3:4');
});

// A blank value counts as missing, so the last row's detail mode comes from the default.
test.each([
  [{}, 'separate', 'auto'],
  [{ param_提示词模式: 'AI智能匹配', param_生成方式: '自由填写提示词' }, 'auto', 'manual'],
  [{ param_提示词模式: '综合填写', param_生成方式: ' ' }, 'combined', 'auto'],
])('%j sets the prompt modes %s and %s', (params, product, detail) => {
  expect(productPromptModeFromParams(params)).toBe(product);
  expect(detailPromptModeFromParams(params)).toBe(detail);
});
