/*
 * Saves one video from a web address under a name that isn't taken yet. The request is checked
 * first. Then the target is settled, either in the folder that the request names or through the
 * save dialog, and only after that does the download begin. withDownloadedMedia hands a temporary
 * file and its bytes to a callback, which picks the ending from the content and lets takeName
 * publish the file. An error on the way ends in the catch, which logs it and turns it into a
 * masked reply.
 */
import path from 'node:path';
import type { SavedMediaReply } from '../../bridge/video-tools.ts';
import { fieldsOf, trimmedText } from '../bridge/read-arguments.ts';
import { appendApiDebug } from '../cloud/debug-log.ts';
import { withoutCredentials } from '../download/credentials.ts';
import { isWebAddress } from '../download/public-address.ts';
import type { Download } from '../download/unless-stalled.ts';
import { detectVideoExtension } from '../files/media-type.ts';
import { takeName } from '../files/publish-file.ts';
import { safeFilePart, withoutDevice } from '../files/safe-name.ts';
import type { Platform } from '../platform/platform.ts';
import { maskedError, maskedSellerMessage } from '../text/error-text.ts';
import { filmLimits, withDownloadedMedia } from './download-media.ts';

export interface VideoTools {
  platform: Pick<Platform, 'folder' | 'pickSave' | 'pickOpen'>;
  download?: Download;
}

const failure = (error: string): SavedMediaReply => ({ ok: false, canceled: false, path: '', error });

/** Saves a film of the public internet, in the given folder or where the seller says. Nothing is ever replaced. */
export async function saveRemoteMedia(
  request: unknown,
  { platform, download, serviceOrigin }: VideoTools & { serviceOrigin: string },
): Promise<SavedMediaReply> {
  const { url, fileName, outputDir, headers } = fieldsOf(request);
  const text = trimmedText(url);
  const address = URL.canParse(text) ? new URL(text) : undefined;
  if (!address || !isWebAddress(address)) return failure('仅支持 http 或 https 下载地址。');
  const folder = trimmedText(outputDir);
  // Any value but undefined counts as a given folder. A relative path such as "films" is therefore
  // refused below and doesn't fall back to the dialog.
  const isInFolder = outputDir !== undefined;
  if (isInFolder && !path.isAbsolute(folder)) return failure('请先选择有效的视频保存目录。');

  try {
    // Only the last ending is cut: "clip.final.mov" becomes "clip.final.mp4". The mp4 is
    // provisional, since the format isn't known before the download.
    const name = withoutDevice(`${safeFilePart(trimmedText(fileName).replace(/\.[^.]+$/, '') || '视频')}.mp4`);
    const target = isInFolder ? path.join(folder, name) : await pickTarget(platform, name);
    if (!target) return { ok: false, canceled: true, path: '' };
    // Scheme, host and port must all equal those of the service for the headers to go out in full.
    const sent = headersFor(headers, address.origin === serviceOrigin);
    const saved = await withDownloadedMedia(
      address.href,
      path.dirname(target),
      { ...filmLimits, download, headers: sent },
      async (temporary, bytes) => {
        const extension = detectVideoExtension(bytes);
        if (!extension) throw new Error('下载内容不是受支持的视频文件');
        // With webm content, "clip.mp4" becomes "clip.webm", so the file may differ from the name
        // picked in the dialog. The pattern excludes slashes, which keeps a dot in a folder name
        // from being taken for an ending.
        const file = `${target.replace(/\.[^.\\/]+$/, '')}.${extension}`;
        // A save that was cut short before its record was written may be finished. What the seller names himself is new.
        if (await takeName(temporary, file, isInFolder)) return file;
        throw new Error('已有同名文件，请更换文件名后保存');
      },
    );
    await log({ ok: true, host: address.host, statusText: 'saved-remote-media', response: 'stream_saved' });
    return { ok: true, canceled: false, path: saved };
  } catch (error) {
    await log({ ok: false, statusText: 'save-remote-media-error', response: maskedError(error, '') });
    return failure(maskedSellerMessage(error, '保存失败，请稍后重试。'));
  }

  // The path is a fixed word, so the log line names the host at most and not the full address.
  function log(line: { ok: boolean; host?: string; statusText: string; response: string }) {
    return appendApiDebug(platform, { method: 'DOWNLOAD', path: '<media>', ...line });
  }
}

const pickTarget = (platform: VideoTools['platform'], name: string) =>
  platform.pickSave({
    title: '保存视频（后缀按实际格式确定）',
    path: path.join(platform.folder('downloads'), name),
    filters: [{ name: '视频', extensions: ['mp4', 'mov', 'webm', 'mkv', 'avi'] }],
  });

/** The sign-in belongs to the service alone. */
function headersFor(headers: unknown, isService: boolean): Record<string, string> {
  // Values that aren't strings are dropped, not converted.
  const given = Object.entries(fieldsOf(headers)).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  );
  return isService ? Object.fromEntries(given) : withoutCredentials(Object.fromEntries(given));
}
