/*
 * Pins the whole body that the client's generation methods post for a page's request. Each case
 * goes through submit, which calls one method on a recording client and hands back the first
 * request along with the bodies that the callback heard; the test then compares route, posted body
 * and callback with the case. Expected bodies are built by spreading shared pieces and overriding
 * them, so a later key wins and a change to a shared piece moves several cases at once.
 */
import { expect, it } from 'vitest';
import type { Fields } from '../../base/read-first.ts';
import { recordedClient } from '../client/recorded-client.fixture.ts';

type Submit = 'submitGeneration' | 'submitDetailGeneration' | 'submitProductMainFast' | 'submitWhiteBgGpt';

/**
 * map returns string[], so the cast tells the compiler that there are exactly three. Different
 * addresses make the order and the duplicates of a merged list visible: a from urls and
 * image_urls, b from image_refs and c from lastFrameUrl become [a, b, c], with a only once.
 */
const [a, b, c] = ['a', 'b', 'c'].map((name) => `https://media.example/${name}.png`) as [string, string, string];
const accepted = { task_id: 't1', status: 'submitted' };
const id = { client_request_id: 'r1' };
/**
 * Spread into requests and bodies alike. Its output_count of 1 is also the expected one where a
 * request asks for more and the body names no count: the poster asks for 4 and the video from
 * pictures for 3, and both go out with 1.
 */
const common = { business_mode: 'domestic', output_count: 1, ...id };

/**
 * One model under five names, plus its family. Some bodies expect these in params although the
 * request doesn't carry them there, so the client has to add them; the single main picture and the
 * fast main pictures go without.
 */
const identity = (model: string, family: string) => ({
  model,
  model_id: model,
  model_family: family,
  client_model: model,
  selected_model: model,
  selected_client_model: model,
});
const gpt = identity('image_gpt', 'gpt');
const nano = identity('image_nanoBanana2', 'nano');

/**
 * Runs one call on a client of its own, so cases share no recorded requests. The callback's bodies
 * are collected in a list, which makes a second call of it show.
 */
async function submit(method: Submit, request: Fields) {
  const { client, requests } = recordedClient([200, accepted]);
  const heard: unknown[] = [];
  await client[method](request, (body) => heard.push(body));
  return { sent: requests[0], heard };
}

/**
 * The blanks around 鞋 show what happens to the prompt: bodies that name their own expect it
 * trimmed, while the white background by image_nanoBanana2_1 expects it to go out with its blanks.
 */
const brandRequest = { ...common, workspace: 'multi_image', prompt: ' 鞋 ', urls: [a], aspectRatio: '1:1' };
/**
 * sku_quantity is 3 while output_count stays 1, and both go out unchanged. business_mode
 * crossBorder becomes cross in both bodies built from this request.
 */
const skuRequest = {
  ...common,
  business_mode: 'crossBorder',
  workspace: 'image',
  task_type: 'sku_image',
  urls: [a, b],
  product_image_url: a,
  reference_image_urls: [b],
  reference_mode: 'lighting',
  sku_quantity: 3,
  template_id: 'minimal_premium',
  aspect_ratio: '4:5',
  size_tier: '1K',
};
/**
 * With image_gpt these come from the request's own fields, and reference_image_count is 1 for the
 * one address in reference_image_urls; the page's params, here a price, are gone. With
 * image_nanoBanana2 the page sends these same params and the body carries none.
 */
const skuParameters = {
  task_type: 'sku_image',
  mode: 'sku_image',
  sku_quantity: 3,
  template_id: 'minimal_premium',
  reference_mode: 'lighting',
  reference_image_count: 1,
  aspect_ratio: '4:5',
  size_tier: '1K',
};
/**
 * One merged list under four names. In the set of images, a from urls and b from a reference give
 * [a, b], while c, whose reference has neither placeholder nor role, is left out. An empty list is
 * still sent under all four names, but without an image_url beside it.
 */
const inFourNames = (urls: string[]) => ({ urls, image_urls: urls, images: urls, reference_image_urls: urls });

/**
 * A case that leaves out method and route means submitGeneration and submit. body is the complete
 * body, not a part of it.
 */
interface Case {
  kind: string;
  method?: Submit;
  request: Fields;
  route?: string;
  body: Fields;
}

/**
 * Some numbers to trace: a set of 12 images goes out as 10. Nine detail pages become one image of
 * 3 by 3 tiles; at 2448x3264 each tile measures 816x1088, which is 3:4 like the whole, so
 * server_output_count is 1 while display_output_count stays 9. A duration of 0 is kept, not taken
 * for a missing one. The batch video turns '6' into the number 6, while the described one, with
 * capability_driven in its params, keeps the string. A price in params is dropped for detail pages
 * but kept for fast main pictures.
 */
const cases: Case[] = [
  {
    kind: 'a pack of a product',
    request: { ...skuRequest, model: 'image_nanoBanana2', params: skuParameters },
    body: { ...skuRequest, model: 'image_nanoBanana2', business_mode: 'cross' },
  },
  {
    kind: 'an Ombrix2.1 image',
    request: {
      ...brandRequest,
      model: 'image_nanoBanana2_1',
      workspace: 'product',
      resolution: '4K',
      params: { x: 1 },
    },
    body: {
      ...brandRequest,
      model: 'image_nanoBanana2_1',
      workspace: 'product_main',
      prompt: '鞋',
      size: '4K',
    },
  },
  {
    kind: 'an Ombrix2.5 white background',
    request: { ...brandRequest, model: 'image_ombrix2_5', workspace: 'white_bg', size: '2K', resolution: '2K' },
    route: 'white-bg/submit',
    body: { ...brandRequest, model: 'image_ombrix2_5', workspace: 'white_bg', prompt: '鞋', size: '2K' },
  },
  {
    kind: 'ten Ombrix3.1 images',
    request: { ...brandRequest, model_id: 'image_ombrix3_1', output_count: 10, urls: [] },
    body: { ...brandRequest, model: 'image_ombrix3_1', output_count: 10, urls: [], prompt: '鞋', size: '1K' },
  },
  {
    kind: 'an Ombrix2.1 white background',
    request: { ...brandRequest, model: 'image_nanoBanana2_1', workspace: 'white', size: '2K', resolution: '2K' },
    route: 'white-bg/submit',
    body: { ...brandRequest, model: 'image_nanoBanana2_1', workspace: 'white_bg', size: '2K' },
  },
  {
    kind: 'a described video from pictures',
    request: {
      ...common,
      model_id: 'video_x',
      workspace: 'video',
      client_no_video_input_spec: true,
      output_count: 3,
      prompt: '走',
      duration: 0,
      aspectRatio: '9:16',
      urls: [a],
      image_urls: [a],
      image_refs: [{ placeholder: '@图片1', role: 'reference', url: b }],
      first_frame_id: 'asset-1',
      lastFrameUrl: c,
      params: { capability_driven: 'yes', watermark: false, seed: 1 },
    },
    body: {
      ...common,
      model_id: 'video_x',
      workspace: 'video',
      prompt: '走',
      duration: 0,
      aspect_ratio: '9:16',
      image_urls: [a, b, c],
      watermark: false,
    },
  },
  {
    kind: 'a described video',
    request: {
      ...common,
      model: 'video_omni_human',
      workspace: 'video',
      output_count: 2,
      prompt: '走',
      duration: '6',
      urls: [a],
      image_urls: [],
      first_frame_url: a,
      params: { capability_driven: true, seed: 1, api_key: 'k' },
    },
    body: {
      ...common,
      model: 'video_omni_human',
      workspace: 'video',
      output_count: 2,
      prompt: '走',
      prompt_text: '走',
      user_requirements: '走',
      urls: [a],
      first_frame_url: a,
      duration: '6',
      params: { seed: 1 },
    },
  },
  {
    kind: 'a pack of a product, by Ombrix3.0',
    request: { ...skuRequest, model: 'image_gpt', params: { price: 1 } },
    body: {
      ...skuRequest,
      model: 'image_gpt',
      business_mode: 'cross',
      aspectRatio: '4:5',
      params: { ...gpt, ...skuParameters },
    },
  },
  {
    kind: 'a set of Ombrix2.0 images',
    request: {
      ...common,
      model: 'image_nanoBanana2',
      workspace: 'multi_image',
      output_count: 12,
      prompt: '鞋',
      urls: [a],
      image_refs: [{ placeholder: '@图片1', role: 'reference', url: b }, { url: c }],
      size: '2K',
      aspectRatio: '3:4',
      format: 'JPEG',
      params: { output_count: 12, size_tier: '2K' },
    },
    body: {
      ...common,
      model: 'image_nanoBanana2',
      workspace: 'multi_image',
      output_count: 10,
      prompt: '鞋',
      size: '2K',
      resolution: '2K',
      ratio: '3:4',
      aspect_ratio: '3:4',
      aspectRatio: '3:4',
      format: 'JPEG',
      ...inFourNames([a, b]),
      image_url: a,
      image_refs: [{ placeholder: '@图片1', label: '@图片1', role: 'reference', url: b }],
      params: {
        ...nano,
        size_tier: '2K',
        task_type: 'multi_image',
        mode: 'multi_image',
        client_result_flow: 'direct_multi_output',
        aspect_ratio: '3:4',
      },
    },
  },
  {
    kind: 'a batch video',
    request: {
      ...common,
      model: 'video_omni_human',
      workspace: 'video',
      prompt: '脚本',
      duration: '6',
      resolution: '720P',
      size: '720x1280',
      image_urls: [a, b],
    },
    body: {
      ...common,
      model: 'video_omni',
      workspace: 'video',
      prompt: '脚本',
      user_requirements: '脚本',
      duration: 6,
      resolution: '720P',
      image_urls: [a, b],
      images: [a, b],
      image_url: a,
      firstFrameUrl: a,
      lastFrameUrl: b,
      params: { prompt: '脚本', prompt_text: '脚本', user_requirements: '脚本', video_prompt: '脚本' },
    },
  },
  {
    kind: 'one Ombrix3.0 image of a set, as a poster',
    request: {
      ...common,
      model: 'image_gpt',
      workspace: 'multi_image',
      output_count: 4,
      prompt: '鞋\n面向国内电商，文案语言：中文。',
      size: '1K',
      aspectRatio: 'auto',
      params: { task_type: 'multi_image' },
    },
    body: {
      ...common,
      model: 'image_gpt',
      workspace: 'poster',
      prompt: '鞋',
      size: '1024x1024',
      resolution: '1024x1024',
      aspect_ratio: 'auto',
      aspectRatio: 'auto',
      quality: 'high',
      ...inFourNames([]),
      params: {
        ...gpt,
        task_type: 'poster',
        mode: 'poster',
        client_workspace: 'multi_image',
        source_workspace: 'multi_image',
        original_task_type: 'multi_image',
        original_mode: 'multi_image',
        client_result_flow: 'direct_multi_output',
      },
    },
  },
  {
    kind: 'a single Ombrix3.0 main picture',
    request: {
      ...common,
      model: 'image_gpt',
      workspace: 'product',
      prompt: '亮',
      urls: [a],
      params: { 商品名称: '杯' },
    },
    body: {
      ...common,
      model: 'image_gpt',
      workspace: 'product_main',
      prompt: '亮',
      user_requirements: '亮',
      size: '2880x2880',
      resolution: '2880x2880',
      aspect_ratio: '1:1',
      aspectRatio: '1:1',
      quality: 'high',
      ...inFourNames([a]),
      image_url: a,
      product_image_url: a,
    },
  },
  {
    kind: 'an Ombrix2.0 poster',
    request: { ...common, model: 'image_nanoBanana2', workspace: 'poster', prompt: '鞋', params: { 输出分辨率: '2K' } },
    body: {
      ...common,
      model: 'image_nanoBanana2',
      workspace: 'poster',
      prompt: '鞋',
      size: '2K',
      size_tier: '2K',
      resolution: '2K',
      output_resolution: '2K',
      aspect_ratio: '1:1',
      aspectRatio: '1:1',
      urls: [],
      params: {
        输出分辨率: '2K',
        ...nano,
        size_tier: '2K',
        resolution: '2K',
        output_resolution: '2K',
        aspect_ratio: '1:1',
      },
    },
  },
  {
    kind: 'nine detail pages in one image',
    method: 'submitDetailGeneration',
    request: {
      ...common,
      prompt: '固定 3 列网格',
      urls: [a],
      quality: 'high',
      params: { slice_rows: 3, slice_cols: 3, tile_ratio: '3 : 4', legacy_output_count: 9, price: 1 },
    },
    route: 'detail/submit',
    body: {
      ...common,
      model: 'image_gpt',
      workspace: 'detail',
      task_type: 'detail_collage',
      prompt: '固定 3 列网格',
      user_requirements: '固定 3 列网格',
      size: '2448x3264',
      resolution: '2448x3264',
      aspect_ratio: '3:4',
      aspectRatio: '3:4',
      urls: [a],
      params: {
        ...gpt,
        slice_rows: 3,
        slice_cols: 3,
        tile_ratio: '3:4',
        tile_aspect_ratio: '3:4',
        mother_size: '2448x3264',
        expected_mother_size: '2448x3264',
        display_output_count: 9,
        legacy_output_count: 9,
        server_output_count: 1,
        client_result_flow: 'collage_then_client_slice',
        detail_submit_mode: 'dedicated_collage',
        mother_grid: '3x3',
      },
    },
  },
  {
    kind: 'fast main pictures, with the page’s parameters as they are',
    method: 'submitProductMainFast',
    request: {
      ...common,
      output_count: '4',
      userRequirements: '亮',
      params: { quality: 'high', 提示词模式: 'AI智能匹配', 输出比例: '3:4', price: 1 },
    },
    route: 'product-main-fast/submit',
    body: {
      ...common,
      model: 'image_gpt',
      workspace: 'product_main_fast',
      task_type: 'product_main_fast',
      output_count: 4,
      prompt: '亮',
      user_requirements: '亮',
      size: '1536x2048',
      resolution: '1536x2048',
      aspect_ratio: '3:4',
      aspectRatio: '3:4',
      urls: [],
      params: {
        输出比例: '3:4',
        price: 1,
        aspect_ratio: '3:4',
        aspectRatio: '3:4',
        resolution: '1536x2048',
        output_resolution: '1536x2048',
        resolved_size: '1536x2048',
        target_size: '1536x2048',
        target_resolution: '1536x2048',
        target_width: 1536,
        target_height: 2048,
        product_main_gpt_mode: 'fast',
        product_main_submit_mode: 'fast_dedicated',
        client_result_flow: 'direct_multi_output',
        direct_output_count: 4,
        output_count: 4,
      },
    },
  },
  {
    kind: 'an Ombrix3.0 white background',
    method: 'submitWhiteBgGpt',
    request: { ...common, workspace: 'white', product_type: '杯子', urls: [a], size: '2048x2048', aspectRatio: '1:1' },
    route: 'white-bg/submit',
    body: { ...common, model: 'image_gpt', workspace: 'white_bg', product_type: '杯子', urls: [a] },
  },
];

it.each(cases)('sends $kind', async ({ method = 'submitGeneration', request, route = 'submit', body }) => {
  const { sent, heard } = await submit(method, request);
  // sent is undefined when no request went out; with ?. the comparison fails then, in place of a
  // TypeError.
  expect(sent?.call).toBe(`POST /client/generation/${route}`);
  // toEqual compares the whole body, so a key that has to be dropped, such as api_key, fails the
  // case if it still has a value. A key set to undefined counts as absent.
  expect(sent?.body).toEqual(body);
  // The callback has to hear the rewritten body, not the page's request, and exactly once.
  expect(heard).toEqual([body]);
});
