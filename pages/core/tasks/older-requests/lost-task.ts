import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isAt } from '../../base/task-states.ts';
import { mayHaveLeft } from '../image-requests/pending-request.ts';
import { pageFacts } from '../page-facts.ts';
import { isTaskRunning, isUnsaved } from '../store/task-records.ts';

/** Whoever follows a task writes to it more often than this. */
const quietMs = 45_000;

const isQuiet = ({ updatedAt = '' }: StoredGenerationTask, now: number) => !(now - Date.parse(updatedAt) < quietMs);

const isWrittenBefore = ({ updatedAt = '' }: StoredGenerationTask, time: number) => Date.parse(updatedAt) < time;

const isNewerRoute = ({ generationRoute, regenerateRequest }: StoredGenerationTask) =>
  generationRoute === 'v2' || regenerateRequest?.submitMethod === 'generation-v2';

/** Only its page may follow it or say how it ends. */
export const standsInJournal = (task: StoredGenerationTask): boolean =>
  pageFacts(task.page).keepsJournal === true && !isNewerRoute(task);

/** Of the older route, and of a page that leaves its lost tasks to others. */
function isUnattended(task: StoredGenerationTask): boolean {
  return !pageFacts(task.page).recoversOwnTasks && !task.details?.agentRunId && !isNewerRoute(task);
}

/** An earlier sign-in has prepared it, and whatever leaves says so in its record first. */
export function isNeverSent(task: StoredGenerationTask, signedInAt: number): boolean {
  const isUnsent = task.generationSubmissionState === 'unconfirmed' && !task.taskId && isAt(task, 'open', 'lost');
  return isUnsent && !isNewerRoute(task) && !standsInJournal(task) && isWrittenBefore(task, signedInAt);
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
export function isLeftBehind(task: StoredGenerationTask, now: number, signedInAt: number): boolean {
  // What is being saved has somebody who does it, and may wait long for its turn.
  const since = task.status === '待保存结果' ? now - quietMs : signedInAt;
  return isUnattended(task) && Boolean(task.taskId) && isTaskRunning(task) && isWrittenBefore(task, since);
}

/**
 * It may have cost points, and nobody but its page finds out what has become of it, or tries again to save it. The Agent
 * looks after its own.
 */
export function waitsForItsPage(task: StoredGenerationTask): boolean {
  const isOpen = isTaskRunning(task) || isUnsaved(task);
  return isOpen && mayHaveLeft(task) && !isUnattended(task) && !task.details?.agentRunId;
}
