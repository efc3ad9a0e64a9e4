/*
 * Checks three things about OMNI: how a capability is read, how a request is turned into its body,
 * and which refusal proves that nothing was charged. The tables start from one valid capability
 * and one valid request and change a few fields at a time, so that each row shows the effect of
 * its change. Many rows of the refusal tables hold two faults on purpose: the expected text then
 * also fixes which check comes first.
 */
import { describe, expect, test } from 'vitest';
import { ApiRequestError } from '../../../base/request-errors.ts';
import { parseOmniCapability } from './capability.ts';
import { isOmniInvalidParametersRejection } from './refusal.ts';
import { buildOmniRequest, type OmniRequest } from './request-body.ts';

/**
 * Deliberately untidy but valid: the price is a text, one duration is wrapped in an object, the
 * resolutions are in upper case and the default ratio is one that the page doesn't offer.
 */
const capability = {
  model_id: 'video_google_omni',
  enabled: true,
  points_per_second: '0.5',
  required_fields: ['prompt', 'duration'],
  field_schema: {
    duration: { enum: [5, { value: '10' }] },
    aspect_ratio: { options: ['9:16', '16:9', '1:1'], default: '1:1' },
    resolution: { enum: ['720P', '1080P'], default: '720P' },
  },
};

/**
 * Replaces the whole schema of a named field and keeps the other fields. A new duration schema
 * with min and max therefore no longer has the enum.
 */
const withFields = (fields: object) => ({ field_schema: { ...capability.field_schema, ...fields } });

describe('the capability', () => {
  test('is read into the choices that this program knows', () => {
    expect(parseOmniCapability(capability)).toEqual({
      model: 'video_google_omni',
      selectable: true,
      disabledReason: null,
      pointsPerSecond: 0.5,
      maxImages: 1,
      supportsVideoInput: true,
      options: { durations: [10], ratios: ['16:9', '9:16'], resolutions: ['720p'] },
      defaults: { duration: 10, ratio: '16:9', resolution: '720p' },
    });
    // The id alone would be recognised, but model_id is read first.
    expect(parseOmniCapability({ model_id: 'other', id: 'video_omni' })).toBe(null);
  });

  // In the first row, the capability's own '9:16' narrows the schema's three ratios to one. In the
  // row with min 1 and max '20', the two bounds stand in for a list, since 10 lies between them.
  test.each<[object, object]>([
    [{ aspect_ratio: '9:16' }, { options: { ratios: ['9:16'] }, defaults: { ratio: '9:16' } }],
    [{ enum_options: { ratio: ['9:16', { value: '1:1' }] } }, { options: { ratios: ['9:16'] } }],
    [
      withFields({ aspectRatio: { default: '9:16' }, aspect_ratio: { enum: ['16:9', '9:16'] } }),
      { defaults: { ratio: '9:16' } },
    ],
    [withFields({ duration: { min: 1, max: '20' } }), { options: { durations: [10] } }],
    [{ limits: { supports_video_input: false } }, { supportsVideoInput: false, maxImages: 1 }],
    [{ limits: { max_video_count: 0 } }, { supportsVideoInput: false }],
    [withFields({ images: { maxItems: '' } }), { maxImages: 0 }],
  ])('%j changes the choices', (change, view) => {
    // toMatchObject compares only the keys that a row names, so a row can state just what its
    // change affects. selectable is checked for each row as well.
    expect(parseOmniCapability({ ...capability, ...change })).toMatchObject({ selectable: true, ...view });
  });

  // The first row is both switched off and unavailable, and the third is both unavailable and
  // without a price; the earlier check gives the text. A max_duration of 8 refuses even though the
  // enum still lists 10.
  test.each<[object, string]>([
    [{ enabled: undefined, available: false }, 'OMNI 能力未启用'],
    [{ available: false }, 'OMNI 能力暂不可用'],
    [{ status: 'Not_Configured', points_per_second: 0 }, 'OMNI 能力暂不可用'],
    [{ points_per_second: 'free', limits: { points_per_second: 1 } }, 'OMNI 能力缺少有效单价'],
    [{ points_per_second: '0' }, 'OMNI 能力缺少有效单价'],
    [withFields({ duration: { min: 12, max: 20 } }), 'OMNI 参数能力不可用'],
    [withFields({ duration: { max: 20 } }), 'OMNI 参数能力不可用'],
    [{ max_duration: 8 }, 'OMNI 参数能力不可用'],
    [withFields({ resolution: { enum: ['1080p'] } }), 'OMNI 参数能力不可用'],
    [{ requiredFields: ['negative_prompt'] }, 'OMNI 参数能力不可用'],
    [withFields({ seed: { required: true } }), 'OMNI 参数能力不可用'],
    [{ required_fields: ['video'], supportsVideoInput: false }, 'OMNI 参数能力不可用'],
  ])('%j is refused with %s', (change, reason) => {
    expect(parseOmniCapability({ ...capability, ...change })?.disabledReason).toBe(reason);
  });
});

/**
 * Uses the looser forms that are accepted: surrounding blanks, the duration as a text, the
 * camel-case ratio and an upper-case resolution.
 */
const request: OmniRequest = {
  model: 'video_google_omni',
  business_mode: 'crossBorder',
  client_request_id: ' request-1 ',
  prompt: ' 水杯 ',
  duration: '10',
  aspectRatio: '9:16',
  resolution: '720P',
};

describe('the request', () => {
  test('is written in one form, whatever form the page used', () => {
    // The closing brace is left off so that the media keys can be appended for the second
    // comparison.
    const body =
      '{"model":"video_google_omni","business_mode":"cross","workspace":"video","output_count":1,' +
      '"client_request_id":"request-1","prompt":"水杯","duration":10,"aspect_ratio":"9:16","resolution":"720p"';
    // Comparing the JSON text rather than the object also fixes the order of the keys and the
    // number type of duration.
    expect(JSON.stringify(buildOmniRequest(request, capability))).toBe(`${body}}`);
    // The blank after the picture's address must be trimmed, and a list of one picture must come
    // out as a single text.
    const media = { images: ['https://cdn.example.com/a.png '], video: 'https://cdn.example.com/a.mp4' };
    const same = { ...request, business_mode: 'cross', duration: 10, resolution: '720p', ...media } as const;
    expect(JSON.stringify(buildOmniRequest(same, capability))).toBe(
      `${body},"images":"https://cdn.example.com/a.png","video":"https://cdn.example.com/a.mp4"}`,
    );
  });

  const picture = 'https://cdn.example.com/a.png';

  // Each row gives the expected text, the change to the request and, if needed, the change to the
  // capability. The duration '10.0' is refused although it equals 10 as a number, while '10' is
  // accepted. The last two rows show that a missing picture is reported before a missing video.
  test.each<[string, object, object?]>([
    ['OMNI 能力未启用', { model: '' }, { enabled: false }],
    ['服务端未返回可用的 OMNI 能力', {}, { model_id: 'other' }],
    ['OMNI 模型与服务端能力不匹配', { model: 'video_omni', business_mode: '' }],
    ['business_mode_invalid', { business_mode: 'Cross', workspace: 'poster' }],
    ['workspace_invalid', { workspace: null, output_count: 2 }],
    ['output_count_invalid', { output_count: '1' }],
    ['client_request_id_required', { client_request_id: ' ', prompt: '' }],
    ['请填写 OMNI 提示词', { prompt: ' ', duration: 5 }],
    ['OMNI 时长仅支持 10 秒', { duration: '10.0', aspectRatio: '' }],
    ['OMNI 画面比例参数冲突', { aspect_ratio: '16:9', resolution: '' }],
    ['OMNI 画面比例不受支持', { aspectRatio: '1:1', resolution: '' }],
    ['OMNI 分辨率仅支持 720p', { resolution: 720, images: 'x' }],
    ['参考图片最多支持 1 个', { images: [picture, picture], video: 'x' }],
    ['参考图片必须使用有效的 HTTPS URL', { images: 'http://cdn.example.com/a.png' }],
    ['参考视频必须使用有效的 HTTPS URL', { video: 'https://me@cdn.example.com/a.mp4' }],
    ['当前 OMNI 能力不支持参考图片', { images: picture }, { max_image_count: 0 }],
    ['请添加 OMNI 必需的参考图片', { images: [] }, { required_fields: ['images', 'video'] }],
    ['请添加 OMNI 必需的参考视频', { images: picture }, { required_fields: ['images', 'video'] }],
  ])('stops with %s', (message, change, capabilityChange) => {
    // The spreads come last, so a row's value replaces the valid one; an aspect_ratio is added
    // beside the existing aspectRatio and so conflicts with it.
    const build = () => buildOmniRequest({ ...request, ...change }, { ...capability, ...capabilityChange });
    expect(build).toThrow(new Error(message));
  });
});

test('only the exact refusal proves that nothing was charged', () => {
  // Both the set of keys and their values count, as the variants below show.
  const payload = {
    allowed: false,
    reason: '参数不支持',
    error_code: 'OMNI_INVALID_PARAMETERS',
    task_id: null,
    charged: false,
    charged_points: 0,
    terminal: true,
    retryable: false,
  };
  const recognised = (status: number, reply: unknown) =>
    isOmniInvalidParametersRejection(new ApiRequestError(status, reply, '参数不支持'));
  expect(recognised(400, payload)).toBe(true);
  // Removing task_id differs from setting it to null: only the reply that states null is
  // recognised.
  const { task_id: _taskId, ...withoutTask } = payload;
  // Each variant departs from the payload in one respect, such as a blank reason, a text for the
  // points, a real task or an additional key.
  const others = [
    { ...payload, reason: ' ' },
    { ...payload, charged_points: '0' },
    { ...payload, task_id: 'v2_1' },
    { ...payload, trace: 1 },
    withoutTask,
    null,
  ];
  // Comparing the filtered list with an empty one makes a failure show the reply that was wrongly
  // recognised.
  expect(others.filter((reply) => recognised(400, reply))).toEqual([]);
  // The same payload under another status proves nothing.
  expect(recognised(422, payload)).toBe(false);
});
