import { acceptedImageFiles } from '../images/picked-pictures.ts';
import type { ComposerImage } from './composer-image.ts';

interface ImageRules {
  maxImages: number;
  /** As a file chooser takes it. */
  accept: string;
  /** The page names types of its own. */
  hasOwnTypes: boolean;
}

/** What can be added of a selection, and what the seller has to know about the rest. Too many are not added in part. */
export function checkPickedFiles(
  files: readonly File[],
  imageCount: number,
  { maxImages, accept, hasOwnTypes }: ImageRules,
): { accepted: File[]; notice: string } {
  const accepted = acceptedImageFiles(files, accept);
  const refusal = hasOwnTypes ? '图片格式不受支持。' : '仅支持 JPG、JPEG、PNG、WEBP 图片。';
  if (accepted.length === 0) return { accepted, notice: refusal };
  const limit = `最多上传 ${maxImages} 张参考图`;
  if (imageCount >= maxImages) return { accepted: [], notice: `${limit}。` };
  if (imageCount + accepted.length > maxImages) {
    return { accepted: [], notice: `${limit}，本次未添加，请减少图片数量。` };
  }
  return { accepted, notice: accepted.length < files.length ? refusal : '' };
}

/** Each file gets an object address, which whoever holds the list has to release. */
export function withFiles(
  images: readonly ComposerImage[],
  files: readonly File[],
  roleOfNext: (images: readonly ComposerImage[]) => string,
): ComposerImage[] {
  const all = [...images];
  for (const file of files) {
    all.push({
      id: `${Date.now()}-${crypto.randomUUID().replaceAll('-', '')}`,
      file,
      url: URL.createObjectURL(file),
      fileName: file.name,
      role: roleOfNext(all),
      label: '',
      insertedToken: '',
    });
  }
  return all;
}
