/*
 * Splits the record of a task that brought several images into one record per image.
 * perImagePoints works out the share of the charge in the form that pointsEach takes;
 * tasksOfImages then copies the original task into each new record and overrides what differs by
 * position. images and savedPaths must therefore run in the same order.
 */
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { keptFailure } from '../../core/base/task-states.ts';
import { formatPointNumber } from '../../core/tasks/image-requests/point-prices.ts';
import { endOfSaving } from '../../core/tasks/saving/part-of-order.ts';

/** '' when the charge isn't known. */
export function perImagePoints(chargedPoints: unknown, imageCount: number): string {
  const total = Number(String(chargedPoints ?? '').replace(/[^\d.]/g, ''));
  // A charge of '12 点' for 4 images is stripped to 12 and gives 3 to format. A missing charge
  // turns into 0 and ends as '', as does text with two dots, whose number is NaN.
  return Number.isFinite(total) && total > 0 && imageCount > 0 ? formatPointNumber(total / imageCount) : '';
}

interface SplitResult {
  images: readonly string[];
  /** By position: '' where an image was not saved. */
  savedPaths: readonly string[];
  pointsEach: string;
  /** Why some could not be saved. */
  reason: string;
  isUnfetched?: boolean | undefined;
}

/** One task for each image of a task that brought several. */
export function tasksOfImages(task: StoredGenerationTask, result: SplitResult): StoredGenerationTask[] {
  const { images, savedPaths, pointsEach, reason, isUnfetched } = result;
  const updatedAt = new Date().toISOString();
  const saved = endOfSaving(task, '生成完成，已自动保存');
  const unsaved = { status: '保存失败', message: reason || '生成完成，本地保存失败，请重新保存' } as const;
  return images.map((image, index): StoredGenerationTask => {
    // An empty or absent path picks the unsaved pair, so savedPaths of ['a', ''] gives the second
    // image the failure message.
    const { status, message } = savedPaths[index] ? saved : unsaved;
    return {
      ...task,
      id: `${task.id}-${index + 1}`,
      resultIndex: index,
      title: task.title || '图片生成',
      outputCount: '1',
      status: keptFailure(task) || status,
      progress: 100,
      chargedPoints: pointsEach,
      resultImages: [image],
      message,
      isUnfetched,
      details: { ...task.details, 结果序号: `${index + 1}/${images.length}` },
      updatedAt,
    };
  });
}
