/*
 * Checks that the model and the parameters decide the size asked for, that the four scheme prompts
 * keep their places, and that unsupported ratios and resolutions are refused.
 */
import { expect, test } from 'vitest';
import { mainPictureRequest, refuseUnknownSize } from './main-picture-request.ts';

const product = ['https://up.example/p.png'];
const scene = ['https://up.example/s.png'];

/**
 * Product and scene have one address each and the model none, so the expected urls are the
 * product's followed by the scene's.
 */
function requestOf(model: string, params: Record<string, string>, prompt = '') {
  return mainPictureRequest({
    ...{ clientRequestId: 'r-1', businessMode: 'domestic', model, fileNames: ['杯子.png'] },
    form: { params, prompt, locked: {} },
    addresses: { product, model: [], scene },
  });
}

test.each([
  ['image_nanoBanana2', {}, '4096x4096'],
  ['image_nanoBanana2_1', {}, '1K'],
  ['image_ombrix2_5', {}, '2K'],
  ['image_ombrix2_5', { param_product_resolution_分辨率: '4K' }, '4K'],
])('%s with %j is asked for a mother picture of %s', (model, params, size) => {
  expect(requestOf(model, params)).toMatchObject({ size, urls: [...product, ...scene], params: { resolution: size } });
});

test('four schemes go out, also where some are empty', () => {
  const params = { prompt_主图方案1提示词: '暖光', prompt_主图方案2提示词: '俯拍' };
  const { prompt } = requestOf('image_nanoBanana2', params);
  expect(prompt).toMatch(/左上方案：暖光\n右上方案：俯拍\n左下方案：根据商品图.+\n右下方案：根据商品图/);
});

test('sizes of a template that the model lacks are refused', () => {
  // Gives back a function, because toThrow has to make the call itself; an error thrown earlier
  // would end the test.
  const refuse = (params: Record<string, string>) => () => refuseUnknownSize('image_ombrix2_5', params);
  expect(refuse({ 输出比例: '21:9' })).toThrow('Ombrix2.5不支持当前输出比例');
  expect(refuse({ 分辨率: '8K' })).toThrow('Ombrix2.5不支持当前清晰度');
  expect(refuse({ 输出比例: '3:4' })).not.toThrow();
});
