/*
 * Decides which fields the workspace form shows, with their options and starting values. Page and
 * mode choose the basic list, the model supplies ratios, durations or the starting tier, and names
 * are given last, once the order is settled. The lists hold plain data; rendering and drafts rely
 * on the names and labels made here.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { crossLanguageOptions, crossPlatforms } from '../../core/base/option-lists.ts';
import {
  defaultVideoDuration,
  isSelectableVideoModel,
  videoDurationOptionsForModel,
  videoRatioOptionsForModel,
} from '../../core/base/video-options.ts';
import type { Choices } from '../../ui/index.ts';
import {
  allRatioOptions,
  brandRatioOptions,
  defaultPosterRatio,
  defaultResolution,
  posterRatioOptions,
  productRatioOptions,
} from '../prompts/model-choices.ts';

/** A free text, or one of the options when there are any. */
export interface ParameterField {
  name: string;
  /**
   * More than display: it becomes part of a generated name, and the form looks up values and picks
   * the kind of text entry by it.
   */
  label: string;
  /** Where the field starts. */
  value: string;
  placeholder?: string;
  /**
   * Left out for free text and for the tier field.
   */
  options?: Choices<string>;
  /** Chosen among the tiers of image models. */
  isResolution?: boolean;
}

type UnnamedField = Omit<ParameterField, 'name'> & { name?: string };

const text = (label: string, placeholder: string, name?: string): UnnamedField => ({
  label,
  name,
  placeholder,
  value: '',
});

const select = (label: string, options: Choices<string>, value: string): UnnamedField => ({ label, options, value });

/** What the product and detail workspace asks for, from top to bottom. */
export function parameterFields(
  page: string,
  businessMode: BusinessMode,
  imageModel: string,
  videoModel: string,
): ParameterField[] {
  const fields = page === 'video' ? videoFields(videoModel) : imageFields(page, businessMode, imageModel);
  // The place counts fields with a name of their own too. Putting a field in front of others
  // renames those behind it, and drafts saved under the old names no longer match.
  return fields.map((field, place) => ({ ...field, name: field.name ?? `param_${place}_${field.label}` }));
}

function videoFields(model: string): UnnamedField[] {
  const fields = [
    text('视频主题', '填写视频主题', 'prompt_video_theme'),
    text('动作描述', '填写动作、镜头、节奏和商品展示方式', 'prompt_video_action'),
  ];
  // Such a model gets no ratio or duration to choose, only the two texts.
  if (!isSelectableVideoModel(model)) return fields;
  return [
    ...fields,
    select('画面比例', videoRatioOptionsForModel(model), '9:16'),
    select('视频时长', videoDurationOptionsForModel(model), defaultVideoDuration(model)),
  ];
}

function imageFields(page: string, businessMode: BusinessMode, model: string): UnnamedField[] {
  const isCrossBorder = businessMode === 'crossBorder';
  // Copied because the pushes below would otherwise lengthen the shared list with every call.
  const fields = [...(isCrossBorder ? crossBorderFields : domesticFields)];
  if (isCrossBorder && page === 'product') {
    // Its fixed name replaces the param_10_输出比例 that its place would give.
    fields.push({ ...select('输出比例', ['1:1', '3:4'], '1:1'), name: 'param_cross_product_ratio_输出比例' });
  } else if (!isCrossBorder || page === 'detail' || page === 'poster') {
    // Cross-border pages other than product, detail and poster get no ratio at all.
    fields.push(select('输出比例', ratioOptions(page, isCrossBorder, model), defaultRatio(page, isCrossBorder, model)));
  }
  if (page === 'poster') fields.push({ label: '分辨率', value: defaultResolution(model), isResolution: true });
  return fields;
}

function ratioOptions(page: string, isCrossBorder: boolean, model: string): readonly string[] {
  // Comes first because the detail page has the same two ratios in both modes and with every
  // model.
  if (page === 'detail') return ['3:4', '9:16'];
  if (isCrossBorder) return posterRatioOptions(model);
  // Undefined for a model without an entry, which leads to the general list for the page.
  const brand = page === 'product' || page === 'poster' ? brandRatioOptions[model] : undefined;
  return brand ?? (page === 'product' ? productRatioOptions : allRatioOptions);
}

/**
 * Must name a ratio that ratioOptions returns for the same arguments, or the select starts with a
 * value it doesn't list.
 */
function defaultRatio(page: string, isCrossBorder: boolean, model: string): string {
  if (page === 'detail') return '3:4';
  return isCrossBorder ? defaultPosterRatio(model) : '1:1';
}

/**
 * The ratio follows at place 2 and, on the poster page, the tier at place 3.
 */
const domesticFields: readonly UnnamedField[] = [
  select('背景风格', ['不指定', '白色棚拍', '生活场景'], '不指定'),
  select('构图方式', ['居中主体', '轻微俯视', '近景展示'], '居中主体'),
];

/**
 * Ten fields, so a ratio added behind them gets place 10 and the poster's tier place 11.
 */
const crossBorderFields: readonly UnnamedField[] = [
  text('商品名称', '填写商品名称'),
  text('核心卖点', '填写核心卖点；不填则由服务端根据商品名称补充方向'),
  text('自定义提示词', '选择自己填写提示词时，在这里填写完整生成要求'),
  select('匹配模式', ['系统智能匹配', '自己填写提示词', '读取跨境模板'], '系统智能匹配'),
  select('目标平台', crossPlatforms, 'Amazon'),
  select(
    '目标市场',
    ['美国', '英国', '德国', '法国', '西班牙', '意大利', '日本', '韩国', '中东', '东南亚', '拉美'],
    '美国',
  ),
  select('目标语言', crossLanguageOptions, 'English'),
  select('文案本地化', ['直译', '本地化改写', '营销强化', '简洁平台风', '高端品牌风'], '本地化改写'),
  select('单位制', ['自动', '公制', '英制'], '自动'),
  select('货币', ['自动', 'USD', 'EUR', 'GBP', 'JPY', 'KRW', 'CNY'], '自动'),
];
