/*
 * Checks the planning of outfit batches: the finished requests, the handling of poses, the
 * refusals and the stop. prepare() supplies valid arguments and a context, of which a test
 * replaces just what it is about.
 */
import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { type OutfitPreparationContext, prepareAgentOutfit } from './prepare-outfit.ts';

const photo = (id: string) => ({
  asset_id: id,
  kind: 'image',
  name: `图${id}`,
  url: `https://media.example/${id}.png`,
});
/**
 * Quantities go with the garments by position: two images of g1 and one of g2 make three requests.
 * The video is listed to show that it can't serve as a garment.
 */
const args = {
  garment_ids: ['g1', 'g2'],
  model_ids: ['m1', 'm2'],
  quantities: [2, 1],
  sources: [photo('g1'), photo('g2'), photo('m1'), photo('m2'), { ...photo('v'), kind: 'video' }],
  model: 'image_gpt',
  resolution: '1K',
  ratio: '3:4',
};

const session = { access_token: 't', actor_user_id: 7 };
// The void drops the result, since vitest would run a function returned from beforeEach as
// cleanup.
beforeEach(() => void beginAccountScope(session));

const prepare = (changes: Fields = {}, context: Partial<OutfitPreparationContext> = {}) =>
  prepareAgentOutfit(
    { ...args, ...changes },
    {
      runId: 'r',
      session,
      outputDir: 'D:\\out',
      signal: new AbortController().signal,
      check: () => {},
      read: async ({ url }) => new File([url], 'a.png'),
      detect: async () => ({}),
      // Leaves the models in their order.
      random: () => 0.999,
      ...context,
    },
  );

test('each image becomes one finished request, with the model before the garment', async () => {
  // The text 'true' is not the boolean true, so no pose is examined here.
  const { items, warnings } = await prepare({ avoid_duplicate_poses: 'true', requirements: '扣子系好' });
  expect(items.map(({ reference_ids: ids }) => ids)).toEqual([
    ['m1', 'g1'],
    ['m2', 'g1'],
    ['m1', 'g2'],
  ]);
  expect(items[1]).toMatchObject({
    item_id: '2',
    title: '图g1 · 图m2',
    submit_method: 'generation',
    prompt: expect.stringMatching(/补充换装要求：扣子系好$/),
    payload: { client_request_id: 'agent-prepare-r-2', urls: [photo('m2').url, photo('g1').url] },
  });
  expect(warnings).toEqual([]);
});

test('a photo that can’t be judged is a pose of its own', async () => {
  const detect = () => Promise.reject(new Error('no model'));
  const { items, warnings } = await prepare({ avoid_duplicate_poses: true }, { detect });
  // Both model photos fail, yet all three images are planned and the failures show up as a
  // warning.
  expect(items).toHaveLength(3);
  expect(warnings).toEqual([expect.stringContaining('2张模特图未识别出可靠姿势')]);
});

// The unlisted 'x' and the listed video 'v' get the same message, which differs from that for
// incomplete parameters.
test.each([
  [{ quantities: [1] }, '换装素材、数量或模型参数不完整'],
  [{ model: 'other' }, '换装素材、数量或模型参数不完整'],
  [{ resolution: '8K' }, '换装素材、数量或模型参数不完整'],
  [{ garment_ids: ['g1', 'v'] }, '换装素材不在本次领取的列表中'],
  [{ model_ids: ['x'] }, '换装素材不在本次领取的列表中'],
])('%j is refused before anything is read', async (changes, message) => {
  await expect(prepare(changes, { read: () => expect.unreachable() })).rejects.toThrow(message);
});

test('a stopped step ends with its reason, not with that of a photo', async () => {
  const stop = new AbortController();
  const detect = async () => {
    stop.abort(new Error('步骤已停止'));
    // This error is swallowed while the poses are examined; the check that follows throws the
    // reason of the signal.
    throw new Error('no model');
  };
  await expect(prepare({ avoid_duplicate_poses: true }, { signal: stop.signal, detect })).rejects.toThrow('步骤已停止');
});
