import type { StoredGenerationTask } from '../core/base/stored-generation-task.ts';
import { sameText } from '../core/tasks/image-requests/request-steps.ts';
import { collageOf } from '../core/tasks/saving/stored-task-spec.ts';

/** A sheet that could not be fetched for cutting stands in its record as the service made it. */
export const isUncut = (task: StoredGenerationTask, images: readonly string[]): boolean =>
  collageOf(task) !== undefined && sameText(images, task.generationOriginalResultImages);
