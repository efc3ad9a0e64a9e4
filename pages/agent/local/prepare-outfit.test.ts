import { expect, test } from 'vitest';
import type { Fields } from '../../core/base/read-first.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { type OutfitPreparationContext, type OutfitRules, prepareAgentOutfit } from './prepare-outfit.ts';

const photo = (id: string) => ({
  asset_id: id,
  kind: 'image',
  name: `图${id}`,
  url: `https://media.example/${id}.png`,
});
const args = {
  garment_ids: ['g1', 'g2'],
  model_ids: ['m1', 'm2'],
  quantities: [2, 1],
  sources: [photo('g1'), photo('g2'), photo('m1'), photo('m2'), { ...photo('v'), kind: 'video' }],
  model: 'image_gpt',
  resolution: '1K',
  ratio: '3:4',
};

/** Every image takes the next model; the rest is told back. */
const rules: OutfitRules = {
  isOutfitModel: (model) => model === 'image_gpt',
  allocateOutfitPairs: ({ garments, models, quantities, avoidDuplicatePoses, poseGroups }) => {
    const pairs = garments.flatMap(({ id }) =>
      Array.from({ length: quantities[id] ?? 0 }, (_, index) => {
        const modelId = models[index % models.length]?.id ?? '';
        return { id: `${id}-${modelId}`, garmentId: id, modelId };
      }),
    );
    return { pairs, warnings: avoidDuplicatePoses ? [JSON.stringify(poseGroups)] : [] };
  },
  groupOutfitPoses: (models, signatures) =>
    Object.fromEntries(models.map(({ id }) => [id, { group: signatures[id] ? '姿势 1' : '', status: 'detected' }])),
  buildOutfitTaskRecord: ({ id, garment, model, motionIndex, settings }) =>
    ({
      title: `${garment.name} · ${model.name}`,
      regenerateRequest: {
        submitMethod: 'generation',
        payload: { client_request_id: id, prompt: `${motionIndex}`, ...settings },
      },
    }) as unknown as StoredGenerationTask,
};

const prepare = (changes: Fields = {}, context: Partial<OutfitPreparationContext> = {}) =>
  prepareAgentOutfit(
    { ...args, ...changes },
    {
      runId: 'r',
      session: { access_token: 't', actor_user_id: 7 },
      outputDir: 'D:\\out',
      signal: new AbortController().signal,
      check: () => {},
      read: async ({ url }) => new Blob([url]),
      detect: async () => ({}),
      rules,
      ...context,
    },
  );

test('each image becomes one finished request, with the model before the garment', async () => {
  const { items, warnings } = await prepare({ avoid_duplicate_poses: 'true' });
  expect(items).toMatchObject([
    { item_id: '1', title: '图g1 · 图m1', reference_ids: ['m1', 'g1'], submit_method: 'generation', prompt: '0' },
    {
      item_id: '2',
      reference_ids: ['m2', 'g1'],
      payload: { client_request_id: 'agent-prepare-r-2', requirements: '' },
    },
    { item_id: '3', reference_ids: ['m1', 'g2'] },
  ]);
  expect(warnings).toEqual([]);
});

test('a photo that can’t be judged is a pose of its own', async () => {
  const detect = async (picture: Blob) => {
    if ((await picture.text()).includes('m1')) throw new Error('no model');
    return {};
  };
  const { warnings } = await prepare({ avoid_duplicate_poses: true }, { detect });
  expect(JSON.parse(warnings[0] ?? '')).toMatchObject({ m1: { group: '' }, m2: { group: '姿势 1' } });
});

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
    throw new Error('no model');
  };
  await expect(prepare({ avoid_duplicate_poses: true }, { signal: stop.signal, detect })).rejects.toThrow('步骤已停止');
});
