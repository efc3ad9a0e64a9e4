import { fileBaseName } from '../../core/tasks/file-names.ts';
import { skuRatioOptions, skuSizes } from '../sku/sku-choices.ts';
import { byStep, type PackageStep, packageStepOrder } from './package-steps.ts';

export type PackageModel = 'legacy' | 'image_gpt_2_5';
export type MainPromptMode = 'auto' | 'combined' | 'separate';
export type DetailPromptMode = 'auto' | 'manual';

/** All that the seller sets for a package, beside its products. */
export interface PackageOptions {
  model: PackageModel;
  enabled: Record<PackageStep, boolean>;
  /** Tiers on the newer road. */
  resolutions: Record<PackageStep, string>;
  ratios: Record<PackageStep, string>;
  /** Models of the older road; the detail pages have no choice there. */
  models: Record<PackageStep, string>;
  mainPromptMode: MainPromptMode;
  mainProductHint: string;
  mainSellingPoints: string;
  mainCombinedPrompt: string;
  /** One for each of the four pictures. */
  mainSchemePrompts: readonly string[];
  whiteProductType: string;
  detailPromptMode: DetailPromptMode;
  detailProductHint: string;
  detailCount: 9;
  detailPrompts: readonly string[];
  skuSizes: readonly number[];
  hasCustomSkuSize: boolean;
  customSkuSize: number;
  skuStyle: string;
  skuReferenceMode: string;
}

export const firstPackageOptions: PackageOptions = {
  model: 'legacy',
  enabled: byStep((step) => step !== 'sku_images'),
  resolutions: byStep(() => '1K'),
  ratios: byStep((step) => (step === 'detail_images' ? '3:4' : '1:1')),
  models: byStep(() => 'image_gpt'),
  mainPromptMode: 'auto',
  mainProductHint: '',
  mainSellingPoints: '',
  mainCombinedPrompt: '',
  mainSchemePrompts: Array(4).fill(''),
  whiteProductType: '',
  detailPromptMode: 'auto',
  detailProductHint: '',
  detailCount: 9,
  detailPrompts: Array(9).fill(''),
  skuSizes: [1],
  hasCustomSkuSize: false,
  customSkuSize: 1,
  skuStyle: 'minimal_premium',
  skuReferenceMode: 'auto',
};

/** What the older models offer. */
export const olderRatios: Readonly<Record<PackageStep, readonly string[]>> = {
  main_images: ['1:1', '3:4'],
  white_bg: ['1:1'],
  detail_images: ['3:4', '9:16'],
  sku_images: skuRatioOptions,
};

/** The newer road keeps every choice; the older models go back from ratios that they don't have. */
export function withPackageModel(options: PackageOptions, model: PackageModel): PackageOptions {
  if (model !== 'legacy') return { ...options, model };
  const ratios = byStep((step) => {
    const ratio = options.ratios[step];
    return olderRatios[step].includes(ratio) ? ratio : firstPackageOptions.ratios[step];
  });
  return { ...options, model, ratios };
}

export const enabledSteps = ({ enabled }: PackageOptions): PackageStep[] =>
  packageStepOrder.filter((step) => enabled[step]);

export const effectiveSkuSizes = (options: PackageOptions): number[] =>
  skuSizes(options.skuSizes, options.hasCustomSkuSize ? options.customSkuSize : undefined);

/** How many requests or files a product comes to, counting so many for its detail pages. */
function countOf(options: PackageOptions, counts: Record<Exclude<PackageStep, 'sku_images'>, number>): number {
  return enabledSteps(options)
    .map((step) => (step === 'sku_images' ? effectiveSkuSizes(options).length : counts[step]))
    .reduce((sum, count) => sum + count, 0);
}

export const filesPerProduct = (options: PackageOptions): number =>
  countOf(options, { main_images: 4, white_bg: 1, detail_images: options.detailCount });

export const requestsPerProduct = (options: PackageOptions): number =>
  countOf(options, { main_images: 1, white_bg: 1, detail_images: 1 });

/** As if nothing stood in the fields of the modes that aren't chosen: their words are neither meant nor paid for. */
export function withSentWords(options: PackageOptions): PackageOptions {
  const { mainPromptMode, detailPromptMode } = options;
  const { mainSchemePrompts, detailPrompts } = firstPackageOptions;
  return {
    ...options,
    ...(mainPromptMode !== 'auto' && { mainProductHint: '', mainSellingPoints: '' }),
    ...(mainPromptMode !== 'combined' && { mainCombinedPrompt: '' }),
    ...(mainPromptMode !== 'separate' && { mainSchemePrompts }),
    ...(detailPromptMode === 'auto' ? { detailPrompts } : { detailProductHint: '' }),
  };
}

export const mainManualPrompts = (options: PackageOptions): readonly string[] =>
  ({ auto: [], combined: [options.mainCombinedPrompt], separate: options.mainSchemePrompts })[options.mainPromptMode];

export const detailManualPrompts = (options: PackageOptions): readonly string[] =>
  options.detailPromptMode === 'manual' ? options.detailPrompts.slice(0, options.detailCount) : [];

/** A product of the package: its photo, and the name that the seller has given it. */
export interface PackageProduct {
  id: string;
  file: File;
  name: string;
}

export const productNameOf = ({ name, file }: PackageProduct): string => name.trim() || fileBaseName(file.name);

/** Whether the seller has typed its name. */
export const isNamed = ({ name, file }: PackageProduct): boolean =>
  name.trim() !== '' && name !== fileBaseName(file.name);

/** What one press makes: the page as it is then. What is typed later belongs to the next package. */
export interface PackageOrder {
  options: PackageOptions;
  products: readonly PackageProduct[];
  /** Pictures whose style the packs follow. */
  references: readonly File[];
  outputRoot: string;
}
