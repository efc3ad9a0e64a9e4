import { isTaskDone, isTaskFailed } from '../../base/status-words.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isSavableImage } from '../saving/savable-images.ts';

const generationTaskRetentionMs = 172_800_000;
/** Longer than any holiday. */
const longestRetentionMs = 30 * 86_400_000;
const maxTasks = 120;
const maxResultImages = 12;

const ageOf = ({ createdAt, updatedAt }: StoredGenerationTask, now: number) =>
  now - Date.parse(createdAt || updatedAt || '');

/** Counted from the creation: later updates don't make a task younger. One without a readable time stays. */
export function isGenerationTaskFresh(task: StoredGenerationTask, now = Date.now()): boolean {
  const age = ageOf(task, now);
  return !(age > generationTaskRetentionMs) || (age <= longestRetentionMs && isPaidAndLate(task, age, now));
}

/** Images that the service has made, and the seller hasn't got. */
export const isUnsaved = ({ status = '' }: Pick<StoredGenerationTask, 'status'>) => /保存.*失败/.test(status);

/** A request of the older route that the service may have taken. Only its record leads to its images. */
function isOnlyListed({ taskId, generationSubmissionState, regenerateRequest }: StoredGenerationTask): boolean {
  const hasLeft = Boolean(taskId) || generationSubmissionState === 'unknown';
  return hasLeft && regenerateRequest?.submitMethod === 'generation';
}

const isBeingPrepared = ({ generationRoute, generationSubmissionState }: StoredGenerationTask) =>
  generationRoute !== 'v2' && generationSubmissionState === 'unconfirmed';

/**
 * Its images could not be saved; or it is a request of the older route whose images are still to come, or came when its
 * time was up.
 */
function isPaidAndLate(task: StoredGenerationTask, age: number, now: number): boolean {
  if (isUnsaved(task)) return Boolean(task.taskId);
  if (!isOnlyListed(task)) return false;
  const quietMs = now - Date.parse(task.updatedAt ?? '');
  return isTaskRunning(task) || (quietMs <= generationTaskRetentionMs && age - quietMs > generationTaskRetentionMs);
}

export function isTaskRunning({ status = '' }: { status?: string }): boolean {
  return !isTaskDone(status) && !isTaskFailed(status);
}

/** Unsaved images are waited for only so long. After that their tasks are the first to go. */
function leavesAt(task: StoredGenerationTask, now: number): 0 | 1 | 2 {
  if (isUnsaved(task)) return ageOf(task, now) > generationTaskRetentionMs ? 0 : 2;
  return isTaskRunning(task) ? 2 : 1;
}

/**
 * What the store keeps of a list, the newest first. Where there are too many, settled tasks go before those that are
 * still to be followed or saved. Requests of the older route always stay until then: without its record one is neither
 * sent nor followed.
 */
export function keptGenerationTasks<Task extends StoredGenerationTask>(tasks: readonly Task[], now: number): Task[] {
  const updated = (task: Task) => Date.parse(task.updatedAt ?? '') || 0;
  const newestFirst = tasks
    .filter((task) => isGenerationTaskFresh(task, now))
    .sort((one, other) => updated(other) - updated(one));
  const surplus = newestFirst.length - maxTasks;
  if (surplus <= 0) return newestFirst;
  const oldestFirst = newestFirst.toReversed();
  const mayLeave = (task: Task) => leavesAt(task, now) < 2 || !(isOnlyListed(task) || isBeingPrepared(task));
  const leaving = oldestFirst.filter(mayLeave).toSorted((one, other) => leavesAt(one, now) - leavesAt(other, now));
  const left = new Set(leaving.slice(0, surplus));
  return newestFirst.filter((task) => !left.has(task));
}

/**
 * How many new tasks the list takes without losing one that is still to be followed or saved. Whoever starts many at once
 * asks first: what the list loses can't be followed.
 */
export function roomForTasks(tasks: readonly StoredGenerationTask[], now = Date.now()): number {
  const staying = tasks.filter((task) => isGenerationTaskFresh(task, now) && leavesAt(task, now) === 2);
  return Math.max(maxTasks - staying.length, 0);
}

export function withStorableImages(task: StoredGenerationTask): StoredGenerationTask {
  if (!task.resultImages?.length) return task;
  const images = task.resultImages.filter(isSavableImage).slice(0, maxResultImages);
  return { ...task, resultImages: images.length > 0 ? images : undefined };
}
