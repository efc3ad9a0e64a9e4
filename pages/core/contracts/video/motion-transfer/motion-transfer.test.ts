/*
 * Exercises the motion transfer contract from the capability to the submitted body: reading and
 * finding a capability, merging the detail reply, checking the form, building the request, the
 * price hint and the guard against double submission. Three shared fixtures, `capability`, `form`
 * and `request`, are valid as they stand, and the tables spread a change over a copy of them, so a
 * failure points to that change. Form checks gather their faults, whereas the request builder
 * stops at the first one, and the tables for the two are laid out accordingly.
 */
import { describe, expect, test } from 'vitest';
import { parseMotionTransferCapability } from './capability.ts';
import { type MotionTransferForm, validateMotionTransferForm } from './form-check.ts';
import { findMotionTransferCapability, mergeMotionTransferCapability } from './model-list.ts';
import { videoPriceHint } from './price-hint.ts';
import { buildMotionTransferRequest } from './request-body.ts';
import { claimRequestSignature, releaseRequestSignature, requestIdentityForSignature } from './submit-guard.ts';

/**
 * Valid in mixed spellings: the price is text, ranges use `minimum` or `min`, steps `step` or
 * `multiple_of`, and choices are plain texts or `value` records.
 */
const capability = {
  model_id: 'video_runninghub_motion_transfer',
  enabled: true,
  contract_version: 'motion_transfer_v9',
  submit_endpoint: '/client/generation/video-runninghub-motion/submit',
  query_endpoint: '/client/generation/video-runninghub-motion/tasks/{task_id}',
  points_per_second: '1.00',
  reference_images_free: true,
  limits: { start_time_strict_increasing: true, max_reference_images: 3 },
  field_schema: {
    resolution: { type: 'string', enum: ['720P', '480P'], default: '720P' },
    quality_mode: { type: 'select', options: [{ value: 'fast' }, { value: 'quality' }], default: 'fast' },
    frame_rate: { type: 'number', default: 24, minimum: 1, maximum: 60, step: 0.5 },
    jitter_strength: { type: 'number', default: 0.3, min: 0, max: 1, multiple_of: 0.1 },
    pose_strength: { type: 'integer', default: 1, min: 0, max: 2, step: 1 },
    reference_images: { type: 'array', maxItems: 9 },
  },
};

/**
 * Replaces a field's schema as a whole, so a case has to restate the type, default and range that
 * it doesn't mean to break.
 */
const withFields = (fields: object) => ({ ...capability, field_schema: { ...capability.field_schema, ...fields } });

describe('the capability', () => {
  test('is read into choices, defaults and ranges', () => {
    // Choices follow the known order although the fixture lists 720P first, and 3 images is the
    // smallest of 7, 3 and 9.
    expect(parseMotionTransferCapability(capability)).toEqual({
      model: 'video_runninghub_motion_transfer',
      selectable: true,
      disabledReason: null,
      contractValid: true,
      options: { resolutions: ['480P', '720P'], qualityModes: ['fast', 'quality'] },
      defaults: { resolution: '720P', quality_mode: 'fast', frame_rate: 24, jitter_strength: 0.3, pose_strength: 1 },
      numeric: {
        frame_rate: { default: 24, min: 1, max: 60, step: 0.5 },
        jitter_strength: { default: 0.3, min: 0, max: 1, step: 0.1 },
        pose_strength: { default: 1, min: 0, max: 2, step: 1 },
      },
      strictStartTimesIncreasing: true,
      maxReferenceImages: 3,
    });
  });

  test('may list its fields and keep choices, defaults and flags elsewhere', () => {
    const {
      resolution: _resolution,
      quality_mode: _quality,
      reference_images: _images,
      ...rest
    } = capability.field_schema;
    // Replacing `limits` also removes the start time flag and the maximum of 3, so the flag has to
    // be found in the item properties and the maximum falls back to 7. The field
    // `output_resolution` has neither choices nor a default of its own: they come from
    // `enumOptions` and `limits`, both filed under `resolution`.
    const view = parseMotionTransferCapability({
      ...capability,
      limits: [{ field: 'resolution', default_value: '480P' }],
      field_schema: [
        { name: 'output_resolution', component: 'Select' },
        { field: 'quality_mode', type: 'enum', values: [], default: 'quality' },
        { key: 'reference_images', items: { properties: { start_time_seconds: { strictIncreasing: true } } } },
        ...Object.entries(rest).map(([id, schema]) => ({ id, ...schema })),
      ],
      enumOptions: [
        { name: 'resolution', values: ['480P', '720P', '480P'] },
        { id: 'quality_mode', options: ['quality', 'fast'] },
      ],
    });
    expect(view).toMatchObject({
      selectable: true,
      defaults: { resolution: '480P', quality_mode: 'quality' },
      maxReferenceImages: 7,
    });
  });

  // Each row breaks one demand of the contract. With `limits: {}` the image maximum is still
  // valid, min(7, 9) = 7, so the lost start time flag is what fails. The default 24.25 lies
  // between the steps 24 and 24.5.
  test.each([
    ['a higher price', { points_per_second: 2 }],
    ['a price as text', { points_per_second: '1.5' }],
    ['images that cost', { reference_images_free: 'true' }],
    ['another contract', { contract_version: 'motion_transfer_v10' }],
    ['another address', { submit_endpoint: '/client/generation/submit' }],
    ['no increasing start times', { limits: {} }],
    [
      'a third resolution',
      withFields({ resolution: { type: 'string', enum: ['480P', '720P', '1080P'], default: '480P' } }),
    ],
    [
      'a default off the grid',
      withFields({ frame_rate: { type: 'number', default: 24.25, min: 1, max: 60, step: 0.5 } }),
    ],
    [
      'a half step for whole numbers',
      withFields({ frame_rate: { type: 'integer', default: 24, min: 1, max: 60, step: 0.5 } }),
    ],
    [
      'a field of two types',
      withFields({ quality_mode: { type: 'string', component: 'slider', enum: ['fast', 'quality'], default: 'fast' } }),
    ],
    ['room for no image', withFields({ reference_images: { maxItems: 0 } })],
  ])('with %s can not be used', (_case, change) => {
    expect(parseMotionTransferCapability({ ...capability, ...change })).toMatchObject({
      selectable: false,
      disabledReason: '动作迁移参数配置不可用',
    });
  });

  // The offline row also empties the contract version, which shows that unavailability is named
  // before a broken contract. A null reason means that the model can be used, here with the price
  // written as `+1`.
  test.each([
    [{ enabled: undefined }, '动作迁移能力暂未启用'],
    [{ status: 'offline', contract_version: '' }, '动作迁移能力暂不可用'],
    [{ points_per_second: '+1' }, null],
  ])('%j is refused with %s', (change, reason) => {
    expect(parseMotionTransferCapability({ ...capability, ...change })?.disabledReason).toBe(reason);
  });

  test('is found by the order of its ids, and the first id that is filled decides', () => {
    const old = { model: 'motion_transfer' };
    const current = { id: 'video_runninghub_motion_transfer' };
    // The older entry comes first in the list, but the order of the known ids decides. `toBe`
    // demands the same object, not a copy.
    expect(findMotionTransferCapability({ capabilities: [old, current] })).toBe(current);
    // The first entry names `other` in `model_id`, so its `model` isn't consulted; in the second
    // the empty `model_id` is passed over.
    expect(
      findMotionTransferCapability([
        { model_id: 'other', model: 'motion_transfer' },
        { model_id: '', ...old },
      ]),
    ).toEqual({
      model_id: '',
      ...old,
    });
    expect(parseMotionTransferCapability({ model_id: 'other', model: 'motion_transfer' })).toBe(null);
  });
});

describe('the detail reply', () => {
  const other = { id: 'other', contract_version: 'x' };

  test('replaces everything that decides price and route', () => {
    // The listed price of 5 and the closed status must not survive, while the description, which
    // the detail lacks, is kept.
    const listed = { ...capability, points_per_second: 5, description: '列表', availability_status: 'closed' };
    // Leaving `limits` out of the detail shows that the listed ones are dropped too instead of
    // filling the gap.
    const { limits: _limits, ...detail } = capability;
    expect(mergeMotionTransferCapability([other, listed, { id: 'motion_transfer' }], { data: detail })).toEqual([
      other,
      { ...detail, description: '列表' },
    ]);
    expect(mergeMotionTransferCapability([other], { data: detail })).toEqual([other, detail]);
  });

  test('is needed: without it nothing can be submitted', () => {
    // The reply has no `data`, so the motion transfer entry loses its version and addresses;
    // `other` keeps its `contract_version` and stays the same object.
    const [first, second] = mergeMotionTransferCapability([other, capability], { code: 500 });
    expect(first).toBe(other);
    expect(parseMotionTransferCapability(second)?.disabledReason).toBe('动作迁移参数配置不可用');
    // `request` is declared further down; this works because test callbacks run after the whole
    // module has been evaluated.
    expect(() => buildMotionTransferRequest(request, second)).toThrow(/^capability_contract_invalid$/);
  });
});

/**
 * The jitter of 0.7 is on the 0.1 grid, yet 0.7 / 0.1 gives 6.999999999999999 in floating point,
 * so a check for an exact whole quotient would refuse this form.
 */
const form: MotionTransferForm = {
  video: { status: 'ready', url: 'https://cdn.example.com/motion.mp4', duration: 8.5 },
  reference_images: [
    { status: 'ready', url: 'https://cdn.example.com/a.png', start_time_seconds: 0 },
    { status: 'ready', asset_id: 'asset-2', start_time_seconds: 4 },
  ],
  resolution: '480P',
  quality_mode: 'fast',
  frame_rate: 24.5,
  jitter_strength: 0.7,
  pose_strength: 2,
};
const [firstImage, secondImage] = form.reference_images as [
  MotionTransferForm['reference_images'][0],
  MotionTransferForm['reference_images'][0],
];

describe('the form', () => {
  test('passes when everything is in order', () => {
    expect(validateMotionTransferForm(capability, form)).toEqual({ valid: true, errorCodes: [], messages: [] });
  });

  // The first change goes over the first image, later ones over the second; `{}` leaves an image
  // as it is.
  const images = (...changes: object[]) => ({
    reference_images: changes.map((change, index) => ({ ...(index ? secondImage : firstImage), ...change })),
  });

  // Rows set a single fault and expect a single message, so they also guard against follow-up
  // faults: an unreadable duration must not make the image starts invalid as well, and a null
  // image gets no second message about its start.
  test.each<[string, object]>([
    ['请上传一个动作参考视频', { video: null }],
    ['动作参考视频仍在上传', { video: { status: 'uploading' } }],
    ['动作参考视频必须使用安全的 HTTPS 地址', { video: { ...form.video, url: 'http://cdn.example.com/a.mp4' } }],
    ['无法读取有效的动作视频时长', { video: { ...form.video, duration: Number.NaN } }],
    ['参考图数量必须为 1 到 3 张', { reference_images: [] }],
    ['参考图数据无效', { reference_images: [firstImage, null] }],
    ['参考图仍在上传', images({}, { status: 'uploading' })],
    ['参考图必须使用安全的服务端资产 ID 和/或 HTTPS 地址', images({}, { asset_id: '../a' })],
    ['参考图必须使用安全的服务端资产 ID 和/或 HTTPS 地址', images({}, { url: 'file:///a.png' })],
    ['参考图开始时间必须为非负数且小于视频时长', images({}, { start_time_seconds: 8.5 })],
    ['第一张参考图的开始时间必须为 0', images({ start_time_seconds: 1 })],
    ['第一张参考图必须上传完成并保留安全的 HTTPS 地址', images({ url: undefined, asset_id: 'a' })],
    ['参考图开始时间必须严格递增', images({}, { start_time_seconds: 5 }, { start_time_seconds: 5 })],
    ['分辨率仅支持 480P 或 720P', { resolution: '480p' }],
    ['质量模式仅支持 fast 或 quality', { quality_mode: '' }],
    ['帧率不符合服务端能力范围或步长', { frame_rate: Number.NaN }],
    ['抖动强度不符合服务端能力范围或步长', { jitter_strength: 0.75 }],
    ['姿势强度不符合服务端能力范围或步长', { pose_strength: 3 }],
  ])('names its one fault: %s', (message, change) => {
    const result = validateMotionTransferForm(capability, { ...form, ...change } as MotionTransferForm);
    // `toMatchObject` compares the length of arrays too, so an extra message fails the test.
    expect(result).toMatchObject({ valid: false, messages: [message] });
  });

  test('names each fault once, in the order of the page', () => {
    const faulty = { ...form, video: null, resolution: '', ...images({ status: 'failed' }, { status: 'failed' }) };
    // Disabling leaves the contract valid, so the options are still checked.
    expect(validateMotionTransferForm({ ...capability, enabled: false }, faulty).errorCodes).toEqual([
      'capability_disabled',
      'video_required',
      'reference_image_failed',
      'resolution_invalid',
    ]);
    // Without a capability there are no choices to compare with, so the bad resolution isn't
    // reported.
    expect(validateMotionTransferForm(null, faulty).errorCodes).toEqual([
      'capability_missing',
      'video_required',
      'reference_image_failed',
    ]);
  });
});

/**
 * Holds things that the builder has to tidy: spaces around the id, capitals in the host of
 * `image_url` and a `status` that the body doesn't carry.
 */
const request = {
  model: 'video_runninghub_motion_transfer',
  business_mode: 'crossBorder',
  workspace: 'video',
  output_count: 1,
  client_request_id: ' request-1 ',
  video_url: 'https://cdn.example.com/motion.mp4',
  image_url: 'https://CDN.example.com/a.png',
  reference_images: [
    { url: 'https://cdn.example.com/a.png', asset_id: 'a1', start_time_seconds: 0, status: 'ready' },
    { asset_id: 'a2', start_time_seconds: 4 },
  ],
  duration: 8.5,
  resolution: '720P',
  params: {
    frame_rate: 24,
    output_resolution: '720P',
    quality_mode: 'quality',
    jitter_strength: 0.3,
    pose_strength: 1,
  },
};

describe('the request', () => {
  test('has exactly the fields of the contract, in their order', () => {
    // Compares text because `toEqual` ignores the order of keys. The indent of 1 puts a space
    // after each colon, and the replacement removes the line breaks and indents.
    expect(JSON.stringify(buildMotionTransferRequest(request, capability), null, 1).replace(/\n */g, '')).toBe(
      '{"model": "video_runninghub_motion_transfer","business_mode": "cross","workspace": "video","output_count": 1,' +
        '"client_request_id": "request-1","video_url": "https://cdn.example.com/motion.mp4",' +
        '"image_url": "https://cdn.example.com/a.png","reference_images": [{"asset_id": "a1",' +
        '"url": "https://cdn.example.com/a.png","start_time_seconds": 0},{"asset_id": "a2","start_time_seconds": 4}],' +
        '"duration": 8.5,"resolution": "720P","params": {"frame_rate": 24,"output_resolution": "720P",' +
        '"quality_mode": "quality","jitter_strength": 0.3,"pose_strength": 1,"capability_driven": true,' +
        '"feature": "motion_transfer"}}',
    );
  });

  const second = (fields: object) => ({ reference_images: [request.reference_images[0], fields] });
  const params = (fields: object) => ({ params: { ...request.params, ...fields } });

  // Many rows hold a second fault that is checked later, which pins the order of the checks: a
  // wrong model is named before an empty business mode, and a pose strength of NaN before a frame
  // rate of 999. The mode `cross` is refused as input although it is what the body carries.
  test.each<[string, object]>([
    ['model_invalid', { model: 'video_omni', business_mode: '' }],
    ['capability_model_mismatch', { model: 'motion_transfer' }],
    ['business_mode_invalid', { business_mode: 'cross', client_request_id: '' }],
    ['client_request_id_required', { client_request_id: ' ', video_url: '' }],
    ['video_url_invalid', { video_url: 'https://user@cdn.example.com/a.mp4', image_url: undefined }],
    ['image_url_required', { image_url: undefined, duration: 0 }],
    ['image_url_invalid', { image_url: null }],
    ['duration_invalid', { duration: '8.5', resolution: '' }],
    ['resolution_invalid', { resolution: '1080P', reference_images: [] }],
    ['reference_image_count_invalid', { reference_images: Array(4).fill(request.reference_images[0]) }],
    ['reference_image_first_url_required', { reference_images: [{ asset_id: 'a1', start_time_seconds: 0 }] }],
    ['reference_image_invalid', second({ start_time_seconds: 4 })],
    ['reference_image_asset_id_invalid', second({ asset_id: null, start_time_seconds: 4 })],
    ['reference_image_url_invalid', second({ asset_id: 'a2', url: 'blob:https://a.example/1' })],
    ['reference_image_start_time_invalid', second({ asset_id: 'a2', start_time_seconds: 8.5 })],
    ['image_url_mismatch', { image_url: 'https://cdn.example.com/b.png', params: null }],
    ['reference_image_start_time_not_increasing', second({ asset_id: 'a2', start_time_seconds: 0 })],
    ['params_invalid', { params: [] }],
    ['pose_strength_invalid', params({ frame_rate: 999, pose_strength: Number.NaN })],
    ['frame_rate_invalid', params({ frame_rate: 999, quality_mode: '' })],
    ['output_resolution_invalid', params({ output_resolution: '480P', quality_mode: '' })],
    ['quality_mode_invalid', params({ quality_mode: 'best' })],
  ])('stops with %s', (code, change) => {
    const fail = () => buildMotionTransferRequest({ ...request, ...change }, capability);
    // An Error object is compared by its full message. A plain string would match a part, so
    // `resolution_invalid` would also accept `output_resolution_invalid`.
    expect(fail).toThrow(new Error(code));
  });
});

// Without a finite duration the hint falls back to the price per second, and without a price to a
// general text. At 1 point a second, 7.345 seconds must show as 7.34, not 7.35.
test.each([
  [{}, 5, '扣点以服务端确认为准 · 参考图不额外扣点（图片免费）'],
  [capability, 7.345, '预计消耗 7.34 点 · 参考图不额外扣点（图片免费）'],
  [capability, Number.NaN, '1 点/秒 · 参考图不额外扣点（图片免费）'],
  [{ points_per_second: 1.5 }, Number.POSITIVE_INFINITY, '1.5 点/秒 · 参考图不额外扣点（图片免费）'],
])('%j for %s seconds: %s', (priced, seconds, hint) => {
  expect(videoPriceHint(priced, seconds)).toBe(hint);
});

test('a request that is on its way can not be claimed again, and keeps its id when it is repeated', () => {
  const claimed = new Set<string>();
  // Signatures are trimmed, so the second claim meets the first one and is refused.
  expect([claimRequestSignature(claimed, 'a'), claimRequestSignature(claimed, ' a ')]).toEqual([true, false]);
  releaseRequestSignature(claimed, 'a ');
  expect(claimRequestSignature(claimed, 'a')).toBe(true);

  const first = requestIdentityForSignature(null, ' a ', () => 'id-1 ');
  expect(first).toEqual({ signature: 'a', clientRequestId: 'id-1' });
  // The same signature returns the earlier identity itself, and the id from the callback isn't
  // used.
  expect(requestIdentityForSignature(first, 'a', () => 'id-2')).toBe(first);
  expect(requestIdentityForSignature(first, 'b', () => 'id-2').clientRequestId).toBe('id-2');
  expect(() => requestIdentityForSignature(first, 'b', () => ' ')).toThrow('client_request_id_required');
  expect(() => claimRequestSignature(claimed, ' ')).toThrow('signature_required');
});
