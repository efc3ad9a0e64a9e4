import { driveOf } from '../../../../bridge/drive-name.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { forgetResultImages } from '../store/preview-cache.ts';
import { isPartOf } from '../store/summed-up.ts';
import type { TaskStore } from '../store/task-store.ts';
import { ownIndex } from './reply-images.ts';
import { localPathOf } from './savable-images.ts';

export type TaskList = Pick<TaskStore, 'loadGenerationTasks' | 'writeGenerationTasks'>;

/**
 * Once the seller has moved a picture away, the next one may get its name. Records of others that still name the file go back
 * to what the service has, or they would show and save a picture that isn't theirs.
 */
export function leaveTakenFiles(
  saved: StoredGenerationTask,
  savedPaths: readonly string[],
  { loadGenerationTasks, writeGenerationTasks }: TaskList,
): void {
  const taken = new Set(savedPaths.filter(Boolean).map(inOneSpelling));
  const isTaken = (image: string) => taken.has(inOneSpelling(localPathOf(image)));
  const namesTaken = (task: StoredGenerationTask) =>
    [...(task.resultImages ?? []), ...(task.generationPreparedResultImages ?? [])].some(isTaken);
  const tasks = taken.size > 0 ? loadGenerationTasks() : [];
  const leaving = new Set(tasks.filter((task) => !haveSamePicture(saved, task) && namesTaken(task)));
  if (leaving.size === 0) return;
  // As it was otherwise, also in its time: nothing has happened to the task.
  writeGenerationTasks(tasks.map((task) => (leaving.has(task) ? withoutFiles(task, isTaken) : task)));
  for (const task of leaving) forgetResultImages(task);
}

/** What was ordered together may have a record besides those of its pictures, and both name them. */
const haveSamePicture = (one: StoredGenerationTask, other: StoredGenerationTask) =>
  one.id === other.id || isWithin(one, other) || isWithin(other, one);

const isWithin = ({ id }: StoredGenerationTask, part: StoredGenerationTask) =>
  isPartOf(id, part) || part.id.startsWith(`${id}-`);

/** Windows takes them for the same. */
const inOneSpelling = (path: string) => (driveOf(path) ? path.replaceAll('/', '\\').toLowerCase() : path);

function withoutFiles(task: StoredGenerationTask, isTaken: (image: string) => boolean): StoredGenerationTask {
  const { resultImages = [], generationOriginalResultImages: originals = [] } = task;
  const index = ownIndex(task);
  const addresses = index === undefined ? originals : originals.slice(index, index + 1);
  // A sheet that was cut stands for all of its tiles.
  const isCut = addresses.length > 0 && addresses.length < resultImages.length;
  const images = resultImages.flatMap((image, place) => (isTaken(image) ? (addresses[place] ?? []) : image));
  return { ...task, resultImages: isCut ? addresses : images, generationPreparedResultImages: [] };
}
