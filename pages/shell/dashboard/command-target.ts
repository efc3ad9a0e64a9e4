import type { PageId } from '../../core/base/page-id.ts';
import type { PageInputs } from '../navigation/page-inputs.ts';

/** The first rule that a wish fits decides: 白底图片 is about pictures, 做口播视频 about a script. */
const rules: readonly (readonly [words: RegExp, page: PageId])[] = [
  [/主图|商品图|图片/, 'multi_image'],
  [/白底/, 'white'],
  [/sku|规格/i, 'sku_image'],
  [/口播|脚本|小红书|笔记|文案|配文|探店/, 'content_agent'],
  [/暗水印|隐水印/, 'hidden_watermark_remove'],
  [/去水印/, 'watermark_remove'],
  [/视频|动作/, 'video'],
  [/资产|素材库/, 'asset_library'],
];

/** The page for what the seller wants to do; undefined when nothing was typed. */
export function dashboardCommandTarget(text: string, pageCalled: PageInputs['pageCalled']): PageId | undefined {
  const wish = text.trim();
  if (!wish) return undefined;
  return rules.find(([words]) => words.test(wish))?.[1] ?? pageCalled(wish) ?? 'task_center';
}
