/*
 * Gives each picture order of a package a key made of all that decides its result: the file, the
 * step, the pack size, the words, the ratio and, for SKU pictures, the style. thingsOf asks
 * thingsOfStep for one function per enabled step and applies these product by product, so the keys
 * run by product, step and size.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { fileSignature } from '../../core/tasks/draft-keys.ts';
import { thingKey } from '../../core/tasks/store/own-things.ts';
import {
  effectiveSkuSizes,
  enabledSteps,
  type PackageOrder,
  type PackageProduct,
  productNameOf,
} from './package-options.ts';
import { promptOfStep } from './package-prompts.ts';
import type { PackageStep } from './package-steps.ts';
import { pageId } from './package-work-base.ts';

/** What is paid for one by one, in the order of its requests. */
export function thingsOf(order: PackageOrder, businessMode: BusinessMode): string[] {
  const steps = enabledSteps(order.options).map((step) => thingsOfStep(order, businessMode, step));
  return order.products.flatMap((product) => steps.flatMap((thingsOfProduct) => thingsOfProduct(product)));
}

/** With other words for one step or product, the pictures of the others are still the same. */
export function thingsOfStep({ options, references }: PackageOrder, businessMode: BusinessMode, step: PackageStep) {
  const isSku = step === 'sku_images';
  const { skuStyle, skuReferenceMode, ratios } = options;
  // Without references the inner part is false, so the way of following them changes no key. Other
  // steps have false for the whole style.
  const style = isSku && [skuStyle, references.length > 0 && [skuReferenceMode, references.map(fileSignature)]];
  const sizes = isSku ? effectiveSkuSizes(options) : [1];
  return (product: PackageProduct): string[] => {
    const words = isSku ? '' : promptOfStep[step](options, productNameOf(product), businessMode);
    const thingOf = (size: number) => [fileSignature(product.file), step, size, style];
    return sizes.map((size) => thingKey(pageId, businessMode, thingOf(size), words, ratios[step]));
  };
}
