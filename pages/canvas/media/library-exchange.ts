/*
 * Moves media between the canvas, the local asset library and a folder: it reads an asset as a
 * file, imports a cloud address into the library, and saves a list of assets one by one. Reading
 * and importing throw on failure or once `isCurrent` says no. The download collects its failures
 * and returns a summary instead, so one bad file doesn't keep the others from being saved.
 */
import type { TaskWithFolder } from '../../core/tasks/saving/ask-for-folder.ts';
import type { SavePress } from '../../core/tasks/saving/save-press.ts';
import { saveResultsForPreview } from '../../core/tasks/saving/save-results.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { importAssetsToLibrary } from '../../forms/assets/library-bridge.ts';
import { isSavedFile, orSaveAgain, publicCanvasMediaRef, readAssetAsFile } from '../../forms/assets/read-asset.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';

/** Asked before and after every wait: late work must not touch the board or a folder any more. */
type IsCurrent = () => boolean;

function assertCanvasOperationCurrent(isCurrent: IsCurrent): void {
  if (!isCurrent()) throw new Error('操作已取消或账号已切换');
}

export async function readCanvasAssetFile(asset: LibraryAsset, isCurrent: IsCurrent): Promise<File> {
  assertCanvasOperationCurrent(isCurrent);
  const isMedia = ['image', 'video', 'audio'].includes(asset.kind);
  // The kind is checked only for an asset with a file path; one that has just an address goes on
  // to the reading.
  if (asset.filePath && !isMedia) throw new Error('仅支持图片、视频和音频资产');
  const file = await readAssetAsFile(asset);
  assertCanvasOperationCurrent(isCurrent);
  return file;
}

export async function saveCanvasAssetToLibrary(
  media: Pick<LibraryAsset, 'url' | 'name' | 'kind'>,
  isCurrent: IsCurrent,
): Promise<LibraryAsset> {
  assertCanvasOperationCurrent(isCurrent);
  const reference = publicCanvasMediaRef(media);
  const { ok, canceled, items, errors } = await importAssetsToLibrary({
    urls: [reference],
    source: 'generated',
    type: reference.kind === 'video' ? 'video_reference' : 'image_reference',
  });
  assertCanvasOperationCurrent(isCurrent);
  // Asked before the general failure, so that a cancel is called by its name.
  if (canceled) throw new Error('资产保存已取消');
  const [item] = items;
  // One address went in, so exactly one item must come back. An empty list, a second item or any
  // reported error is a failure, even when `ok` is true.
  if (!ok || !item || items.length > 1 || errors.length > 0) throw new Error(errors.join('；') || '保存到资产库失败');
  return item;
}

export interface Downloads {
  failedAssetIds: string[];
  canceled: boolean;
  /** Why some failed; '' when all lie in the folder. */
  message: string;
}

/** One after the other, into the folder of the canvas. A file that lies there is never replaced. */
export async function downloadCanvasAssets(
  assets: readonly LibraryAsset[],
  canvas: TaskWithFolder,
  press: SavePress,
  isCurrent: IsCurrent,
): Promise<Downloads> {
  const failures = new Map<string, string>();
  // Names only what failed so far; assets that were not reached are not in the list.
  const canceled = () => ({ failedAssetIds: [...failures.keys()], canceled: true, message: '下载已取消' });
  // Drops repeated ids: a, b, a becomes two downloads, with a in first place but with the data of
  // its last entry.
  for (const asset of new Map(assets.map((entry) => [entry.id, entry])).values()) {
    if (!isCurrent()) return canceled();
    try {
      await download(asset, canvas, press);
    } catch (error) {
      failures.set(asset.id, `${asset.name || '资产'}：${canvasErrorText(error, '保存失败')}`);
    }
    // Needed after the last asset, too: a cancel during that one would otherwise be reported as a
    // finished download.
    if (!isCurrent()) return canceled();
  }
  return { failedAssetIds: [...failures.keys()], canceled: false, message: [...failures.values()].join('；') };
}

async function download(
  { url, previewUrl, name }: LibraryAsset,
  canvas: TaskWithFolder,
  press: SavePress,
): Promise<void> {
  const address = url || previewUrl;
  if (!address) throw new Error('资产缺少可保存的媒体地址');
  const { outcome } = await press.saveIn(canvas, (outputDir) =>
    saveResultsForPreview({ images: [address], outputDir, baseName: name || '画布资产' }),
  );
  const { complete, lacksFolder, failureMessage } = outcome;
  const reason = failureMessage || '文件未保存成功';
  // When the folder is what's missing, the plain reason stays, as saving the source file again
  // wouldn't help.
  if (!complete) throw new Error(isSavedFile(address) && !lacksFolder ? orSaveAgain(reason) : reason);
}
