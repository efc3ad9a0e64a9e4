import { businessModeWireName } from '../../base/business-mode.ts';
import { scalarText } from '../../base/reply-readers.ts';
import { productMainAutoPrompt } from './product-main-auto.ts';
import { sizeSentence } from './size-sentences.ts';

interface ProductMainCollageInputs {
  productHint?: string;
  sellingPoints?: string;
  /** The ratio of one tile. */
  outputRatio?: string;
  /** Any other value puts the user's texts together in one block. */
  promptMode?: 'auto' | 'separate' | (string & {});
  manualPrompts?: readonly string[];
  /** Known where a resolution tier fixes the size of the mother image. */
  motherPixelSize?: string;
  businessMode?: string;
  platform?: string;
}

/** The order for one image with four main pictures of a product, which the client cuts apart. */
export function productMainCollagePrompt(inputs: ProductMainCollageInputs = {}): string {
  const product = scalarText(inputs.productHint) || '商品';
  const ratio = scalarText(inputs.outputRatio) || '1:1';
  const pixelSize = scalarText(inputs.motherPixelSize);
  const size = pixelSize
    ? `整张母图目标尺寸为 ${pixelSize}，客户端按 2 列 x 2 行等分裁切，保留母图实际像素，不放大为其他分辨率。`
    : sizeSentence(ratio, '1:1');
  const mode = scalarText(inputs.promptMode) || 'auto';
  if (mode === 'auto') {
    const sellingPoints = scalarText(inputs.sellingPoints) || '未填写，请根据商品图自动提炼核心卖点。';
    return productMainAutoPrompt(product, sellingPoints, ratio, size);
  }
  return [
    '请根据上传的商品图生成一张商品主图母图，只能生成一张 2×2 母图，不要生成单张主图。',
    `商品名称 / 类型：${product}。`,
    `母图包含 4 张独立主图方案，布局为 2 列 x 2 行，单格比例 ${ratio}。`,
    size,
    '四个格子大小完全一致：左上、右上、左下、右下各是一张完整主图方案。',
    '整张母图必须无外边距、无内间隙、无分割线、无边框，不能出现不规则格子、拼贴边框或留白错位。',
    '用户补充要求只用于四格主图方案内容，不允许改变 2×2 母图结构。',
    productMainMarketLine(inputs.businessMode, inputs.platform),
    '保持上传商品的结构、颜色、材质、款式和关键细节，不要把商品改成其他品类。',
    '四张主图分别采用不同电商构图、光影和场景方向，但商品主体必须清晰完整。',
    userBlock(mode, inputs.manualPrompts ?? []),
  ]
    .filter(Boolean)
    .join('\n');
}

/** Empty for a domestic product without a platform. */
function productMainMarketLine(businessMode: unknown, platform: unknown): string {
  const isCrossBorder = businessModeWireName(businessMode) === 'cross';
  const market = scalarText(platform) || (isCrossBorder ? '跨境电商' : '');
  return market && `面向${market}，按目标市场的电商主图审美设计，但不要在画面中生成文字。`;
}

function userBlock(mode: string, manualPrompts: readonly string[]): string {
  const texts = manualPrompts.map(scalarText);
  const written = texts.filter(Boolean);
  if (written.length === 0) return '';
  if (mode !== 'separate') return `用户补充要求：\n${written.join('\n\n')}`;
  const cells = ['左上', '右上', '左下', '右下'];
  const schemes = cells.map((cell, index) => `${cell}方案：${texts[index] || '根据商品图自动匹配卖点、构图和文案。'}`);
  return ['四格内容要求：', ...schemes].join('\n');
}
