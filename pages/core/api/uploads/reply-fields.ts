import { type Fields, isRecord, readFirst } from '../../base/read-first.ts';
import { Refusal } from '../../base/refusal.ts';

/** The reply with the fields of its `data` laid over it; {} for anything but a record. */
export function mergedReplyData(reply: unknown): Fields {
  if (!isRecord(reply)) return {};
  return isRecord(reply.data) ? { ...reply, ...reply.data } : reply;
}

/** How requests name an uploaded material. It has an id or an address, usually both. */
export interface UploadedAssetRef {
  asset_id?: unknown;
  assetId?: unknown;
  image_id?: unknown;
  video_id?: unknown;
  audio_id?: unknown;
  url?: unknown;
  fileName?: unknown;
  contentType?: unknown;
  size?: unknown;
}

const assetFields: Record<keyof UploadedAssetRef, readonly string[]> = {
  asset_id: ['asset_id', 'assetId', 'id'],
  assetId: ['assetId', 'asset_id', 'id'],
  image_id: ['image_id', 'imageId'],
  video_id: ['video_id', 'videoId'],
  audio_id: ['audio_id', 'audioId'],
  url: ['url', 'asset_url', 'assetUrl', 'public_url', 'publicUrl'],
  fileName: ['fileName', 'file_name'],
  contentType: ['contentType', 'content_type'],
  size: ['size'],
};

/** Reads the reference from the replies of one upload; the first reply that has a field decides it. */
export function uploadedAssetRef(...replies: unknown[]): UploadedAssetRef {
  const records = replies.map(mergedReplyData);
  const fields = Object.entries(assetFields).map(([name, keys]) => {
    const value = records.map((record) => readFirst(record, keys)).find((found) => found !== undefined);
    return [name, value] as const;
  });
  const asset: UploadedAssetRef = Object.fromEntries(fields.filter(([, value]) => value !== undefined));
  if (asset.asset_id === undefined && asset.url === undefined) throw new Refusal('素材上传完成后未返回可用资产引用');
  return asset;
}
