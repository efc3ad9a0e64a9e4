/*
 * Reads the service's replies about sets whatever frame they come in: text, items and ids are
 * looked up layer by layer, from the innermost frame outwards. The status found that way is then
 * sorted into success, failure or neither, and a task whose status is neither counts as still
 * open.
 */
import { type Fields, readFirstText } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { taskIdFromResponse, taskStatusFromResponse } from '../../core/base/task-replies.ts';

/** The service wraps its answers about sets in different frames. The innermost one that says something counts. */
function replyLayers(reply: unknown): Fields[] {
  const whole = recordOrEmpty(reply);
  const data = recordOrEmpty(whole.data);
  return [data.result, whole.result, data, whole].map(recordOrEmpty).filter((layer) => Object.keys(layer).length > 0);
}

/**
 * A layer is asked for all keys before the next one is tried, so an inner "error" wins over an
 * outer "error_message".
 */
export function firstTextInLayers(reply: unknown, keys: readonly string[]): string {
  return (
    replyLayers(reply)
      .map((layer) => readFirstText(layer, keys))
      .find(Boolean) ?? ''
  );
}

const errorKeys = ['error_message', 'errorMessage', 'message', 'msg', 'detail', 'reason', 'error'];
export const itemStatusKeys = ['status', 'state', 'task_status', 'taskStatus'];

export const replyErrorText = (reply: unknown, fallback = '操作失败，请稍后重试'): string =>
  firstTextInLayers(reply, errorKeys) || fallback;

/** "生成中" when the reply says nothing. */
export const replyStatus = (reply: unknown): string =>
  firstTextInLayers(reply, itemStatusKeys) || taskStatusFromResponse(reply);

/**
 * The first layer with a list wins even if that list is empty.
 */
export function replyItems(reply: unknown): unknown[] {
  const { items } = replyLayers(reply).find((layer) => Array.isArray(layer.items)) ?? {};
  return Array.isArray(items) ? items : [];
}

export const replyTaskId = (reply: unknown): string =>
  taskIdFromResponse(reply) || firstTextInLayers(reply, ['task_id', 'taskId']);

export const analysisIdOf = (reply: unknown): string => firstTextInLayers(reply, ['analysis_id', 'analysisId']);

export const hasAnalysis = (reply: unknown): boolean => analysisIdOf(reply) !== '' && replyItems(reply).length > 0;

/** "Partial-failed" and "partial failed" are one word. */
export const statusWord = (status: string): string =>
  status
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_');

/**
 * A partly failed set counts as a success: "Partial-failed" becomes "partial_failed", which stands
 * here, and the failure words match only as a whole.
 */
const successWords = ['succeeded', 'success', 'completed', 'complete', 'done', 'partial_failed', 'partial_success'];
const failureWords = ['failed', 'failure', 'error', 'cancelled', 'canceled'];

export const isSuccessStatus = (status: string): boolean =>
  successWords.includes(statusWord(status)) || /成功|已完成/.test(status);

export const isFailureStatus = (status: string): boolean =>
  failureWords.includes(statusWord(status)) || /失败|错误|取消/.test(status);

export function isFailedReply(reply: unknown): boolean {
  // Only a literal false counts, in whichever layer; a missing flag leaves the decision to the
  // status.
  return replyLayers(reply).some(({ success }) => success === false) || isFailureStatus(replyStatus(reply));
}

/** The service has done with the task. */
export function endsTask(reply: unknown): boolean {
  // Goes by the status alone: a reply with success false that is still "running" doesn't end the
  // task.
  const status = replyStatus(reply);
  return isSuccessStatus(status) || isFailureStatus(status);
}
