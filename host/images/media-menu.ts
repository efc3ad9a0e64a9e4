/*
 * Offers to save an image or to open it in another program. The address is sorted into local file
 * or web image before the menu appears; the work itself starts with a click, when the menu call
 * may be long over. A local file is therefore inspected anew at the click, and a web image is
 * fetched only when it is to be saved. Both ways of saving settle the ending from the content, ask
 * for a place and write through `replaceFile`.
 */
import path from 'node:path';
import { fieldsOf, trimmedText } from '../bridge/read-arguments.ts';
import { fetchPublicHttpAsset } from '../download/fetch-public-asset.ts';
import { isWebSource, localPathOf } from '../files/image-source.ts';
import { inspectLocalImageFile } from '../files/inspect-image.ts';
import { detectImageExtension } from '../files/media-type.ts';
import { replaceFile } from '../files/replace-file.ts';
import { safeFilePart } from '../files/safe-name.ts';
import { sellerFiles } from '../files/seller-files.ts';
import type { Platform } from '../platform/platform.ts';
import { sellerMessage } from '../text/error-text.ts';

const mediaContextMaxBytes = 100 * 1024 * 1024;

const defaultName = '生成图片';

interface MenuTools {
  platform: Pick<Platform, 'popupMenu' | 'pickSave' | 'ask' | 'openPath' | 'folder'>;
  fetchAsset?: typeof fetchPublicHttpAsset;
}

/** Shows the menu of an image and returns at once; the seller learns of every failure in a box. */
export async function showMediaContextMenu(request: unknown, tools: MenuTools): Promise<void> {
  const { platform } = tools;
  const fields = fieldsOf(request);
  const asset = trimmedText(fields.asset);
  const name = typeof fields.suggestedName === 'string' && fields.suggestedName ? fields.suggestedName : defaultName;
  try {
    if (!asset) throw new Error('图片地址为空');
    const file = mediaContextLocalPath(asset);
    // Decides only whether the second entry is enabled. A file that fails here still gets its
    // menu, and the reason is shown when saving fails on it.
    const canOpen =
      file !== undefined &&
      (await inspectLocalImageFile(file, mediaContextMaxBytes, { requireSafeExtension: true }).then(
        () => true,
        () => false,
      ));
    // A click runs outside the try around it, so its work has to catch its own errors or they
    // would reach nobody.
    const run = (work: Promise<void>) => work.catch((error) => showMediaContextError(platform, error));
    platform.popupMenu([
      { label: '保存图片到…', click: () => run(saveMediaContextAsset(asset, file, name, tools)) },
      { label: '打开本地文件', enabled: canOpen, click: () => run(openMediaContextLocalFile(file, platform)) },
    ]);
  } catch (error) {
    await showMediaContextError(platform, error);
  }
}

/** The image's local path; undefined for a web image. */
function mediaContextLocalPath(asset: string): string | undefined {
  const file = localPathOf(asset);
  if (file === undefined && !isWebSource(asset)) throw new Error('图片地址格式不受支持');
  return file;
}

async function saveMediaContextAsset(
  asset: string,
  file: string | undefined,
  name: string,
  { platform, fetchAsset = fetchPublicHttpAsset }: MenuTools,
): Promise<void> {
  if (file !== undefined) {
    // A wrong ending is accepted here, unlike for opening: PNG content in b.jpg is saved with png
    // proposed.
    const { extension } = await inspectLocalImageFile(file, mediaContextMaxBytes);
    await saveMediaAfterDialog(platform, name, extension, async (temporary) => {
      await inspectLocalImageFile(file, mediaContextMaxBytes); // it may have changed while the dialog was open
      await sellerFiles.copyFile(file, temporary);
    });
    return;
  }
  // Fetched before the dialog, since the ending to propose is known only from the bytes.
  const { bytes } = await fetchAsset(asset, { maxBytes: mediaContextMaxBytes, timeoutMs: 30_000 });
  if (bytes.length === 0) throw new Error('图片内容为空，无法保存');
  const extension = detectImageExtension(bytes);
  if (!extension) throw new Error('下载内容不是受支持的图片文件');
  await saveMediaAfterDialog(platform, name, extension, (temporary) => sellerFiles.writeFile(temporary, bytes));
}

/** Writes nothing when the dialog is cancelled. Replacing a file is the seller's choice in the dialog. */
async function saveMediaAfterDialog(
  platform: MenuTools['platform'],
  suggestedName: string,
  extension: string,
  write: (temporary: string) => Promise<void>,
): Promise<void> {
  // Only the last ending is taken off: `a.final.jpg` with PNG content is proposed as
  // `a.final.png`.
  const name = safeFilePart(suggestedName.replace(/\.[^.]+$/, '') || defaultName);
  const chosen = await platform.pickSave({
    title: '保存图片到…',
    path: path.join(platform.folder('downloads'), `${name}.${extension}`),
    filters: [{ name: '图片', extensions: [extension] }],
  });
  // The file operations are passed along so that the rename and the cleaning up take their turn at
  // the drive, as the writing does.
  if (chosen) await replaceFile(chosen, write, sellerFiles);
}

async function openMediaContextLocalFile(file: string | undefined, platform: MenuTools['platform']): Promise<void> {
  // The entry is disabled for a web image; the check also narrows the type for the calls below.
  if (file === undefined) throw new Error('该图片尚未保存为本地文件');
  // The file may have changed since the menu was built.
  await inspectLocalImageFile(file, mediaContextMaxBytes, { requireSafeExtension: true });
  // A failure comes back as text and is not thrown, so it is turned into an error for the box.
  const problem = await platform.openPath(file);
  if (problem) throw new Error(problem);
}

async function showMediaContextError(platform: MenuTools['platform'], error: unknown): Promise<void> {
  const message = sellerMessage(error, '图片操作失败，请稍后重试');
  await platform.ask({ kind: 'error', title: '图片操作失败', message, buttons: ['确定'], cancel: 0 });
}
