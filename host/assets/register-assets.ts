/*
 * Connects the asset operations of the bridge to the functions that do the work. One library is
 * opened at registration and shared by the handlers that list, import, change, delete and read its
 * assets. Apart from the handler that returns the root folder, the handlers turn an error into a
 * reply with `ok: false` and a masked message, so the page gets an answer it can show instead of a
 * rejected call.
 */
import { assetOperations, importFailure, mediaFailure } from '../../bridge/assets.ts';
import type { Host } from '../host.ts';
import { maskedSellerMessage } from '../text/error-text.ts';
import { localAssetRoot, openAssetLibrary } from './asset-library.ts';
import { deleteLocalAsset, readLocalAssetFile, updateLocalAsset } from './change-assets.ts';
import { importLocalAssets } from './import-assets.ts';
import { filterLocalAssets, localAssetToRenderer } from './list-assets.ts';
import { readCanvasPublicMedia } from './read-public-media.ts';
import { readSavedMedia } from './read-saved-media.ts';

export function registerAssets({ platform, serve, isTrusted }: Pick<Host, 'platform' | 'serve' | 'isTrusted'>): void {
  const root = localAssetRoot(platform);
  const library = openAssetLibrary(root);

  serve(assetOperations.localAssetsRoot, () => root);

  serve(assetOperations.listLocalAssets, (_caller, filter) =>
    library.index.read().then(
      (entries) => ({ ok: true, items: filterLocalAssets(entries, filter).map(localAssetToRenderer), root }),
      // An empty list would say that everything was deleted.
      (error) => ({ ok: false, items: [], root, error: maskedSellerMessage(error, '读取本地资产库失败') }),
    ),
  );

  // The `catch` is for failures of the whole request; a single input that fails is reported in the
  // `errors` of a normal reply. The last argument answers callers that aren't trusted.
  serve(
    assetOperations.importLocalAssets,
    (_caller, request) =>
      importLocalAssets(library, request, { platform }).catch((error) =>
        importFailure(maskedSellerMessage(error, '导入资产失败'), root),
      ),
    () => importFailure('媒体导入来源不受信任', root),
  );

  serve(assetOperations.updateLocalAsset, (_caller, change) =>
    updateLocalAsset(library, change).then(
      (entry) => ({ ok: true as const, item: localAssetToRenderer(entry) }),
      (error) => ({ ok: false as const, error: maskedSellerMessage(error, '更新资产失败') }),
    ),
  );

  // An id without an entry isn't an error: it gives `ok: true` with `deleted: false`. A blank id
  // does fail.
  serve(assetOperations.deleteLocalAsset, (_caller, id) =>
    deleteLocalAsset(library, id).then(
      (deleted) => ({ ok: true, deleted }),
      (error) => ({ ok: false, deleted: false, error: maskedSellerMessage(error, '删除资产失败') }),
    ),
  );

  // A failure has the same fields as a success, with empty bytes, and repeats the id only if it
  // was text.
  serve(assetOperations.readLocalAssetFile, (_caller, id) =>
    readLocalAssetFile(library, id).then(
      (file) => ({ ok: true, ...file }),
      (error) => ({
        ok: false,
        id: typeof id === 'string' ? id : '',
        name: '',
        mimeType: '',
        bytes: new Uint8Array(),
        error: maskedSellerMessage(error, '读取资产失败'),
      }),
    ),
  );

  serve(assetOperations.readSavedMediaFile, (_caller, previewUrl) =>
    readSavedMedia(previewUrl).then(
      (media) => ({ ok: true, ...media }),
      (error) => mediaFailure(maskedSellerMessage(error, '读取本地文件失败')),
    ),
  );

  // `serve` checks the caller before the download starts, but trust can end while it runs. It is
  // therefore checked again afterwards, and neither the media nor the real error goes to a caller
  // that has lost it.
  serve(assetOperations.readPublicMediaFile, async (caller, request) => {
    try {
      const media = await readCanvasPublicMedia(request);
      return isTrusted(caller) ? { ok: true, ...media } : mediaFailure('媒体读取已取消');
    } catch (error) {
      return mediaFailure(isTrusted(caller) ? maskedSellerMessage(error, '读取公开媒体失败') : '媒体读取已取消');
    }
  });
}
