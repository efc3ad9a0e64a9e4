/*
 * Translates between pages, the labels shown for them and the texts stored with tasks and
 * templates. A stored text is matched against ordered rules to find its page, and the page then
 * gives the label for the business mode. Templates go the other way, from a saved label and group
 * back to a page, so a changed label must still be understood by the template rules or by the
 * group.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { PageId } from '../../core/base/page-id.ts';
import { pageFacts } from '../../core/tasks/page-facts.ts';
import type { TemplateRecord } from './template-record.ts';

/**
 * The domestic label comes first, the cross-border one second; the index in
 * workspaceLabelForTemplate relies on this order.
 */
const mainImageLabels = ['四图生成', '跨境主图'] as const;

export function workspaceLabelForTemplate(page: string, businessMode: BusinessMode): string {
  return (pageFacts(page).workspace ?? mainImageLabels)[businessMode === 'crossBorder' ? 1 : 0];
}

type PageRule = readonly [words: RegExp, page: PageId];
/**
 * The expressions must stay without the g flag: test() would then go on from its last match and
 * answer differently for the same text.
 */
const firstPage = (text: string, rules: readonly PageRule[]) => rules.find(([words]) => words.test(text))?.[1];

/** Workspaces come as ids of this and older clients, as names of routes and as labels. The first rule wins. */
const workspaceRules: readonly PageRule[] = [
  [/ecommerce_set|电商套图设计器|主图\/商详设计|商品套图/, 'ecommerce_set_designer'],
  [/product_main|^product$|主图/, 'product'],
  [/detail|详情/, 'detail'],
  [/white|白底/, 'white'],
  [/poster|单图|海报/, 'poster'],
  [/multi_image|多图/, 'multi_image'],
  [/^(?=.*(?:buyer|买家秀)).*(?:batch|批量)/s, 'buyer_show_batch'],
  [/buyer|买家秀/, 'buyer_show'],
  [/xiaohongshu|小红书/, 'xiaohongshu_note'],
  [/douyin|抖音/, 'douyin_post'],
  [/clone|复刻|爆款/, 'hot_clone'],
  [/video|视频/, 'video'],
  [/batch|批量/, 'batch'],
];

/** The label of whatever names a workspace. Texts that no rule knows are shown as they are. */
export function displayWorkspaceLabel(workspace: string, businessMode: BusinessMode): string {
  const text = workspace.trim();
  if (!text) return '生成任务';
  // Runs of blanks and hyphens become one underscore, so "Product-Main" turns into "product_main"
  // and meets the rule for ids.
  const page = firstPage(text.toLowerCase().replace(/[\s-]+/g, '_'), workspaceRules);
  return page ? workspaceLabelForTemplate(page, businessMode) : text;
}

/**
 * Pages without a group of their own, such as white and poster, share "main".
 */
export function templateGroupForPage(page: string): string {
  if (page === 'videoBatch') return 'video';
  return ['detail', 'video', 'buyer_show', 'hot_clone'].includes(page) ? page : 'main';
}

const templateRules: readonly PageRule[] = [
  [/白底|white/, 'white'],
  [/小红书/, 'xiaohongshu_note'],
  [/抖音/, 'douyin_post'],
  [/复刻|爆款|clone/, 'hot_clone'],
  [/买家秀|buyer/, 'buyer_show'],
  [/海报|单图|图片生成|poster/, 'poster'],
];

/** The page whose lists show the template. */
export function pageForTemplate({ workspace, group }: Pick<TemplateRecord, 'workspace' | 'group'>): string {
  // Words in the label win over the group. "四图生成" meets no rule, so with the group "main" it ends
  // at "product".
  const page = firstPage(workspace.toLowerCase(), templateRules);
  return page ?? (group === 'detail' || group === 'video' ? group : 'product');
}
