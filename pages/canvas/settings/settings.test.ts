/*
 * Takes the settings of a card along the path they go before a run: what a model offers, the
 * stored values normalized to it, the form made of them, and the validation that returns the
 * settings to send or throws. Four model routes cover the cases: an image model with plain lists,
 * one with workflows, a video model with limits only, and one that describes its fields itself.
 * They are shared by the tests, so a changed number in one of them moves several expectations.
 */
import { expect, test } from 'vitest';
import { canvasNode } from '../document/canvas-node.fixture.ts';
import type { CanvasModelRoute } from './model-routes.ts';
import { canvasGenerationForm, normalizeCanvasSettings } from './normalize-settings.ts';
import { canvasRoutesForNode, canvasSpecOptions } from './spec-options.ts';
import { validateCanvasGeneration } from './validate-generation.ts';

const image = canvasNode({ id: 'picture', type: 'image' });
const video = canvasNode({ id: 'film', type: 'video' });

const plain: CanvasModelRoute = {
  key: 'image_gpt',
  enabled: true,
  resolutions: ['1K', '2K'],
  aspect_ratios: ['3:4', '1:1'],
  limits: { max_generate_count: 10, quality_options: ['high'] },
  request_fields: ['quality'],
};
const workflows: CanvasModelRoute = {
  key: 'image_gpt_2_5',
  enabled: true,
  limits: { max_generate_count: 4 },
  workflows: [
    {
      id: 'poster',
      available: true,
      resolution_options: [
        { resolution: '1K', available: true, aspect_ratio_sizes: { '1:1': '1024x1024', '9:16': '' } },
        { resolution: '2K', available: true, aspect_ratio_sizes: { '16:9': '2048x1152' } },
        { resolution: '4K', available: false },
      ],
    },
    { id: 'multi_image', available: false },
  ],
};
/**
 * The lengths come as a list or as a range with min and max, and both forms are tried.
 */
const film = (duration_seconds: unknown): CanvasModelRoute => ({
  key: 'video_plain',
  enabled: true,
  resolutions: ['720p'],
  aspect_ratios: ['9:16'],
  limits: { duration_seconds },
});
/**
 * Of its own two fields, params.style is required and has no default, while keep_sound is filled
 * with true. That is why a run fails until a style is chosen.
 */
const schema: CanvasModelRoute = {
  key: 'video_motion',
  enabled: true,
  duration_source: 'reference_video',
  required_fields: ['image_url', 'video_url', 'params.style'],
  field_schema: { 'params.style': { type: 'string' }, keep_sound: { type: 'boolean', default: true } },
  enum_options: { 'params.style': ['calm', 'fast'], resolution: ['720p'] },
  limits: { max_reference_images: 1, duration_seconds: { min: 2, max: 30 } },
};

test('offers what the model allows at a resolution', () => {
  // The route allows 10 pictures, but the offer ends at 4.
  expect(canvasSpecOptions(image, plain, '').counts).toEqual([1, 2, 3, 4]);
  // 4K is left out because it isn't available. The limit of 4 pictures doesn't help either: with
  // multi_image unavailable, one picture is all that is offered.
  expect(canvasSpecOptions(image, workflows, '1K')).toMatchObject({
    resolutions: ['1K', '2K'],
    ratios: ['1:1'],
    counts: [1],
  });
  expect(canvasSpecOptions(image, workflows, '2K').ratios).toEqual(['16:9']);
  // Both ends of the range count: 4 to 15 makes 12 lengths.
  expect(canvasSpecOptions(video, film({ min: 4, max: 15 }), '').durations).toHaveLength(12);
  // A range this wide gives no lengths at all, not a shortened list. Validation then refuses the
  // run, as a row further down shows.
  expect(canvasSpecOptions(video, film({ min: 1, max: 200 }), '').durations).toEqual([]);
  // Only whole seconds are offered, so 7.5 drops out.
  expect(canvasSpecOptions(video, film([5, 7.5, 10]), '').durations).toEqual([5, 10]);
});

test('an older video model hides behind its successor', () => {
  const models = ['video_omni', 'video_google_omni', 'video_sora2'].map((key) => ({ key, enabled: true }));
  expect(canvasRoutesForNode(video, { video: { models } }).map(({ key }) => key)).toEqual(['video_google_omni']);
});

test('a new model keeps only what it offers too, stored settings stay as they are', () => {
  const settings = {
    logical_model_key: 'image_gpt',
    size: '8K',
    aspect_ratio: '3:4',
    generate_count: 3,
    quality: 'high',
  };
  const node = canvasNode({ type: 'image', editor_state: settings });
  // An image card keeps its resolution as size, so 8K is read from there. It stays although the
  // model offers only 1K and 2K, because no new model is given.
  expect(normalizeCanvasSettings(node, [plain, workflows])).toMatchObject({ resolution: '8K', generate_count: 3 });
  // On a switch, 8K isn't offered and falls back to the first resolution, 1K. The ratios are then
  // those of 1K, where 3:4 is missing, so 1:1 takes its place. The count starts again at 1 and the
  // quality is dropped.
  expect(normalizeCanvasSettings(node, [plain, workflows], 'image_gpt_2_5')).toMatchObject({
    resolution: '1K',
    aspect_ratio: '1:1',
    generate_count: 1,
    quality: undefined,
  });
});

test('what can run becomes the settings of the card', () => {
  const form = canvasGenerationForm(normalizeCanvasSettings(image, [plain]), ' 浅色木桌 ');
  // The instruction comes back trimmed, and the resolution of the form as size. Without a stored
  // ratio 1:1 is preferred, although 3:4 is first in the list.
  expect(validateCanvasGeneration(image, [plain], form, [])).toMatchObject({
    message: '浅色木桌',
    logical_model_key: 'image_gpt',
    size: '1K',
    aspect_ratio: '1:1',
  });
});

const text = canvasNode({ id: 'text', current_payload: { markdown: '清晨的厨房' } });
const picture = canvasNode({ id: 'a', type: 'image', current_payload: { preview_url: 'https://cdn.example/a.png' } });
/**
 * A blob address exists only in the browser that made it, so this picture can't serve as a
 * reference for the service.
 */
const local = canvasNode({ id: 'b', type: 'image', current_payload: { preview_url: 'blob:b' } });
const clip = canvasNode({
  id: 'c',
  type: 'video',
  current_payload: { url: 'https://cdn.example/c.mp4', attributes: { duration_seconds: 6 } },
});

// The prompt is empty in all rows, so a connected text card has to supply the instruction where
// one is needed. The rows of the self-describing model have none and still get as far as the
// checks of their references. With two pictures, one of them local, the message about the number
// comes first.
test.each([
  ['no instruction', image, plain, [], {}, '请先填写生成指令或连接文字节点'],
  ['a model that is closed', image, { ...plain, enabled: false }, [text], {}, '请选择服务端已启用的模型'],
  ['a size it lost', image, plain, [text], { resolution: '8K' }, '当前模型不支持所选规格，请重新选择'],
  ['a quality it lost', image, plain, [text], { params: { quality: 'low' } }, '当前模型不支持所选图片画质'],
  ['no lengths', video, film({ min: 1, max: 200 }), [text], {}, '服务端未提供完整生成规格，暂不可生成'],
  ['a foreign length', video, film([5]), [text], { params: { duration_seconds: 6 } }, '请选择服务端允许的视频时长'],
  ['no picture', video, schema, [clip], {}, '请连接主体参考图'],
  ['no film', video, schema, [picture], {}, '请连接动作参考视频'],
  ['too many pictures', video, schema, [picture, local, clip], {}, '参考图数量超出限制：最多 1 个'],
  ['a local picture', video, schema, [local, clip], {}, '上游参考素材尚无可用云端地址，请先上传素材'],
  ['a setting is missing', video, schema, [picture, clip], {}, '缺少模型必填字段：params.style'],
])('refuses a run with %s', (_case, node, route, connected, changes, message) => {
  const form = canvasGenerationForm(normalizeCanvasSettings(node, [route]), '');
  // The changes replace whole fields of the form: a row with params leaves only the values it
  // names there.
  expect(() => validateCanvasGeneration(node, [route], { ...form, ...changes }, connected)).toThrow(message);
});

test('a model that describes itself gets its fields, and the length of the reference video', () => {
  const form = canvasGenerationForm(normalizeCanvasSettings(video, [schema]), '');
  const params = { ...form.params, style: 'calm' };
  // The 6 seconds are those of the connected clip. The default of keep_sound travels in the params
  // of the form, and validation puts it back both beside the other settings and into video_fields.
  expect(validateCanvasGeneration(video, [schema], { ...form, params }, [picture, clip])).toMatchObject({
    duration_seconds: 6,
    resolution: '720p',
    params: { style: 'calm' },
    keep_sound: true,
    video_fields: { keep_sound: true },
  });
});
