/*
 * Holds the menu of each business mode as a table and derives from it which pages can be opened at
 * all. The sets are computed once, when the module loads, so the table has to stand above them.
 * The navigation state reads them to refuse unknown pages and to send a page of the domestic menu
 * alone to the domestic side. A page that is taken out of both menus can therefore no longer be
 * opened, unless it is among those added to knownPages by hand.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { isPageId, type PageId } from '../../core/base/page-id.ts';

interface NavigationGroup {
  title: string;
  pages: readonly PageId[];
}

/**
 * Listing a page here also decides its mode. With task_center in the domestic table alone, opening
 * it from crossBorder without a named mode switches to domestic; videoBatch stands in the
 * crossBorder table alone, yet opens in whichever mode is present.
 */
export const navigationGroups: Readonly<Record<BusinessMode, readonly NavigationGroup[]>> = {
  domestic: [
    { title: '工作台', pages: ['dashboard', 'canvas', 'ai_agent_workflow', 'ai_director'] },
    {
      title: '图片创作',
      pages: [
        'multi_image',
        'pose_generation',
        'ecommerce_set_designer',
        'white',
        'sku_image',
        'buyer_show',
        'pose_studio',
        'outfit_batch',
      ],
    },
    {
      title: '视频创作',
      pages: [
        'video',
        'motion_transfer',
        'video_upscale',
        'video_subtitle_erase',
        'video_tools',
        'video_replace_person',
        'digital_human',
        'watermark_remove',
        'hidden_watermark_remove',
      ],
    },
    { title: '文案脚本', pages: ['xiaohongshu_note', 'douyin_post', 'content_agent'] },
    { title: '商品素材包', pages: ['product_package', 'buyer_show_batch'] },
    { title: '上架助手', pages: ['dou_shop_collector'] },
    { title: '素材库', pages: ['asset_library', 'style_library', 'templates'] },
    { title: '任务记录', pages: ['task_center', 'history'] },
    { title: '充值中心', pages: ['account', 'points', 'recharge', 'tickets'] },
  ],
  crossBorder: [
    { title: '工作台', pages: ['canvas', 'ai_agent_workflow'] },
    {
      title: '图片创作',
      pages: ['multi_image', 'pose_generation', 'white', 'sku_image', 'buyer_show', 'outfit_batch'],
    },
    {
      title: '视频创作',
      pages: [
        'video',
        'motion_transfer',
        'video_upscale',
        'video_subtitle_erase',
        'video_tools',
        'video_replace_person',
      ],
    },
    { title: '批量创作', pages: ['buyer_show_batch', 'videoBatch'] },
    { title: '素材库', pages: ['asset_library', 'templates'] },
    { title: '实用工具', pages: ['watermark_remove'] },
    { title: '任务记录', pages: ['history'] },
    { title: '充值中心', pages: ['account', 'points', 'recharge', 'tickets'] },
  ],
};

/**
 * Spread first into the names of both modes, so that a name given there for the same page would
 * win.
 */
const accountEntries = { account: '子账号管理', recharge: '充值', tickets: '工单' };

/** Entries that are called otherwise than their pages. */
export const entryNames: Readonly<Record<BusinessMode, Partial<Record<PageId, string>>>> = {
  domestic: { ...accountEntries, dashboard: '工作台首页', dou_shop_collector: '爆款采集', history: '历史记录' },
  crossBorder: { ...accountEntries, asset_library: '本机共用素材' },
};

const pagesOf = (mode: BusinessMode) => new Set(navigationGroups[mode].flatMap(({ pages }) => pages));

export const domesticNavPages: ReadonlySet<PageId> = pagesOf('domestic');
export const crossNavPages: ReadonlySet<PageId> = pagesOf('crossBorder');

/** Nothing else can be opened, whoever names it. */
export const knownPages: ReadonlySet<PageId> = new Set([
  ...domesticNavPages,
  ...crossNavPages,
  'guide',
  'batch',
  'hot_clone',
  'usage',
]);

/** For names that come from outside: '' when there is no such page. */
export function navigablePage(id: string): PageId | '' {
  // Both checks are needed: product is a page id by type but is in no menu, so it comes back as
  // ''.
  return isPageId(id) && knownPages.has(id) ? id : '';
}

/**
 * The crossBorder menu has no dashboard, so that mode starts with multi_image. A mode change shows
 * this page without asking knownPages, so whatever is returned here has to be a page that can be
 * opened.
 */
export function defaultPageForMode(mode: BusinessMode): PageId {
  return mode === 'domestic' ? 'dashboard' : 'multi_image';
}
