import { acceptedImageFiles, pictureAccept } from './picked-pictures.ts';

/** Why files are left out, and how many for each reason; '' when none is. */
export const leftOutText = (others: readonly { reason: string; count: number }[]): string =>
  others.flatMap(({ reason, count }) => (count > 0 ? `${reason}，已略过 ${count} 个文件` : [])).join('；');

/** The chosen, dropped or pasted files that a form takes, and what the seller reads of the others; '' when it takes all. */
export function takeFiles(
  files: readonly File[],
  accept: string,
  room = Number.POSITIVE_INFINITY,
): { taken: File[]; leftOut: string } {
  const fitting = acceptedImageFiles(files, accept);
  const taken = fitting.slice(0, room);
  const others = [
    {
      reason: accept === pictureAccept ? '仅支持 JPG、PNG、WEBP 图片' : '格式不支持',
      count: files.length - fitting.length,
    },
    { reason: '超出数量', count: fitting.length - taken.length },
  ];
  return { taken, leftOut: leftOutText(others) };
}
