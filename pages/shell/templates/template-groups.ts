/*
 * Holds the titles and summaries of the template library's groups and picks those for a business
 * mode. One table serves both modes: the domestic texts stand as they are, and the others are
 * derived from the same entries, so order and page ids agree.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { PageId } from '../../core/base/page-id.ts';

/** A kind of work page, whose templates stand together in the library. */
export interface TemplateGroup {
  page: PageId;
  title: string;
  summary: string;
}

/**
 * The order here is the order of the result. The two extra fields serve the selection below and
 * are not part of TemplateGroup.
 */
const groups: readonly (TemplateGroup & { crossSummary: string; isDomestic?: true })[] = [
  {
    page: 'product',
    title: '主图模板',
    summary: '用于四图生成，固定生成 4 张方案。',
    crossSummary: '用于跨境主图，按平台、市场和语言组织画面。',
  },
  {
    page: 'white',
    title: '白底图模板',
    summary: '用于白底图，保存白底图工厂参数。',
    crossSummary: '用于跨境白底图，按跨境商品资料保存参数。',
  },
  {
    page: 'poster',
    title: '图片模板',
    summary: '用于图片生成，保存提示词、比例和分辨率参数。',
    crossSummary: '用于跨境图片生成，保存平台、语言和画面参数。',
  },
  {
    page: 'buyer_show',
    title: '买家秀模板',
    summary: '用于买家秀生成参数。',
    crossSummary: '用于跨境买家秀生成参数。',
  },
  {
    page: 'xiaohongshu_note',
    title: '小红书笔记模板',
    summary: '用于小红书笔记内容包参数。',
    crossSummary: '用于跨境小红书笔记内容包参数。',
    isDomestic: true,
  },
  {
    page: 'douyin_post',
    title: '抖音图文模板',
    summary: '用于抖音图文内容包参数。',
    crossSummary: '用于跨境抖音图文内容包参数。',
    isDomestic: true,
  },
  {
    page: 'hot_clone',
    title: '爆款复刻模板',
    summary: '用于高相似结构复刻参数。',
    crossSummary: '用于跨境高相似结构复刻参数。',
  },
  {
    page: 'video',
    title: '视频模板',
    summary: '用于视频生成，保存动作、镜头和时长参数。',
    crossSummary: '用于跨境视频，保存动作、镜头和比例参数。',
  },
];

export function templateLibraryGroups(businessMode: BusinessMode): TemplateGroup[] {
  // All eight groups in a new array, so a caller that sorts it leaves the table alone; the entries
  // themselves are shared.
  if (businessMode === 'domestic') return [...groups];
  // Every other mode gets the six groups not marked as domestic, as new objects. For product the
  // title 主图模板 becomes 跨境主图模板, and crossSummary takes the place of summary.
  return groups
    .filter(({ isDomestic }) => !isDomestic)
    .map(({ page, title, crossSummary }) => ({ page, title: `跨境${title}`, summary: crossSummary }));
}
