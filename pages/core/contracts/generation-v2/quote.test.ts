/*
 * Pins when a quote from the service is accepted for a request and which message a mismatch gives,
 * and checks the fixed image estimate. The request bodies come from the real builder, and the
 * refused quotes are good ones with a few values changed, so the expected message shows which
 * check spoke.
 */
import { describe, expect, test } from 'vitest';
import { assertGenerationV2Quote, gpt25FixedPoints } from './quote.ts';
import { buildGenerationV2Body } from './request/canonical-body.ts';

const common = {
  success: true,
  output_count: 1,
  quote_fingerprint: 'a'.repeat(64),
  currency: 'points',
  price_source: 'server',
};
/**
 * The poster request names just the ratio 3:4; the accepted quote states the tier and pixel size
 * that go with it.
 */
const size = { resolution: '1K', aspect_ratio: '3:4', aspectRatio: '864x1152' };
const poster = {
  model: 'image_gpt_2_5',
  business_mode: 'cross',
  workspace: 'poster',
  prompt: '鞋',
  aspect_ratio: '3:4',
};
const imageBody = buildGenerationV2Body(poster, 'quote');
const imageQuote = { ...common, model_id: 'image_gpt_2_5', estimated_points: '1.50', normalized_parameters: size };
const video = { model: 'video_minimax_h3', business_mode: 'cross', workspace: 'video', prompt: '转' };
const videoBody = buildGenerationV2Body(video, 'quote');
/**
 * Five seconds at 1.00 point make 5.00, though the request itself names no duration.
 */
const videoQuote = {
  ...common,
  model_id: 'video_minimax_h3',
  estimated_points: '5.00',
  billable_seconds: '5.0',
  points_per_second: '1.00',
};

const incomplete = '服务器报价不完整或与本次参数不一致，尚未提交；请重新点击生成或继续原请求';
const otherPicture = '服务器报价参数与本次图片请求不一致，尚未提交生成';
const otherContext = '服务器报价包含非本次请求的业务上下文，尚未提交生成';
const otherPrice = '本次视频生成的费用校验未通过，请重新点击生成';

describe('a quote', () => {
  test('is taken as the service wrote it', () => {
    // `toBe` asks for the very same object, so a cleaned-up copy would fail.
    expect(assertGenerationV2Quote(imageQuote, imageBody)).toBe(imageQuote);
    expect(assertGenerationV2Quote(videoQuote, videoBody)).toBe(videoQuote);
  });

  // The case 'money' also carries `business_context: null`, which alone gives `otherContext`. It
  // shows that the currency is judged before the context.
  test.each([
    ['the other model', { ...imageQuote, model_id: 'video_minimax_h3' }, incomplete],
    ['two pictures', { ...imageQuote, output_count: 2 }, incomplete],
    ['an exponent', { ...imageQuote, estimated_points: '1e1' }, incomplete],
    ['a print in capitals', { ...imageQuote, quote_fingerprint: 'A'.repeat(64) }, incomplete],
    ['money', { ...imageQuote, currency: 'CNY', business_context: null }, incomplete],
    ['another size', { ...imageQuote, normalized_parameters: { ...size, aspectRatio: '1024x1024' } }, otherPicture],
    ['no size', { ...imageQuote, normalized_parameters: null, billing_mode: null }, otherPicture],
    ['another business', { ...imageQuote, business_context: null }, otherContext],
  ])('for %s is not for this picture', (_, quote, refusal) => {
    // Given an Error, `toThrow` compares the whole message; a plain string would also match a part
    // of it.
    expect(() => assertGenerationV2Quote(quote, imageBody)).toThrow(new Error(refusal));
  });

  // Each case breaks the product of 5 seconds and 1.00 point: at 2.00 per second the price would
  // have to be 10, not 5.
  test.each([
    { estimated_points: '5.5' },
    { billable_seconds: 6 },
    { points_per_second: '2.00' },
    { billable_seconds: null },
  ])('for a video with %j is not one point per second', (difference) => {
    expect(() => assertGenerationV2Quote({ ...videoQuote, ...difference }, videoBody)).toThrow(new Error(otherPrice));
  });
});

test('an image request shows a fixed estimate', () => {
  expect([1, 3, 12].map(gpt25FixedPoints)).toEqual(['1.50', '4.50', '18.00']);
  // 0 and 13 lie just outside the range of 1 to 12, and 2.5 is no whole number.
  for (const count of [0, 13, 2.5]) expect(() => gpt25FixedPoints(count)).toThrow('图片输出张数无效');
});
