/*
 * Pins the pixel sizes that are asked for and promised, as tables of page, ratio, tier and model.
 * The first table covers whole mother images, later ones the request for a slice specification,
 * the size of a single tile and the text shown as an estimate. The numbers hang together: an
 * estimate for a collage is its mother image divided by the grid.
 */
import { expect, test } from 'vitest';
import {
  estimatedOutputSizeForPage,
  gptRequestSizeForSlice,
  maxGptGridSizeForUi,
  maxGridSizeForEdge,
  maxSingleGptSizeForRatio,
  nanoRequestSizeForSlice,
  requestSizeForImageModel,
  tileSizeFromMotherSize,
} from './output-sizes.ts';
import { legacySliceSpec } from './slice-spec.ts';

/**
 * The odd spelling of the second tier is meant to be accepted like "2K".
 */
const tiers = ['1K', ' 2 k', '4K'];
const edges = [1024, 2048, 4096];

// In every row that gives sizes, the tiles have whole sides divisible by 16. That is why three
// square tiles within 4096 make 4080: 4096 / 3 is about 1365, the next lower step is 1360, and 3 *
// 1360 = 4080. An unusable ratio or a zero column count gives ''.
test.each([
  [2, 2, '1:1', ['1024x1024', '2048x2048', '2880x2880'], ['1024x1024', '2048x2048', '4096x4096']],
  [2, 2, '3:4', ['768x1024', '1536x2048', '2400x3200'], ['768x1024', '1536x2048', '3072x4096']],
  [2, 2, '9:16', ['864x1536', '1152x2048', '2016x3584'], ['576x1024', '1152x2048', '2304x4096']],
  [3, 3, '3:4', ['720x960', '1440x1920', '2448x3264'], ['720x960', '1440x1920', '3024x4032']],
  [3, 3, '1:1', ['1008x1008', '2016x2016', '2880x2880'], ['1008x1008', '2016x2016', '4080x4080']],
  [2, 2, 'auto', ['', '', ''], ['', '', '']],
  [2, 2, '0:1', ['', '', ''], ['', '', '']],
  [0, 2, '1:1', ['', '', ''], ['', '', '']],
])('a mother image of %d by %d tiles of %s', (cols, rows, ratio, gptSizes, edgeSizes) => {
  expect(tiers.map((tier) => maxGptGridSizeForUi(cols, rows, ratio, tier))).toEqual(gptSizes);
  expect(edges.map((edge) => maxGridSizeForEdge(cols, rows, ratio, edge))).toEqual(edgeSizes);
});

test('slice specifications follow the page and its ratio field', () => {
  expect(legacySliceSpec('detail', {})).toEqual({
    serverOutputCount: 1,
    displayOutputCount: 9,
    rows: 3,
    cols: 3,
    tileRatio: '3:4',
    sourceBaseName: 'detail_source',
    singleOutput: false,
  });
  // Two ratio fields with different values show which one a page reads: video takes 16:9, white
  // ignores both.
  const values = { '0_画面比例': '16:9', '3_输出比例': ' 9:16 ' };
  expect(
    ['product', 'buyer_show', 'white', 'video', 'poster'].map((page) => {
      const { displayOutputCount, tileRatio, singleOutput } = legacySliceSpec(page, values);
      return [page, displayOutputCount, tileRatio, singleOutput];
    }),
  ).toEqual([
    ['product', 4, '9:16', false],
    ['buyer_show', 4, '9:16', false],
    ['white', 1, '1:1', true],
    ['video', 1, '16:9', true],
    ['poster', 1, '9:16', true],
  ]);
});

// The tier doesn't always shrink the request: a square product sheet at 1K still asks for
// 2880x2880. The ratio "auto" ends in a square as well.
test.each([
  ['product', '1:1', '1K', '2880x2880'],
  ['product', '3 : 4', '4K', '2160x2880'],
  ['product', '9:16', '2K', '1152x2048'],
  ['buyer_show', '3:4', '4K', '2400x3200'],
  ['detail', 'auto', '4K', '2880x2880'],
  ['poster', '16:9', '2K', '2048x1152'],
])('%s at %s in %s asks the GPT model for %s', (page, ratio, tier, size) => {
  expect(gptRequestSizeForSlice(legacySliceSpec(page, { 输出比例: ratio }), ratio, tier)).toBe(size);
});

test('each model is asked by its own rule', () => {
  const spec = legacySliceSpec('product', { 输出比例: '3:4' });
  const sizes = ['image_gpt_fast', 'image_gpt', 'image_nanoBanana2'].map((model) =>
    requestSizeForImageModel(model, spec, '3:4', '2K'),
  );
  expect(sizes).toEqual(['1536x2048', '2160x2880', '1536x2048']);
  // The longer side, 1500, is the limit: tiles of 528x704 make 1056x1408, and the next step,
  // 1152x1536, would exceed it.
  expect(nanoRequestSizeForSlice(spec, '3:4', '1500x1000')).toBe('1056x1408');
  expect(nanoRequestSizeForSlice({ ...spec, tileRatio: 'auto' }, '3:4')).toBe('4K');
  expect(['3 :4', '9:16', '4:3'].map(maxSingleGptSizeForRatio)).toEqual(['2448x3264', '2160x3840', '2880x2880']);
});

// 2449 / 3 is rounded down to 816. A size that isn't in pixels passes unchanged, and a zero column
// count leaves the whole image.
test.each([
  ['2449x3264', 3, 3, '816*1088'],
  ['4K', 2, 2, '4K'],
  ['2048x2048', 0, 2, '2048*2048'],
])('%s in %d by %d has tiles of %s', (size, cols, rows, tile) => {
  expect(tileSizeFromMotherSize(size, cols, rows)).toBe(tile);
});

// For detail, 2448x3264 over three by three gives 816*1088.
test.each([
  ['product', '1:1', ['1440*1440', '2048*2048', '2048*2048']],
  ['product', '3:4', ['1080*1440', '1536*2048', '1536*2048']],
  ['detail', '3:4', ['816*1088', '1008*1344', '1536*2048']],
  ['white', '3:4', ['标准清晰度', '标准清晰度', '标准清晰度']],
  ['poster', '3:4', ['以服务端返回为准', '以服务端返回为准', '以服务端返回为准']],
])('%s at %s promises %j', (page, ratio, sizes) => {
  const models = ['image_gpt', 'image_nanoBanana2', 'image_gpt_fast'];
  expect(models.map((model) => estimatedOutputSizeForPage(page, ratio, model))).toEqual(sizes);
});
