/*
 * Checks the path from the service's offer to the body of a request, without network or storage.
 * The fixtures give one valid input per mode, and the table changes a few fields at a time to
 * reach a particular refusal. The remaining cases fix how options are merged, which counts can be
 * chosen and the exact text of a body.
 */
import { describe, expect, it } from 'vitest';
import type { PoseCapabilities, PoseModelOption } from '../../core/api/pose/requests.ts';
import type { PoseMode } from '../../core/api/pose/task-view.ts';
import { poseCountChoices, poseOptionLabel, usablePoseModels } from './pose-models.ts';
import { buildPoseRequestBody, type PoseRequestInput, poseDraftProblem } from './request-body.ts';

/**
 * Holds on purpose a ratio that the program refuses, 7:3, and a count above what smart allows, 2.
 */
const option: PoseModelOption = {
  generationMode: 'standard',
  sizeTier: '1K',
  aspectRatios: ['1:1', '7:3'],
  countValues: [1, 2],
};
/**
 * Both models get the same options, so image_new can fail only because the program doesn't know
 * it.
 */
const offer = (mode: PoseMode, ...options: PoseModelOption[]): PoseCapabilities => ({
  mode,
  models: [
    { modelId: 'image_gpt_2_5', displayName: '', options },
    { modelId: 'image_new', displayName: '', options },
  ],
});
const base = {
  modelId: 'image_gpt_2_5',
  customerAssetId: 'photo',
  count: 1,
  sizeTier: '1K',
  generationMode: 'standard',
  aspectRatio: '1:1',
};
const inputs: Record<PoseMode, PoseRequestInput> = {
  text: { ...base, mode: 'text', textPrompt: ' 叉腰 ' },
  smart: { ...base, mode: 'smart', conditionKind: 'mannequin', poseSources: [{ templateId: 't' }] },
  image: { ...base, mode: 'image', conditionKind: 'mannequin', poseSources: [{ conditionReceiptId: 'pm_1' }] },
};

describe('models', () => {
  it('are offered with the sizes, ratios and counts that the program knows', () => {
    const wide = { ...option, aspectRatios: ['16:9', '1:1'] };
    const tooMany = { ...option, countValues: [2, 3] };
    // In smart mode the counts shrink to [1]. The first option keeps 1:1, the second 16:9 and 1:1,
    // and the third loses both its counts and goes. The two left differ in ratios alone and become
    // one, with 1:1 first because it was met first.
    const [model, ...others] = usablePoseModels(offer('smart', option, wide, tooMany));
    expect(others).toEqual([]);
    expect(model?.options).toEqual([{ ...option, aspectRatios: ['1:1', '16:9'], countValues: [1] }]);
  });

  it('have as many pictures as the mode allows', () => {
    // Without 1 among the counts there is no choice at all, hence the empty list for [2, 3].
    expect([poseCountChoices('smart', [1]), poseCountChoices('text', [2, 3])]).toEqual([[1, 2, 3, 4, 5], []]);
    expect(poseOptionLabel('image_gpt_2_5', { ...option, generationMode: 'pro' })).toBe('专业 · 标准（1K）');
  });
});

// An empty string still counts as a present field, so a templateId beside an empty
// conditionReceiptId makes two sources and is refused.
it.each<[mode: PoseMode, changes: Partial<PoseRequestInput>, problem: string]>([
  ['text', {}, ''],
  ['smart', {}, ''],
  ['image', {}, ''],
  ['smart', { conditionKind: undefined, poseSources: undefined }, ''],
  ['text', { conditionKind: 'mannequin' }, '文字换姿不使用人偶条件'],
  ['image', { customerAssetId: ' ' }, '请先上传模特图片并选择模型'],
  ['image', { modelId: 'image_new' }, '当前图片模型不可用'],
  ['image', { aspectRatio: '7:3' }, '当前模型不支持所选参数组合'],
  ['smart', { poseSources: undefined }, '智能换姿须选择一个有效姿势来源'],
  ['text', { textPrompt: ' ' }, '请输入换姿文字'],
  ['image', { poseSources: [] }, '每张成品须选择一个有效姿势来源'],
  ['image', { poseSources: [{ templateId: 't', conditionReceiptId: '' }] }, '每张成品须选择一个有效姿势来源'],
  ['image', { poseSources: [{ depthReceiptId: 'd' }] }, '每张成品须选择一个有效姿势来源'],
])('a request of the mode %s with %j: %s', (mode, changes, problem) => {
  expect(poseDraftProblem({ ...inputs[mode], ...changes }, offer(mode, option))).toBe(problem);
});

it('is written down as it is sent', () => {
  const clientRequestId = '00000000-0000-4000-8000-000000000001';
  // The price key is given but must not show up in the body, since this model is on the newer
  // road.
  const named = { ...inputs.text, clientRequestId, pricingKey: 'unused' };
  // Comparing text rather than objects also fixes the order of the keys, and shows that the prompt
  // keeps its spaces.
  expect(JSON.stringify(buildPoseRequestBody(named, offer('text', option)))).toBe(
    `{"clientRequestId":"${clientRequestId}","mode":"text","modelId":"image_gpt_2_5","customerAssetId":"photo","count":1,"sizeTier":"1K","generationMode":"standard","aspectRatio":"1:1","textPrompt":" 叉腰 "}`,
  );
});
