import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { CachedAssetReply } from '../../bridge/images.ts';
import { fieldsOf } from '../bridge/read-arguments.ts';
import { type FetchAssetOptions, fetchPublicHttpAsset } from '../download/fetch-public-asset.ts';
import { isWebAddress } from '../download/public-address.ts';
import { localPathOf } from '../files/image-source.ts';
import { extensionFromAsset } from '../files/media-type.ts';
import { safeFilePart } from '../files/safe-name.ts';
import { sellerFiles } from '../files/seller-files.ts';
import { localPreviewUrl } from '../links/local-preview.ts';
import type { Platform } from '../platform/platform.ts';
import { maskedError } from '../text/error-text.ts';
import { uniqueStamp } from '../text/file-stamp.ts';

/**
 * Holds whole results in "source" and tiles in "preview". Pages keep their addresses, so nothing is ever removed. An
 * installer empties the program's own folder, and "cache" in that of the user's data belongs to the browser.
 */
export const defaultCacheRoot = (platform: Pick<Platform, 'packaged' | 'folder'>): string =>
  platform.packaged ? path.join(platform.folder('userData'), 'results') : path.join(process.cwd(), 'cache');

interface FetchedAsset {
  bytes: Buffer;
  /** Empty for a local file. */
  contentType: string;
}

/** Reads a local file, or downloads from the public internet. */
export async function fetchAssetBuffer(source: string, limits?: FetchAssetOptions): Promise<FetchedAsset> {
  const file = localPathOf(source);
  if (file !== undefined) return { bytes: await sellerFiles.readFile(file), contentType: '' };
  if (!isWebAddress(new URL(source))) throw new Error('invalid asset url');
  return fetchPublicHttpAsset(source, limits);
}

/** The extension of a cached result. Results are pictures, so an unknown one is taken for a PNG. */
export function cachedExtension(source: string, { contentType, bytes }: FetchedAsset): string {
  const extension = extensionFromAsset(source, contentType, bytes);
  return extension === 'bin' ? 'png' : extension;
}

export async function cacheGeneratedAsset(cacheRoot: string, request: unknown): Promise<CachedAssetReply> {
  const { url, baseName } = fieldsOf(request);
  try {
    if (typeof url !== 'string' || !url) throw new Error('missing url');
    const asset = await fetchAssetBuffer(url);
    const folder = path.join(cacheRoot, 'source');
    const name = `${safeFilePart(baseName || 'source_result')}_${uniqueStamp()}_01.${cachedExtension(url, asset)}`;
    await mkdir(folder, { recursive: true });
    await writeFile(path.join(folder, name), asset.bytes);
    return { ok: true, path: path.join(folder, name), previewUrl: localPreviewUrl(path.join(folder, name)) };
  } catch (error) {
    return { ok: false, path: '', previewUrl: '', error: maskedError(error, 'cache failed') };
  }
}
