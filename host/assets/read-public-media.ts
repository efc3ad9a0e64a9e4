/*
 * Downloads one image or video and returns it with a name and MIME type that follow from its
 * content. The bytes decide the extension, the extension decides the MIME type through
 * `mediaMimeTypes`, and that type is then held against the requested kind and the server's
 * declaration. A mismatch throws, so a caller gets either a complete result or an error.
 */
import type { MediaReply } from '../../bridge/assets.ts';
import { fieldsOf } from '../bridge/read-arguments.ts';
import { fetchPublicHttpAsset } from '../download/fetch-public-asset.ts';
import { bareContentType, detectImageExtension, hasSupportedVideoSignature } from '../files/media-type.ts';
import { safeFilePart } from '../files/safe-name.ts';

const maxBytes = 100 * 1024 * 1024;
const unfitSize = '媒体为空或超过 100 MiB 导入上限';

/**
 * Also serves as the list of accepted formats: a detected extension without an entry here yields
 * no MIME type and is refused.
 */
export const mediaMimeTypes: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
  tif: 'image/tiff',
  avif: 'image/avif',
  heic: 'image/heic',
  mp4: 'video/mp4',
  mov: 'video/quicktime',
  webm: 'video/webm',
};

/** Other names under which servers declare the same types. */
const aliases: Record<string, string> = {
  'image/jpg': 'image/jpeg',
  'image/x-ms-bmp': 'image/bmp',
  'image/heif': 'image/heic',
  'video/x-m4v': 'video/mp4',
};

/**
 * Brands are four characters wide and compared untrimmed, so the space in `M4V ` matters.
 */
const mp4Brands = ['isom', 'iso2', 'iso3', 'iso4', 'iso5', 'iso6', 'mp41', 'mp42', 'avc1', 'dash', 'M4V '];

export type ReadMedia = Pick<MediaReply, 'name' | 'mimeType' | 'bytes'>;

/** Reads one image or video of the public internet. Its type is what its bytes say, and the server must not say otherwise. */
export async function readCanvasPublicMedia(request: unknown, download = fetchPublicHttpAsset): Promise<ReadMedia> {
  const { url, kind, name } = fieldsOf(request);
  if (typeof url !== 'string' || !url || (kind !== 'image' && kind !== 'video')) {
    throw new Error('缺少有效的公开媒体地址或类型');
  }
  const limits = { attempts: 1, maxBytes, timeoutMs: 30_000, maxRedirects: 5 };
  const { bytes, contentType } = await download(url, limits).catch((error) => {
    // The downloader speaks of pictures.
    throw error.code === 'asset_too_large' ? new Error(unfitSize) : error;
  });
  if (bytes.length === 0) throw new Error(unfitSize);

  const extension = detectImageExtension(bytes) || videoExtension(bytes);
  const mimeType = mediaMimeTypes[extension] ?? '';
  // Catches unknown content too, since an empty type starts with neither `image/` nor `video/`.
  if (!mimeType.startsWith(`${kind}/`)) throw new Error('媒体文件签名与所选类型不匹配');
  const declared = bareContentType(contentType);
  // A missing or generic type says nothing about the content, so it can't contradict the bytes.
  const isDeclared = declared !== '' && declared !== 'application/octet-stream';
  if (isDeclared && (aliases[declared] ?? declared) !== mimeType) throw new Error('媒体响应类型与文件签名不匹配');

  // Removes only the last suffix: `a.final.png` with JPEG bytes becomes `a.final.jpg`.
  const baseName = (typeof name === 'string' && name ? name : '画布素材').replace(/\.[^.]*$/, '');
  return { name: `${safeFilePart(baseName)}.${extension}`, mimeType, bytes };
}

function videoExtension(bytes: Buffer): string {
  if (!hasSupportedVideoSignature(bytes)) return '';
  // In this container the brand at offsets 8 to 11 tells QuickTime from MP4; an unlisted brand
  // gives an empty extension and so a refusal.
  if (bytes.length >= 16 && bytes.toString('latin1', 4, 8) === 'ftyp') {
    const brand = bytes.toString('latin1', 8, 12);
    if (brand === 'qt  ') return 'mov';
    return mp4Brands.includes(brand) ? 'mp4' : '';
  }
  // Looks for the text `webm` in the first 4096 bytes only; without it, a supported signature
  // isn't enough.
  return bytes.subarray(0, 4096).includes('webm') ? 'webm' : '';
}
