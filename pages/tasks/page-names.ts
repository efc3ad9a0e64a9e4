import type { PageId } from '../core/base/page-id.ts';

/** Pages whose work the lists would otherwise call by an id, or by the name of another page. */
const namesById = {
  canvas: '创作画布',
  ai_agent_workflow: 'Ombrix Agent',
  ai_director: 'Ombrix编导台',
  pose_generation: '姿势参考生图',
  ecommerce_set_designer: '商品套图',
  sku_image: 'SKU 图片生成',
  // What the service calls it.
  image: 'SKU 图片生成',
  pose_studio: '模特换姿',
  outfit_batch: '批量换装',
  motion_transfer: '动作迁移',
  video_upscale: '视频高清',
  video_subtitle_erase: '字幕擦除',
  video_tools: '视频处理',
  video_replace_person: '视频换人',
  digital_human: '数字人口播',
  watermark_remove: '视频去水印',
  hidden_watermark_remove: '暗水印去除',
  product_package: '一键商品素材包',
  content_agent: '文案脚本',
} satisfies Partial<Record<PageId | 'image', string>>;

const names = new Map(
  Object.entries(namesById).flatMap(([id, name]) => [id, name].map((text) => [keyOfText(text), name])),
);

/** Undefined where each list has a word of its own. */
export const pageNameOf = (workspace: string): string | undefined => names.get(keyOfText(workspace));

/** Ids come with blanks, hyphens and capitals, too. */
export function keyOfText(text: string): string {
  return text
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_');
}
