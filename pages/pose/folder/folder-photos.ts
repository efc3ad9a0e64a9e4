import { refuseMovedFile } from '../../core/api/uploads/moved-file.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { settleWithConcurrency } from '../../core/tasks/concurrency.ts';
import { withPictureType } from '../../forms/images/picked-pictures.ts';
import { leftOutText } from '../../forms/images/take-files.ts';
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

/** Why a picture can't be used. The first that holds. */
const flaws: readonly (readonly [reason: string, isFlawed: (file: File) => boolean])[] = [
  ['格式不支持', ({ type }) => !poseImageTypes.includes(type)],
  ['文件为空', ({ size }) => size === 0],
  [`单张超过 ${mostPoseBytes / 1024 ** 2} MiB`, ({ size }) => size > mostPoseBytes],
];
const flawOf = (file: File) => flaws.find(([, isFlawed]) => isFlawed(file))?.[0];

/** What lies in the folder itself, not in folders below it. */
const filesOfFolder = (files: readonly File[]) =>
  files
    .filter(({ webkitRelativePath }) => webkitRelativePath.split('/').length === 2)
    .map((file) => ({ path: file.webkitRelativePath, file: withPictureType(file) }));

/** Not every computer knows the type of a photo that comes from a phone. */
const isPicture = ({ type, name }: File) => type.startsWith('image/') || /\.hei[cf]$/i.test(name);

/** What the seller reads of pictures that `scanFolderPhotos` leaves out; '' when it takes all. */
export function leftOutOfFolder(files: readonly File[]): string {
  const found = filesOfFolder(files).flatMap(({ file }) => (isPicture(file) ? flawOf(file) : []));
  return leftOutText(flaws.map(([reason]) => ({ reason, count: found.filter((flaw) => flaw === reason).length })));
}

/** The usable photos of the folder. */
export async function scanFolderPhotos(files: readonly File[]): Promise<ScannedPhoto[]> {
  const usable = filesOfFolder(files).filter(({ file }) => !flawOf(file));
  refuseUnless(usable.length > 0, '文件夹内没有可用的 JPEG、PNG 或 AVIF 模特图（单张须不超过 20 MiB）');
  const counts = new Map<string, number>();
  const keys = usable.map(({ path }) => {
    const number = (counts.get(path) ?? 0) + 1;
    counts.set(path, number);
    return `${path}#${number}`;
  });
  const digests = await settleWithConcurrency(usable, readAtOnce, ({ file }) => digestOf(file));
  return digests.map((digest, index) => {
    if (digest.status === 'rejected') throw digest.reason;
    const { path, file } = usable[index] as (typeof usable)[number];
    const { name, size, type } = file;
    return { key: keys[index] ?? '', path, name, size, type, sha256: digest.value, file };
  });
}

async function digestOf(file: File): Promise<string> {
  await refuseMovedFile(file);
  const digest = await crypto.subtle.digest('SHA-256', await file.arrayBuffer());
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
}
