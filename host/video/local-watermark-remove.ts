/*
 * Takes text that holds a share link, finds the video that the linked page plays, and saves it
 * under the page's title. The steps go from cheap to costly: link, folder, page search, download.
 * The film is fetched into a temporary file, which gets its final name once its first bytes are
 * known to be a video. Refusals and failures both end in the same failed reply with a message.
 */
import path from 'node:path';
import { shareLinks } from '../../bridge/share-links.ts';
import type { LocalWatermarkReply } from '../../bridge/video-tools.ts';
import { fieldsOf, trimmedText } from '../bridge/read-arguments.ts';
import { defaultOutputRoot } from '../desktop/folders-and-links.ts';
import type { Lookup } from '../download/resolve-public-url.ts';
import type { Download } from '../download/unless-stalled.ts';
import { detectVideoExtension } from '../files/media-type.ts';
import { publishTemporary } from '../files/publish-file.ts';
import { safeFilePart } from '../files/safe-name.ts';
import { sellerFiles } from '../files/seller-files.ts';
import type { Platform } from '../platform/platform.ts';
import { maskedSellerMessage } from '../text/error-text.ts';
import { uniqueStamp } from '../text/file-stamp.ts';
import { minute, withDownloadedMedia } from './download-media.ts';
import { findPageVideo, localWatermarkBrowserUserAgent } from './find-page-video.ts';

/**
 * 800 MiB, well below the 10 GiB that filmLimits allows.
 */
const maxBytes = 800 * 1024 ** 2;
/** So much takes a while on a slow line. A download that stands still ends sooner. */
const localWatermarkDownloadTimeoutMs = 30 * minute;

const localWatermarkResult = (error: string): LocalWatermarkReply => ({
  ok: false,
  status: 'failed',
  ...{ fileName: '', filePath: '', outputDir: '', title: '' },
  sourcePlatform: 'unknown',
  error,
});

/**
 * Without a download or lookup of its own, a caller gets the defaults further down.
 */
interface ShareTools {
  platform: Pick<Platform, 'folder' | 'openHiddenPage'>;
  download?: Download;
  lookup?: Lookup;
}

/** Saves the film behind a share link. The film is taken as it is: no picture of it is changed. */
export async function localWatermarkRemove(request: unknown, tools: ShareTools): Promise<LocalWatermarkReply> {
  const { platform, download, lookup } = tools;
  const { sourceUrl, outputDir: chosen } = fieldsOf(request);
  // Pasted text may hold words around the link. The first link counts; with none, the empty string
  // fails URL.canParse and the request is refused.
  const [written = ''] = shareLinks(trimmedText(sourceUrl));
  const link = URL.canParse(written) ? new URL(written) : undefined;
  if (!link) return localWatermarkResult('请粘贴以 http 或 https 开头的分享链接');
  try {
    const outputDir = path.resolve(trimmedText(chosen) || path.join(defaultOutputRoot(platform), 'watermark'));
    // The search takes long, and ends in nothing where no file can lie.
    const isFolderThere = await sellerFiles.mkdir(outputDir, { recursive: true }).then(
      () => true,
      () => false,
    );
    if (!isFolderThere) return localWatermarkResult('无法创建保存目录');
    const video = await findPageVideo(link.href, platform, lookup);
    // Nothing comes back both when the page shows no usable video and when the search runs out of
    // time.
    if (!video) return localWatermarkResult('没有在该页面找到可以保存的视频，请确认链接公开且可以播放');
    const title = video.title || '视频';
    // The download carries the same user agent as the hidden page, and the share link as its
    // Referer.
    const headers = { 'User-Agent': localWatermarkBrowserUserAgent, Referer: link.href };
    // An undefined download makes withDownloadedMedia use its own, while lookup is left out
    // altogether when there is none.
    const limits = {
      maxBytes,
      headers,
      timeoutMs: localWatermarkDownloadTimeoutMs,
      download,
      ...(lookup && { lookup }),
    };
    const filePath = await withDownloadedMedia(video.address, outputDir, limits, async (temporary, bytes) => {
      const extension = detectVideoExtension(bytes);
      // Thrown inside the callback, so that the temporary file is removed before the catch below
      // turns this into a reply.
      if (!extension) throw new Error('该页面的视频不是可以保存的文件');
      // A title such as ../夏天 becomes .._夏天 and stays inside the folder; the stamp keeps films of
      // the same title apart.
      const name = `${safeFilePart(title)}_${uniqueStamp()}`;
      return publishTemporary(temporary, { folder: outputDir, name, extension }, sellerFiles);
    });
    // The host of the pasted link, not the one that the film came from.
    const sourcePlatform = link.hostname;
    return {
      ok: true,
      status: 'completed',
      fileName: path.basename(filePath),
      filePath,
      outputDir,
      title,
      sourcePlatform,
    };
  } catch (error) {
    return localWatermarkResult(maskedSellerMessage(error, '保存失败，请稍后重试。'));
  }
}
