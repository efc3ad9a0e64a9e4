import { type ImageModelId, normalizeImageModel, ratiosByModel } from '../../core/contracts/image-models/catalogue.ts';

/** Models and ratios of the pages that use the older road. */

export const ombrix21RatioOptions = ratiosByModel.image_nanoBanana2_1.filter((ratio) => ratio !== 'auto');
export const ombrix25RatioOptions = ratiosByModel.image_ombrix2_5;
export const productRatioOptions: readonly string[] = ['1:1', '3:4', '9:16'];

/** The brand models have ratios of their own, and the product page submits them as they were chosen. */
export const brandRatioOptions: Partial<Record<string, readonly string[]>> = {
  image_ombrix2_5: ombrix25RatioOptions,
  image_nanoBanana2_1: ombrix21RatioOptions,
};

export const allRatioOptions: readonly string[] = ['1:1', '3:4', '4:5', '9:16'];

export function posterRatioOptions(model: string): readonly string[] {
  return brandRatioOptions[model] ?? (model === 'image_gpt' ? productRatioOptions : allRatioOptions);
}

export function defaultPosterRatio(model: string): string {
  return model === 'image_gpt' || model in brandRatioOptions ? '9:16' : '4:5';
}

/** The tier that a page starts with. */
export function defaultResolution(model: string): string {
  if (model === 'image_ombrix2_5') return '2K';
  return model === 'image_nanoBanana2_1' ? '1K' : '4K';
}

export function productRatioForModel(model: string, ratio: string): string {
  return (brandRatioOptions[model] ?? productRatioOptions).includes(ratio) ? ratio : '1:1';
}

export function defaultImageModelForPage(page: string): ImageModelId {
  return page === 'product' ? 'image_nanoBanana2' : 'image_gpt';
}

export function selectableImageModelFromDraft(model: unknown): ImageModelId {
  return normalizeImageModel(model) || 'image_gpt';
}

/** The fast variant exists only on the pages. */
export function apiImageModel(model: string): string {
  return model === 'image_gpt_fast' ? 'image_gpt' : model;
}

/** The model that a page submits. */
export function generationModelForPage(page: string, imageModel: string, videoModel: string): string {
  if (page === 'video') return videoModel;
  if (page === 'product') return imageModel in brandRatioOptions ? imageModel : 'image_nanoBanana2';
  return apiImageModel(imageModel);
}
