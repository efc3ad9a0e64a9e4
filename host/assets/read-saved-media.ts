import path from 'node:path';
import { detectImageExtension, detectVideoExtension } from '../files/media-type.ts';
import { sellerFiles } from '../files/seller-files.ts';
import { localPreviewPath } from '../links/local-preview.ts';
import { mediaMimeTypes, type ReadMedia } from './read-public-media.ts';

/** Reads the file that a preview address names. Whatever isn't a picture or film by its bytes stays here. */
export async function readSavedMedia(previewUrl: unknown): Promise<ReadMedia> {
  const file = localPreviewPath(String(previewUrl));
  const bytes = await sellerFiles.readFile(file);
  const mimeType = mediaMimeTypes[detectImageExtension(bytes) || detectVideoExtension(bytes)];
  if (!mimeType) throw new Error('该文件不是受支持的图片或视频');
  return { name: path.basename(file), mimeType, bytes };
}
