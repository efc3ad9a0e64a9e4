import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { settleWithConcurrency } from '../../core/tasks/concurrency.ts';
import { mostPoseBytes, poseImageTypes } from '../assets/own-picture.ts';

/** A photo of the chosen folder as it is remembered. After a restart the seller brings the file again. */
export interface PoseFolderPhoto {
  /** The path and which of several files with this path it is. */
  key: string;
  /** Below the folder's parent. */
  path: string;
  name: string;
  size: number;
  type: string;
  sha256: string;
}

export interface ScannedPhoto extends PoseFolderPhoto {
  file: File;
}

const readAtOnce = 5;

/** The photos that lie in the folder itself, not in folders below it. */
export async function scanFolderPhotos(files: readonly File[]): Promise<ScannedPhoto[]> {
  const usable = files.filter(
    ({ webkitRelativePath, type, size }) =>
      webkitRelativePath.split('/').length === 2 &&
      poseImageTypes.includes(type) &&
      isWholeNumber(size, 1, mostPoseBytes),
  );
  refuseUnless(usable.length > 0, '文件夹内没有可用的 JPEG、PNG 或 AVIF 模特图（单张须不超过 20 MiB）');
  const counts = new Map<string, number>();
  const keys = usable.map(({ webkitRelativePath: path }) => {
    const number = (counts.get(path) ?? 0) + 1;
    counts.set(path, number);
    return `${path}#${number}`;
  });
  const digests = await settleWithConcurrency(usable, readAtOnce, digestOf);
  return digests.map((digest, index) => {
    if (digest.status === 'rejected') throw digest.reason;
    const file = usable[index] as File;
    const { webkitRelativePath: path, name, size, type } = file;
    return { key: keys[index] ?? '', path, name, size, type, sha256: digest.value, file };
  });
}

async function digestOf(file: File): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', await file.arrayBuffer());
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
}
