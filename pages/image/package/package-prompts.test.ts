/*
 * Checks which words about a product reach the service, on the older and the newer road alike. A
 * helper builds the real requests of three steps in both markets and gives them as JSON text,
 * which the tests search. The last test goes straight to the rule behind it, which tells names
 * given by devices from names given by sellers.
 */
import { expect, test } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { olderRequestsOfStep } from './older-requests.ts';
import type { PackageModel, PackageOptions } from './package-options.ts';
import { productHint } from './package-prompts.ts';
import { buildPackageV2Records } from './package-requests.ts';
import { packageOrder } from './package-work.fixture.ts';

/** What the service gets for a product, step by step, on the road of its model. */
function sentFor(productName: string, model: PackageModel, changes: Partial<PackageOptions> = {}): string[] {
  const steps = ['main_images', 'white_bg', 'detail_images'] as const;
  // The spaces around the first hint show that it is trimmed before it is joined to the name.
  const additions = { mainProductHint: ' 礼盒装 ', whiteProductType: '礼盒装', detailProductHint: '礼盒装' };
  // `changes` comes last, so a test can override the additions as well.
  const { options } = packageOrder([], { model, ...additions, mainSellingPoints: '双层隔热', ...changes });
  const inBothMarkets = (['domestic', 'crossBorder'] as const).flatMap((businessMode) => {
    if (model === 'legacy') {
      const addresses = { productImageUrl: 'https://up.example/1.jpg', referenceImageUrls: [] };
      const inputs = { options, businessMode, productName, addresses, newId: (name: string) => name };
      return steps.flatMap((step) => olderRequestsOfStep(step, inputs).map(({ body }) => body));
    }
    const { accountScope } = beginAccountScope({ actor_user_id: 7 });
    const product = { id: 'p1', name: productName, url: 'https://up.example/1.jpg', outputDir: 'D:\\素材' };
    const batch = { batchId: 'b-1', createdAt: '2026-03-05T14:07:09+08:00', operator: '', accountScope, businessMode };
    const things = { steps, options, products: [product], skuSizes: [], references: [] };
    return buildPackageV2Records({ ...batch, ...things }).map(({ regenerateRequest }) => regenerateRequest?.payload);
  });
  return inBothMarkets.map((body) => JSON.stringify(body));
}

test.each(['legacy', 'image_gpt_2_5'] as const)(
  '%s: every step is told the name of its product first, then what is added for all',
  (model) => {
    const ofMug = sentFor('马克杯', model);
    // Three steps in two markets.
    expect(ofMug).toHaveLength(6);
    // The hint must follow a colon or quote directly, so the name comes first. The backslash in
    // the closing set allows for an escape, as the bodies are JSON text.
    for (const body of ofMug) expect(body).toMatch(/[："]马克杯；礼盒装[。"\\]/);
    for (const body of sentFor('IMG_20261228_091502', model)) {
      // The file name is dropped, not moved: after 'IMG' it has only digits and underscores, so
      // the added words stand alone.
      expect(body).toMatch(/[："]礼盒装[。"\\]/);
      expect(body).not.toContain('IMG_');
    }
  },
);

test.each([
  ['legacy', 'combined'],
  ['legacy', 'separate'],
  ['image_gpt_2_5', 'combined'],
  ['image_gpt_2_5', 'separate'],
] as const)('%s, %s: what was written in fields that are out of sight is not ordered', (model, mainPromptMode) => {
  // These modes blank the main hint, the selling points and the detail hint. The white picture has
  // no mode, so the test empties its field itself.
  const modes = { mainPromptMode, detailPromptMode: 'manual' } as const;
  const sent = sentFor('红帆布鞋', model, { ...modes, whiteProductType: '' }).join('\n');
  expect(sent).toContain('红帆布鞋');
  expect(sent).not.toMatch(/礼盒装|双层隔热/);
});

test('the name that a phone or messenger gave a photo gives way, any other one stays', () => {
  const ofDevices = [
    ...['IMG_1', 'IMG_E2031 (2)', 'IMG20261228091502', 'IMG-20261228-WA0003', '20261228_091502', 'DSC_0012 - 副本'],
    ...['微信图片_20261228091530_12_34', 'mmexport1798420502123', 'QQ20261228-091530', 'pasted-image-1798420502123-1'],
    ...['WechatIMG123', '微信图片编辑_20261228091530', 'mmexport3d7ec24c1b8a01ce8c7f5a0a5b3e0d2f_1798420502123'],
    ...['IMG_2031的副本', 'IMG_2031 拷贝', 'IMG_2031 - Copy (2)', 'IMG_20261228_091502_HDR', 'DSCF1234'],
    ...['截屏2026-12-28 上午9.15.02', 'Screenshot 2026-12-28 at 9.15.02\u202fAM', '屏幕截图 2026-12-28 091502'],
    ...['Screenshot_2026-12-28-09-15-02-123_com.taobao.taobao', '6F9619FF-8B86-D011-B42D-00CF4FC964FF'],
  ];
  expect(ofDevices.map((name) => productHint('礼盒装', name))).toEqual(ofDevices.map(() => '礼盒装'));
  // With nothing added, even a device's name is kept, or the hint would be empty.
  expect(productHint(' ', 'IMG_2031')).toBe('IMG_2031');
  // Each of these breaks the pattern somewhere: '20261228-000001' has a hyphen where a bare time
  // needs an underscore, 'QQ3' lacks the date, and 'DSC咖啡机' goes on with letters that are not
  // among the device words.
  const ofSellers = [
    ...['IMG_2031 马克杯', '8802', '6901234567890', '20261228-01', '20261228-000001', 'QQ3', 'DSC咖啡机', 'image-x1'],
    ...['IMG 2 防水袋', 'Photo frame 2026', '保温杯_20261228_091502', 'Copy paper', '副本钥匙扣'],
  ];
  expect(ofSellers.map((name) => productHint('礼盒装', name))).toEqual(ofSellers.map((name) => `${name}；礼盒装`));
});
