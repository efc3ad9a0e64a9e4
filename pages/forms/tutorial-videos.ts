/**
 * Holds the tutorial films by page id. The id must match exactly; for others the look-up gives
 * undefined, and TutorialVideoButton then shows nothing. An entry here is enough for a page that
 * already renders that button.
 */
interface TutorialVideo {
  title: string;
  /** Beside the page's own files. */
  file: string;
}

const tutorialVideos = new Map<string, TutorialVideo>([
  ['product', { title: '四图生成使用教程', file: './tutorials/product-main.mp4' }],
  ['detail', { title: '详情页使用教程', file: './tutorials/detail-image.mp4' }],
  ['white', { title: '白底图使用教程', file: './tutorials/white-bg.mp4' }],
  ['buyer_show', { title: '买家秀生成使用教程', file: './tutorials/buyer-show.mp4' }],
  ['hot_clone', { title: '一键复刻爆款使用教程', file: './tutorials/hot-clone.mp4' }],
  ['motion_transfer', { title: '动作迁移使用教程', file: './tutorials/motion-transfer.mp4' }],
]);

export function tutorialVideoForPage(page: string): TutorialVideo | undefined {
  return tutorialVideos.get(page);
}
