/*
 * Writes the text that orders a 2×2 picture of buyer photos. Inputs are first reduced to texts
 * with defaults, then put into fixed lines, followed by the user's wishes and the rules about the
 * person shown. The order of the lines matters to the tests, which pick some of them by position.
 * Nothing is refused: a call without inputs still gives a complete order.
 */
import { businessModeWireName } from '../../base/business-mode.ts';
import { scalarText } from '../../base/reply-readers.ts';
import { sizeSentence } from './size-sentences.ts';

interface BuyerShowCollageInputs {
  productName?: string;
  category?: string;
  /** The ratio of one tile. */
  outputRatio?: string;
  scene?: string;
  userRequirements?: string;
  businessMode?: string;
  platform?: string;
  language?: string;
  /** People are shown unless this is false. */
  requirePerson?: boolean;
  hasBuyerReference?: boolean;
  /** Asks for another person than the one on the buyer reference. */
  regenerateModel?: boolean;
}

/** The order for one image with four photos of the same buyer, which the client cuts apart. */
export function buyerShowCollagePrompt(inputs: BuyerShowCollageInputs = {}): string {
  // Blank parts drop out before joining: 水杯 and 家居 give `水杯 / 家居`, one alone stands without a
  // slash, and none gives 商品.
  const product = [inputs.productName, inputs.category].map(scalarText).filter(Boolean).join(' / ') || '商品';
  const ratio = scalarText(inputs.outputRatio) || '3:4';
  // Both texts share one block; when both are blank, its heading is left out as well.
  const requirements = [inputs.scene, inputs.userRequirements].map(scalarText).filter(Boolean).join('\n');
  const market = collageMarketLabel(inputs.businessMode, inputs.platform);
  const language = collageCopyLanguage(inputs.businessMode, inputs.language);
  return [
    '请根据上传的商品图生成一张买家秀母图，只能生成一张 2×2 母图，不要生成单张图片。',
    `商品名称 / 类型：${product}。`,
    `母图包含一组 4 张买家秀照片，布局为 2 列 x 2 行，单格比例 ${ratio}。`,
    sizeSentence(ratio, '3:4'),
    '四个格子大小完全一致：左上、右上、左下、右下各是一张完整买家秀照片方案。',
    '整张母图必须无外边距、无内间隙、无分割线、无边框，不能出现不规则格子、拼贴边框或留白错位。',
    '每一格都要像真实用户照片：自然生活场景、随手拍质感、真实光线、不过度精修、不要官方海报感。',
    '保持上传商品的外观、结构、颜色、材质和关键细节，不要把商品改成其他品类。',
    '不要出现品牌 logo、水印、店铺名、二维码、平台 UI、促销大字或联系方式。',
    `面向${market}，文案语言：${language}。`,
    ...(requirements ? [`用户补充要求：\n${requirements}`] : []),
    ...personLines(inputs),
  ].join('\n');
}

/**
 * A named platform wins over the business mode, which only decides between the two general market
 * names.
 */
function collageMarketLabel(businessMode: unknown, platform: unknown): string {
  return scalarText(platform) || (isCrossBorder(businessMode) ? '跨境电商' : '国内电商');
}

function collageCopyLanguage(businessMode: unknown, language: unknown): string {
  return scalarText(language) || (isCrossBorder(businessMode) ? 'English' : '中文');
}

/**
 * Compares the wire name, so that `crossBorder` counts as well as `cross`.
 */
function isCrossBorder(businessMode: unknown): boolean {
  return businessModeWireName(businessMode) === 'cross';
}

function personLines(inputs: BuyerShowCollageInputs): string[] {
  if (inputs.requirePerson === false) {
    return ['本组只展示商品与自然使用环境，不生成人物或人脸；参考图仅参考场景、构图和氛围，不引用其中人物。'];
  }
  return [
    '【同组人物一致性：必须遵守】',
    '一组四张照片必须使用同一位成年模特，四格只能变化姿势、拍摄角度和生活场景，不能更换人物。',
    modelLine(inputs),
    '需要真人出镜；四格中的人脸、五官、年龄、性别、肤色、发型必须一致，不得在格间发生男女切换或身份切换。',
    '场景和用户补充要求不得改变本组唯一人物身份；每一组独立选定模特，不要求不同商品组使用同一人。',
  ];
}

/**
 * `regenerateModel` matters only with a buyer reference. Without one there is nobody to replace,
 * so the order just asks for one adult to be settled on first.
 */
function modelLine({ hasBuyerReference, regenerateModel }: BuyerShowCollageInputs): string {
  if (!hasBuyerReference) return '先确定唯一一位成年人物，再以这一人物完成本组四张照片。';
  return regenerateModel === true
    ? '换模特只表示选择另一位唯一的成年模特，整组四格共同使用这一位新模特，不是每格分别换人。'
    : '保留买家参考图中同一位成年人物作为本组唯一模特，四格都使用这一人物身份。';
}
