/**
 * Holds fixed lists of choices: ratios and platforms are bare texts, the others pair a `value` for
 * the program with a `label` to read. `readonly` binds the type checker only; nothing freezes the
 * arrays, and all importers share them.
 */
export interface Option {
  value: string;
  label: string;
  note?: string;
}

export const ratioOptions: readonly string[] = ['9:16', '16:9', '1:1', '2:3', '3:2'];

/**
 * One object stands in both model lists, so a change to it shows in both.
 */
const ombrix20: Option = { label: 'Ombrix2.0', note: '速度较快', value: 'image_nanoBanana2' };

export const baseImageModelOptions: readonly Option[] = [
  ombrix20,
  { label: 'Ombrix3.0', note: '质量优先', value: 'image_gpt' },
];

export const productImageModelOptions: readonly Option[] = [ombrix20];

/** What a main account can grant to a sub-account. */
export const subaccountPermissionOptions: readonly Option[] = [
  { value: 'product_main', label: '四图生成' },
  { value: 'white_bg', label: '白底图' },
  { value: 'buyer_show', label: '买家秀生成' },
  { value: 'video', label: '视频生成' },
  { value: 'batch', label: '批量任务' },
  { value: 'history', label: '历史结果' },
  { value: 'templates', label: '模板库' },
];

export const crossPlatforms: readonly string[] = [
  'Amazon',
  'Shopify',
  'TikTok Shop',
  'Shopee',
  'Lazada',
  'eBay',
  'Etsy',
  'Temu',
  'AliExpress',
  '独立站',
];

/**
 * Each value is a language's own name except the last: 自定义 names none, so code that uses the value
 * as a language has to treat it apart.
 */
export const crossLanguageOptions: readonly Option[] = [
  { value: 'English', label: '英语' },
  { value: 'Español', label: '西班牙语' },
  { value: 'Français', label: '法语' },
  { value: 'Deutsch', label: '德语' },
  { value: 'Italiano', label: '意大利语' },
  { value: 'Português', label: '葡萄牙语' },
  { value: '日本語', label: '日语' },
  { value: '한국어', label: '韩语' },
  { value: 'العربية', label: '阿拉伯语' },
  { value: 'ภาษาไทย', label: '泰语' },
  { value: '自定义', label: '自定义' },
];
