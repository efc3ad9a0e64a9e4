import { saveResultImages } from '../../core/tasks/saving/save-results.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { importAssetsToLibrary, libraryAssetAsFile, readPublicMediaAsFile } from '../../forms/assets/library-bridge.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';

/** Asked before and after every wait: late work must not touch the board or a folder any more. */
type IsCurrent = () => boolean;

function assertCanvasOperationCurrent(isCurrent: IsCurrent): void {
  if (!isCurrent()) throw new Error('操作已取消或账号已切换');
}

interface PublicMedia {
  url: string;
  name: string;
  kind: 'image' | 'video';
}

/** What the host may fetch for the page. */
function publicCanvasMediaRef({ url, name, kind }: { url: string; name: string; kind: string }): PublicMedia {
  const address = URL.canParse(url) ? new URL(url) : undefined;
  const isPublic = address && ['http:', 'https:'].includes(address.protocol) && !address.username && !address.password;
  if (!isPublic) throw new Error('仅支持公开 http/https 媒体，本地文件请从资产库导入');
  return { url: address.href, name, kind: mediaKind(kind) };
}

function mediaKind(kind: string): 'image' | 'video' {
  if (kind !== 'image' && kind !== 'video') throw new Error('仅支持图片和视频资产');
  return kind;
}

export async function readCanvasAssetFile(asset: LibraryAsset, isCurrent: IsCurrent): Promise<File> {
  assertCanvasOperationCurrent(isCurrent);
  const kind = mediaKind(asset.kind);
  const file = asset.filePath
    ? await libraryAssetAsFile(asset)
    : await readPublicMediaAsFile(
        publicCanvasMediaRef({ url: asset.url || asset.previewUrl, name: asset.originalFileName || asset.name, kind }),
      );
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
  if (canceled) throw new Error('资产保存已取消');
  const [item] = items;
  if (!ok || !item || items.length > 1 || errors.length > 0) throw new Error(errors.join('；') || '保存到资产库失败');
  return item;
}

export interface Downloads {
  failedAssetIds: string[];
  canceled: boolean;
  /** Why some failed; '' when all lie in the folder. */
  message: string;
}

/** One after the other. A file that lies in the folder is never replaced. */
export async function downloadCanvasAssets(
  assets: readonly LibraryAsset[],
  outputDir: string,
  isCurrent: IsCurrent,
): Promise<Downloads> {
  const failures = new Map<string, string>();
  const canceled = () => ({ failedAssetIds: [...failures.keys()], canceled: true, message: '下载已取消' });
  for (const asset of new Map(assets.map((entry) => [entry.id, entry])).values()) {
    if (!isCurrent()) return canceled();
    try {
      await download(asset, outputDir);
    } catch (error) {
      failures.set(asset.id, `${asset.name || '资产'}：${canvasErrorText(error, '保存失败')}`);
    }
    if (!isCurrent()) return canceled();
  }
  return { failedAssetIds: [...failures.keys()], canceled: false, message: [...failures.values()].join('；') };
}

async function download({ url, previewUrl, name }: LibraryAsset, outputDir: string): Promise<void> {
  const address = url || previewUrl;
  if (!address) throw new Error('资产缺少可保存的媒体地址');
  const saved = await saveResultImages({ images: [address], outputDir, baseName: name || '画布资产' });
  if (!saved.complete) throw new Error(saved.failureMessage || '文件未保存成功');
}
