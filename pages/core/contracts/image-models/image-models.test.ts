/*
 * Checks how image models are recognised and named, which ratios and tiers they offer, and what a
 * choice becomes in a form or a request. The catalogue turns a name into a model id, and the
 * selection functions use that id to look up tiers first and then the ratios of that tier. The
 * tables use real entries of the catalogue, so a change to its lists shows up here.
 */
import { expect, test } from 'vitest';
import {
  imageModelDisplayName,
  imageModelRatioOptions,
  imageModelResolutionOptions,
  normalizeImageModel,
} from './catalogue.ts';
import { imageModelAspectRatio, normalizeImageModelSelection, validateImageModelSelection } from './selection.ts';

// An id can be empty while a label is found. "Nano Banana" keeps its inner space when the id is
// looked up and matches nothing, but the label lookup removes the space and finds "nanobanana".
// The word "constructor" would find an inherited member in a plain object; the maps don't have
// that problem.
test.each([
  [' GPT2 ', 'image_gpt', 'Ombrix3.0'],
  ['NANO', 'image_nanoBanana2', 'Ombrix2.0'],
  ['image_nanoBanana2_1', 'image_nanoBanana2_1', 'Ombrix2.1'],
  ['image_gpt_2_5', 'image_gpt_2_5', 'Ombrix3.5'],
  ['Nano Banana', '', 'Ombrix2.0'],
  ['gpt-image-2.5', '', 'Ombrix3.5'],
  ['GPT2.5', '', 'Ombrix3.5'],
  ['someone else', '', 'someone else'],
  ['constructor', '', 'constructor'],
  [undefined, '', ''],
])('%j is the model "%s", shown as "%s"', (value, id, label) => {
  expect([normalizeImageModel(value), imageModelDisplayName(value)]).toEqual([id, label]);
});

test('ratios and tiers are offered per model', () => {
  const ratios = (model: string, tier?: string) => imageModelRatioOptions(model, tier).map((option) => option.value);
  expect(ratios('image_gpt_2_5').join()).toBe('1:1,16:9,9:16,4:3,3:4,3:2,2:3,5:4,4:5,21:9,9:21,1:3,3:1,2:1,1:2');
  // 1:3 and 3:1 have no size at 2K, so 13 of the 15 ratios remain.
  expect(ratios('image_gpt_2_5', '2K').join()).toBe('1:1,16:9,9:16,4:3,3:4,3:2,2:3,5:4,4:5,21:9,9:21,2:1,1:2');
  expect(ratios('image_gpt_2_5', '8K')).toEqual([]);
  expect(ratios('other')).toEqual([]);
  expect(imageModelRatioOptions('nano')[0]).toEqual({ value: 'auto', label: '自动' });
  expect(imageModelResolutionOptions('image_gpt_2_5').map((option) => option.label)).toEqual([
    '标准（1K）',
    '高清（2K）',
    '超清（4K）',
  ]);
  expect(imageModelResolutionOptions('gpt2')).toEqual([{ value: '1K', label: '标准（1K）' }]);
});

// Only the 3.5 model turns a ratio into pixels; the others send the ratio itself, even "auto". An
// empty text means that the model or tier doesn't have the ratio.
test.each([
  ['image_gpt_2_5', '1:3', '1K', '688x2048'],
  ['image_gpt_2_5', '1:3', '2K', ''],
  ['image_gpt_2_5', '21:9', '4K', '3840x1648'],
  ['image_gpt_2_5', 'auto', '1K', ''],
  ['image_gpt', 'auto', '1K', 'auto'],
  ['image_ombrix2_5', '5:4', '2K', ''],
])('%s sends %s at %s as "%s"', (model, ratio, tier, size) => {
  expect(imageModelAspectRatio(model, ratio, tier)).toBe(size);
});

test('a form keeps what the new model allows; a request is refused instead', () => {
  expect(normalizeImageModelSelection('image_ombrix2_5', {})).toEqual({
    model: 'image_ombrix2_5',
    ratio: '1:1',
    resolution: '2K',
  });
  // The tier is settled before the ratio. 2K is kept, and 1:3, which exists only at 1K, gives way
  // to 1:1.
  expect(normalizeImageModelSelection('image_gpt_2_5', { resolution: '2K', ratio: '1:3' })).toEqual({
    model: 'image_gpt_2_5',
    ratio: '1:1',
    resolution: '2K',
  });
  expect(() => normalizeImageModelSelection('video', {})).toThrow('请选择支持的图片模型');

  const refusals = [
    validateImageModelSelection('video', {}),
    validateImageModelSelection('image_gpt', { resolution: '2K', ratio: '1:1' }),
    validateImageModelSelection('image_gpt_2_5', { resolution: '2K', ratio: '1:3' }),
  ];
  // An accepted choice would appear as false in this list and fail the comparison.
  expect(refusals.map((check) => !check.ok && check.error)).toEqual([
    '请选择支持的图片模型',
    '当前模型不支持所选分辨率，请重新选择',
    '当前分辨率不支持所选图片比例，请重新选择',
  ]);
  expect(validateImageModelSelection('image_gpt_2_5', { resolution: '4K', ratio: '9:21' })).toEqual({
    ok: true,
    model: 'image_gpt_2_5',
    ratio: '9:21',
    resolution: '4K',
    aspectRatio: '1648x3840',
  });
});
