import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { cachedResultImagesForTask } from '../../core/tasks/store/preview-cache.ts';

/** Whether a card shows one whole picture or up to four small ones. */
export type TaskPreviewMode = 'grid' | 'single-square';

export function taskPreviewMode(page: string | undefined): TaskPreviewMode {
  return page === 'product' || page === 'buyer_show' ? 'grid' : 'single-square';
}

/** The pictures at hand in this run of the program, else those of the record. */
export function taskCardImages(task: StoredGenerationTask): string[] {
  const cached = cachedResultImagesForTask(task);
  return cached.length > 0 ? cached : (task.resultImages ?? []).filter(Boolean);
}

export function previewImagesForMode(images: readonly string[], mode: TaskPreviewMode): readonly string[] {
  return mode === 'grid' ? images : images.slice(0, 1);
}

export function previewSlotCount(task: StoredGenerationTask, imageCount: number, mode: TaskPreviewMode): number {
  if (mode === 'single-square') return 1;
  const wanted = Math.max(Number(task.outputCount) || 0, imageCount);
  return Math.min(Math.max(wanted, 1), 4);
}
