import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isAt } from '../../base/task-states.ts';
import { ownFileStamp } from '../file-names.ts';
import type { ResultImages } from '../slicing/result-images.ts';
import { batchSubDirs, ecommerceSetSaveLayout, poseGarmentImageBaseNames } from './save-layouts.ts';
import type { ResultsToSave } from './save-results.ts';

/** How files are called that the seller asks for once more. Their folders stay those of the task. */
export interface CopyName {
  baseName: string;
  /** What an earlier press has saved isn't saved a second time. */
  onlyOnce?: boolean;
  /** Names and numbers that the task's page gives to single images don't count. */
  isPlain?: boolean;
}

/**
 * For a seller who asks for files. What isn't there yet is no copy: others may be fetching it just now, and under another name
 * it would lie there twice.
 */
export const copyUnlessMissing = (task: StoredGenerationTask, copy: CopyName): CopyName | undefined =>
  isAt(task, 'open', 'lost', 'made', 'unsaved') ? undefined : copy;

/** The files of a task. Without `copy` they have the same names in every try, whoever makes it. */
export function resultFiles(task: StoredGenerationTask, images: ResultImages, copy?: CopyName): ResultsToSave {
  const { subDirs, imageNumbers } = ecommerceSetSaveLayout(task, images.length);
  const imageBaseNames = poseGarmentImageBaseNames(task, images.length);
  const { baseName, onlyOnce, isPlain } = copy ?? { baseName: '', onlyOnce: true };
  return {
    images,
    outputDir: task.outputDir ?? '',
    subDirs: batchSubDirs(task) ?? task.saveAs?.subDirs ?? subDirs,
    ...(copy ? { baseName } : ownName(task)),
    ...(onlyOnce && { onlyOnce }),
    ...(!isPlain && { ...(imageNumbers && { imageNumbers }), ...(imageBaseNames && { imageBaseNames }) }),
  };
}

function ownName({ id, businessMode, page, saveAs, generationRoute }: StoredGenerationTask) {
  const stamp = ownFileStamp(id);
  const baseName = saveAs?.baseName ?? (generationRoute === 'v2' ? '' : `${businessMode}_${page}`);
  return baseName && stamp ? { baseName, stamp } : { baseName: id };
}
