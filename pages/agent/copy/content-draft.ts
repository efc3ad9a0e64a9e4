/*
 * Holds the choices of the text form and the draft it starts with. A kind ties an id to its
 * wording and to the page where the text is used, and contentKindOf finds it by that id. The draft
 * stores only the ids of kind and platform. contentPlatformOf narrows the chosen platform to the
 * two that a request can carry, so the list on offer can be longer than that.
 */
import type { PageId } from '../../core/base/page-id.ts';

/**
 * The platform here is a word such as "抖音", not an id from contentPlatformOptions. Don't compare
 * it with the platform of a draft.
 */
interface ContentKind {
  value: string;
  label: string;
  platform: string;
  note: string;
  /** Where the text is used. */
  page: PageId;
}

/**
 * Values must be unique, since the lookup takes the first match. Pages may repeat: several kinds
 * lead to the video page.
 */
export const contentKindOptions: readonly ContentKind[] = [
  {
    value: 'xiaohongshu_note',
    label: '小红书笔记',
    platform: '小红书',
    page: 'xiaohongshu_note',
    note: '种草笔记、体验文案、话题建议',
  },
  {
    value: 'douyin_image_text',
    label: '抖音图文',
    platform: '抖音',
    page: 'douyin_post',
    note: '图集标题、正文和配图建议',
  },
  {
    value: 'short_video_script',
    label: '视频脚本文案',
    platform: '通用',
    page: 'video',
    note: '镜头节奏、字幕和卖点顺序',
  },
  {
    value: 'live_selling_script',
    label: '电商口播带货脚本',
    platform: '抖音',
    page: 'video',
    note: '口播开场、痛点、转化话术',
  },
  { value: 'store_visit_script', label: '探店脚本', platform: '抖音', page: 'video', note: '探店结构、镜头和旁白' },
  {
    value: 'product_video_prompt',
    label: '商品展示视频提示词',
    platform: '视频',
    page: 'video',
    note: '可复制到视频生成页',
  },
  {
    value: 'video_reverse_prompt',
    label: '视频反推提示词',
    platform: '视频',
    page: 'video',
    note: '根据视频描述反推生成方向',
  },
  {
    value: 'marketing_caption',
    label: '营销图智能配文',
    platform: '图片',
    page: 'multi_image',
    note: '主图/海报配文与短标题',
  },
];

/**
 * The kind and platform must be values of the two option lists. The duration is text because it is
 * edited in a text field.
 */
export const defaultContentDraft = {
  kind: 'xiaohongshu_note',
  platform: 'xiaohongshu',
  productName: '',
  category: '',
  sellingPoints: '',
  targetAudience: '',
  materialBrief: '',
  requirement: '',
  tone: '专业、克制、真实',
  durationSeconds: '30',
};

export type ContentAgentDraft = typeof defaultContentDraft;

/**
 * Gives undefined for a missing or unknown id, so callers have to allow for that.
 */
export function contentKindOf(id?: string): ContentKind | undefined {
  return contentKindOptions.find(({ value }) => value === id);
}

/** The service knows two platforms. For all others it is told in words for which one it writes. */
export function contentPlatformOf({ platform }: Pick<ContentAgentDraft, 'platform'>): 'xiaohongshu' | 'douyin' {
  // "kuaishou" and "generic" both become "douyin". Whoever sends this value has to pass on the
  // real choice separately.
  return platform === 'xiaohongshu' ? 'xiaohongshu' : 'douyin';
}

export const contentPlatformOptions = [
  { value: 'xiaohongshu', label: '小红书' },
  { value: 'douyin', label: '抖音' },
  { value: 'kuaishou', label: '快手' },
  { value: 'tiktok', label: 'TikTok' },
  { value: 'taobao', label: '淘宝/天猫' },
  { value: 'generic', label: '通用' },
];
