/*
 * Holds the standing requirements for the prompts of a set and lays the page's own values over
 * them, field by field. A caller may pass nothing, a part or something that is no record, and
 * still gets a complete set. The list reader is exported and serves any list of texts with a
 * fallback.
 */
import { recordOrEmpty, scalarText } from '../../base/reply-readers.ts';

/** What the service's writer has to put into each prompt of a set, and what it has to keep out. */
export interface EcommerceSetPromptQuality {
  ratio_rule: string;
  /**
   * This and the policy below are constants of the contract: the builder writes them without
   * looking at the given value.
   */
  no_length_limit: true;
  prompt_length_policy: 'no_fixed_limit';
  /**
   * A given list replaces the default one and isn't merged with it: a page that sends one
   * forbidden word drops the twelve defaults.
   */
  forbidden_in_prompt: readonly string[];
  required_visual_details: readonly string[];
  required_prompt_sections: readonly string[];
  detail_rule: string;
  reject_if_missing: readonly string[];
}

/**
 * The lists in here are handed out as they are, not copied, whenever a fallback applies. Changing
 * a returned list would change the defaults for later calls, which is why the types are readonly.
 */
const defaults: EcommerceSetPromptQuality = {
  ratio_rule: '比例只允许出现在 ratio 字段，prompt 正文不得出现 1:1、4:3、3:4、4:5、9:16、16:9 或画布比例说明。',
  no_length_limit: true,
  prompt_length_policy: 'no_fixed_limit',
  forbidden_in_prompt: [
    '1:1',
    '4:3',
    '3:4',
    '4:5',
    '9:16',
    '16:9',
    '画布比例',
    '图片比例',
    '输出比例',
    '尺寸',
    '竖版比例',
    '横版比例',
  ],
  required_visual_details: [
    '主体摆放',
    '画面构图',
    '拍摄角度/机位',
    '景别',
    '焦段/透视',
    '主体占比',
    '前景/中景/背景',
    '主光/辅光/轮廓光',
    '阴影方向',
    '背景层次',
    '道具关系',
    '材质质感',
    '色彩关系',
    '文字区域',
    '留白比例',
    '视觉动线',
  ],
  required_prompt_sections: [
    '商品主体保真',
    '构图与机位',
    '光线与色彩',
    '场景/道具/背景',
    '材质和细节表现',
    '文字版式与留白',
    '电商转化目标',
  ],
  detail_rule:
    'prompt 不限制固定字数。不能只写形容词或短句，必须把商品放在哪、占画面多少、从什么角度拍、用什么光、背景和道具怎么组织、文字留白在哪里、用户视线如何移动写清楚。',
  reject_if_missing: ['构图', '光线', '机位', '主体占比', '文字区域', '材质', '背景层次'],
};

/** The given requirements; whatever is missing or empty has its default. */
export function ecommerceSetPromptQuality(value?: unknown): EcommerceSetPromptQuality {
  // Lets the call without an argument take the same path as a partial one.
  const given = recordOrEmpty(value);
  return {
    ratio_rule: scalarText(given.ratio_rule) || defaults.ratio_rule,
    no_length_limit: true,
    prompt_length_policy: 'no_fixed_limit',
    forbidden_in_prompt: nonEmptyTextList(given.forbidden_in_prompt, defaults.forbidden_in_prompt),
    required_visual_details: nonEmptyTextList(given.required_visual_details, defaults.required_visual_details),
    required_prompt_sections: nonEmptyTextList(given.required_prompt_sections, defaults.required_prompt_sections),
    detail_rule: scalarText(given.detail_rule) || defaults.detail_rule,
    reject_if_missing: nonEmptyTextList(given.reject_if_missing, defaults.reject_if_missing),
  };
}

/** The trimmed texts of a list, or the fallback when nothing is left. */
export function nonEmptyTextList(value: unknown, fallback: readonly string[]): readonly string[] {
  // An empty entry doesn't count: a list of "构图" and a blank gives "构图" alone, and a list of
  // blanks gives the fallback. So does a single text that isn't in a list.
  const texts = Array.isArray(value) ? value.map(scalarText).filter(Boolean) : [];
  return texts.length > 0 ? texts : fallback;
}
