/*
 * Sorts assets by type, kind and file extension. The folder table is also the list of valid types,
 * because `normalizeLocalAssetType` accepts exactly its keys. Unrecognised input doesn't throw; it
 * ends in a general value such as `image_reference` or `application/octet-stream`.
 */
import type { LocalAssetKind, LocalAssetType } from '../../bridge/assets.ts';

/** The folder of each type in the library. */
export const localAssetTypeFolders: Record<LocalAssetType, string> = {
  image_product: '商品图',
  image_sku: 'SKU图',
  image_white_bg: '白底图',
  image_model: '模特参考',
  image_scene: '场景参考',
  image_buyer_show: '买家秀参考',
  image_reference: '通用参考',
  video_reference: '视频参考',
  video_motion: '动作参考',
  audio_voice: '音频',
  script_text: '脚本',
  storyboard: '分镜',
  product_package: '商品素材包',
  generated_result: '生成结果',
};

/**
 * Whatever no branch names becomes an image, `generated_result` included, so a new type of another
 * kind needs a branch here.
 */
export function kindFromAssetType(type: LocalAssetType): LocalAssetKind {
  if (type.startsWith('video_')) return 'video';
  if (type === 'audio_voice') return 'audio';
  if (type === 'script_text' || type === 'storyboard') return 'document';
  return type === 'product_package' ? 'package' : 'image';
}

/**
 * Surrounding spaces are dropped but case counts: ` image_sku ` is accepted, `IMAGE_SKU` gives
 * `otherwise`. `hasOwn` keeps inherited names such as `toString` from passing as types.
 */
export function normalizeLocalAssetType(value: unknown, otherwise: LocalAssetType = 'image_reference'): LocalAssetType {
  const type = typeof value === 'string' ? value.trim() : '';
  return Object.hasOwn(localAssetTypeFolders, type) ? (type as LocalAssetType) : otherwise;
}

/** `extension` without its dot, in any case; here and below. */
export function typeFromExtension(extension: string): LocalAssetType {
  if (/^(?:mp4|mov|webm|m4v)$/i.test(extension)) return 'video_reference';
  if (/^(?:mp3|wav|m4a|aac)$/i.test(extension)) return 'audio_voice';
  // `zip` or an empty extension also ends as `image_reference`, so that result doesn't prove that
  // the file is an image.
  return /^(?:txt|md|docx?|pdf)$/i.test(extension) ? 'script_text' : 'image_reference';
}

/**
 * Keys have to be in lower case, because the lookup lowers the extension first.
 */
const mimeTypes = new Map([
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['jfif', 'image/jpeg'],
  ['png', 'image/png'],
  ['webp', 'image/webp'],
  ['gif', 'image/gif'],
  ['mp4', 'video/mp4'],
  ['webm', 'video/webm'],
  ['mov', 'video/quicktime'],
  ['mp3', 'audio/mpeg'],
  ['wav', 'audio/wav'],
  ['m4a', 'audio/mp4'],
  ['txt', 'text/plain'],
  ['md', 'text/markdown'],
  ['pdf', 'application/pdf'],
  ['doc', 'application/msword'],
  ['docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
]);

export const mimeTypeFromExtension = (extension: string): string =>
  mimeTypes.get(extension.toLowerCase()) ?? 'application/octet-stream';

/** What the open dialog of an import offers. */
export const importableExtensions = [
  ...['jpg', 'jpeg', 'jfif', 'png', 'webp', 'gif', 'mp4', 'mov', 'webm'],
  ...['mp3', 'wav', 'm4a', 'txt', 'md', 'doc', 'docx', 'pdf'],
];
