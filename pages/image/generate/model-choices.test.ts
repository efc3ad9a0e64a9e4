/*
 * Checks what is left of a tier and ratio after another model is picked, which price is shown
 * before sending, and what the pickers offer while the service's capability is unread or partly
 * closed. The tables write a choice as "family tier ratio", which a helper splits; a second helper
 * builds an open capability from the fixture for tests to override.
 */
import { expect, test } from 'vitest';
import capabilities from '../../core/contracts/generation-v2/capabilities/capabilities.fixture.json';
import { generationV2ImageResolutionOptions } from '../../core/contracts/generation-v2/capabilities/options.ts';
import { isTierOpen, type TierCapability } from '../../forms/fields/tier-and-ratio.ts';
import {
  choiceForModel,
  estimatedPoints,
  type ModelChoice,
  priceNote,
  ratioOptions,
  tierOptions,
} from './model-choices.ts';

/**
 * The family is cast, not checked, so a row has to use a real key.
 */
const choice = (text: string): ModelChoice => {
  const [family, tier = '', ratio = ''] = text.split(' ');
  return { family: family as ModelChoice['family'], tier, ratio };
};

// In the first row both give way: the new model starts at 2K, and 21:9 falls back to 1:1.
test.each([
  ['gpt 1K 21:9', 'image_ombrix2_5', 'ombrix25 2K 1:1'],
  ['nano 4K 4:3', 'image_nanoBanana2_1', 'ombrix21 1K 4:3'],
  ['nano 2K 1:1', 'image_gpt_2_5', 'gpt25 1K 1:1'],
  ['gpt25 2K 1:1', 'image_gpt_2_5', 'gpt25 2K 1:1'],
  ['nano 4K 1:8', 'image_gpt', 'gpt 1K 1:1'],
  ['gpt25 4K 16:9', 'image_nanoBanana2', 'nano 4K 16:9'],
  ['nano 1K 1:1', 'somebody else', 'nano 1K 1:1'],
])('after %s, %s starts from %s', (before, model, after) => {
  expect(choiceForModel(choice(before), model)).toEqual(choice(after));
});

// The gpt row is priced at 1K although it says 4K. For gpt25 the estimate is empty, yet the note
// says 6, from 4 × 1.50.
test.each([
  ['nano 4K 1:1', 3, '2.4', '预计 2.4 点，实际扣点以服务端为准'],
  ['gpt 4K 1:1', 1, '0.5', '预计 0.5 点，实际扣点以服务端为准'],
  ['gpt25 1K 1:1', 4, '', '预计 6 点，实际扣点以服务端为准'],
  ['ombrix31 1K 1:1', 4, '', '最终扣点以服务端确认为准'],
])('%s with %i images costs "%s" at first', (text, count, estimate, note) => {
  expect([estimatedPoints(choice(text), count), priceNote(choice(text), count)]).toEqual([estimate, note]);
});

const capability = (changes: Partial<TierCapability> = {}): TierCapability => ({
  available: true,
  message: '1.50 点/张',
  resolutionOptions: generationV2ImageResolutionOptions(capabilities, 'poster'),
  ...changes,
});

test('the 3.5 model offers what the service does, and says why it offers nothing', () => {
  const unread = capability({ available: false, message: '正在获取可用选项', resolutionOptions: [] });
  expect(tierOptions(choice('gpt25 1K 1:1'), unread)).toEqual([
    { value: '1K', label: '1K', disabled: true, title: '正在获取可用选项' },
  ]);
  expect(ratioOptions(choice('gpt25 1K 1:1'), unread)[0]).toMatchObject({ disabled: true, title: '正在获取可用选项' });
  expect([isTierOpen(capability(), '1K'), isTierOpen(unread, '1K')]).toEqual([true, false]);

  const [tier] = capability().resolutionOptions;
  // Indexing may give undefined; with no tier in the fixture the list would be empty and the
  // expectation would fail.
  const closed = tier && { ...tier, disabled: true, disabledReason: '维护中' };
  const partly = capability({ resolutionOptions: closed ? [closed] : [] });
  expect(tierOptions(choice('gpt25 1K 1:1'), partly)).toMatchObject([{ label: '1K（维护中）', disabled: true }]);
});

test('a ratio that the tier does not offer stays in sight', () => {
  const [first, second] = ratioOptions(choice('gpt25 1K 1:8'), capability());
  expect(first).toEqual({ value: '1:8', label: '1:8（当前档位不支持）', disabled: true });
  expect(second).toEqual({ value: '1:1', label: '1:1' });
});
