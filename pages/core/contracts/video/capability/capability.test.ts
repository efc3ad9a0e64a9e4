/*
 * Pins how loosely written model entries are read: their id, usability, price, video input, slot
 * and label. Many rows turn on the same point, that the first value which qualifies ends the
 * search even when it can't be understood. Later cases build on earlier rules: slots leave out
 * retired models and prefer usable ones, and labels try the slot before the known names.
 */
import { describe, expect, test } from 'vitest';
import { capabilityPointsPerSecond, capabilitySupportsVideoInput, isCapabilityUsable } from './availability.ts';
import { videoCapabilityLabel } from './labels.ts';
import { isHiddenVideoModelId, withCapabilityModel } from './model-ids.ts';
import { availableOmniModels } from './omni-models.ts';
import { videoTierLabel, videoTierOptionOf, videoTierOptions } from './tiers.ts';

test('a model is known by the first id that is filled', () => {
  // The empty id is skipped and ' a ' is taken, trimmed, over 'b'. The original fields stay, apart
  // from `model`.
  expect(withCapabilityModel({ model_id: '', modelId: ' a ', model: 'b' })).toEqual({
    model_id: '',
    modelId: ' a ',
    model: 'a',
  });
  expect(withCapabilityModel({ name: 'a' })).toBe(null);
});

// The flags close a model only as a literal false, so 'no' passes. 'not configured' is recognized
// joined, or with one hyphen or underscore, but not with spaces.
test.each([
  [{}, true],
  [{ enabled: null, available: 'no' }, true],
  [{ enabled: false }, false],
  [{ available: false }, false],
  [{ status: 'Service Offline' }, false],
  [{ status: 'ok', availabilityStatus: 'NOT_CONFIGURED' }, false],
  [{ status: 'notconfigured' }, false],
  [{ status: 'not  configured' }, true],
  [{ availability_status: '暂未开放' }, false],
  [undefined, false],
])('%j is usable: %s', (capability, usable) => {
  expect(isCapabilityUsable(capability)).toBe(usable);
});

// 'abc' is present, so the 3 beside it is never read. A blank text reads as the number 0 and makes
// the model free, while a null moves the search on to the limits.
test.each([
  [{ points_per_second: '2.5' }, 2.5],
  [{ points_per_second: null, limits: { pointsPerSecond: 1 } }, 1],
  [{ points_per_second: 'abc', pointsPerSecond: 3 }, undefined],
  [{ points_per_second: '-1' }, undefined],
  [{ points_per_second: ' ' }, 0],
  [{}, undefined],
])('%j costs %s points a second', (capability, points) => {
  expect(capabilityPointsPerSecond(capability)).toBe(points);
});

// 'N/A' is an answer, though an unknown one, so the true in the limits isn't consulted.
test.each([
  [{ supports_video_input: 'Supported' }, true],
  [{ supportsVideoInput: 0 }, false],
  [{ supports_video_input: 'N/A', limits: { supports_video_input: true } }, undefined],
  [{ limits: { supportsVideoInput: false } }, false],
])('%j takes a video: %s', (capability, supported) => {
  expect(capabilitySupportsVideoInput(capability)).toBe(supported);
});

describe('resolution and edition', () => {
  // `version` is read before `tier`, so '2.0' hides 'fast' on the same record, yet the limits get
  // their own turn. In the same way '1080p' hides the other spelling. A name counts only when it
  // starts with an edition or resolution, which 'Seedance 2.0 Fast 720P' doesn't; the last row has
  // a retired id.
  test.each([
    [{ tier: 'Standard', resolution: '720p' }, '720-full'],
    [{ speed_tier: 'turbo', output_resolution: '480P' }, '480-fast'],
    [{ edition: 'full_power', limits: { outputResolution: '480x854' } }, '480-full'],
    [{ variant: '迷你', enumOptions: { resolution: ['1080p', 720] } }, '720-mini'],
    [{ version: '2.0', tier: 'fast', resolution: '720P' }, undefined],
    [{ version: '2.0', resolution: '720P', limits: { tier: 'fast' } }, '720-fast'],
    [{ tier: 'fast', resolution: '1080p', outputResolution: '720p' }, undefined],
    [{ name: 'Mini 720P' }, '720-mini'],
    [{ display_name: '480p 满血版' }, '480-full'],
    [{ name: 'Maximum 720P' }, undefined],
    [{ name: 'Seedance 2.0 Fast 720P' }, undefined],
    [{ model: 'VIDEO_SEEDANCE_2_0_FAST_720P', tier: 'fast', resolution: '720p' }, undefined],
  ])('%j fills the slot %s', (capability, key) => {
    expect(videoTierOptionOf(capability)?.key).toBe(key);
  });

  test('each slot offers its first usable model, in the fixed order', () => {
    const slot = (id: string, tier: string, fields = {}) => ({ id, tier, resolution: '720', ...fields });
    const closed = { available: false };
    // The closed fast model comes before the open one to show that usability beats position; the
    // two closed full ones show that position decides when none is usable.
    const options = videoTierOptions([
      slot('full, closed', 'full', closed),
      slot('full, closed too', 'full', closed),
      slot('fast, closed', 'fast', closed),
      slot('fast, open', 'fast'),
      slot('fast, second', 'fast'),
      { id: 'other' },
      slot('mini', 'mini'),
    ]);
    expect(options.map((option) => option.capability.id)).toEqual(['mini', 'fast, open', 'full, closed']);
  });

  // The family name goes with its version number, then doubled spaces and marks at the ends.
  // 'Seedance_x' stays because an underscore continues the word.
  test.each([
    ['Seedance 2.0 正式版 720P', '满血版 720P'],
    ['seedance-2.0 Fast · 480P', 'Fast · 480P'],
    ['超清 Seedance2.0.1  Fast：', '超清 Fast'],
    ['Seedance_x', 'Seedance_x'],
  ])('%s is labelled %s', (name, label) => {
    expect(videoTierLabel({ name })).toBe(label);
  });
});

// A known id outranks the name the service sends. The last row does fill a slot, but has no name
// to make a label from, so the general one appears.
test.each([
  [undefined, ''],
  [{ id: 'video_grok_imagine', name: 'Grok' }, 'GROK 视频'],
  [{ id: 'new', name: '新模型' }, '新模型'],
  [{ id: 'new' }, '视频模型'],
  [{ id: 'new', tier: 'mini', resolution: '480' }, '视频模型'],
])('%j is shown as "%s"', (capability, label) => {
  expect(videoCapabilityLabel(capability)).toBe(label);
});

test('retired models are known in any letter case', () => {
  expect([' VEO3.1 ', 'jimeng_3_720p', 'video_omni', null].map(isHiddenVideoModelId)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

/**
 * `available` must be literally true for batch tasks; the rows below spoil one property each.
 */
const openOmni = { model_id: 'video_google_omni', available: true };

// Duplicates yield one id. An empty `models` list still counts as the answer, so `capabilities` is
// read only when `models` is null or missing.
test.each([
  [{ models: [openOmni, openOmni] }, ['video_google_omni']],
  [{ models: null, data: { capabilities: [openOmni] } }, ['video_google_omni']],
  [{ models: [], capabilities: [openOmni] }, []],
  [{ models: [{ ...openOmni, available: undefined }] }, []],
  [{ models: [{ ...openOmni, status: 'offline' }] }, []],
  [{ models: [{ ...openOmni, model_id: 'video_omni' }] }, []],
  [[openOmni], []],
])('%j offers %j to batch tasks', (reply, models) => {
  expect(availableOmniModels(reply)).toEqual(models);
});
