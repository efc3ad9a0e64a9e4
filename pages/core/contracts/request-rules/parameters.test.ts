/*
 * Pins what request parameters look like when they leave for the service. The cases cover reading
 * form values by part of their key, cutting one fixed sentence out of a prompt, and writing the
 * model under several field names. The last ones check what the older route accepts and which
 * counts are dropped. Each function is pure, so the cases share no state and can run in any order.
 */
import { expect, test } from 'vitest';
import { legacyImageModelId, refuseGpt25OnLegacyRoute, withModelIdentity } from './model-identity.ts';
import { directMultiOutputParams, numberField, paramTextContaining, stripMarketLanguageLine } from './parameters.ts';

test('the first key that contains the word decides', () => {
  // Insertion order matters here: the numbered key comes before the plain one, so ' 水杯 ' wins and
  // is trimmed. The number 3 under 输出比例 also ends the search, giving '' although a later key holds
  // '1:1'.
  const parameters = { '01_商品名称（必填）': ' 水杯 ', 商品名称: '杯子', 输出比例: 3, 默认输出比例: '1:1' };
  expect(paramTextContaining(parameters, '商品名称')).toBe('水杯');
  expect(paramTextContaining(parameters, '输出比例')).toBe('');
  expect(paramTextContaining(parameters, '分辨率')).toBe('');
  expect([numberField({ a: '3' }, 'a'), numberField({ a: 'x' }, 'a'), numberField({}, 'a')]).toEqual([3, 0, 0]);
});

// The line break before the sentence goes with it, so three lines become two with no blank line
// between them.
test.each([
  ['白底。\n面向跨境电商，文案语言：English。\n自然光', '白底。\n自然光'],
  ['面向国内电商，文案语言：中文。', ''],
])('%j loses the line of market and language', (prompt, rest) => {
  expect(stripMarketLanguageLine(prompt)).toBe(rest);
});

// Near misses: another market, a comma where the fixed sentence ends in 。, and a market of the
// seller's own. One differing character keeps the whole line.
test.each([
  '面向美国市场，文案语言：English，标题 SLOW MORNINGS，木桌，晨光',
  '面向跨境电商，文案语言：English，标题 SLOW MORNINGS。',
  '杯子\n面向抖音，文案语言：中文。',
])('%j stays as the seller has typed it', (prompt) => {
  expect(stripMarketLanguageLine(prompt)).toBe(prompt);
});

test('the fast model of a page is told apart only where it has a meaning', () => {
  // Two signs are needed together: the page's choice of the fast model, and a mode or flow that
  // confirms it. Here the flow does.
  const fast = { selected_client_model: 'image_gpt_fast', client_result_flow: 'direct_multi_output' };
  expect(withModelIdentity(fast, 'image_gpt')).toEqual({
    client_result_flow: 'direct_multi_output',
    model: 'image_gpt',
    model_id: 'image_gpt',
    selected_model: 'image_gpt',
    model_family: 'gpt',
    client_model: 'image_gpt_fast',
    selected_client_model: 'image_gpt_fast',
  });
  // The name alone, without a confirming mode or flow, falls back to the plain model.
  expect(withModelIdentity({ client_model: 'image_gpt_fast' }, 'image_gpt').client_model).toBe('image_gpt');
  expect(withModelIdentity(fast, 'image_nanoBanana2')).toMatchObject({
    model_family: 'nano',
    client_model: 'image_nanoBanana2',
  });
  // Without a model id the parameters come back as they were, with no identity fields added.
  expect(withModelIdentity(fast, '')).toEqual(fast);
});

test('the older road never gets the 3.5 model', () => {
  // Aliases match in any letter case, so 'GPT2' is known, but the ids themselves must match
  // exactly, so 'IMAGE_GPT' gives ''.
  expect([' image_gpt ', 'GPT2', 'IMAGE_GPT', 'image_gpt_fast', null].map(legacyImageModelId)).toEqual([
    'image_gpt',
    'image_gpt',
    '',
    '',
    '',
  ]);
  // The second field is enough to refuse, even beside an allowed model, and spaces and capitals
  // don't hide it.
  expect(() => refuseGpt25OnLegacyRoute({ model: 'image_gpt', model_id: ' IMAGE_GPT_2_5 ' })).toThrow(
    /^Ombrix3.5 必须使用已验证的专用图片生成接口$/,
  );
  expect(refuseGpt25OnLegacyRoute({ model: 'image_gpt' })).toBe(undefined);
});

test('images that come one by one are not counted twice', () => {
  // Both counts vanish and 'poster' is overwritten, because the fixed fields are spread last; the
  // unrelated style passes through.
  expect(directMultiOutputParams({ count: 4, output_count: 4, mode: 'poster', style: 'x' }, '3:4')).toEqual({
    style: 'x',
    task_type: 'multi_image',
    mode: 'multi_image',
    client_result_flow: 'direct_multi_output',
    aspect_ratio: '3:4',
  });
});
