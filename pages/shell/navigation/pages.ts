/*
 * Holds the table of workspace pages and answers what is needed to show one: component, fixed
 * inputs, name, title and icon. The table is a record over `PageId`, so the compiler asks for an
 * entry for each id. `pageComponent` wraps a page's loader with React's `lazy` and keeps the
 * wrapper in a map shared by the module, so that later calls get the same component. Names and
 * icons fall back from the cross-border value to the ordinary one, and `pageCalled` searches the
 * names that `pageName` gives.
 */
import {
  Accessibility,
  Boxes,
  Camera,
  CaptionsOff,
  Clapperboard,
  Coins,
  Eraser,
  Film,
  Flame,
  FolderOpen,
  Footprints,
  Frame,
  GalleryHorizontal,
  GalleryVerticalEnd,
  History,
  ImagePlus,
  Images,
  LayoutDashboard,
  LayoutTemplate,
  LifeBuoy,
  Link,
  ListChecks,
  type LucideIcon,
  MessageCircle,
  Mic,
  NotebookPen,
  Package,
  PersonStanding,
  Replace,
  Scaling,
  ScanEye,
  Scissors,
  ScrollText,
  Shirt,
  Square,
  SquareDashed,
  SwatchBook,
  Users,
  Video,
  Wallet,
} from 'lucide-react';
import { type ComponentType, lazy } from 'react';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { PageId } from '../../core/base/page-id.ts';
import { entryNames, knownPages } from './navigation-tables.ts';
import type { FixedInputs, PageInputs } from './page-inputs.ts';

/**
 * A component that declares just a few of these props still fits, because it may be handed more
 * than it reads.
 */
type PageComponent = ComponentType<PageInputs & FixedInputs>;

/**
 * Only the title is required. What it means to leave out another field is settled in the functions
 * below the table.
 */
interface PageEntry {
  title: string;
  /** In place of the title in cross-border mode. */
  crossTitle?: string;
  /** Its heading is its own: the title only stands for it until it shows. */
  hasOwnHeading?: boolean;
  /**
   * Without it `pageIcon` falls back on `Square`.
   */
  icon?: LucideIcon;
  /**
   * Without it cross-border mode shows `icon`.
   */
  crossIcon?: LucideIcon;
  /** The page's component, loaded when it is first opened. Absent: the page can't be used yet. */
  load?: () => Promise<PageComponent>;
  /**
   * Laid over the defaults in `fixedInputs`, so an entry names just the values in which it
   * differs.
   */
  inputs?: Partial<FixedInputs>;
}

/**
 * Serves two pages: `douyin_post` sets `kind`, and `xiaohongshu_note` relies on the default. The
 * import stands inside the function, so the module is not fetched until the loader is called.
 */
const loadSocialCopy = async () => (await import('../../agent/copy/social-copy-page.tsx')).SocialCopyPage;
/**
 * Shared by `video` and `motion_transfer`, which are told apart by `mode` and `entry`.
 */
const loadVideoStudio = async () => (await import('../../video/video-studio-page.tsx')).VideoStudioPage;
/**
 * `video_tools` and `video_subtitle_erase` both load this and set no `inputs`, so their fixed
 * inputs are equal.
 */
const loadVideoTools = async () => (await import('../../toolbox/video-tools-page.tsx')).VideoToolsPage;
/**
 * `videoBatch` narrows this page with `fixedTaskType`; `batch` leaves it undefined.
 */
const loadBatches = async () => (await import('../../sets/batch/batch-generation-page.tsx')).BatchGenerationPage;
/**
 * Used by `product` and `product_main_ai`, whose entries differ in their titles and not in their
 * inputs.
 */
const loadMainPictures = async () =>
  (await import('../../image/workspace/generation-workspace.tsx')).GenerationWorkspace;
/**
 * Reached under two ids, `points` and `usage`, which have names of their own but the same
 * component.
 */
const loadUsageLog = async () => (await import('../account/usage-log-page.tsx')).UsageLogPage;

/**
 * All pages of the workspace. Once a page is built, its line gets a `load`. Import the page's own file, so that nothing
 * else is loaded with it: `load: async () => (await import('../../image/white-page.tsx')).WhitePage`
 */
const pages: Record<PageId, PageEntry> = {
  dashboard: {
    title: '工作台',
    icon: LayoutDashboard,
    load: async () => (await import('../dashboard/dashboard-page.tsx')).DashboardPage,
  },
  canvas: {
    title: '创作画布',
    icon: Frame,
    load: async () => (await import('../../canvas/canvas-studio-page.tsx')).CanvasStudioPage,
  },
  ai_agent_workflow: {
    title: 'Ombrix Agent',
    icon: MessageCircle,
    hasOwnHeading: true,
    // With a heading of its own, this page gets `ai_agent_workflow` from `getPageTitle`, while
    // `pageName` still gives the title above.
    load: async () => (await import('../../agent/agent-workspace.tsx')).AgentWorkspace,
  },
  ai_director: {
    title: 'Ombrix编导台',
    icon: Clapperboard,
    hasOwnHeading: true,
    load: async () => (await import('../../video/desk/director-workspace-page.tsx')).DirectorWorkspacePage,
  },
  multi_image: {
    title: '图片生成',
    icon: ImagePlus,
    load: async () => (await import('../../image/generate/image-generation-page.tsx')).ImageGenerationPage,
  },
  pose_generation: {
    title: '姿势参考生图',
    icon: Accessibility,
    load: async () => (await import('../../outfit/pose-reference/pose-generation-page.tsx')).PoseGenerationPage,
  },
  ecommerce_set_designer: {
    title: '商品套图',
    icon: GalleryVerticalEnd,
    load: async () => (await import('../../sets/designer/ecommerce-set-designer-page.tsx')).EcommerceSetDesignerPage,
  },
  white: {
    title: '白底图',
    icon: SquareDashed,
    load: async () => (await import('../../image/white/white-background-page.tsx')).WhiteBackgroundPage,
  },
  sku_image: {
    title: 'SKU 图片生成',
    icon: Boxes,
    load: async () => (await import('../../image/sku/sku-image-page.tsx')).SkuImagePage,
  },
  buyer_show: {
    title: '买家秀生成',
    icon: Camera,
    load: async () => (await import('../../sets/buyer-show/buyer-show-page.tsx')).BuyerShowPage,
  },
  pose_studio: {
    title: '模特换姿',
    icon: PersonStanding,
    load: async () => (await import('../../pose/pose-studio-page.tsx')).PoseStudioPage,
  },
  outfit_batch: {
    title: '批量换装',
    icon: Shirt,
    load: async () => (await import('../../outfit/batch/outfit-batch-page.tsx')).OutfitBatchPage,
  },
  video: { title: '视频生成', crossTitle: '跨境视频', icon: Video, load: loadVideoStudio },
  motion_transfer: {
    title: '动作迁移',
    icon: Footprints,
    load: loadVideoStudio,
    inputs: { mode: 'motionTransfer', entry: 'motion_transfer' },
  },
  video_upscale: { title: '视频高清', icon: Scaling, hasOwnHeading: true, inputs: { entry: 'upscale' } },
  video_subtitle_erase: { title: '字幕擦除', icon: CaptionsOff, hasOwnHeading: true, load: loadVideoTools },
  video_tools: { title: '视频处理', icon: Scissors, hasOwnHeading: true, load: loadVideoTools },
  video_replace_person: { title: '视频换人', icon: Replace, inputs: { entry: 'replace_person' } },
  digital_human: {
    title: '数字人口播',
    icon: Mic,
    load: async () => (await import('../../presenter/digital-human-page.tsx')).DigitalHumanPage,
  },
  watermark_remove: {
    title: '视频去水印',
    crossTitle: '视频链接下载',
    icon: Eraser,
    crossIcon: Link,
    // Cross-border mode changes the name and the icon here; the component is the same in both
    // modes.
    load: async () => (await import('../../toolbox/local-watermark-removal-page.tsx')).LocalWatermarkRemovalPage,
  },
  hidden_watermark_remove: { title: '暗水印去除', icon: ScanEye },
  xiaohongshu_note: { title: '小红书笔记生成', icon: NotebookPen, load: loadSocialCopy },
  douyin_post: {
    title: '抖音图文生成',
    icon: GalleryHorizontal,
    load: loadSocialCopy,
    inputs: { kind: 'douyin' },
  },
  product_package: {
    title: '一键商品素材包',
    icon: Package,
    load: async () => (await import('../../image/package/product-package-page.tsx')).ProductPackagePage,
  },
  buyer_show_batch: {
    title: '买家秀批量',
    icon: Images,
    load: async () => (await import('../../sets/buyer-show/buyer-show-batch-page.tsx')).BuyerShowBatchPage,
  },
  dou_shop_collector: {
    title: '抖店榜单采集器',
    icon: Flame,
    // The exported name need not resemble the id or the file: the loader picks the export, and
    // `pageComponent` passes it on.
    load: async () => (await import('../../collector/collector-library-page.tsx')).HotCollectorLibraryPage,
  },
  asset_library: {
    title: '资产库',
    icon: FolderOpen,
    load: async () => (await import('../assets/asset-library-page.tsx')).AssetLibraryPage,
  },
  style_library: {
    title: '风格库',
    icon: SwatchBook,
    load: async () => (await import('../assets/style-library-page.tsx')).StyleLibraryPlaceholderPage,
  },
  templates: {
    title: '模板库',
    crossTitle: '跨境模板',
    icon: LayoutTemplate,
    load: async () => (await import('../templates/template-library-page.tsx')).TemplateLibraryPage,
  },
  task_center: {
    title: '统一任务队列',
    icon: ListChecks,
    load: async () => (await import('../../tasks/centre/task-center-page.tsx')).TaskCenterPage,
  },
  history: {
    title: '历史结果',
    crossTitle: '跨境历史',
    icon: History,
    load: async () => (await import('../../tasks/history/history-page.tsx')).HistoryPage,
  },
  account: {
    title: '账号中心',
    icon: Users,
    load: async () => (await import('../account/account-center-page.tsx')).AccountCenterPage,
  },
  points: { title: '账号点数', icon: Coins, load: loadUsageLog },
  recharge: {
    title: '充值中心',
    icon: Wallet,
    load: async () => (await import('../recharge/recharge-center-page.tsx')).RechargeCenterPage,
  },
  tickets: {
    title: '工单中心',
    icon: LifeBuoy,
    load: async () => (await import('../tickets/ticket-center-page.tsx')).TicketCenterPage,
  },
  videoBatch: {
    title: '视频批量',
    crossTitle: '跨境视频批量',
    icon: Film,
    load: loadBatches,
    inputs: { fixedTaskType: 'video' },
  },
  product: { title: '四图生成', crossTitle: '跨境主图', load: loadMainPictures },
  product_main_ai: { title: '四图 AI 智能匹配', load: loadMainPictures },
  detail: { title: '详情页图片', crossTitle: '跨境详情页' },
  poster: { title: '图片生成', crossTitle: '跨境图片生成' },
  content_agent: {
    title: '文案脚本',
    icon: ScrollText,
    load: async () => (await import('../../agent/copy/content-agent-page.tsx')).ContentAgentPage,
  },
  hot_clone: {
    title: '一键复刻爆款',
    // There is no icon in this entry, so `pageIcon` answers with `Square` in both modes.
    load: async () => (await import('../../image/clone/hot-clone-page.tsx')).HotClonePage,
  },
  video_replace_face: { title: '视频换人' },
  video_replace_product: { title: '视频换人' },
  batch: { title: '批量任务', crossTitle: '跨境批量', load: loadBatches },
  usage: { title: '最近的消耗日志', load: loadUsageLog },
  guide: { title: '使用指南', load: async () => (await import('../guide/guide-page.tsx')).GuidePage },
  version: { title: '版本记录 / 回退' },
  settings: { title: '设置' },
};

/**
 * One wrapper per page id, not per loader. Two pages with the same loader therefore have different
 * component types, and React mounts afresh when one takes the other's place.
 */
const loaded = new Map<PageId, PageComponent>();

/** Undefined: the page can't be used yet. */
export function pageComponent(page: PageId): PageComponent | undefined {
  const load = pages[page].load;
  const known = loaded.get(page);
  // Without a `load` nothing was ever stored for the page, so `known` is undefined and one return
  // serves both cases.
  if (known || !load) return known;
  // `lazy` expects a module with a default export, while the loaders give the component itself,
  // hence the wrapping object. The loader runs when the component is first rendered, not here.
  const component = lazy(async () => ({ default: await load() }));
  // Needed for keeping the page's state: a new wrapper at each call would be a new component type,
  // and React would unmount the old page on the next render.
  loaded.set(page, component);
  return component;
}

/**
 * The defaults come first so that the entry can override them. `motion_transfer` gets its own
 * `mode` and `entry` but keeps `kind: 'xiaohongshu'`; a page without `inputs` gets the defaults
 * unchanged.
 */
export function fixedInputs(page: PageId): FixedInputs {
  return { mode: 'general', entry: 'general', kind: 'xiaohongshu', fixedTaskType: undefined, ...pages[page].inputs };
}

/** What the page is called to the user. */
export function pageName(page: PageId, mode: BusinessMode): string {
  // The defaults are worked out from left to right, so `crossTitle` can fall back on `title`.
  // `watermark_remove` is '视频去水印' or '视频链接下载' by mode; `canvas` is '创作画布' in both.
  const { title = page, crossTitle = title } = pages[page];
  return mode === 'crossBorder' ? crossTitle : title;
}

/** The first page whose name, on itself or in the navigation, holds these words or is held in them. */
export function pageCalled(words: string): PageId | undefined {
  // Names are put into lower case as well, so 'ombrix agent' finds 'Ombrix Agent'.
  const typed = words.toLowerCase();
  // Several pages can match, and the order of `knownPages` then decides.
  return [...knownPages].find((page) => {
    const title = pageName(page, 'domestic');
    // A page without an entry name in the navigation has its title here twice, which doesn't
    // change the result.
    const names = [title, entryNames.domestic[page] ?? title].map((name) => name.toLowerCase());
    // Works in both directions: '画布' is held in '创作画布', and '打开创作画布' holds it. Empty words are
    // held in any name, so they give the first known page.
    return names.some((name) => name.includes(typed) || typed.includes(name));
  });
}

/** The title that a page is given; pages with a heading of their own get their id. */
export function getPageTitle(page: PageId, mode: BusinessMode): string {
  // For `ai_director` this gives the id, where `pageName` gives 'Ombrix编导台'. Whoever needs a name
  // to show to the user has to take `pageName`.
  return pages[page].hasOwnHeading ? page : pageName(page, mode);
}

/**
 * `watermark_remove` changes from `Eraser` to `Link` in cross-border mode. A page with neither
 * icon gets `Square`, since `crossIcon` falls back on the already defaulted `icon`.
 */
export function pageIcon(page: PageId, mode: BusinessMode): LucideIcon {
  const { icon = Square, crossIcon = icon } = pages[page];
  return mode === 'crossBorder' ? crossIcon : icon;
}
