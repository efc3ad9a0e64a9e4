/*
 * Checks the two orders of an image set, the one for its prompts and the one for its images,
 * together with the helpers that clean pictures and prompts. One valid request for each order is
 * the base, and the cases change single fields of it. Successful bodies are mostly compared as
 * JSON text, which fixes the order of their keys as well. Refusals are checked by the exact
 * message the customer sees, so these cases also settle which check speaks first.
 */
import { describe, expect, test } from 'vitest';
import { buildEcommerceSetAnalyzeBody } from './analyze-body.ts';
import { ecommerceSetAssets, ecommerceSetMentions } from './assets.ts';
import { buildEcommerceSetGenerateBody } from './generate-body.ts';
import { ecommerceSetPromptQuality } from './prompt-quality.ts';
import { hasPromptBeyondRatio, stripRatioMentions } from './ratio-mentions.ts';

const url = 'https://cdn.example.com/a.png';
const asset = { token: '@图片1', asset_id: 'a1', url, role: 'product', preview_url: url };

// Each row but the second spoils one field of a valid picture: a token out of range, an address
// that isn't on the web, no id at all, a local path as id, a blank role or a forbidden key.
test.each([
  [{ ...asset, token: '@图片10' }, false],
  [{ ...asset, token: '@图片3' }, true],
  [{ ...asset, url: 'file:///a.png' }, false],
  [{ ...asset, preview_url: 'blob:https://a.example/1' }, false],
  [{ ...asset, url: undefined }, false],
  [{ ...asset, asset_id: '' }, false],
  [{ ...asset, asset_id: 'C:\\a.png' }, false],
  [{ ...asset, role: ' ' }, false],
  [{ ...asset, apiKey: 'k' }, false],
])('case %#: a picture belongs to the set only when it is uploaded', (element, kept) => {
  expect(ecommerceSetAssets([element])).toHaveLength(kept ? 1 : 0);
});

test('pictures and their mentions are read under all their names', () => {
  const assets = ecommerceSetAssets([
    { token: ' @图片2 ', id: 5, imageId: 'i1', assetUrl: url, thumbnailUrl: `${url}?small`, role: 'style', size: 3 },
  ]);
  const fields = { asset_id: '5', image_id: 'i1', url, role: 'style', preview_url: `${url}?small` };
  expect(assets).toEqual([{ token: '@图片2', ...fields }]);
  expect(
    ecommerceSetMentions([{ token: '@图片2' }, { token: '@图片2', label: '背景' }, { token: '@图片3' }], assets),
  ).toEqual([
    { token: '@图片2', label: '图片2', ...fields },
    { token: '@图片2', label: '背景', ...fields },
  ]);
});

// Only a ratio that describes the canvas is removed. A mixture of 3:4, a model car at 1:18 and an
// enlargement of 1:1.5 belong to the content and stay. A full-width colon and spaces around the
// colon are understood too, and a prompt that was nothing but a ratio becomes empty.
test.each([
  ['3:4 竖版，水杯在桌上', '水杯在桌上'],
  ['水杯居中，画布比例为 16：9。留白在右', '水杯居中，留白在右'],
  ['水杯居中，按 1 : 1 构图，侧光', '水杯居中，侧光'],
  ['水杯  居中，比例：4:5', '水杯 居中，'],
  ['糖和水按 3:4 混合', '糖和水按 3:4 混合'],
  ['比例 1:18 的合金车模', '比例 1:18 的合金车模'],
  ['比例 1:1.5 放大', '比例 1:1.5 放大'],
  ['比例 9:16', ''],
])('%s loses its ratio', (prompt, rest) => {
  expect(stripRatioMentions(prompt)).toBe(rest);
});

// The first three are notes about the picture's type, canvas or place in the set, and the fourth
// is only a ratio, so none of them leaves anything to draw.
test('instructions of the writer are no prompt', () => {
  const texts = ['asset type ：主图', '画布尺寸: 大', '这是移动端详情页套图中的第一张', '4:3 横版', '水杯'];
  expect(texts.map(hasPromptBeyondRatio)).toEqual([false, false, false, false, true]);
});

/**
 * Written with camel-case names and one reference that is no token: the body has to rename the
 * fields and drop the `x`.
 */
const target = (index: number) => ({
  index,
  imageType: '白底图',
  ratio: '1:1',
  references: ['@图片1', 'x'],
  targetGoal: '清楚',
});

/**
 * The second asset has no address and must be left out, and `balance` must not reach the body.
 */
const analysis = {
  client_request_id: 'r1',
  mode: 'main_image_set',
  image_count: 2,
  assets: [asset, { ...asset, url: '' }],
  notes: { plain_text: '看 @图片1 ', mentions: [{ token: '@图片1' }] },
  analysis_requirement: ' 写提示词 ',
  balance: 5,
};

describe('the order of an analysis', () => {
  test('names its pictures by tokens and leaves the writing to the service', () => {
    const profile = {
      profile_version: '2026-06-20',
      mode: 'main_image_set',
      image_count: 2,
      role_counts: { product: '1', style: -2 },
      asset_roles: [
        { token: '@图片1', role: 'product' },
        { token: '@图片2', role: 'style' },
      ],
      target_items: [target(1), target(2)],
      reference_behaviors: { product: ' subject_identity ', style: '' },
      output_schema: { prompt_source: 'client' },
      prompt_owner: 'client',
    };
    const targets = [1, 2].map((index) => ({
      index,
      image_type: '白底图',
      ratio: '1:1',
      references: ['@图片1'],
      target_goal: '清楚',
      prompt_instruction: '',
    }));
    const quality = ecommerceSetPromptQuality();
    // As text the key order counts, which `toEqual` would let pass.
    expect(JSON.stringify(buildEcommerceSetAnalyzeBody({ ...analysis, analysis_profile: profile }))).toBe(
      JSON.stringify({
        client_request_id: 'r1',
        mode: 'main_image_set',
        image_count: 2,
        language: 'zh',
        assets: [asset],
        notes: {
          plain_text: '看 @图片1 ',
          mentions: [{ token: '@图片1', label: '图片1', asset_id: 'a1', url, role: 'product', preview_url: url }],
        },
        analysis_requirement: '写提示词',
        target_items: targets,
        prompt_quality_requirements: quality,
        analysis_profile: {
          profile_version: '2026-06-20',
          prompt_strategy_id: 'ecommerce_set_product_reference_reverse_v1',
          prompt_owner: 'server',
          ai_prompt_generation_required: true,
          client_prompt_template_allowed: false,
          mode: 'main_image_set',
          image_count: 2,
          role_counts: { product: 1, style: 0 },
          asset_roles: [{ token: '@图片1', role: 'product' }],
          target_items: targets,
          reference_behaviors: { product: 'subject_identity' },
          prompt_quality_requirements: quality,
          output_schema: {
            item_fields: ['image_type', 'ratio', 'references', 'prompt', 'negative_prompt'],
            prompt_source: 'server_llm',
            client_prompt_editing: true,
            negative_prompt_visible: false,
            required_result_fields: ['items[].image_type', 'items[].ratio', 'items[].references', 'items[].prompt'],
          },
        },
      }),
    );
  });

  // The empty list and the `false` leave the defaults standing; only the list with a real entry
  // replaces its default, without spaces and blanks.
  test('has defaults for every requirement that is missing or empty', () => {
    const body = buildEcommerceSetAnalyzeBody({
      ...analysis,
      prompt_quality_requirements: {
        forbidden_in_prompt: [],
        reject_if_missing: [' 光线 ', ''],
        no_length_limit: false,
      },
    });
    expect(body.prompt_quality_requirements).toEqual({ ...ecommerceSetPromptQuality(), reject_if_missing: ['光线'] });
    expect(body).not.toHaveProperty('target_items');
    expect(body).not.toHaveProperty('analysis_profile');
  });

  // The count must be a number, so '6' is refused, and a profile needs a count of its own. The row
  // with a count of 4 also has an empty target list, which shows that the profile is compared
  // before the items. Items 1, 2 and 4 are three in number but leave a gap at 3.
  test.each<[string, object]>([
    ['套图数量必须为 1–12 的整数', { image_count: 13 }],
    ['套图数量必须为 1–12 的整数', { image_count: '6', target_items: [] }],
    ['套图数量必须为 1–12 的整数', { analysis_profile: {} }],
    ['套图分析配置数量与所选数量不一致', { analysis_profile: { image_count: 4 }, target_items: [] }],
    ['套图图片索引必须从 1 连续对应所选数量', { target_items: [] }],
    ['套图图片索引必须从 1 连续对应所选数量', { image_count: 3, target_items: [target(1), target(2), target(4)] }],
  ])('stops with %s', (message, change) => {
    expect(() => buildEcommerceSetAnalyzeBody({ ...analysis, ...change })).toThrow(new Error(message));
  });
});

/**
 * The prompt has outer spaces and a ratio in front, so that the tests can tell trimming from the
 * removal of the ratio.
 */
const item = (index: number, change = {}) => ({
  index,
  image_type: '场景图',
  ratio: '3:4',
  references: ['@图片12'],
  prompt: ' 3:4 竖版，水杯在桌上 ',
  ...change,
});

/**
 * The blank `model_id` makes `client_model` the model that is sent. The count of 9 doesn't fit the
 * two items on purpose: after an analysis it is neither compared nor sent.
 */
const generation = {
  mode: 'main_image_set',
  analysis_id: 's1',
  image_count: 9,
  model_id: ' ',
  client_model: 'image_gpt_2_5',
  ratio: '3:4',
  resolution: '2K',
  format: 'png',
  client_request_id: 'r2',
  items: [item(1), item(2)],
  assets: [asset],
};

describe('the order of the images', () => {
  // Both expected bodies share these pieces, written as JSON text in the order of the keys.
  const common = '"model_id":"image_gpt_2_5","ratio":"3:4","resolution":"2K","format":"png"';
  const sent = (index: number, prompt: string) =>
    `{"index":${index},"image_type":"场景图","ratio":"3:4","references":["@图片12"],"prompt":"${prompt}","negative_prompt":""}`;

  // The ratio is gone from the prompt text but stays in the item's own field. Neither the assets
  // nor the count are sent, since `analysis_id` refers to the analysis.
  test('after an analysis', () => {
    expect(JSON.stringify(buildEcommerceSetGenerateBody({ ...generation, item_contract_version: 2 }))).toBe(
      `{"mode":"main_image_set","analysis_id":"s1","item_contract_version":2,${common},` +
        `"items":[${sent(1, '水杯在桌上')},${sent(2, '水杯在桌上')}],"client_request_id":"r2"}`,
    );
  });

  // Here the prompt loses only its outer spaces and keeps the ratio the user wrote. The assets and
  // the count take the place of `analysis_id`.
  test('from prompts of the user, which are sent as they are', () => {
    const request = { ...generation, input_mode: 'manual', image_count: 1, items: [item(1)] };
    expect(JSON.stringify(buildEcommerceSetGenerateBody(request))).toBe(
      `{"mode":"main_image_set","input_mode":"manual","image_count":1,"assets":[${JSON.stringify(asset)}],${common},` +
        `"items":[${sent(1, '3:4 竖版，水杯在桌上')}],"client_request_id":"r2"}`,
    );
  });

  const manual = { input_mode: 'manual', image_count: 2 };

  // After an analysis the number of items is the count, so none or 13 are refused as a wrong
  // count. An item with a blank type, a prompt that is only a ratio, or a forbidden key is
  // dropped, and the check of the indexes then reports the loss. With manual prompts the given
  // count is compared with the items, and a picture that isn't uploaded stops the order, whereas
  // the analysis just leaves it out.
  test.each<[string, object]>([
    ['套图数量必须为 1–12 的整数', { items: [] }],
    ['套图数量必须为 1–12 的整数', { items: undefined }],
    ['套图数量必须为 1–12 的整数', { items: Array.from({ length: 13 }, (_, position) => item(position + 1)) }],
    ['套图数量必须为 1–12 的整数', { ...manual, image_count: undefined }],
    ['套图图片索引必须从 1 连续对应所选数量', { items: [item(1), item(2, { image_type: '' }), item(3)] }],
    ['套图图片索引必须从 1 连续对应所选数量', { items: [item(1), item(2, { prompt: '比例 3:4' })] }],
    ['套图图片索引必须从 1 连续对应所选数量', { items: [item(1), item(2, { token: 't' })], item_contract_version: 1 }],
    ['套图图片索引必须从 1 连续对应所选数量', { ...manual, image_count: 3 }],
    ['套图逐图合同版本不受支持', { item_contract_version: 1, ...manual, assets: [{}] }],
    ['参考图片尚未上传完成，请稍后再生成', { ...manual, assets: [asset, { ...asset, url: '' }] }],
  ])('stops with %s', (message, change) => {
    expect(() => buildEcommerceSetGenerateBody({ ...generation, ...change })).toThrow(new Error(message));
  });
});
