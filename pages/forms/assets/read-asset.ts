import type { PublicMediaRequest } from '../../../bridge/assets.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { withMediaEnding } from '../../core/tasks/file-names.ts';
import type { LibraryAsset } from './library-asset.ts';
import { libraryAssetAsFile, readPublicMediaAsFile, readSavedMediaAsFile } from './library-bridge.ts';

type Media = Pick<LibraryAsset, 'url' | 'name' | 'kind'>;

/** What the host may fetch for the page. */
export function publicCanvasMediaRef({ url, name, kind }: Media): PublicMediaRequest {
  const address = URL.canParse(url) ? new URL(url) : undefined;
  const isPublic = address && ['http:', 'https:'].includes(address.protocol) && !address.username && !address.password;
  if (!isPublic) throw new Refusal('仅支持公开 http/https 媒体，本地文件请从资产库导入');
  if (kind !== 'image' && kind !== 'video') throw new Refusal('仅支持图片和视频资产');
  return { url: address.href, name: withMediaEnding(name), kind };
}

/** Results that were saved on this computer show by the address of their file. */
export const isSavedFile = (address: string) => address.startsWith('plrn-local:');

/** The file may have been moved or renamed since, but the service still has the result. */
export const orSaveAgain = (reason: string) => `${reason}，可到「历史记录」页面重新保存`;

/** What 资产库 shows, read from where it lies: the library, the seller's folder or, while it isn't saved yet, the service. */
export async function readAssetAsFile(asset: LibraryAsset): Promise<File> {
  const { filePath, kind, originalFileName, name } = asset;
  if (filePath) return libraryAssetAsFile(asset);
  const url = asset.url || asset.previewUrl;
  if (!isSavedFile(url))
    return readPublicMediaAsFile(publicCanvasMediaRef({ url, name: originalFileName || name, kind }));
  return readSavedMediaAsFile(url).catch((cause) => {
    throw new Refusal(orSaveAgain(cause.message), { cause });
  });
}
