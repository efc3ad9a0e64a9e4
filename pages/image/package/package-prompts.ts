import type { BusinessMode } from '../../core/base/business-mode.ts';
import { detailCollagePrompt } from '../../core/contracts/collage-prompts/detail.ts';
import { productMainCollagePrompt } from '../../core/contracts/collage-prompts/product-main.ts';
import { detailManualPrompts, mainManualPrompts, type PackageOptions, withSentWords } from './package-options.ts';

/** How phones, cameras, messengers and the clipboard begin the name of a photo. Some begin with the time, or have a code. */
const deviceBeginnings = [
  ...['(?:mv)?img(?:_e)?', 'dsc[fn]?', 'pxl', 'image', 'photo', 'pasted-image', 'wx_camera', 'mmexport[0-9a-f]*'],
  ...['screen ?shot', '截屏', '屏幕截图', '屏幕快照', '(?:企业)?微信截图', '微信图片(?:编辑)?', 'qq图片', 'qq截图'],
  ...['wechatimg', '(?:wechat|weixin|whatsapp) image', '20\\d{6}_\\d{6}', 'qq20\\d{6}-\\d{6}', '[0-9a-f-]{32,36}'],
].join('|');

/** No other words follow but these: of times, of copies, and the app that was on the screen. */
const deviceWords = 'wa|at|am|pm|上午|下午|hdr|copy|拷贝|的?副本|_com\\..*';

const deviceName = new RegExp(`^(?:${deviceBeginnings})(?:\\P{L}|${deviceWords})*$`, 'iu');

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
  const { mainProductHint, mainSellingPoints } = withSentWords(options);
  return productMainCollagePrompt({
    productHint: productHint(mainProductHint, productName),
    sellingPoints: mainSellingPoints.trim(),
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
    productHint: productHint(withSentWords(options).detailProductHint, productName),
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
