/*
 * Turns a raw reply of the service into the few facts that the road acts on. It first proves that
 * the reply belongs to the record, by request id, task number and model, and throws if it doesn't,
 * so the caller can keep the record as it is. Only then does it read the status, where pictures
 * that are already there count for more than the status word.
 */
import { isLegacyTaskId } from '../../core/api/client/legacy-names.ts';
import { pointFromResponse, recordOrEmpty } from '../../core/base/reply-readers.ts';
import { isTaskDone, isTaskFailed } from '../../core/base/status-words.ts';
import { taskIdFromResponse, taskStatusFromResponse } from '../../core/base/task-replies.ts';
import { isReviewStatusText } from '../../core/base/task-status.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { hasPartialResults } from '../../core/tasks/older-requests/restore-task.ts';
import { publicTaskFailureMessage } from '../../core/tasks/public-texts.ts';
import { ownResults } from '../../core/tasks/saving/reply-images.ts';
import type { OutfitLegacyPendingRequest } from './pending-outfit.ts';
import { isOlderReceipt } from './submit-failure.ts';

/** What the service says about a request, once the reply has proved to be about it. */
interface OutfitReply {
  taskId: string;
  chargedPoints: string;
  state: 'running' | 'in_review' | 'failed' | 'done';
  /** Why it has failed. */
  failure: string;
  /** The address of the one picture of a finished task. */
  result: string;
}

/** Throws for a reply that is about something else: nothing may be concluded from it. */
export function readOutfitReply(record: OutfitLegacyPendingRequest, reply: unknown): OutfitReply {
  const named = taskIdFromResponse(reply);
  const { client_request_id: requestId } = recordOrEmpty(reply);
  // An id that is missing on either side proves nothing against the reply; only two that differ
  // do. A reply without a request id passes, and so does a first task number for a record that has
  // none yet.
  const isOwn = (requestId ?? record.id) === record.id && (!named || !record.taskId || named === record.taskId);
  refuseUnless(isOwn, '服务端任务回执身份不一致，系统将继续查询原请求');
  const taskId = named || record.taskId || '';
  refuseUnless(taskId !== '', '服务端尚未返回任务编号，系统将继续查询原请求');
  // The same facts may stand at the top or under `data`, so both levels have to agree with the
  // record.
  const parts = [recordOrEmpty(reply), recordOrEmpty(recordOrEmpty(reply).data)];
  const isOlder =
    isLegacyTaskId(taskId) && parts.every((part) => isOlderReceipt(part, taskId, record.selectedClientModel));
  refuseUnless(isOlder, '服务端回执模型或查询协议不一致，系统将继续查询原请求');

  const status = taskStatusFromResponse(reply, '');
  const read = { taskId, chargedPoints: pointFromResponse(reply, ['charged_points', 'chargedPoints']) };
  // Results outweigh the status: a task reported as failed or running that has pictures goes on to
  // be read as done.
  const hasResult = hasPartialResults(record, reply);
  if (isTaskFailed(status) && !hasResult) {
    return { ...read, state: 'failed', failure: publicTaskFailureMessage(reply), result: '' };
  }
  if (!isTaskDone(status) && !hasResult) {
    const isInReview = isReviewStatusText(status);
    return { ...read, state: isInReview ? 'in_review' : 'running', failure: '', result: '' };
  }
  const results = ownResults(record, reply);
  const [result] = results;
  // With none or several pictures the state is still `done` but the address is empty, so the
  // caller must check `result` before saving.
  return { ...read, state: 'done', failure: '', result: results.length === 1 && result ? result : '' };
}
