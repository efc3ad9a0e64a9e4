import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isAt } from '../../base/task-states.ts';
import { isMadeGood } from './made-good.ts';
import { isUnsaved } from './task-records.ts';

/**
 * A set, and several clones of one press, have a record that only sums them up. It has no files but theirs: these are the
 * records whose pictures are still to come into the seller's folder.
 */
export const unsavedPartsOf = (whole: string, tasks: readonly StoredGenerationTask[]): StoredGenerationTask[] =>
  tasks.filter((task) => isUnsaved(task) && isPartOf(whole, task));

/** For a seller who asks for its files: those that are missing, else all, unless the list has lost some of them. */
export function partsToSave(whole: StoredGenerationTask, tasks: readonly StoredGenerationTask[]) {
  const unsaved = unsavedPartsOf(whole.id, tasks);
  const saved = tasks.filter((task) => isAt(task, 'saved', 'partly') && isPartOf(whole.id, task));
  return unsaved.length > 0 || countPictures([whole]) > countPictures(saved) ? unsaved : saved;
}

export const isPartOf = (whole: string, { id, generationBatchId, details }: StoredGenerationTask): boolean =>
  id !== whole && [generationBatchId, details?.parentRequestId].includes(whole);

/**
 * By which request what has failed of it was made good, once nothing of that shows any more. While it shows a picture whose own
 * card was closed, it stays. Pictures are counted: one that was saved again has another address than here.
 */
export function wholeMadeGoodBy(whole: StoredGenerationTask, tasks: readonly StoredGenerationTask[]) {
  if (!isAt(whole, 'failed') || whole.madeGoodBy) return undefined;
  const parts = tasks.filter((task) => isPartOf(whole.id, task));
  const isOver = parts.every((part) => isMadeGood(part) || isAt(part, 'saved', 'partly', 'cancelled'));
  const showsOthers = countPictures([whole]) > countPictures(parts);
  return isOver && !showsOthers ? parts.find(isMadeGood)?.madeGoodBy : undefined;
}

const countPictures = (tasks: readonly StoredGenerationTask[]): number =>
  tasks.flatMap(({ resultImages = [] }) => resultImages).length;

/** Where all of them lie. Nothing while they lie apart. */
export function folderOfParts(parts: readonly StoredGenerationTask[]): Pick<StoredGenerationTask, 'outputDir'> {
  const [outputDir, ...others] = new Set(parts.map((part) => part.outputDir));
  return outputDir && others.length === 0 ? { outputDir } : {};
}
