import { operation } from './operation.ts';

export type LocalAssetType =
  | 'image_product'
  | 'image_sku'
  | 'image_white_bg'
  | 'image_model'
  | 'image_scene'
  | 'image_buyer_show'
  | 'image_reference'
  | 'video_reference'
  | 'video_motion'
  | 'audio_voice'
  | 'script_text'
  | 'storyboard'
  | 'product_package'
  | 'generated_result';

export type LocalAssetKind = 'image' | 'video' | 'audio' | 'document' | 'package';

/** One entry of the asset index, as the host stores it. */
export interface StoredLocalAsset {
  id: string;
  type: LocalAssetType;
  kind: LocalAssetKind;
  name: string;
  originalFileName: string;
  filePath: string;
  /** The same as `filePath` for images, else ''. */
  thumbnailPath: string;
  mimeType: string;
  size: number;
  /** SHA-256 of the content. */
  hash: string;
  tags: string[];
  source: string;
  createdAt: string;
  updatedAt: string;
  lastUsedAt: string;
  favorite: boolean;
  usageCount: number;
  metadata: Record<string, unknown>;
}

/** An entry as pages receive it. */
export interface LocalAssetItem extends StoredLocalAsset {
  previewUrl: string;
  thumbnailUrl: string;
}

export interface LocalAssetFilter {
  query?: string;
  types?: string[];
  kind?: string;
  favoriteOnly?: boolean;
  /** Only that many, from the first one. */
  limit?: number;
}

export interface PublicMediaRequest {
  url: string;
  kind: 'image' | 'video';
  name?: string;
}

export interface ImportAssetsRequest {
  paths?: string[];
  files?: { name: string; bytes: Uint8Array; mimeType?: string; type?: string }[];
  urls?: PublicMediaRequest[];
  type?: string;
  tags?: string[];
  source?: string;
  metadata?: Record<string, unknown>;
}

export interface ImportAssetsReply {
  ok: boolean;
  canceled: boolean;
  items: LocalAssetItem[];
  errors: string[];
  root: string;
}

export interface MediaReply {
  ok: boolean;
  name: string;
  mimeType: string;
  bytes: Uint8Array;
  error?: string;
}

export const importFailure = (error: string, root = ''): ImportAssetsReply => ({
  ok: false,
  canceled: false,
  items: [],
  errors: [error],
  root,
});
export const mediaFailure = (error: string): MediaReply => ({
  ok: false,
  name: '',
  mimeType: '',
  bytes: new Uint8Array(),
  error,
});

export const assetOperations = {
  localAssetsRoot: operation<[], string>('local-assets-root'),
  listLocalAssets: operation<
    [filter?: LocalAssetFilter],
    { ok: boolean; items: LocalAssetItem[]; root: string; error?: string }
  >('list-local-assets'),
  importLocalAssets: operation<[request: ImportAssetsRequest], ImportAssetsReply>('import-local-assets', {
    refused: importFailure('媒体导入来源不受信任'),
  }),
  updateLocalAsset: operation<
    [
      change: {
        id: string;
        name?: string;
        type?: string;
        tags?: string[];
        favorite?: boolean;
        metadata?: Record<string, unknown>;
      },
    ],
    { ok: true; item: LocalAssetItem } | { ok: false; error: string }
  >('update-local-asset'),
  deleteLocalAsset: operation<[id: string], { ok: boolean; deleted: boolean; error?: string }>('delete-local-asset'),
  readLocalAssetFile: operation<
    [id: string],
    { ok: boolean; id: string; name: string; mimeType: string; bytes: Uint8Array; error?: string }
  >('read-local-asset-file'),
  readPublicMediaFile: operation<[request: PublicMediaRequest], MediaReply>('read-public-media-file', {
    refused: mediaFailure('媒体读取来源不受信任'),
  }),
  /**
   * A picture or film of this computer, by its preview address. Apart from the one above, which is also asked for addresses
   * that the service names: it must not reach files of the seller.
   */
  readSavedMediaFile: operation<[previewUrl: string], MediaReply>('read-saved-media-file'),
};
