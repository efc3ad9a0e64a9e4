/*
 * Tells which stored tasks still need the service, and takes one such task a step further per
 * call. followOpenTask asks for the task's state and records what it finds: results that are late,
 * results that can be saved now, or just the present status and points. Nothing here repeats by
 * itself; a task that stays open has to be passed in again.
 */
import { payloadHasResultUrls } from '../../core/base/result-addresses.ts';
import { isTaskDone, isTaskFailed } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { taskStatusFromResponse } from '../../core/base/task-replies.ts';
import { wordOfStatus } from '../../core/base/task-states.ts';
import { pageClock } from '../../core/tasks/clock.ts';
import { stateOfLateResults } from '../../core/tasks/older-requests/late-results.ts';
import { standsInJournal } from '../../core/tasks/older-requests/lost-task.ts';
import { knownPoints } from '../../core/tasks/older-requests/older-replies.ts';
import { hasPartialResults, restoreCompletedStoredTask } from '../../core/tasks/older-requests/restore-task.ts';
import { statusProgress } from '../../core/tasks/progress-texts.ts';
import { publicTaskFailureMessage } from '../../core/tasks/public-texts.ts';
import { latestImages } from '../../core/tasks/saving/latest-images.ts';
import { ownResults } from '../../core/tasks/saving/reply-images.ts';
import { collageOf } from '../../core/tasks/saving/stored-task-spec.ts';
import { isTaskRunning } from '../../core/tasks/store/task-records.ts';
import { patchGenerationTask } from '../../core/tasks/store/task-store.ts';
import { queryStoredTask } from '../../core/tasks/task-route.ts';
import type { HistoryWork } from './history-work.ts';
import { resaveHistoryTask } from './resave-task.ts';
import { isV2ImageRequest } from './v2-request.ts';

/** The service has it, and its results aren't saved yet. */
export function isOpenTask(task: StoredGenerationTask): boolean {
  // Without a task id there is nothing to ask the service for.
  return Boolean(task.taskId) && isTaskRunning(task) && !standsInJournal(task);
}

/** Asks the service how far a task is, and saves its results once they are there. */
export async function followOpenTask(
  work: HistoryWork,
  task: StoredGenerationTask,
  onSaving: () => void,
): Promise<void> {
  const { id, progress, generationRoute, generationTerminalReceipt: receipt } = task;
  if (isV2ImageRequest(task) || (generationRoute === 'v2' && receipt)) {
    // Called before the await: from here the caller may go on to other tasks while the files are
    // being saved.
    onSaving();
    await resaveHistoryTask(work, task);
    return;
  }
  const reply = await queryStoredTask(work.apiClient, task);
  // The account or the page may have changed while the reply was on its way; then the store is
  // left as it is.
  if (!work.isCurrent()) return;
  // Comes before the status is judged, since a reply can say 'completed' and still name no
  // address. Such a task waits instead of being saved with nothing.
  const late = stateOfLateResults(task, reply, pageClock.now());
  if (late) {
    patchGenerationTask(id, { ...late, ...knownPoints(reply) });
    return;
  }
  // A reply without a status is judged by its addresses. A failed one is still saved if it brought
  // part of the results, but a running one isn't, even if it already names some.
  const status = taskStatusFromResponse(reply, '');
  const hasResults =
    status === '' ? payloadHasResultUrls(reply) : isTaskFailed(status) && hasPartialResults(task, reply);
  if (isTaskDone(status) || hasResults) {
    onSaving();
    // Stored before the saving starts, so the list reads '保存中' meanwhile and the addresses are on
    // record if the saving breaks off.
    const results = ownResults(task, reply);
    // A press finds that it is there, and saves it under the same name.
    patchGenerationTask(id, {
      status: '保存中',
      progress: 95,
      message: '正在保存本地结果',
      generationOriginalResultImages: results,
      // Where it can't be fetched for cutting, its card has nothing else to save.
      ...(collageOf(task) && { resultImages: results }),
    });
    await restoreCompletedStoredTask(task, reply, { sources: [latestImages(work.apiClient, task, reply, pageClock)] });
    return;
  }
  // While the task runs, the word serves as status and as message. A failure gets a fixed status,
  // and its message is made from the reply.
  const word = wordOfStatus(status);
  patchGenerationTask(id, {
    ...(isTaskFailed(status)
      ? { status: '生成失败', progress: 100, message: publicTaskFailureMessage(reply) }
      : { status: word, progress: statusProgress(status, progress), message: word }),
    ...knownPoints(reply),
  });
}
