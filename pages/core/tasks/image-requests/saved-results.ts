import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isSavableImageList } from '../saving/savable-images.ts';
import type { SaveOutcome } from '../saving/save-results.ts';
import type { SavedFields } from '../saving/save-task-results.ts';

/** What a task's record says once its images were saved, or as many of them as could be. */
export function savedResultFields(
  { generationPreparedResultImages, generationOriginalResultImages, outputDir = '', details }: StoredGenerationTask,
  outcome: SaveOutcome,
  isPartialSuccess: boolean,
): SavedFields {
  const savedPaths = outcome.savedPaths.filter(Boolean);
  const prepared = [outcome.complete ? savedPaths : [], generationPreparedResultImages].find(isSavableImageList);
  const savedStatus = isPartialSuccess ? '部分完成' : '已完成';
  return {
    generationPreparedResultImages: prepared,
    resultImages: [outcome.previewImages, prepared, generationOriginalResultImages].find(isSavableImageList),
    status: outcome.complete ? savedStatus : '保存失败',
    progress: 100,
    details: { ...details, 保存目录: outputDir, 已保存路径: savedPaths.join('\n') },
  };
}

/** The other way round: the outcome of a save that has put all images into the folder, if there was one. */
export function earlierOutcome(task: StoredGenerationTask, expectedCount: number): SaveOutcome | undefined {
  const { details, outputDir, resultImages = [] } = task;
  const savedPaths = details?.已保存路径?.split('\n').filter(Boolean) ?? [];
  if (details?.保存目录 !== outputDir || savedPaths.length !== expectedCount) return undefined;
  return {
    savedPaths,
    failures: [],
    savedCount: expectedCount,
    expectedCount,
    complete: true,
    failureMessage: '',
    ...(details?.裁切提示 && { processingNotice: details.裁切提示 }),
    previewImages: resultImages,
  };
}
