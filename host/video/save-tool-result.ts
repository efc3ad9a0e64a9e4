/*
 * Saves a finished video or sound of the video tools to the place picked in the save dialog. The
 * kind in the request selects a profile with the dialog's title and filters, the size limit and
 * the test for the content. After the dialog the download goes to a temporary file, and it gets
 * the chosen name only if the content fits the kind and the name is still free. Errors within the
 * try end in the same general message.
 */
import path from 'node:path';
import type { SavedMediaReply } from '../../bridge/video-tools.ts';
import { fieldsOf, trimmedText } from '../bridge/read-arguments.ts';
import { detectVideoExtension, isMp3 } from '../files/media-type.ts';
import { takeName } from '../files/publish-file.ts';
import { safeFilePart } from '../files/safe-name.ts';
import { sellerFiles } from '../files/seller-files.ts';
import { filmLimits, gibibyte, withDownloadedMedia } from './download-media.ts';
import type { VideoTools } from './save-remote-media.ts';

const film = {
  title: '保存视频',
  filters: [{ name: '视频', extensions: ['mp4', 'mov', 'webm', 'mkv', 'avi'] }],
  isFitting: (bytes: Buffer) => detectVideoExtension(bytes) !== '',
  maxBytes: filmLimits.maxBytes,
};
const sound = {
  title: '保存音频',
  filters: [{ name: '音频', extensions: ['mp3'] }],
  isFitting: isMp3,
  maxBytes: gibibyte,
};
/**
 * An unknown kind yields undefined here and is refused before any dialog opens. Voice and
 * background share one profile.
 */
const kinds = new Map([
  ['video', film],
  ['voice', sound],
  ['background', sound],
]);

const notSaved = '文件保存未完成，请检查网络和保存位置后重试';
const takenName = '已有同名文件，请更换文件名后保存';
const failure = (error: string): SavedMediaReply => ({ ok: false, canceled: false, path: '', error });

/** Saves a result of the video tools where the seller says. A file that has the name stays. */
export async function saveVideoToolResult(
  request: unknown,
  { platform, download }: VideoTools,
): Promise<SavedMediaReply> {
  const { url, kind, fileName } = fieldsOf(request);
  const result = kinds.get(trimmedText(kind));
  const text = trimmedText(url);
  const address = URL.canParse(text) ? new URL(text) : undefined;
  // A text that is no address leaves the protocol undefined, which fails this comparison too. Past
  // this line both the address and the profile are set.
  if (!result || address?.protocol !== 'https:' || address.username || address.password) return failure(notSaved);
  const { title, filters, isFitting, maxBytes } = result;
  try {
    // The ending comes last: what the service has named may be so long that it would be cut off.
    const name = `${safeFilePart(trimmedText(fileName).replace(/\.[^.]+$/, '') || title)}.${filters[0]?.extensions[0]}`;
    const target = await platform.pickSave({ title, filters, path: path.join(platform.folder('downloads'), name) });
    if (!target) return { ok: false, canceled: true, path: '' };
    // Nobody should wait for a large file only to learn that.
    const isThere = await sellerFiles.lstat(target).then(
      () => true,
      () => false,
    );
    // This check only spares a useless download. A file can still appear while the download runs,
    // so takeName has the last word below.
    if (isThere) return failure(takenName);
    const limits = { ...filmLimits, maxBytes, httpsOnly: true, download };
    // The await is needed: without it a failed download would bypass the catch and reject the
    // caller's promise. Whatever the callback returns becomes the reply.
    return await withDownloadedMedia(address.href, path.dirname(target), limits, async (temporary, bytes) => {
      if (!isFitting(bytes)) return failure(notSaved);
      const isNew = await takeName(temporary, target, false);
      return isNew ? { ok: true, canceled: false, path: target } : failure(takenName);
    });
  } catch {
    return failure(notSaved);
  }
}
