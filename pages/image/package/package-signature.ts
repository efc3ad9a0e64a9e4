/*
 * Gives an order a short text that is the same whenever the same package is asked for.
 * packageRequestSignature writes what matters as JSON, and textSignature boils that down to a
 * length and two hashes. requestsOfPackage uses the result to find the pending requests that carry
 * it as packageDraftKey. The JSON itself isn't kept, so a signature can only be compared, not read
 * back.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import {
  effectiveSkuSizes,
  enabledSteps,
  firstPackageOptions,
  type PackageOrder,
  productNameOf,
  withSentWords,
} from './package-options.ts';
import type { PackageStep } from './package-steps.ts';

/**
 * The contents of a file aren't read: the same picture saved again with a new date counts as
 * another.
 */
const fileFields = ({ name, size, lastModified, type }: File) => ({ file: name, size, modified: lastModified, type });

/**
 * Stands for everything that a package is made of. Requests carry it, so that the same package can't start twice. Records
 * of earlier versions carry it too: order and names of the fields stay as they are.
 */
export function packageRequestSignature(order: PackageOrder, businessMode: BusinessMode): string {
  const { products, references, outputRoot } = order;
  const options = withSentWords(order.options);
  const steps = enabledSteps(options);
  // A step that is off leaves null, so its settings don't count but its key stays in the JSON.
  // With undefined the key would vanish and the signatures of existing requests would no longer
  // match.
  const whenEnabled = (step: PackageStep, fields: object) =>
    steps.includes(step) ? { resolution: options.resolutions[step], ...fields } : null;
  return textSignature(
    JSON.stringify({
      businessMode,
      outputRoot,
      steps,
      products: products.map((product) => ({ name: productNameOf(product), ...fileFields(product.file) })),
      main: whenEnabled('main_images', {
        mainPromptMode: options.mainPromptMode,
        mainProductHint: options.mainProductHint,
        mainSellingPoints: options.mainSellingPoints,
        mainOutputRatio: options.ratios.main_images,
        mainCombinedPrompt: options.mainCombinedPrompt,
        mainSchemePrompts: options.mainSchemePrompts,
      }),
      white: whenEnabled('white_bg', { whiteProductType: options.whiteProductType }),
      detail: whenEnabled('detail_images', {
        detailPromptMode: options.detailPromptMode,
        detailProductHint: options.detailProductHint,
        detailOutputRatio: options.ratios.detail_images,
        packageDetailCount: options.detailCount,
        detailManualPrompts: options.detailPrompts.slice(0, options.detailCount),
      }),
      sku: whenEnabled('sku_images', {
        effectiveSkuQuantities: effectiveSkuSizes(options),
        skuTemplateId: options.skuStyle,
        // Without them the choice is closed.
        skuReferenceMode: references.length > 0 ? options.skuReferenceMode : firstPackageOptions.skuReferenceMode,
        skuAspectRatio: options.ratios.sku_images,
        references: references.map(fileFields),
      }),
    }),
  );
}

/** Those of this very package. */
export function requestsOfPackage(
  order: PackageOrder,
  businessMode: BusinessMode,
  requests: readonly PendingImageRequest[],
): PendingImageRequest[] {
  // Signed once for the whole list. Requests without details have undefined here, which equals no
  // signature.
  const signature = packageRequestSignature(order, businessMode);
  return requests.filter(({ details }) => details?.packageDraftKey === signature);
}

/** The length of the text and two hashes of it. */
export function textSignature(text: string): string {
  // Both hashes start from fixed values, and the empty text returns just these: 811c9dc5 and 1505
  // in hex.
  let fnv = 2_166_136_261;
  let djb = 5_381;
  for (let index = 0; index < text.length; index++) {
    // UTF-16 units, not bytes; the length below counts the same units.
    const unit = text.charCodeAt(index);
    fnv = Math.imul(fnv ^ unit, 16_777_619);
    // For 'a', 5381 × 33 = 177573, and XOR with 97 gives 2b5c4 in hex. Math.imul keeps 32 bits
    // where a plain product would lose its low digits.
    djb = Math.imul(djb, 33) ^ unit;
  }
  // Math.imul and ^ give signed numbers; >>> 0 makes them unsigned, so no minus sign gets into the
  // text.
  const hex = (hash: number) => (hash >>> 0).toString(16);
  return `v1:${text.length}:${hex(fnv)}:${hex(djb)}`;
}
