import type { BusinessMode } from '../../core/base/business-mode.ts';
import { detailCollagePrompt } from '../../core/contracts/collage-prompts/detail.ts';
import { productMainCollagePrompt } from '../../core/contracts/collage-prompts/product-main.ts';
import { detailManualPrompts, mainManualPrompts, type PackageOptions } from './package-options.ts';

/** What a step is told about a product: what the seller says for all of them, else the product's own name. */
export const productHint = (hint: string, productName: string): string => hint.trim() || productName;

export function mainPrompt(
  options: PackageOptions,
  productName: string,
  businessMode: BusinessMode,
  motherPixelSize?: string,
): string {
  return productMainCollagePrompt({
    productHint: productHint(options.mainProductHint, productName),
    sellingPoints: options.mainSellingPoints.trim(),
    outputRatio: options.ratios.main_images,
    businessMode,
    promptMode: options.mainPromptMode,
    manualPrompts: mainManualPrompts(options),
    ...(motherPixelSize && { motherPixelSize }),
  });
}

export function whitePrompt(options: PackageOptions, productName: string): string {
  const product = productHint(options.whiteProductType, productName);
  return `将参考商品整理为干净纯白背景商品图。商品名称或类型：${product}。保持商品颜色、形状、材质和结构细节，不添加其他商品、文案、边框或水印。`;
}

export function detailPrompt(options: PackageOptions, productName: string, businessMode: BusinessMode): string {
  return detailCollagePrompt({
    productHint: productHint(options.detailProductHint, productName),
    detailCount: options.detailCount,
    outputRatio: options.ratios.detail_images,
    businessMode,
    // All pages are on one sheet, and most fields may be empty.
    manualPrompts: detailManualPrompts(options).map(
      (prompt, index) => prompt.trim() && `详情页方案${index + 1}：${prompt.trim()}`,
    ),
  });
}

/** The packs have none. */
export const promptOfStep = { main_images: mainPrompt, white_bg: whitePrompt, detail_images: detailPrompt };
