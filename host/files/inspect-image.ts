/*
 * Opens an image once and checks kind, size, signature and, on request, its extension, and the
 * first failure decides the message. The whole inspection is a single look in the drive's turn, so
 * `inspect` must not ask for another turn inside it.
 */
import { open } from 'node:fs/promises';
import path from 'node:path';
import { inDriveTurn } from './drive-turns.ts';
import { detectImageExtension } from './media-type.ts';

/** The names that a file of each detected type may carry. */
const allowedExtensions: Record<string, string[]> = {
  png: ['png'],
  jpg: ['jpg', 'jpeg', 'jpe', 'jfif'],
  gif: ['gif'],
  webp: ['webp'],
  bmp: ['bmp'],
  tif: ['tif', 'tiff'],
  avif: ['avif'],
  heic: ['heic', 'heif'],
};

/** Checks a local image before it is copied or opened. The messages are meant for the seller. */
export const inspectLocalImageFile = (
  file: string,
  maxBytes: number,
  { requireSafeExtension = false } = {},
): Promise<{ extension: string; size: number }> =>
  inDriveTurn('look', file, () => inspect(file, maxBytes, requireSafeExtension));

async function inspect(file: string, maxBytes: number, requireSafeExtension: boolean) {
  const handle = await open(file);
  try {
    const status = await handle.stat();
    if (!status.isFile()) throw new Error('所选内容不是普通文件');
    if (status.size === 0) throw new Error('图片内容为空，无法操作');
    if (status.size > maxBytes) {
      // Rounded down but at least 1: a limit of 500,000 bytes reads as 1 MB, not 0.
      throw new Error(`图片文件超过 ${Math.max(1, Math.floor(maxBytes / 1_048_576))} MB，无法操作`);
    }
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(32), 0, 32, 0);
    // A short file fills part of the 32 bytes; the unread rest is cut off so that its zeros don't
    // count as content.
    const extension = detectImageExtension(buffer.subarray(0, bytesRead));
    if (!extension) throw new Error('该文件不是受支持的图片文件');
    // "A.JFIF" gives "jfif", which is allowed for jpg. A name without an extension gives an empty
    // text and is refused.
    const ownExtension = path.extname(file).slice(1).toLowerCase();
    if (requireSafeExtension && !allowedExtensions[extension]?.includes(ownExtension)) {
      throw new Error('本地文件扩展名与图片格式不匹配，无法打开');
    }
    return { extension, size: status.size };
  } finally {
    await handle.close();
  }
}
