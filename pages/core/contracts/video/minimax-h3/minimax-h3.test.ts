import { describe, expect, test } from 'vitest';
import type { Fields } from '../../../base/read-first.ts';
import capabilities from '../../generation-v2/capabilities/capabilities.fixture.json';
import { buildGenerationV2Body } from '../../generation-v2/request/canonical-body.ts';
import { parseMiniMaxH3Capability } from './capability.ts';
import { videoEstimateText } from './estimate.ts';
import { type H3Draft, validateH3Form } from './form-check.ts';
import { type H3Material, isSafeMaterialReference, validateH3Materials } from './materials.ts';
import { applyVideoModeSwitch, planVideoModeSwitch } from './mode-switch.ts';
import { buildMiniMaxH3Request, type H3RequestInput } from './request-body.ts';

interface DocumentEntry {
  field_schema: Fields;
  enum_options: { duration: number[]; resolution: string[]; ratio: string[] };
  limits: Fields;
}

/** The entry of the v2 route's document, as the video page marks it. */
const newer = {
  ...(capabilities.models.find(({ model }) => model === 'video_minimax_h3') as unknown as DocumentEntry),
  generationRoute: 'v2',
};

/** The older route lists its fields, and has one for each frame. */
const older = {
  model_id: 'video_minimax_h3',
  taskCategory: 'Video-Generation',
  enabled: true,
  available: true,
  supports_video_input: false,
  points_per_second: 1.1,
  field_schema: [
    { name: 'duration_seconds', type: 'select', default: 5 },
    { field: 'resolution', type: 'select', default: '2K', options: [{ value: '2K' }, { value: '768P' }] },
    { key: 'aspect_ratio', type: 'string', default: 'adaptive' },
    { id: 'first_frame', type: 'image', maxItems: 1 },
    { id: 'last_frame', type: 'image' },
    { id: 'images', type: 'list', max: 9 },
  ],
  enumOptions: [
    { name: 'duration_seconds', values: newer.enum_options.duration },
    { name: 'aspect_ratio', options: newer.enum_options.ratio },
  ],
  limits: { duration_seconds: { min: 4, max: 15 }, last_frame: { max: 1 }, max_reference_images: 9 },
};

describe('the capability', () => {
  test('of the v2 route takes materials of every kind', () => {
    expect(parseMiniMaxH3Capability(newer)).toEqual({
      modelId: 'video_minimax_h3',
      displayName: 'MiniMax H3',
      selectable: true,
      disabledReason: null,
      pointsPerSecond: 1,
      supportsVideoInput: true,
      supportsAudioInput: true,
      defaults: { duration: 5, resolution: '2K', ratio: 'adaptive' },
      options: { resolutions: ['768P', '2K'], ratios: newer.enum_options.ratio },
      materialContract: 'image_refs',
    });
  });

  test('of the older route takes pictures only', () => {
    expect(parseMiniMaxH3Capability(older)).toMatchObject({
      disabledReason: null,
      pointsPerSecond: 1.1,
      supportsVideoInput: false,
      supportsAudioInput: false,
      materialContract: 'role_fields',
    });
  });

  const withFields = (fields: object) => ({ field_schema: { ...newer.field_schema, ...fields } });
  const withLimits = (limits: object) => ({ limits: { ...newer.limits, ...limits } });

  test.each<[object, string | null]>([
    [{ ...newer, enabled: false, available: false }, 'MiniMax H3 暂未启用'],
    [{ ...older, enabled: undefined }, 'MiniMax H3 暂未启用'],
    [{ ...newer, available: undefined }, 'MiniMax H3 暂不可用'],
    [{ ...older, status: 'Not-Configured' }, 'MiniMax H3 暂不可用'],
    [{ ...newer, category: undefined }, 'MiniMax H3 能力分类配置不可用'],
    [{ ...older, supports_video_input: true }, 'MiniMax H3 输入能力配置不可用'],
    [{ ...newer, ...withLimits({ max_audio_count: 2 }) }, 'MiniMax H3 输入能力配置不可用'],
    [{ ...newer, ...withLimits({ max_audio_count: 2 }), supports_audio_input: false }, null],
    [{ ...newer, supports_audio_input: 'true' }, 'MiniMax H3 输入能力配置不可用'],
    [{ ...newer, ...withLimits({ points_per_second: '0' }) }, 'MiniMax H3 暂无有效单价'],
    [
      { ...older, points_per_second: undefined, limits: { ...older.limits, points_per_second: 1 } },
      'MiniMax H3 暂无有效单价',
    ],
    [
      {
        ...newer,
        ...withFields({ duration: { type: 'number', default: 5, min: 4, max: 15, step: 0.5 } }),
        enum_options: { ...newer.enum_options, duration: [5] },
      },
      'MiniMax H3 参数配置不可用',
    ],
    [
      { ...newer, ...withFields({ duration: { type: 'integer', default: 5, min: 4, max: 20 } }) },
      'MiniMax H3 参数配置不可用',
    ],
    [
      { ...newer, enum_options: { ...newer.enum_options, resolution: ['768P', '2K', '4K'] } },
      'MiniMax H3 参数配置不可用',
    ],
  ])('case %# is refused with the first reason that applies', (capability, reason) => {
    expect(parseMiniMaxH3Capability(capability)?.disabledReason).toBe(reason);
  });

  test('with a broken list of materials never falls back to single fields', () => {
    const both = [...older.field_schema, { name: 'image_refs', ...(newer.field_schema.image_refs as Fields) }];
    expect(parseMiniMaxH3Capability({ ...older, field_schema: both })?.materialContract).toBe('image_refs');
    const view = parseMiniMaxH3Capability({ ...older, field_schema: both, max_reference_images: 8 });
    expect(view).toMatchObject({ materialContract: null, disabledReason: 'MiniMax H3 参数配置不可用' });
  });

  test('of another model is none', () => {
    expect(parseMiniMaxH3Capability({ model: 'video_omni', model_id: 'video_minimax_h3' })).toBe(null);
  });
});

const uploaded = (role: H3Material['role'], name: object = { asset_id: 'asset-1' }): H3Material => ({
  role,
  status: 'ready',
  ...name,
});

describe('materials', () => {
  test.each<[string, boolean]>([
    ['http://cdn.example.com/a.png', true],
    ['https://8.8.8.8/a.png', true],
    ['https://10.0.0.1/a.png', false],
    ['https://100.64.1.1/a.png', false],
    ['https://[fe80::1]/a.png', false],
    ['https://printer/a.png', false],
    ['https://me:secret@cdn.example.com/a.png', false],
  ])('%s is a safe address: %s', (url, safe) => {
    expect(isSafeMaterialReference(uploaded('reference_image', { url }))).toBe(safe);
  });

  test('have exactly one name, and videos no picture id', () => {
    const safe = (role: H3Material['role'], name: object) => isSafeMaterialReference(uploaded(role, name));
    expect(safe('first_frame', { image_id: 'i1' })).toBe(true);
    expect(safe('reference_video', { image_id: 'i1' })).toBe(false);
    expect(safe('first_frame', { asset_id: 'a1', url: 'https://cdn.example.com/a.png' })).toBe(false);
    expect(safe('first_frame', { asset_id: '', image_id: 'i1' })).toBe(true);
    expect(safe('first_frame', { asset_id: '../a1' })).toBe(false);
    expect(safe('first_frame', {})).toBe(false);
  });

  const image = uploaded('reference_image');
  const png = new File(['x'], 'a.png', { type: 'image/png' });

  test.each<[string[], 'frames' | 'references', H3Material[]]>([
    [[], 'references', Array(9).fill(image)],
    [['普通参考图最多 9 张，不能添加第10张'], 'references', Array(10).fill(image)],
    [['首尾帧模式不能包含参考图片、视频或音频'], 'frames', [uploaded('first_frame'), image]],
    [
      ['首帧最多只能上传 1 张', '多模态参考模式不能包含首尾帧'],
      'references',
      [uploaded('first_frame'), uploaded('first_frame')],
    ],
    [['素材角色无效'], 'references', [{ ...image, role: 'logo' as 'reference_image' }]],
    [
      ['素材仍在上传，请等待上传完成'],
      'references',
      [
        { ...image, status: 'uploading' },
        { ...image, status: 'uploading' },
      ],
    ],
    [['素材模式无效'], '' as 'frames', [uploaded('first_frame')]],
  ])('name %j', (messages, mode, materials) => {
    expect(validateH3Materials(mode, materials).messages).toEqual(messages);
  });

  test.each<[boolean, Partial<H3Material>]>([
    [true, { url: 'blob:https://pelorin.example/1' }],
    [false, { url: 'https://cdn.example.com/a.png' }],
    [false, { asset_id: 'a1' }],
    [false, { file: new File(['x'], 'a.gif', { type: 'image/gif' }) }],
    [false, { role: 'reference_video' }],
  ])('may be local in a draft: %s for %j', (valid, change) => {
    const material: H3Material = { role: 'reference_image', status: 'local', file: png, ...change };
    expect(validateH3Materials('references', [material], { allowLocal: true }).valid).toBe(valid);
    expect(validateH3Materials('references', [material]).messages).toEqual([
      '素材必须使用服务端 ID 或安全的 HTTP(S) 地址',
    ]);
  });
});

const draft: H3Draft = {
  prompt: ' 水杯在桌上转动 ',
  duration: 5,
  resolution: '2K',
  ratio: '9:16',
  materialMode: 'references',
  materials: [],
};

test('the form names the faults of capability, fields and materials in this order', () => {
  const faulty: H3Draft = {
    ...draft,
    prompt: ' ',
    duration: 4.5,
    resolution: '2k',
    ratio: '2:3',
    materials: [uploaded('reference_audio', { url: 'file:///a.mp3' })],
  };
  expect(validateH3Form(older, faulty).messages).toEqual([
    '请输入提示词',
    '时长必须是 4 到 15 秒的整数',
    '分辨率仅支持 768P 或 2K',
    '画面比例不受支持',
    '服务端未开放参考音频输入',
    '素材必须使用服务端 ID 或安全的 HTTP(S) 地址',
  ]);
  expect(validateH3Form({ ...newer, status: 'closed' }, draft)).toEqual({
    valid: false,
    errorCodes: ['capability_contract_invalid'],
    messages: ['MiniMax H3 暂不可用'],
  });
  expect(validateH3Form(null, draft).errorCodes).toEqual(['capability_missing']);
});

const v2Request: H3RequestInput = {
  generationRoute: 'v2',
  capability: newer,
  businessMode: 'crossBorder',
  clientRequestId: ' request-1 ',
  draft,
};
const olderRequest: H3RequestInput = {
  capability: older,
  businessMode: 'crossBorder',
  clientRequestId: 'request-1',
  draft,
};

describe('the request', () => {
  const common = '"prompt":"水杯在桌上转动","duration":5,"resolution":"2K","ratio":"9:16"';

  test.each<[string, H3RequestInput, H3Material[], string]>([
    [
      'a plain one on the v2 route',
      v2Request,
      [],
      `{"model":"video_minimax_h3","workspace":"video","business_mode":"cross","output_count":1,"client_request_id":"request-1",${common}}`,
    ],
    [
      'materials on the v2 route',
      v2Request,
      [uploaded('reference_video', { url: 'https://cdn.example.com/a.mp4' }), uploaded('reference_image')],
      `{"model":"video_minimax_h3","workspace":"video","business_mode":"cross","output_count":1,"client_request_id":"request-1",${common},"image_refs":[{"role":"reference_image","asset_id":"asset-1"}],"video_refs":[{"role":"reference_video","url":"https://cdn.example.com/a.mp4"}],"audio_refs":[]}`,
    ],
    [
      'pictures on the older route',
      olderRequest,
      [uploaded('reference_image', { image_id: 'i1' }), uploaded('reference_image')],
      `{"model_id":"video_minimax_h3","workspace":"video","business_mode":"crossBorder","output_count":1,"client_request_id":"request-1",${common},"images":[{"image_id":"i1"},{"asset_id":"asset-1"}]}`,
    ],
  ])('%s', (_case, input, materials, body) => {
    expect(JSON.stringify(buildMiniMaxH3Request({ ...input, draft: { ...draft, materials } }))).toBe(body);
  });

  test('is taken by the v2 route as it is', () => {
    const materials = [uploaded('reference_video'), uploaded('reference_image')];
    const body = buildMiniMaxH3Request({ ...v2Request, draft: { ...draft, materials } });
    expect(buildGenerationV2Body({ ...body }, 'quote')).toEqual(body);
  });

  test('with frames on the older route', () => {
    const materials = [uploaded('last_frame', { asset_id: 'z' }), uploaded('first_frame', { asset_id: 'a' })];
    const body = buildMiniMaxH3Request({ ...olderRequest, draft: { ...draft, materialMode: 'frames', materials } });
    expect(JSON.stringify(body)).toContain(
      '"ratio":"9:16","first_frame":{"asset_id":"a"},"last_frame":{"asset_id":"z"}}',
    );
  });

  test.each<[string, Partial<H3RequestInput>]>([
    ['generation_route_mismatch', { capability: older, clientRequestId: '' }],
    ['business_mode_invalid', { businessMode: 'cross' as 'crossBorder', clientRequestId: '' }],
    ['client_request_id_required', { clientRequestId: ' ' }],
    ['client_request_id_invalid', { clientRequestId: 'x'.repeat(121) }],
    ['prompt_required,duration_invalid', { draft: { ...draft, prompt: '', duration: 16 } }],
    [
      'material_reference_invalid',
      { draft: { ...draft, materials: [uploaded('reference_image', { image_id: 'i1' })] } },
    ],
  ])('stops with %s', (code, change) => {
    expect(() => buildMiniMaxH3Request({ ...v2Request, ...change })).toThrow(new Error(code));
  });
});

test('a switch between frames and references asks before it drops materials', () => {
  const materials = [uploaded('first_frame')];
  const plan = planVideoModeSwitch('frames', 'references', materials);
  expect(plan.needsConfirmation).toBe(true);
  expect(applyVideoModeSwitch(plan, false)).toEqual({ mode: 'frames', materials });
  expect(applyVideoModeSwitch(plan, true)).toEqual({ mode: 'references', materials: [] });
  expect(applyVideoModeSwitch(planVideoModeSwitch('frames', 'references', []), false).mode).toBe('references');
  expect(applyVideoModeSwitch(planVideoModeSwitch('frames', 'frames', materials), true).materials).toBe(materials);
});

test.each([
  [newer, 5, '预计消耗 5 点，最终消耗以服务端确认为准'],
  [older, 6, '预计消耗 6.6 点，最终消耗以服务端确认为准'],
  [newer, 16, '暂不可估算，最终消耗以服务端确认为准'],
  [{ model: 'video_omni', points_per_second: 1 }, 5, '暂不可估算，最终消耗以服务端确认为准'],
])('estimate %#', (capability, duration, text) => {
  expect(videoEstimateText(capability, duration)).toBe(text);
});
