/*
 * Pins down how fields that aren't offered are removed from capabilities and from requests. Names
 * are compared in folded form, so the cases mix spellings such as targetFps and keep-audio on
 * purpose.
 */
import { expect, test } from 'vitest';
import { filterUnsupportedVideoToolFields, stripHiddenVideoToolFields } from './video-tool-fields.ts';

test('hidden fields leave the capability, everything else stays', () => {
  const fields = { targetFps: {}, 'keep-audio': {}, target_resolution: {} };
  const capability = {
    model: 'video_upscale_hd',
    required_fields: ['video'],
    optional_fields: ['enhance_mode', 'target_resolution'],
    field_schema: fields,
    fieldSchema: fields,
    enum_options: null,
  };
  // Only enhance_mode leaves the optional list; a null enum_options is no record and passes
  // through as it is.
  expect(filterUnsupportedVideoToolFields(capability)).toEqual({
    ...capability,
    optional_fields: ['target_resolution'],
    field_schema: { target_resolution: {} },
  });
});

test('a tool that demands a hidden field is switched off', () => {
  const capability = { model: 'video_upscale_hd', enabled: true, required_fields: ['targetFps'] };
  expect(filterUnsupportedVideoToolFields(capability)).toEqual({
    ...capability,
    enabled: false,
    available: false,
    disabled_reason: '服务端要求的处理参数尚未受支持，请联系管理员更新能力配置。',
  });
  const other = { ...capability, model: 'video_omni' };
  // Checks identity, not equality: a model without hidden fields gets its own object back, not a
  // copy.
  expect(filterUnsupportedVideoToolFields(other)).toBe(other);
  expect(filterUnsupportedVideoToolFields(null)).toBe(null);
});

test('requests lose the hidden fields of their own model', () => {
  expect(
    stripHiddenVideoToolFields({
      model: 'video_upscale_hd',
      body_region: 'upper',
      params: [{ targetFps: 60, target_resolution: '4K' }],
    }),
  ).toEqual({ model: 'video_upscale_hd', body_region: 'upper', params: [{ target_resolution: '4K' }] });
  // The empty model is passed over, so model_id decides which fields are hidden.
  expect(stripHiddenVideoToolFields({ model: '', model_id: 'video_replace_person', bodyRegion: 'upper' })).toEqual({
    model: '',
    model_id: 'video_replace_person',
  });
});

// Covers the top level, a list inside the request and a hyphenated spelling. The model has no
// hidden fields of its own, so the refusal holds regardless of model.
test.each([{ frame_load_cap: 1 }, { params: [{ loadSeconds: 5 }] }, { 'RunningHub-Load-Seconds': 5 }])(
  'the range that is paid for can not be set: %j',
  (fields) => {
    expect(() => stripHiddenVideoToolFields({ model: 'other', ...fields })).toThrow(
      /^视频处理范围由服务端根据真实时长确定，请移除不支持的处理数量参数。$/,
    );
  },
);
