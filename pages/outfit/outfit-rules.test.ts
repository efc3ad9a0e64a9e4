/*
 * Holds the rules for pairing, motion hints, the request and the price to exact orders, sentences
 * and amounts. The functions are called directly with small values, without a page or a service.
 * Just the test of the request needs shared state: it has to open an account scope before it
 * builds a record.
 */
import { expect, test } from 'vitest';
import { beginAccountScope } from '../core/base/account-scope.ts';
import { type AllocationWish, allocateOutfitPairs } from './allocate-pairs.ts';
import { pairPrice } from './batch/pair-price.ts';
import { outfitMotionHint } from './motion-hints.ts';
import { buildOutfitTaskRecord } from './outfit-task.ts';
import { buildOutfitPairs, outfitPair, outfitPairId } from './pairs.ts';

const items = (...ids: string[]) => ids.map((id) => ({ id, name: id }));

/** Pairs as "piece-model", with the number of a repeated one. The models stay in their order. */
function allocate(counts: number[], models: string[], more: Partial<AllocationWish> = {}) {
  // Counts of [2, 1] become the pieces G1 and G2, with quantities of 2 and 1 under those ids.
  const garments = items(...counts.map((_, place) => `G${place + 1}`));
  const quantities = Object.fromEntries(counts.map((count, place) => [`G${place + 1}`, count]));
  const wish = { garments, models: items(...models), quantities, avoidDuplicatePoses: false, poseGroups: {} };
  // `more` is spread last, so a case can bring its own `random` or pose groups.
  const { pairs, warnings } = allocateOutfitPairs({ ...wish, random: () => 0.999, ...more });
  return [pairs.map(({ garmentId, modelId, variant = '' }) => `${garmentId}-${modelId}${variant}`), warnings];
}

const detected = (group: string) => ({ group, status: 'detected' }) as const;

test('models that nobody wears yet come first, then those with another pose, then those used least', () => {
  // G1 takes A and B, G2 starts with C, which nobody wears yet, and then returns to A.
  expect(allocate([2, 2], ['A', 'B', 'C'])).toEqual([['G1-A', 'G1-B', 'G2-C', 'G2-A'], []]);
  // G1 needs three pictures from two models, so A comes back as variant 2. G2 then gets B, used
  // once against A's two times.
  expect(allocate([3, 1], ['A', 'B'])).toEqual([
    ['G1-A', 'G1-B', 'G1-A2', 'G2-B'],
    ['第1个颜色需要3张，可用模特2张；其中1张轮换复用模特，仍按填写数量生成。'],
  ]);
  // A and B share a pose group. After A, C goes before B because its pose is new, and the warning
  // counts B as the one repeat.
  const poseGroups = { A: detected('站'), B: detected('站'), C: detected('坐') };
  expect(allocate([3], ['A', 'B', 'C'], { avoidDuplicatePoses: true, poseGroups })).toEqual([
    ['G1-A', 'G1-C', 'G1-B'],
    ['第1个颜色可用姿势组不足，1张会轮换复用姿势；可补充模特或调整数量。'],
  ]);
  expect(allocate([3], ['A', 'B', 'C'], { random: () => 0 })[0]).toEqual(['G1-B', 'G1-C', 'G1-A']);
  // With nothing to make, an empty list of models is no error, while a count of 1 without models
  // is refused in the table below.
  expect(allocate([0], [])).toEqual([[], []]);
});

// toThrow with a string looks for a part of the message, so a beginning is enough. The numbers lie
// just past the limits: 60 + 41 is 101 pictures, 11 × 11 is 121 pairs, and variants start at 2.
test.each<[message: string, run: () => unknown]>([
  ['素材标识为空或重复', () => allocate([1], ['A', 'A'])],
  ['每个颜色的生成数量须为0–100的整数', () => allocate([1.5], ['A'])],
  ['单批最多生成100张，请调整各颜色数量或分批生成', () => allocate([60, 41], ['A'])],
  ['请先添加至少一张模特图片', () => allocate([1], [])],
  ['按顺序配对需要两边数量相同', () => buildOutfitPairs(items('1', '2'), items('1', '2', '3'), 'ordered')],
  ['单批最多支持 100 个配对', () => buildOutfitPairs(items(...'abcdefghijk'), items(...'abcdefghijk'), 'all')],
  ['换装生成序号无效', () => outfitPairId('g', 'm', 1)],
  ['换装动作序号无效', () => outfitMotionHint('b', -1)],
])('"%s"', (message, run) => {
  expect(run).toThrow(message);
});

test('neighbours of a batch move differently, and a stored batch as before', () => {
  // The sentences themselves are compared, so another way of choosing a hint from batch and place
  // fails here even if neighbours still differ.
  expect([0, 7].map((index) => outfitMotionHint('abc', index))).toEqual([
    '下巴轻微抬起，面部呈现自然放松的微表情',
    '头部轻微转向右侧，下巴稍微降低',
  ]);
  // Beyond 31 bits, and with a character of two units.
  expect(outfitMotionHint('outfit-batch-0-😀', 0)).toBe('下巴轻微抬起，面部呈现自然放松的微表情');
});

test('the request names the model before the piece, and says what the seller adds', () => {
  const session = { access_token: 't', actor_user_id: 7 };
  // buildOutfitTaskRecord compares its session with the current account scope, so without this
  // call each build would end in the account's refusal.
  beginAccountScope(session);
  const build = (changes: object = {}) =>
    buildOutfitTaskRecord({
      id: 'r',
      batchId: 'b',
      pair: outfitPair('g', 'm'),
      garment: { id: 'g', name: '红衬衫' },
      model: { id: 'm', name: '小美' },
      garmentUrl: 'https://up.example/g.png',
      modelUrl: 'https://up.example/m.png',
      businessMode: 'domestic',
      session,
      settings: { model: '', resolution: '1K', ratio: '3:4', requirements: '' },
      outputDir: '/out',
      ...changes,
    });
  const record = build();
  const { prompt, image_refs: references } = record.regenerateRequest?.payload ?? {};
  expect(record).toMatchObject({ title: '红衬衫 · 小美', generationRoute: 'v2', selectedClientModel: 'image_gpt_2_5' });
  expect(references).toMatchObject([{ url: 'https://up.example/m.png' }, { url: 'https://up.example/g.png' }]);
  // The hint for place 0 is in the prompt because build() gives no motionIndex. Taking its length
  // off leaves a fixed count for the rest of the text, whichever hint is drawn.
  expect([...String(prompt)].length - outfitMotionHint('b', 0).length).toBe(1036);
  // A single space at the end is enough for a refusal.
  expect(() => build({ modelUrl: 'https://up.example/m.png ' })).toThrow('换装素材地址无效，请重新上传');
  expect(() => build({ session: { ...session, actor_user_id: 8 } })).toThrow('账号已变化');
});

test('one more picture costs what the service names for the settings, or what it took last', () => {
  const charge = (model: string, size: string, chargedPoints: string) => ({
    selectedClientModel: model,
    details: { 分辨率: size },
    chargedPoints,
  });
  // For 1K the first charge has the wrong size and the second is zero, so 0.50 is the one expected
  // to count, written as "0.5".
  const tasks = [
    charge('image_nanoBanana2_1', '4K · 3:4', '0.80'),
    charge('image_nanoBanana2_1', '1K · 3:4', '0'),
    charge('image_nanoBanana2_1', '1K · 3:4', '0.50'),
  ];
  const price = (model: string, label = '最终扣点以服务端为准') =>
    pairPrice({ model, resolution: '1K', ratio: '3:4' }, label, tasks);
  // A label with a number wins, a label without one falls back on the charges, and a model without
  // charges gives an empty text.
  expect([price('image_gpt_2_5', '1.50 点/张'), price('image_nanoBanana2_1'), price('image_gpt')]).toEqual([
    '1.5',
    '0.5',
    '',
  ]);
});
