/*
 * Checks the bodies built for a pack picture on both roads, the refusals on the way, how sizes are
 * put in order, and that the page's choices match those of the contract. The body tests vary one
 * shared request and compare only the fields they name, so a further field does not break them.
 */
import { expect, test } from 'vitest';
import { skuReferenceModes as servedModes, skuTemplates } from '../../core/contracts/generation-v2/choices.ts';
import { skuQuantityLabel, skuReferenceModes, skuSizes, skuStyleTemplates } from './sku-choices.ts';
import { buildSkuImageRequest, type SkuImageRequest } from './sku-request.ts';

/**
 * It has no references and no model, so the tests add what they are about.
 */
const request: SkuImageRequest = {
  businessMode: 'crossBorder',
  clientRequestId: 'r-1',
  productImageUrl: 'https://img.example/p.png',
  referenceImageUrls: [],
  referenceMode: 'background',
  skuQuantity: 4,
  templateId: 'stock_up_set',
  aspectRatio: '4:5',
};

test('a pack of the older models names its size twice, and no mode without references', () => {
  // The 2K asked for here must come out as 1K, the one tier this model has on the older road.
  const body = buildSkuImageRequest({ ...request, model: 'image_gpt', resolution: '2K' });
  expect(body).toMatchObject({
    business_mode: 'crossBorder',
    urls: [request.productImageUrl],
    reference_mode: 'auto',
    size_tier: '1K',
    params: { sku_quantity: 4, sku_quantity_label: '4支装', reference_mode: 'auto', size_tier: '1K' },
  });
  const referenceImageUrls = ['https://img.example/r.png'];
  const styled = buildSkuImageRequest({ ...request, model: 'image_nanoBanana2', resolution: '2K', referenceImageUrls });
  expect(styled).toMatchObject({
    urls: [request.productImageUrl, ...referenceImageUrls],
    reference_mode: 'background',
    size_tier: '2K',
    params: { reference_image_count: 1 },
  });
});

test('a pack on the newer road keeps the chosen mode and has neither prompt nor parameters', () => {
  const body = buildSkuImageRequest({ ...request, model: 'image_gpt_2_5', resolution: '2K' });
  expect(body).toMatchObject({ business_mode: 'cross', reference_mode: 'background', selling_points: [] });
  // The two keys are checked apart, because a joint check would pass as soon as one of them was
  // missing.
  expect(Object.keys(body)).not.toEqual(expect.arrayContaining(['prompt']));
  expect(Object.keys(body)).not.toEqual(expect.arrayContaining(['params']));
});

// The second case is refused only because the shared request asks for 4:5.
test.each<[changes: Partial<SkuImageRequest>, refusal: string]>([
  [{ model: 'image_ombrix3_1' }, '不支持的 SKU 图片模型'],
  [{ model: 'image_ombrix2_5' }, 'Ombrix2.5 不支持 4:5 比例'],
  [{ model: 'image_nanoBanana2', resolution: '8K' }, 'SKU 图片分辨率不合法'],
  [{ model: 'image_gpt_2_5', skuQuantity: 13 }, 'sku_quantity必须为1–12整数'],
])('%o is refused', (changes, refusal) => {
  expect(() => buildSkuImageRequest({ ...request, ...changes })).toThrow(refusal);
});

test('sizes are whole, within 1 to 12, and made once', () => {
  expect(skuSizes([5, 2], 5)).toEqual([2, 5]);
  // Sizes outside the range move to its nearest end, 0 to 1 and 13 to 12, and 2.5 becomes 3.
  expect(skuSizes([], 0)).toEqual([1]);
  expect(skuSizes([1], 2.5)).toEqual([1, 3]);
  expect(skuSizes([], 13)).toEqual([12]);
  expect([skuQuantityLabel(2), skuQuantityLabel(12)]).toEqual(['两支装', '12支装']);
});

test('the seller can choose exactly what the service offers', () => {
  // The order counts too, so a choice added or moved on one side alone fails here.
  expect(skuStyleTemplates.map(({ value }) => value)).toEqual(skuTemplates);
  expect(skuReferenceModes.map(({ value }) => value)).toEqual(servedModes);
});
