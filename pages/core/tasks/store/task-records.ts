import { isTaskDone, isTaskFailed } from '../../base/status-words.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isSavableImage } from '../saving/savable-images.ts';

const generationTaskRetentionMs = 172_800_000;
/** Longer than any holiday. */
const longestRetentionMs = 30 * 86_400_000;
const maxTasks = 120;
const maxResultImages = 12;

/** Counted from the creation: later updates don't make a task younger. One without a readable time stays. */
export function isGenerationTaskFresh(task: StoredGenerationTask, now = Date.now()): boolean {
  const age = now - Date.parse(task.createdAt || task.updatedAt || '');
  return !(age > generationTaskRetentionMs) || (age <= longestRetentionMs && isPaidAndLate(task, age, now));
}

/** A request of the older route whose images are still to come, or came when its time was up. Only its record leads to them. */
function isPaidAndLate(task: StoredGenerationTask, age: number, now: number): boolean {
  const hasLeft = Boolean(task.taskId) || task.generationSubmissionState === 'unknown';
  if (!hasLeft || task.regenerateRequest?.submitMethod !== 'generation') return false;
  const quietMs = now - Date.parse(task.updatedAt ?? '');
  return isTaskRunning(task) || (quietMs <= generationTaskRetentionMs && age - quietMs > generationTaskRetentionMs);
}

export function isTaskRunning({ status = '' }: { status?: string }): boolean {
  return !isTaskDone(status) && !isTaskFailed(status);
}

/** Results that could not be saved are paid for and still to be saved. */
const isSettled = (task: StoredGenerationTask) => !isTaskRunning(task) && !/保存.*失败/.test(task.status ?? '');

/**
 * What the store keeps of a list, the newest first. Where there are too many, settled tasks go before those that are
 * still to be followed.
 */
export function keptGenerationTasks<Task extends StoredGenerationTask>(tasks: readonly Task[], now: number): Task[] {
  const updated = (task: Task) => Date.parse(task.updatedAt ?? '') || 0;
  const newestFirst = tasks
    .filter((task) => isGenerationTaskFresh(task, now))
    .sort((one, other) => updated(other) - updated(one));
  const surplus = newestFirst.length - maxTasks;
  if (surplus <= 0) return newestFirst;
  const oldestFirst = newestFirst.toReversed();
  const leaving = [...oldestFirst.filter(isSettled), ...oldestFirst.filter((task) => !isSettled(task))];
  const left = new Set(leaving.slice(0, surplus));
  return newestFirst.filter((task) => !left.has(task));
}

export function withStorableImages(task: StoredGenerationTask): StoredGenerationTask {
  if (!task.resultImages?.length) return task;
  const images = task.resultImages.filter(isSavableImage).slice(0, maxResultImages);
  return { ...task, resultImages: images.length > 0 ? images : undefined };
}
