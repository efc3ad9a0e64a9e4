import type { BusinessMode } from '../../core/base/business-mode.ts';
import { detailCollagePrompt } from '../../core/contracts/collage-prompts/detail.ts';
import { productMainCollagePrompt } from '../../core/contracts/collage-prompts/product-main.ts';
import {
  detailAddition,
  detailManualPrompts,
  mainAdditions,
  mainManualPrompts,
  type PackageOptions,
} from './package-options.ts';

/** How phones, messengers and the clipboard begin the name of a photo. */
const deviceWords = [
  ...['img', 'img_e', 'dsc', 'pxl', 'image', 'photo', 'pasted-image', 'screenshot', '截屏', '屏幕截图', 'mmexport'],
  ...['wx_camera', '微信图片', '微信截图', '企业微信截图', 'wechat image', 'whatsapp image', 'qq图片', 'qq截图'],
].join('|');

/** Some begin with the time. No other words follow, but in copies. */
const deviceName = new RegExp(`^(?:${deviceWords}|(?:qq)?20\\d{6}[_-]\\d{6})(?:\\P{L}|wa|at|副本)*$`, 'iu');

/** What a step is told about a product: its own name, if it has one, and what the seller adds for all of them. */
export function productHint(addition: string, productName: string): string {
  const added = addition.trim();
  const isNamed = added === '' || !deviceName.test(productName);
  return [isNamed && productName, added].filter(Boolean).join('；');
}

export function mainPrompt(
  options: PackageOptions,
  productName: string,
  businessMode: BusinessMode,
  motherPixelSize?: string,
): string {
  const { hint, sellingPoints } = mainAdditions(options);
  return productMainCollagePrompt({
    productHint: productHint(hint, productName),
    sellingPoints,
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
    productHint: productHint(detailAddition(options), productName),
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
