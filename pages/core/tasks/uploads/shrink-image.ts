import { Refusal } from '../../base/refusal.ts';
import { canvasToImageBlob } from '../canvas-image.ts';
import { withDecodedImage } from '../decode-image.ts';
import { fileBaseName } from '../file-names.ts';

/** Ever smaller and coarser, until the picture fits. */
const steps = [
  { longestSide: 2400, quality: 0.9 },
  { longestSide: 2200, quality: 0.86 },
  { longestSide: 2000, quality: 0.82 },
  { longestSide: 1800, quality: 0.78 },
  { longestSide: 1600, quality: 0.74 },
  { longestSide: 1400, quality: 0.7 },
];
/** Of a detail page, ten times as long as it is wide, nothing could be read if its length alone decided. */
const mostTimesLonger = 3;
/** No canvas and no JPEG is longer. */
const mostPixels = 65_500;

/** A picture above the limit as a JPEG that fits, or as the smallest that can be made of it. 0: no limit. */
export async function shrinkImageForUpload(file: File, limit: number): Promise<File> {
  if (!limit || file.size <= limit || !file.type.startsWith('image/')) return file;
  return withDecodedImage(file, async (image) => {
    const { naturalWidth, naturalHeight } = image;
    const canvas = document.createElement('canvas');
    const context = canvas.getContext('2d');
    if (!naturalWidth || !naturalHeight || !context) return file;

    const longer = Math.max(naturalWidth, naturalHeight);
    const counted = Math.min(longer, mostTimesLonger * Math.min(naturalWidth, naturalHeight));
    let smaller: Blob = file;
    for (const { longestSide, quality } of steps) {
      const scale = Math.min(1, longestSide / counted, mostPixels / longer);
      canvas.width = Math.max(1, Math.round(naturalWidth * scale));
      canvas.height = Math.max(1, Math.round(naturalHeight * scale));
      // A cut-out product would otherwise stand on black.
      context.fillStyle = '#fff';
      context.fillRect(0, 0, canvas.width, canvas.height);
      context.imageSmoothingQuality = 'high';
      context.drawImage(image, 0, 0, canvas.width, canvas.height);
      smaller = await canvasToImageBlob(canvas, 'image/jpeg', quality);
      if (smaller.size <= limit) break;
    }
    if (smaller.size >= file.size) return file;
    return new File([smaller], `${fileBaseName(file.name)}.jpg`, { type: 'image/jpeg' });
  });
}

export async function prepareUploadFile(file: File, limit: number): Promise<File> {
  const prepared = await shrinkImageForUpload(file, limit);
  if (!limit || prepared.size <= limit) return prepared;
  throw new Refusal(`素材文件过大，请压缩到 ${Math.max(Math.floor(limit / 1024 ** 2), 1)}MB 以内后重试`);
}
