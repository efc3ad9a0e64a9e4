import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isAt } from '../../base/task-states.ts';
import { mayHaveLeft } from '../image-requests/pending-request.ts';
import { pageFacts } from '../page-facts.ts';
import { isTaskRunning, isUnsaved } from '../store/task-records.ts';

/** Whoever follows a task writes to it more often than this. */
const quietMs = 45_000;

/** A time far ahead was written before the clock was put back. */
const isQuiet = ({ updatedAt = '' }: StoredGenerationTask, now: number) =>
  !(Math.abs(now - Date.parse(updatedAt)) < quietMs);

/**
 * Tells the records that earlier sign-ins have left, and that nobody has written to in this one. It remembers them: their
 * times say nothing once the clock was put back.
 */
export function leftByEarlierSignIns(tasks: readonly StoredGenerationTask[]): (task: StoredGenerationTask) => boolean {
  const lastWrites = new Map(tasks.map(({ id, updatedAt }) => [id, updatedAt]));
  return ({ id, updatedAt }) => lastWrites.has(id) && lastWrites.get(id) === updatedAt;
}

const isOfNewerRoad = ({ generationRoute, regenerateRequest }: StoredGenerationTask) =>
  generationRoute === 'v2' || regenerateRequest?.submitMethod === 'generation-v2';

/** Only its page may follow it or say how it ends. */
export const standsInJournal = (task: StoredGenerationTask): boolean =>
  pageFacts(task.page).keepsJournal === true && !isOfNewerRoad(task);

/** Of the older road, and of a page that leaves its lost tasks to others. */
function isUnattended(task: StoredGenerationTask): boolean {
  return !pageFacts(task.page).recoversOwnTasks && !task.details?.agentRunId && !isOfNewerRoad(task);
}

/** An earlier sign-in has prepared it, and whatever leaves says so in its record first. */
export function isNeverSent(task: StoredGenerationTask, isLeft: boolean): boolean {
  const isPrepared = task.generationSubmissionState === 'unconfirmed' && !task.taskId && isAt(task, 'open', 'lost');
  return isLeft && isPrepared && !isOfNewerRoad(task) && !standsInJournal(task);
}

/** Its fate is known to the service alone, and nobody has written to it for a while. */
export function isLegacyRecoveryCandidate(task: StoredGenerationTask, now: number): boolean {
  const { resultImages = [], generationSubmissionState } = task;
  const isFound = resultImages.length > 0 && isAt(task, 'made', 'unsaved', 'saved', 'partly');
  const isLost = isAt(task, 'lost') || generationSubmissionState === 'unknown';
  return isUnattended(task) && !isFound && isLost && isQuiet(task, now);
}

/** The service has made it, and whoever tried to save it has given up: the network or the folder may be back. */
export const isSaveCutOff = (task: StoredGenerationTask, now: number): boolean =>
  isUnattended(task) && Boolean(task.taskId) && isUnsaved(task) && isQuiet(task, now);

/**
 * No page goes on with it by itself: an earlier sign-in left it in work, such as one that ended with the program, or its
 * results were found and nobody saves them.
 */
export function isLeftBehind(task: StoredGenerationTask, now: number, isLeft: boolean): boolean {
  // What is being saved has somebody who does it, and may wait long for its turn.
  const hasNobody = task.status === '待保存结果' ? isQuiet(task, now) : isLeft;
  return isUnattended(task) && Boolean(task.taskId) && isTaskRunning(task) && hasNobody;
}

/**
 * A set of an older model, which it names: others look after its images, but only its page sums them up. Where some have
 * failed, a detail says that others are still to be saved.
 */
function isUnsummedSet(task: StoredGenerationTask): boolean {
  const { id, page, generationBatchId, selectedClientModel, details } = task;
  const isOlderSet = pageFacts(page).sumsUpSets === true && generationBatchId === id && Boolean(selectedClientModel);
  return isOlderSet && (isTaskRunning(task) || details?.自动保存 === '失败');
}

/**
 * It may have cost points, and nobody but its page finds out what has become of it, or tries again to save it. The Agent
 * looks after its own.
 */
export function waitsForItsPage(task: StoredGenerationTask): boolean {
  const isOpen = isTaskRunning(task) || isUnsaved(task);
  const isUnfollowed = isOpen && mayHaveLeft(task) && !isUnattended(task) && !task.details?.agentRunId;
  return isUnfollowed || isUnsummedSet(task);
}
