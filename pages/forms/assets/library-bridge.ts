import {
  type ImportAssetsReply,
  type ImportAssetsRequest,
  type LocalAssetFilter,
  type MediaReply,
  mediaFailure,
  type PublicMediaRequest,
} from '../../../bridge/assets.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { type LibraryAsset, localAssetFromBridge } from './library-asset.ts';

/** The library lies with the host. Outside the program these functions refuse as the host would. */

/** Favourites come first, then the newest. Fails when the library can't be read, as while another program locks it. */
export async function listLibraryAssets(
  options: LocalAssetFilter = {},
): Promise<{ items: LibraryAsset[]; root: string }> {
  const reply = await desktopBridge()?.listLocalAssets?.(options);
  if (reply?.ok === false) throw new Refusal(reply.error || '读取本地资产库失败');
  return { items: (reply?.items ?? []).map(localAssetFromBridge), root: reply?.root ?? '' };
}

type ImportedAssets = Omit<ImportAssetsReply, 'items'> & { items: LibraryAsset[] };

/** Without `files` and `urls` the host asks for files. An empty `type` lets their extensions decide. */
export async function importAssetsToLibrary({
  type = 'image_reference',
  source = 'imported',
  ...rest
}: Omit<ImportAssetsRequest, 'paths'> = {}): Promise<ImportedAssets> {
  const bridge = desktopBridge();
  if (!bridge?.importLocalAssets) {
    return { ok: false, canceled: false, items: [], errors: ['当前运行环境不支持本地资产导入'], root: '' };
  }
  const reply = await bridge.importLocalAssets({ type, source, ...rest });
  return { ...reply, items: reply.items.map(localAssetFromBridge) };
}

export async function deleteLibraryAsset(id: string): Promise<{ ok: boolean; deleted: boolean; error?: string }> {
  const reply = desktopBridge()?.deleteLocalAsset?.(id);
  return reply ?? { ok: false, deleted: false, error: '当前运行环境不支持删除本地资产' };
}

async function readLibraryAssetBytes(id: string) {
  const reply = await desktopBridge()?.readLocalAssetFile?.(id);
  if (!reply) {
    const error = '当前运行环境不支持读取本地资产';
    return { ok: false, id, name: '', mimeType: '', bytes: new Uint8Array(), error };
  }
  return { ...reply, id: reply.id || id, bytes: bytesArrayFromBridge(reply.bytes) };
}

export async function libraryAssetAsFile(
  asset: Pick<LibraryAsset, 'id' | 'name' | 'originalFileName' | 'mimeType'>,
): Promise<File> {
  const { ok, name, mimeType, bytes, error } = await readLibraryAssetBytes(asset.id);
  if (!ok || bytes.length === 0) throw new Refusal(error || `读取「${asset.name}」失败`);
  const type = mimeType || asset.mimeType || 'application/octet-stream';
  return fetchedFile(bytes, name || asset.originalFileName || asset.name, type);
}

/** Without a time of its own: what comes once more is the same to a page that knows what was ordered of it. */
const fetchedFile = (bytes: Uint8Array<ArrayBuffer>, name: string | undefined, type: string): File =>
  new File([bytes], name || 'asset', { type, lastModified: 0 });

/** The host fetches it, from public networks only. */
export async function readPublicMediaAsFile(request: PublicMediaRequest): Promise<File> {
  const bridge = desktopBridge();
  if (!bridge?.readPublicMediaFile) throw new Refusal('当前运行环境不支持读取公开媒体');
  return fileOfReply(await bridge.readPublicMediaFile(request), request.name);
}

/** A picture or film that was saved on this computer, by the address under which it shows. */
export async function readSavedMediaAsFile(previewUrl: string): Promise<File> {
  const reply = await desktopBridge()?.readSavedMediaFile?.(previewUrl);
  return fileOfReply(reply ?? mediaFailure('当前运行环境不支持读取本地文件'));
}

function fileOfReply({ ok, name, mimeType, bytes: sent, error }: MediaReply, otherwise?: string): File {
  const bytes = bytesArrayFromBridge(sent);
  if (!ok || bytes.length === 0) throw new Refusal(error || '读取公开媒体失败');
  return fetchedFile(bytes, name || otherwise, mimeType);
}

/** A byte array passes through as it is; files of 100 MiB come this way. */
export function bytesArrayFromBridge(value: unknown): Uint8Array<ArrayBuffer> {
  if (value instanceof Uint8Array) return value as Uint8Array<ArrayBuffer>;
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  const list = Array.isArray(value) ? value : recordOrEmpty(value).data;
  return Uint8Array.from(Array.isArray(list) ? list : []);
}
