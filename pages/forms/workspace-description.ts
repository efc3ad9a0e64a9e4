/*
 * Supplies the sentence that describes a workspace. The domestic mode looks the page up in a table
 * and has a general text for pages that are not in it. The cross-border mode does not use the
 * table: it knows one sentence for the detail page and one for the rest.
 */
import type { BusinessMode } from '../core/base/business-mode.ts';

/**
 * Partial makes a look-up possibly undefined for the type checker, so the fallback can't be
 * forgotten.
 */
const descriptions: Partial<Record<string, string>> = {
  product: '一键直出 4 张图片方案。',
  detail: '一键直出9张超高清详情页。',
  ecommerce_set_designer: '独立设计主图套图和详情页套图，逐图编辑提示词与引用图。',
  white: '生成纯白背景商品图，主体居中、边缘干净。',
  poster: '上传参考图或输入提示词，生成单张图片。',
  sku_image: '生成一件装、两件装、多件装等商品规格图。',
  multi_image: '上传参考图或输入提示词，生成 1-10 张图片。',
  product_package: '按固定流程生成主图、白底图、详情页和 SKU 素材包。',
  buyer_show: '上传买家秀参考图和商品图，生成真实用户返图风格照片。',
  buyer_show_batch: '批量导入商品图，每个任务可单独指定买家秀参考图。',
  pose_studio: '选择模特姿势参考，逐个生成独立的换姿图片。',
  pose_generation: '上传参考图片、填写提示词并绑定姿势库，自动分配姿势生成多张图片。',
  content_agent: '生成脚本文案、口播、小红书、抖音图文和营销配文。',
  xiaohongshu_note: '生成小红书种草图文内容包。',
  douyin_post: '生成抖音图文/图集内容包。',
  hot_clone: '参考爆款结构，使用自有商品生成新图片。',
  motion_transfer: '上传主体图片和动作参考视频，生成动作参考迁移视频。',
  digital_human: '上传数字人图片，生成口播视频、音频和字幕。',
  watermark_remove: '粘贴视频链接，提交后自动处理并保存结果。',
  hidden_watermark_remove: '粘贴公开视频链接，查询暗水印处理结果地址。',
  dou_shop_collector: '查看采集器授权、本地服务状态，并导入爆款参考数据。',
  task_center: '汇总图片、视频、文案、工具箱和去水印任务。',
  asset_library: '集中管理 AI 生成资产、上传资产和风格库引用。',
  style_library: '管理主图、详情页、海报和视频可复用风格。',
  video: '上传参考图，一键生成高清视频。',
  videoBatch: '按多个脚本文案批量生成视频。',
};

/** One line under the title that says what a workspace is for. */
export function workspaceDescription(page: string, businessMode: BusinessMode): string {
  // For "video" this gives the video sentence; in the cross-border mode the same page gets the
  // general one about materials.
  if (businessMode === 'domestic') return descriptions[page] ?? '当前工作区';
  return page === 'detail' ? '按平台、市场和语言生成本地化详情页方案。' : '按平台、市场和语言组织跨境素材。';
}
