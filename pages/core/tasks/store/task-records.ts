import { isHttpUrl } from '../../base/http-url.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { hasEnded, isAt } from '../../base/task-states.ts';
import { isUnsent, mayHaveLeft } from '../image-requests/pending-request.ts';
import { pageFacts } from '../page-facts.ts';
import { isSavableImage } from '../saving/savable-images.ts';

const generationTaskRetentionMs = 172_800_000;
/** Longer than any holiday. */
export const longestRetentionMs = 30 * 86_400_000;
const maxTasks = 120;
const maxResultImages = 12;

/**
 * Counted from when its request left, if it has, otherwise from the creation: later updates don't make a task younger. One
 * without a readable time stays. What is paid for has longer, and so has what only its record still sends: the computer may
 * have slept while files were uploaded. How it ended after its time was up is told as long as any other end.
 */
export function isGenerationTaskFresh(task: StoredGenerationTask, now = Date.now()): boolean {
  const { leftAt, createdAt, updatedAt = '' } = task;
  const age = now - Date.parse(leftAt || createdAt || updatedAt);
  if (!(age > generationTaskRetentionMs)) return true;
  const quietMs = now - Date.parse(updatedAt);
  const hasEndedLate = quietMs <= generationTaskRetentionMs && age - quietMs > generationTaskRetentionMs;
  const isAwaited = isOwed(task) || (isToBeSent(task) && !isHeldElsewhere(task));
  const isTold = mayHaveLeft(task) || isAt(task, 'failed');
  return age <= longestRetentionMs && (isAwaited || (isTold && hasEndedLate));
}

type Stated = Pick<StoredGenerationTask, 'status'>;

export const isTaskRunning = (task: Stated): boolean => !hasEnded(task);

/** Images that the service has made, and the seller hasn't got. */
export const isUnsaved = (task: Stated): boolean => isAt(task, 'unsaved');

/** A failed order may have made some of its images. Those that the seller hasn't got are still on the web. */
const isPartlyUnsaved = (task: StoredGenerationTask) =>
  isAt(task, 'failed') && (task.resultImages ?? []).some(isHttpUrl);

/** Paid for, or perhaps, and not in the seller's folder yet. */
const isOwed = (task: StoredGenerationTask) =>
  mayHaveLeft(task) && (isTaskRunning(task) || isUnsaved(task) || isPartlyUnsaved(task));

/** Sent, and nobody knows whether the service has it. */
export const isUnanswered = ({ taskId, generationSubmissionState }: StoredGenerationTask) =>
  !taskId && generationSubmissionState === 'unknown';

/** The seller was told that the service hasn't got it. It is asked for all the same, and only its record leads to it. */
export const isStillAskedFor = (task: StoredGenerationTask) => isUnanswered(task) && isAt(task, 'failed');

const isToBeSent = (task: StoredGenerationTask) => isUnsent(task) && isTaskRunning(task);

/** Its page has a ledger or journal of unsent requests: there they wait for the seller. */
export const isHeldElsewhere = ({ generationRoute, page }: StoredGenerationTask) =>
  generationRoute === 'v2' || pageFacts(page).keepsJournal === true;

/** The detail of a record that says since when the service, when asked, doesn't know its request. */
export const notFoundSince = 'notFoundSince';
/** The detail that says when its reply got lost, up to a few minutes earlier. */
export const lostSince = 'lostSince';

/** Without its record it is neither sent nor followed, nor does the seller get what he has paid for. */
export const mustStay = (task: StoredGenerationTask): boolean =>
  isOwed(task) || isUnsaved(task) || isStillAskedFor(task) || isToBeSent(task);

/**
 * What the store keeps of a list, the newest first. What is paid for stays until the seller has it, and what is about to be
 * sent until it has left, whatever their number. They take no place from the others: what has just been finished stays for
 * its page to see, however many are still open. Where there are too many others, settled tasks go first.
 */
export function keptGenerationTasks<Task extends StoredGenerationTask>(tasks: readonly Task[], now: number): Task[] {
  const updated = (task: Task) => Date.parse(task.updatedAt ?? '') || 0;
  const newestFirst = tasks
    .filter((task) => isGenerationTaskFresh(task, now))
    .sort((one, other) => updated(other) - updated(one));
  const others = newestFirst.filter((task) => !mustStay(task));
  const surplus = others.length - maxTasks;
  if (surplus <= 0) return newestFirst;
  const leaving = others
    .toReversed()
    .toSorted((one, other) => Number(isTaskRunning(one)) - Number(isTaskRunning(other)));
  const left = new Set(leaving.slice(0, surplus));
  return newestFirst.filter((task) => !left.has(task));
}

/** A request that the service has no task for, as far as anybody knows: it waits for the seller, or its reply got lost. */
const isInDoubt = (task: StoredGenerationTask) => !task.taskId && (isHeldElsewhere(task) || isAt(task, 'lost'));

/**
 * How many new tasks may start beside those that run. Whoever starts many at once asks first. Images that only wait to be
 * saved hold up nothing.
 */
export function roomForTasks(tasks: readonly StoredGenerationTask[], now = Date.now()): number {
  const isAtWork = (task: StoredGenerationTask) => isAt(task, 'open', 'lost') && !isInDoubt(task);
  const running = tasks.filter((task) => isGenerationTaskFresh(task, now) && isAtWork(task));
  return Math.max(maxTasks - running.length, 0);
}

export function withStorableImages(task: StoredGenerationTask): StoredGenerationTask {
  if (!task.resultImages?.length) return task;
  const images = task.resultImages.filter(isSavableImage).slice(0, maxResultImages);
  return { ...task, resultImages: images.length > 0 ? images : undefined };
}
