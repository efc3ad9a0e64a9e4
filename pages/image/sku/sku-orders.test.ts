/*
 * Tests the making of older SKU requests and the refusals that come before any sending. Each case
 * changes a few fields of one valid order, so a refusal can be traced to those fields.
 */
import { beforeEach, expect, test } from 'vitest';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { TierCapability } from '../../forms/fields/tier-and-ratio.ts';
import { olderSkuRequests, refuseSkuOrder, type SkuOrder } from './sku-orders.ts';

/**
 * Valid as it stands on the older road. The client is an empty object because nothing here calls
 * it.
 */
const order: SkuOrder = {
  apiClient: {} as ApiClient,
  session: { access_token: 't', actor_user_id: 7 },
  businessMode: 'domestic',
  product: new File([], '杯子.png'),
  references: [],
  referenceMode: 'auto',
  sizes: [1],
  hasCustomSize: false,
  customSize: 1,
  templateId: 'minimal_premium',
  aspectRatio: '1:1',
  model: 'image_gpt',
  resolution: '1K',
  outputDir: 'D:\\out',
};
/**
 * Spread over the order, this takes it to the newer road, where the capability decides on tier and
 * ratio.
 */
const newer = { model: 'image_gpt_2_5' };
const tier = { value: '1K', label: '1K', disabled: false, disabledReason: '', ratioOptions: [] };
/**
 * Only 1K is offered, so 4K is refused. 3:4 has an entry and is still expected to be refused, so
 * being listed isn't enough.
 */
const open: TierCapability = {
  available: true,
  message: '',
  resolutionOptions: [{ ...tier, aspectRatioSizes: { '1:1': '1024x1024', '3:4': '1x1' } }],
};

// The scope is begun for the same user id as in the order's session.
beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
});

test('each pack size has a request, a record and a name of its own', () => {
  // The own size 3 is expected between 1 and 5, so the ids end in -01, -02 and -03 in order of
  // size.
  const requests = olderSkuRequests({ ...order, sizes: [1, 5], hasCustomSize: true, customSize: 3 });
  const names = requests.map(({ task }) => [task.id.slice(-3), task.saveAs?.baseName]);
  expect(names).toEqual([1, 3, 5].map((size, index) => [`-0${index + 1}`, `domestic_sku_image_${size}件`]));
});

test.each<[changes: Partial<SkuOrder>, refusal: string]>([
  [{ session: null }, '请先登录Pelorin'],
  [{ product: undefined }, '请先上传商品图'],
  [{ sizes: [] }, '请至少选择一个 SKU 数量'],
  // The pictures would be paid for and not saved.
  [{ outputDir: '' }, '请先选择保存目录'],
  [{ resolution: '2K' }, 'Ombrix3.0 SKU 仅支持 1K'],
  [{ hasCustomSize: true, customSize: 24 }, 'SKU 自定义数量必须为 1–12 的整数'],
  [{ ...newer, hasCustomSize: true, customSize: 13 }, 'SKU 自定义数量必须为 1–12 的整数'],
  [{ ...newer, hasCustomSize: true, customSize: 2.5 }, 'SKU 自定义数量必须为 1–12 的整数'],
  [{ ...newer, resolution: '4K' }, '所选分辨率尚未开放'],
  [{ ...newer, aspectRatio: '3:4' }, '当前档位不支持所选比例'],
])('%j is refused before anything is uploaded', (changes, refusal) => {
  // toThrow with a text looks for it within the message, so the expected words may be a part of
  // it.
  expect(() => refuseSkuOrder({ ...order, ...changes }, open)).toThrow(refusal);
});

test('right entries pass on both roads, whatever was typed before the own size was switched off', () => {
  // An own size of 24 does no harm here because hasCustomSize is false; the table above refuses it
  // when switched on.
  expect(() => refuseSkuOrder({ ...order, customSize: 24 }, open)).not.toThrow();
  expect(() => refuseSkuOrder({ ...order, ...newer }, open)).not.toThrow();
});
