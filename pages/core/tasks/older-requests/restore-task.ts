import { messageForSeller } from '../../api/error-texts/message-for-seller.ts';
import { currentAccountScope, taskAccountScope } from '../../base/account-scope.ts';
import { pointFromResponse } from '../../base/reply-readers.ts';
import { payloadHasResultUrls, resultUrlsFromResponse } from '../../base/result-addresses.ts';
import { isTaskDone, isTaskFailed } from '../../base/status-words.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { taskStatusFromResponse } from '../../base/task-replies.ts';
import { hasEnded, keptFailure } from '../../base/task-states.ts';
import { givesPartialResults } from '../../contracts/image-models/catalogue.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { formatExactPoints, hasPointValue } from '../points.ts';
import { publicTaskFailureMessage } from '../public-texts.ts';
import { missingText } from '../saving/part-of-order.ts';
import { hasOwnResult, ownIndex, ownResults } from '../saving/reply-images.ts';
import { type SaveOutcome, saveOutcomeMessage } from '../saving/save-results.ts';
import { type SavedFields, type SavingOptions, savedState, saveTaskResults } from '../saving/save-task-results.ts';
import { type TaskParts, taskParts } from '../task-parts.ts';
import { Unfetched } from '../unfetched.ts';
import { withoutResults } from './late-results.ts';

/** Whether the service has done with a task. Some replies hold the results and no status. */
export function isFinishedReply(reply: unknown): boolean {
  const status = taskStatusFromResponse(reply, '');
  return status === '' ? payloadHasResultUrls(reply) : isTaskDone(status) || isTaskFailed(status);
}

/**
 * Saves the results of a finished task of the older road that its page has lost sight of. True when every result was
 * saved.
 */
export async function restoreCompletedStoredTask(
  task: StoredGenerationTask,
  reply: unknown,
  options: Pick<SavingOptions, 'copy' | 'press' | 'sources'> = {},
  { tasks, save, keepPreviews }: Pick<TaskParts, 'tasks' | 'save' | 'keepPreviews'> = taskParts,
): Promise<boolean> {
  if (taskAccountScope(task) !== currentAccountScope().accountScope) return false;
  refuseUnless(isFinishedReply(reply), '服务端任务尚未结束，请稍后刷新历史记录');

  const note = (fields: Partial<StoredGenerationTask>) => void tasks.patchGenerationTask(task.id, fields);
  if (!hasOwnResult(task, reply)) {
    note(withoutResults);
    return false;
  }
  const saving = { ...options, describe: restoredFields(task, reply), note, tasks, save, keepPreviews };
  const outcome = await saveTaskResults(task, reply, saving).catch((error: unknown) => {
    // Such as a sheet that can't be fetched for cutting. What was saved before is there all the same.
    const message = messageForSeller(error);
    const isUnfetched = error instanceof Unfetched;
    if (!hasEnded(task)) note({ status: '保存失败', progress: 100, message, isUnfetched });
    throw error;
  });
  return outcome?.complete === true;
}

/** A failed task that has made some of its images all the same. */
export function hasPartialResults(task: StoredGenerationTask, reply: unknown): boolean {
  return givesPartialResults(task.selectedClientModel) && ownResults(task, reply).length > 0;
}

/** What the record of the older road says once the results of the reply were saved, whoever has done it. */
export const restoredFields = (task: StoredGenerationTask, reply: unknown) => (outcome: SaveOutcome) => ({
  ...restoredState(task, reply, outcome),
  chargedPoints: chargedPointsOf(task, reply) || task.chargedPoints,
});

function restoredState(task: StoredGenerationTask, reply: unknown, outcome: SaveOutcome): SavedFields {
  const status = taskStatusFromResponse(reply, '');
  const failure = status === '' ? keptFailure(task) : '';
  const isMade = missingText(task) !== '' || (!failure && !isTaskFailed(status));
  if (isMade) return savedState(outcome, task);
  const reason = failure ? task.message || failure : publicTaskFailureMessage(reply);
  return { status: failure || '生成失败', message: `${reason}；${saveOutcomeMessage(outcome)}` };
}

/** '' when the reply names no charge for this record. */
function chargedPointsOf(task: StoredGenerationTask, reply: unknown): string | number {
  const total = pointFromResponse(reply, ['charged_points', 'chargedPoints']);
  const count = resultUrlsFromResponse(reply).length;
  if (ownIndex(task) === undefined || count <= 1) return total;
  if (hasPointValue(task.chargedPoints)) return task.chargedPoints ?? '';
  return total && formatExactPoints(Number(total) / count);
}
