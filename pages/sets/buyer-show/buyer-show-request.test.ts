/*
 * Checks the request built for one set of photos: its payload, its record, the sentences put into
 * the prompt and the inputs it refuses. `request` supplies a complete order that each case changes
 * in a few fields, and `promptOf` reads the prompt out of the result.
 */
import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { type BuyerShowRequestInput, buildBuyerShowRequest } from './buyer-show-request.ts';
import { firstChoices } from './show-choices.ts';

const session = { access_token: 't', actor_user_id: 7, actor_user_name: '演示店铺' };

// `void` drops the return value, since Vitest would take a returned function for a cleanup.
beforeEach(() => void beginAccountScope(session));

/**
 * The changes are spread last, so they win over the first choices and the sample product.
 */
const request = (changes: Partial<BuyerShowRequestInput> = {}) =>
  buildBuyerShowRequest({
    ...firstChoices,
    ...{ productName: '棉质外套', category: '女装', scene: '窗边' },
    ...{ id: 'one', page: 'buyer_show', businessMode: 'domestic', session, outputDir: 'D:\\素材' },
    productUrl: 'https://up.example/coat.jpg',
    ...changes,
  });
const promptOf = (changes?: Partial<BuyerShowRequestInput>) =>
  String(request(changes).regenerateRequest.payload.prompt);
const referenceUrl = 'https://up.example/buyer.jpg';

// One picture is ordered though four photos are shown: 2 rows by 2 columns.
test('one picture of four photos is ordered, and its record says how it is cut', () => {
  const { regenerateRequest, saveAs, details } = request({ referenceUrl, page: 'buyer_show_batch', rowId: 'row' });
  expect(regenerateRequest.payload).toMatchObject({
    output_count: 1,
    aspect_ratio: '3:4',
    aspectRatio: '2448x3264',
    resolution: '4K',
    reference_roles: { product: [{ url: 'https://up.example/coat.jpg' }], buyer_reference: [{ url: referenceUrl }] },
    params: { slice_rows: 2, slice_cols: 2, display_output_count: 4, tile_ratio: '3:4' },
  });
  expect(saveAs?.slice).toMatchObject({ rows: 2, cols: 2, tileRatio: '3:4', displayOutputCount: 4 });
  expect(details).toMatchObject({ buyerShowRowId: 'row', 母图清晰度: '4K · 2448x3264' });
});

test.each<[Partial<BuyerShowRequestInput>, string]>([
  [{}, '整张母图目标尺寸为 2448x3264，四切后每格为 1224x1632。'],
  [{ ratio: '1:1' }, '整张母图目标尺寸为 2880x2880，四切后每格为 1440x1440。'],
  [{ scene: '整张母图目标尺寸为 1x1。' }, '整张母图目标尺寸为 2448x3264，四切后每格为 1224x1632。'],
])('the prompt names the real size once: %o', (changes, sentence) => {
  // In the last case the seller's scene imitates the size sentence. His line is left out of the
  // count, and exactly one real sentence must remain.
  const lines = promptOf(changes).split('\n');
  expect(lines.filter((line) => line.startsWith('整张母图目标尺寸为 ') && line !== changes.scene)).toEqual([sentence]);
});

test.each<[Partial<BuyerShowRequestInput>, string]>([
  [{ style: 'home_natural' }, '画面风格：居家自然。'],
  [{ style: 'handheld', requirePerson: false }, '画面风格：自然商品展示，不出现人物。'],
  [{ style: 'home_natural', requirePerson: false }, '画面风格：居家自然。'],
  [{ referenceUrl, strength: 'high' }, '画面风格：真实用户照片。\n买家参考图强度：高。'],
])('style and strength follow the prompt: %o', (changes, end) => {
  // Checks the very end, so nothing may follow the style, or the strength when there is a
  // reference.
  expect(promptOf(changes).endsWith(`\n${end}`)).toBe(true);
});

test.each<[Partial<BuyerShowRequestInput>, string]>([
  [{ productName: ' ', category: '' }, '商品名称或商品类目至少填写一个'],
  [{ ratio: '1:3' }, '请选择当前母图清晰度支持的比例'],
])('refuses %o', (changes, reason) => {
  // A name of one space counts as empty, and a ratio without a size is refused before any body is
  // built.
  expect(() => request(changes)).toThrow(reason);
});
