/**
 * Every page there is or was. The ids lie in stored tasks, drafts and folders, and the service names pages by them, so none
 * of them may change.
 */
const pageIds = [
  'dashboard',
  'canvas',
  'ai_agent_workflow',
  'ai_director',
  'multi_image',
  'pose_generation',
  'ecommerce_set_designer',
  'white',
  'sku_image',
  'buyer_show',
  'pose_studio',
  'outfit_batch',
  'video',
  'motion_transfer',
  'video_upscale',
  'video_subtitle_erase',
  'video_tools',
  'video_replace_person',
  'digital_human',
  'watermark_remove',
  'hidden_watermark_remove',
  'xiaohongshu_note',
  'douyin_post',
  'product_package',
  'buyer_show_batch',
  'dou_shop_collector',
  'asset_library',
  'style_library',
  'templates',
  'task_center',
  'history',
  'account',
  'points',
  'recharge',
  'tickets',
  'videoBatch',
  'product',
  'product_main_ai',
  'detail',
  'poster',
  'content_agent',
  'hot_clone',
  'video_replace_face',
  'video_replace_product',
  'batch',
  'usage',
  'guide',
  'version',
  'settings',
] as const;

export type PageId = (typeof pageIds)[number];

const known: ReadonlySet<string> = new Set(pageIds);

/** For ids that come from stored records and from outside. */
export const isPageId = (id: string): id is PageId => known.has(id);
