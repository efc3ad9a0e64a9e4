import { isPageId, type PageId } from '../base/page-id.ts';

/** What everything below the shell has to know of a page. */
export interface PageFacts {
  /** Below the default folder of its market. Absent: the folder that the other pages share. */
  folder?: string;
  /** It makes so many folders for each of its records, one in the other, below the folder that it shows. */
  ownFolders?: number;
  /** What its work is called in templates and lists, at home and cross-border. Absent: that of the main images. */
  workspace?: readonly [domestic: string, crossBorder: string];
  /** It looks after its lost tasks of the older road itself, so nobody else follows them. */
  recoversOwnTasks?: true;
  /** Its results are films, which nobody cuts. */
  makesFilms?: true;
  /** Its requests of the older road stand in a journal of its own: only the page says how they end. */
  keepsJournal?: true;
  /** Nobody else brings the records of its sets up to date with those of their images. */
  sumsUpSets?: true;
  /** Its reports name the files of the seller, so its records do, too. */
  reportsFiles?: true;
  /** How a picture is cut that only the service lists. Absent: pictures are used as they come. */
  grid?: { rows: number; cols: number; ratio: string };
}

/** A new page brings its line. Without one it doesn't compile. */
const factsByPage = {
  dashboard: {},
  canvas: {},
  ai_agent_workflow: {},
  ai_director: {},
  multi_image: { folder: 'multi_image', workspace: ['图片生成', '图片生成'] },
  pose_generation: { folder: 'pose_generation', recoversOwnTasks: true, keepsJournal: true },
  ecommerce_set_designer: { workspace: ['商品套图', '商品套图'], sumsUpSets: true },
  white: { folder: 'white', workspace: ['白底图', '白底图'] },
  sku_image: { folder: 'sku_image' },
  buyer_show: { folder: 'buyer_show', workspace: ['买家秀生成', '买家秀生成'] },
  pose_studio: { recoversOwnTasks: true },
  outfit_batch: { folder: 'outfit_batch', recoversOwnTasks: true, keepsJournal: true },
  video: { folder: 'video', workspace: ['视频生成', '跨境视频'], makesFilms: true },
  motion_transfer: { folder: 'motion_transfer', workspace: ['动作迁移', '动作迁移'], makesFilms: true },
  video_upscale: {},
  video_subtitle_erase: {},
  video_tools: {},
  video_replace_person: {},
  digital_human: {},
  watermark_remove: { folder: 'watermark_remove' },
  hidden_watermark_remove: { recoversOwnTasks: true },
  xiaohongshu_note: { folder: 'xiaohongshu_note', workspace: ['小红书笔记生成', '小红书笔记生成'] },
  douyin_post: { folder: 'douyin_post', workspace: ['抖音图文生成', '抖音图文生成'] },
  product_package: { folder: 'product_package', ownFolders: 2, reportsFiles: true },
  buyer_show_batch: { folder: 'buyer_show_batch', ownFolders: 2, workspace: ['买家秀批量', '买家秀批量'] },
  dou_shop_collector: {},
  asset_library: {},
  style_library: {},
  templates: {},
  task_center: {},
  history: {},
  account: {},
  points: {},
  recharge: {},
  tickets: {},
  videoBatch: { folder: 'video_batch', workspace: ['视频生成', '跨境视频'], makesFilms: true },
  product: { folder: 'product', grid: { rows: 2, cols: 2, ratio: '1:1' } },
  product_main_ai: {},
  detail: { folder: 'detail', workspace: ['详情页图片', '跨境详情页'], grid: { rows: 3, cols: 3, ratio: '3:4' } },
  poster: { folder: 'poster', workspace: ['图片生成', '跨境图片生成'] },
  content_agent: {},
  hot_clone: { folder: 'hot_clone', workspace: ['一键复刻爆款', '一键复刻爆款'] },
  video_replace_face: {},
  video_replace_product: {},
  batch: { folder: 'batch', workspace: ['批量任务', '跨境批量'] },
  usage: {},
  guide: {},
  version: {},
  settings: {},
} satisfies Record<PageId, PageFacts>;

/** Records may name a page that this version doesn't know. */
export function pageFacts(page = ''): PageFacts {
  return isPageId(page) ? factsByPage[page] : {};
}

/** Batches make sheets or films; their label says which, or the service's name for it. */
export function makesFilms({ page, workspace = '' }: { page?: string; workspace?: string }): boolean {
  return pageFacts(page).makesFilms === true || (page === 'batch' && /视频|video/i.test(workspace));
}
