import { gpt25Ratios, ratioSizesOfTier } from './pixel-sizes.ts';

export type ImageModelId =
  | 'image_nanoBanana2'
  | 'image_nanoBanana2_1'
  | 'image_ombrix2_5'
  | 'image_gpt'
  | 'image_ombrix3_1'
  | 'image_gpt_2_5';

export interface ImageModelOption {
  id: ImageModelId;
  value: ImageModelId;
  label: string;
}

export interface ChoiceOption {
  value: string;
  label: string;
}

function modelOption(id: ImageModelId, label: string): ImageModelOption {
  return { id, value: id, label };
}

function ratioList(ratios: string): readonly string[] {
  return ratios.split(' ');
}

/** The models of every image page. The three below are added only where a page offers them. */
export const imageModelOptions: readonly ImageModelOption[] = [
  modelOption('image_nanoBanana2', 'Ombrix2.0'),
  modelOption('image_gpt', 'Ombrix3.0'),
  modelOption('image_gpt_2_5', 'Ombrix3.5'),
];
export const ombrix21ImageModelOption = modelOption('image_nanoBanana2_1', 'Ombrix2.1');
export const ombrix25ImageModelOption = modelOption('image_ombrix2_5', 'Ombrix2.5');
export const ombrix31ImageModelOption = modelOption('image_ombrix3_1', 'Ombrix3.1');

const { compare } = new Intl.Collator('zh-Hans-CN', { numeric: true });

/** Every model there is, by its name. */
export const allImageModelOptions: readonly ImageModelOption[] = [
  ...imageModelOptions,
  ombrix21ImageModelOption,
  ombrix25ImageModelOption,
  ombrix31ImageModelOption,
].sort((one, other) => compare(one.label, other.label));

const modelIdsByName = new Map<string, ImageModelId>([
  ['image_nanobanana2_1', 'image_nanoBanana2_1'],
  ['image_ombrix2_5', 'image_ombrix2_5'],
  ['image_ombrix3_1', 'image_ombrix3_1'],
  ['image_gpt_2_5', 'image_gpt_2_5'],
  ['image_gpt', 'image_gpt'],
  ['image_gpt_fast', 'image_gpt'],
  ['gpt-image-2', 'image_gpt'],
  ['gpt2.0', 'image_gpt'],
  ['gpt2', 'image_gpt'],
  ['image_nanobanana2', 'image_nanoBanana2'],
  ['image_nanobanana', 'image_nanoBanana2'],
  ['nanobanana', 'image_nanoBanana2'],
  ['nano', 'image_nanoBanana2'],
]);

// Names in stored history and older replies. They change what is shown, never which model a request goes to.
const labelsByOlderName = new Map<string, string>([
  ['nanobanana', 'Ombrix2.0'],
  ['gpt-image-2', 'Ombrix3.0'],
  ['gpt2.0', 'Ombrix3.0'],
  ['gpt-image-2.5', 'Ombrix3.5'],
  ['gpt2.5', 'Ombrix3.5'],
]);

const nanoRatios = ratioList('auto 1:1 16:9 9:16 4:3 3:4 3:2 2:3 5:4 4:5 21:9 1:4 1:8 4:1 8:1');

export const ratiosByModel: Readonly<Record<ImageModelId, readonly string[]>> = {
  image_nanoBanana2: nanoRatios,
  image_nanoBanana2_1: nanoRatios,
  image_ombrix2_5: ratioList('1:1 16:9 9:16 4:3 3:4 3:2 2:3'),
  image_gpt: ratioList('auto 1:1 3:2 2:3 16:9 9:16 4:3 3:4 21:9 9:21 1:3 3:1 2:1 1:2'),
  image_ombrix3_1: ratioList('1:1 16:9 9:16 4:3 3:4 3:2 2:3 5:4 4:5 21:9 9:21 1:3 3:1 2:1 1:2'),
  image_gpt_2_5: gpt25Ratios,
};

const plainTiers: readonly ChoiceOption[] = ['1K', '2K', '4K'].map((tier) => ({ value: tier, label: tier }));
const standardTier: ChoiceOption = { value: '1K', label: '标准（1K）' };

const tiersByModel: Readonly<Record<ImageModelId, readonly ChoiceOption[]>> = {
  image_nanoBanana2: plainTiers,
  image_nanoBanana2_1: plainTiers,
  image_ombrix2_5: plainTiers,
  image_gpt: [standardTier],
  image_ombrix3_1: [standardTier],
  image_gpt_2_5: [standardTier, { value: '2K', label: '高清（2K）' }, { value: '4K', label: '超清（4K）' }],
};

/** The model that a stored value, a reply or an older name means; '' when it is none of ours. */
export function normalizeImageModel(value: unknown): ImageModelId | '' {
  return modelIdsByName.get(textOf(value).trim().toLowerCase()) ?? '';
}

export function imageModelDisplayName(value: unknown): string {
  const name = textOf(value);
  const separate = [ombrix21ImageModelOption, ombrix25ImageModelOption, ombrix31ImageModelOption];
  const id = normalizeImageModel(value);
  const option = separate.find((model) => model.id === name) ?? imageModelOptions.find((model) => model.id === id);
  return option?.label ?? labelsByOlderName.get(name.replace(/\s/g, '').toLowerCase()) ?? name;
}

/** The service may give some of the wanted images and still call the task failed. */
export const givesPartialResults = (model: string | undefined): boolean =>
  model === ombrix25ImageModelOption.id || model === ombrix31ImageModelOption.id;

/** All images of an order on 图片生成. With other models each gets a card and a record of its own. */
export const staysOnOneCard = (model: string | undefined): boolean => model === ombrix25ImageModelOption.id;

export function imageModelRatioOptions(model: unknown, tier: unknown = '1K'): ChoiceOption[] {
  const id = normalizeImageModel(model);
  if (!id) return [];
  const ratios = id === 'image_gpt_2_5' ? Object.keys(ratioSizesOfTier(tier)) : ratiosByModel[id];
  return ratios.map((ratio) => ({ value: ratio, label: ratio === 'auto' ? '自动' : ratio }));
}

export function imageModelResolutionOptions(model: unknown): readonly ChoiceOption[] {
  const id = normalizeImageModel(model);
  return id ? tiersByModel[id] : [];
}

function textOf(value: unknown): string {
  return String(value ?? '');
}
