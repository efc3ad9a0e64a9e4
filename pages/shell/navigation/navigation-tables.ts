import type { BusinessMode } from '../../core/base/business-mode.ts';
import { isPageId, type PageId } from '../../core/base/page-id.ts';

interface NavigationItem {
  key: PageId;
  label: string;
  /** Opens the page in this mode, and marks the entry only there. */
  businessMode?: BusinessMode;
}

export interface NavigationGroup {
  title: string;
  items: readonly NavigationItem[];
}

export const domesticNav: readonly NavigationGroup[] = [
  {
    title: '工作台',
    items: [
      { key: 'dashboard', label: '工作台首页' },
      { key: 'canvas', label: '创作画布' },
      { key: 'ai_agent_workflow', label: 'Ombrix Agent' },
      { key: 'ai_director', label: 'Ombrix编导台' },
    ],
  },
  {
    title: '图片创作',
    items: [
      { key: 'multi_image', label: '图片生成' },
      { key: 'pose_generation', label: '姿势参考生图' },
      { key: 'ecommerce_set_designer', label: '商品套图' },
      { key: 'white', label: '白底图' },
      { key: 'sku_image', label: 'SKU 图片生成' },
      { key: 'buyer_show', label: '买家秀生成' },
      { key: 'pose_studio', label: '模特换姿' },
      { key: 'outfit_batch', label: '批量换装' },
    ],
  },
  {
    title: '视频创作',
    items: [
      { key: 'video', label: '视频生成' },
      { key: 'motion_transfer', label: '动作迁移' },
      { key: 'video_upscale', label: '视频高清' },
      { key: 'video_subtitle_erase', label: '字幕擦除' },
      { key: 'video_tools', label: '视频处理' },
      { key: 'video_replace_person', label: '视频换人' },
      { key: 'digital_human', label: '数字人口播' },
      { key: 'watermark_remove', label: '视频去水印' },
      { key: 'hidden_watermark_remove', label: '暗水印去除' },
    ],
  },
  {
    title: '文案脚本',
    items: [
      { key: 'xiaohongshu_note', label: '小红书笔记生成' },
      { key: 'douyin_post', label: '抖音图文生成' },
      { key: 'content_agent', label: '文案脚本' },
    ],
  },
  {
    title: '商品素材包',
    items: [
      { key: 'product_package', label: '一键商品素材包' },
      { key: 'buyer_show_batch', label: '买家秀批量', businessMode: 'domestic' },
    ],
  },
  {
    title: '上架助手',
    items: [{ key: 'dou_shop_collector', label: '爆款采集', businessMode: 'domestic' }],
  },
  {
    title: '素材库',
    items: [
      { key: 'asset_library', label: '资产库' },
      { key: 'style_library', label: '风格库' },
      { key: 'templates', label: '模板库' },
    ],
  },
  {
    title: '任务记录',
    items: [
      { key: 'task_center', label: '统一任务队列' },
      { key: 'history', label: '历史记录' },
    ],
  },
  {
    title: '充值中心',
    items: [
      { key: 'account', label: '子账号管理' },
      { key: 'points', label: '账号点数' },
      { key: 'recharge', label: '充值' },
      { key: 'tickets', label: '工单' },
    ],
  },
];

/** Every entry stays in its own mode. */
export const crossNav: readonly NavigationGroup[] = inMode('crossBorder', [
  {
    title: '工作台',
    items: [
      { key: 'canvas', label: '创作画布' },
      { key: 'ai_agent_workflow', label: 'Ombrix Agent' },
    ],
  },
  {
    title: '图片创作',
    items: [
      { key: 'multi_image', label: '图片生成' },
      { key: 'pose_generation', label: '姿势参考生图' },
      { key: 'white', label: '白底图' },
      { key: 'sku_image', label: 'SKU 图片生成' },
      { key: 'buyer_show', label: '买家秀生成' },
      { key: 'outfit_batch', label: '批量换装' },
    ],
  },
  {
    title: '视频创作',
    items: [
      { key: 'video', label: '跨境视频' },
      { key: 'motion_transfer', label: '动作迁移' },
      { key: 'video_upscale', label: '视频高清' },
      { key: 'video_subtitle_erase', label: '字幕擦除' },
      { key: 'video_tools', label: '视频处理' },
      { key: 'video_replace_person', label: '视频换人' },
    ],
  },
  {
    title: '批量创作',
    items: [
      { key: 'buyer_show_batch', label: '买家秀批量' },
      { key: 'videoBatch', label: '跨境视频批量' },
    ],
  },
  {
    title: '素材库',
    items: [
      { key: 'asset_library', label: '本机共用素材' },
      { key: 'templates', label: '跨境模板' },
    ],
  },
  {
    title: '实用工具',
    items: [{ key: 'watermark_remove', label: '视频链接下载' }],
  },
  {
    title: '任务记录',
    items: [{ key: 'history', label: '跨境历史' }],
  },
  {
    title: '充值中心',
    items: [
      { key: 'account', label: '子账号管理' },
      { key: 'points', label: '账号点数' },
      { key: 'recharge', label: '充值' },
      { key: 'tickets', label: '工单' },
    ],
  },
]);

function inMode(businessMode: BusinessMode, groups: readonly NavigationGroup[]): NavigationGroup[] {
  return groups.map(({ title, items }) => ({ title, items: items.map((item) => ({ ...item, businessMode })) }));
}

const pagesOf = (groups: readonly NavigationGroup[]) => groups.flatMap(({ items }) => items.map(({ key }) => key));

export const domesticNavPages: ReadonlySet<PageId> = new Set(pagesOf(domesticNav));
export const crossNavPages: ReadonlySet<PageId> = new Set(pagesOf(crossNav));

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
  return isPageId(id) && knownPages.has(id) ? id : '';
}

export function defaultPageForMode(mode: BusinessMode): PageId {
  return mode === 'domestic' ? 'dashboard' : 'multi_image';
}
