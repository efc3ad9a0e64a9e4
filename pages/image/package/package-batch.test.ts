/*
 * Builds the stored requests of one package for two products and checks their names, the refusals
 * of bad input and the two questions asked of pending requests. `build` gives the same six records
 * on each call unless a test changes a field, so a test can take some away or alter them and see
 * whether the package is still recognised.
 */
import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { packageBatchAlreadyPending, packageBatchIntact } from './package-batch.ts';
import { effectiveSkuSizes, enabledSteps } from './package-options.ts';
import { buildPackageV2Records, type PackageBatch } from './package-requests.ts';
import { packageOrder } from './package-work.fixture.ts';

// The same user as in the `accountScope` that `build` writes into its records.
beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
});

/**
 * The sizes are given as 2, 1 on purpose: the records below come out with 1 before 2.
 */
const order = packageOrder(['杯子', '鞋子'], {
  model: 'image_gpt_2_5',
  steps: ['main_images', 'sku_images'],
  skuSizes: [2, 1],
});
/**
 * Changes are spread last and replace a whole field, so a test that passes `products` gets only
 * those.
 */
const build = (changes: Partial<PackageBatch> = {}) =>
  buildPackageV2Records({
    batchId: 'b-1',
    createdAt: '2026-03-05T14:07:09+08:00',
    accountScope: 'actor-7',
    businessMode: 'domestic',
    operator: '',
    steps: enabledSteps(order.options),
    options: order.options,
    products: ['杯子', '鞋子'].map((name, index) => ({
      id: `p${index}`,
      name,
      url: `https://up.example/${index}.jpg`,
      outputDir: `D:\\素材\\${name}`,
    })),
    skuSizes: effectiveSkuSizes(order.options),
    references: [],
    ...changes,
  });

test('requests are named by product, step and size, and know their siblings', () => {
  const records = build();
  expect(records.map(({ id }) => id)).toEqual([
    'b-1-1-main_images',
    'b-1-1-sku_images-1',
    'b-1-1-sku_images-2',
    'b-1-2-main_images',
    'b-1-2-sku_images-1',
    'b-1-2-sku_images-2',
  ]);
  // Index 4 is the second product's pack of one. Its siblings are the three records from index 3
  // on, itself included, and none of the first product.
  expect(records[4]).toMatchObject({
    title: '鞋子 · SKU图片 · 1 件装',
    outputDir: 'D:\\素材\\鞋子/SKU图片',
    clientResultFlow: 'single_output',
    details: { packageTaskIds: JSON.stringify(records.slice(3).map(({ id }) => id)) },
  });
});

// Each case spoils one field and leaves the rest valid. A step named twice is refused with the
// same words as a package without products.
test.each<[refusal: string, changes: Partial<PackageBatch>]>([
  ['请先选择商品和生成内容', { products: [] }],
  ['请先选择商品和生成内容', { steps: ['main_images', 'main_images'] }],
  ['商品目录或标识不完整', { products: [{ id: 'a', name: '', url: '', outputDir: '' }] }],
  ['SKU 数量必须为 1–12 的不同整数', { skuSizes: [1, 1] }],
])('%s: %o', (refusal, changes) => {
  expect(() => build(changes)).toThrow(refusal);
});

test('a package is whole only with all its unsent requests as they were written', () => {
  const all = build();
  // The cast tells the compiler that there is a first record, which indexing alone would leave
  // open.
  const [first, ...others] = all as [PendingImageRequest, ...PendingImageRequest[]];
  expect(packageBatchIntact(all, all, [])).toBe(true);
  expect(packageBatchIntact([], all, [])).toBe(false);
  // One request is still pending but not among those given.
  expect(packageBatchIntact(others, all, [])).toBe(false);
  // Here the first is gone altogether, while its siblings still name it in `packageTaskIds`.
  expect(packageBatchIntact(others, others, [])).toBe(false);
  // The missing request has become a task under the same id, so nothing is lost.
  expect(packageBatchIntact(others, others, [{ ...first, taskId: 'v2_1' }])).toBe(true);
  // A request whose sending has an unknown outcome no longer counts as unsent.
  const lost = { ...first, generationSubmissionState: 'unknown' as const };
  expect(packageBatchIntact(all, [lost, ...others], [])).toBe(false);
});

test('a package of an earlier version is known by what it asks for', () => {
  const pending = build();
  // The records carry no `packageDraftKey`, so the order is built again by the callback and
  // compared with what is pending.
  const isPending = (given = order) => packageBatchAlreadyPending(given, pending, [], (batch) => build(batch));
  expect(isPending()).toBe(true);
  expect(isPending({ ...order, outputRoot: 'D:\\别处' })).toBe(false);
  // The same products in another order make another package.
  expect(isPending({ ...order, products: order.products.toReversed() })).toBe(false);
  // With a key in the details the key decides, and equal contents are no longer enough.
  const signed = pending.map((record) => ({ ...record, details: { ...record.details, packageDraftKey: 'v1' } }));
  expect(packageBatchAlreadyPending(order, signed, [], (batch) => build(batch))).toBe(false);
});
