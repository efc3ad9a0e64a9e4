/*
 * Checks the request bodies for sets of pictures, along with the pixel sizes, labels and reference
 * lists that go with them. One shared input describes a valid order, and each test changes a few
 * fields and looks at the body built for one model family. The families treat the same input
 * differently: some correct a count or a tier without a word, others refuse it.
 */
import { expect, test } from 'vitest';
import { gptSizeForTierAndRatio, multiImageSizeLabel } from './pixel-sizes.ts';
import {
  clampImageCount,
  type MultiImageRequestInput,
  multiImageGpt25QuoteRequest,
  multiImageOmbrix25Request,
  multiImageReferenceUrls,
  multiImageRequestForFamily,
  ombrix21MultiImageRequest,
} from './request-bodies.ts';

const shoe = 'https://img.example/shoe.png';
const bag = 'https://img.example/bag.png';

/**
 * The spaces around both texts are there to show that bodies carry them trimmed. The changes come
 * last, so they win over the defaults.
 */
const input = (changes: Partial<MultiImageRequestInput> = {}): MultiImageRequestInput => ({
  businessMode: 'crossBorder',
  modelFamily: 'gpt',
  sizeTier: '1K',
  aspectRatio: '1:1',
  outputCount: 4,
  userRequirements: ' 白底 ',
  prompt: ' 白底 ',
  urls: [],
  clientRequestId: 'crossBorder-multi-image-1',
  ...changes,
});

// The sizes keep the exact ratio in whole pixels. For 2:3 at 1K, 341 is the largest step whose
// triple fits into 1024, which gives 682x1023. At 4K the step is 1175: with 1176 the picture would
// be 2352x3528 and hold more pixels than 3840x2160. Spaces around the numbers are accepted, a
// leading zero is not.
test.each([
  ['1K', '2:3', '682x1023'],
  ['2K', '2:3', '1364x2046'],
  ['4K', '2:3', '2350x3525'],
  ['4K', '21:9', '3822x1638'],
  ['1K', '2:1', '1024x512'],
  ['2K', ' 3 : 4 ', '1536x2048'],
  ['1K', '4:1', ''],
  ['1K', '01:1', ''],
])('at %s a picture of %j has "%s" pixels', (tier, ratio, size) => {
  expect(gptSizeForTierAndRatio(tier, ratio)).toBe(size);
});

// 1672x941 is no whole multiple of 16:9, as 1672 / 16 is 104.5, so it can't be worked out like the
// sizes above.
test.each([
  ['gpt', '1K', '16:9', '1672x941'],
  ['gpt', '2K', '16:9', '2048x1152'],
  ['gpt', '1K', 'auto', '自动'],
  ['nano', '4K', '1:1', 'Ombrix2.0 4K'],
])('%s at %s and %s is labelled %s', (family, tier, ratio, label) => {
  expect(multiImageSizeLabel(family, tier, ratio)).toBe(label);
});

test('the 3.0 model makes one picture of the standard size, whatever was chosen', () => {
  const body = (changes: Partial<MultiImageRequestInput>) => multiImageRequestForFamily(input(changes));
  // The 4K choice is replaced by 1K: 1024 / 4 is 256, which makes 3:4 768x1024. The count of 4
  // from the shared input becomes 1.
  expect(body({ sizeTier: '4K', aspectRatio: '3:4' })).toMatchObject({
    model: 'image_gpt',
    workspace: 'poster',
    business_mode: 'crossBorder',
    output_count: 1,
    prompt: '白底',
    size: '768x1024',
    format: 'JPEG',
    params: { generation_mode: 'text_to_image', submit_size: '768x1024', client_workspace: 'multi_image' },
  });
  expect(body({ aspectRatio: 'auto' }).size).toBe('1K');
  expect(body({ aspectRatio: '21:9' }).size).toBe('1008x432');
});

test('the 2.0 model makes up to ten at the chosen tier, and hears how the references are called', () => {
  const imageRefs = [{ url: bag, label: '商品图1' }, { url: shoe, placeholder: '图2' }, { url: 'blob:x' }];
  const body = multiImageRequestForFamily(
    input({ modelFamily: 'nano', sizeTier: '4K', outputCount: 12, urls: [shoe], imageRefs }),
  );
  // The list of images joins urls and imageRefs, names the shoe once although both have it, and
  // leaves out the blob address. The counts below are taken separately: one address in urls, and
  // three references with the blob included.
  expect(body).toMatchObject({ output_count: 10, size: '4K', urls: [shoe], images: [shoe, bag], image_url: shoe });
  expect(body.params).toMatchObject({
    input_mode: 'image_to_image',
    input_image_count: 1,
    reference_image_count: 3,
    reference_placeholders: ['商品图1', '图2'],
  });
  // What is no number counts as 1, and 10.6 ends at the upper limit of 10.
  expect(['abc', 0, undefined, 4.4, 10.6].map(clampImageCount)).toEqual([1, 1, 1, 4, 10]);
  expect(multiImageReferenceUrls(input({ urls: [shoe, bag], imageRefs }))).toEqual([shoe, bag]);
});

test('the 3.5 model gets one body for each image, with assets before addresses', () => {
  const body = multiImageGpt25QuoteRequest(
    input({ urls: [shoe, bag], imageRefs: [{ url: shoe }, { url: bag, image_id: 'img-7' }] }),
  );
  // The references keep their order; an asset id takes the place of that picture's own address.
  // toMatchObject still compares the length of an array, so the bag can't appear a second time by
  // its address.
  expect(body).toMatchObject({
    business_mode: 'cross',
    workspace: 'poster',
    output_count: 1,
    aspectRatio: '1024x1024',
    image_refs: [
      { role: 'reference_image', url: shoe },
      { role: 'reference_image', asset_id: 'img-7' },
    ],
  });
  // The prompt is still filled in here, so blank userRequirements alone are enough for a refusal.
  expect(() => multiImageGpt25QuoteRequest(input({ userRequirements: ' ' }))).toThrow('请填写有效生成提示词');
});

// Counts of 11 and 2.5 are refused here, not corrected as clampImageCount would do. toThrow looks
// for the text anywhere in the message, so whatever stands before the leading space may differ
// between the two models.
test.each<[text: string, changes: Partial<MultiImageRequestInput>]>([
  ['当前分辨率不支持所选图片比例，请重新选择', { aspectRatio: '1:7' }],
  [' 需要填写提示词', { prompt: ' ' }],
  [' 每次只支持生成 1–10 张图片', { outputCount: 11 }],
  [' 每次只支持生成 1–10 张图片', { outputCount: 2.5 }],
  [' 参考图需要 HTTPS 链接', { urls: ['http://img.example/a.png'] }],
])('the brand models refuse with "%s" for %j', (text, changes) => {
  expect(() => ombrix21MultiImageRequest(input(changes))).toThrow(text);
  expect(() => multiImageOmbrix25Request(input(changes))).toThrow(text);
});

test('the brand models take nine fields', () => {
  const body = multiImageOmbrix25Request(input({ urls: ['HTTPS://img.example/a.png'], sizeTier: '2K' }));
  // toEqual also fails on an additional field, which toMatchObject would let through. The address
  // keeps its capital HTTPS: the scheme is accepted in either case and sent as written.
  expect(body).toEqual({
    model: 'image_ombrix2_5',
    business_mode: 'crossBorder',
    workspace: 'multi_image',
    output_count: 4,
    client_request_id: 'crossBorder-multi-image-1',
    prompt: '白底',
    urls: ['HTTPS://img.example/a.png'],
    size: '2K',
    aspectRatio: '1:1',
  });
});

test('other families never leave on the older road', () => {
  expect(() => multiImageRequestForFamily(input({ modelFamily: 'gpt25' }))).toThrow('V2 提交');
  expect(() => multiImageRequestForFamily(input({ modelFamily: 'ombrix25' }))).toThrow('请选择支持的图片模型');
});
