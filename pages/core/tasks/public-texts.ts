/*
 * Turns stored statuses, failed replies and task ids into the short texts shown to a seller.
 * Statuses pass through a chain of wordings, from the special ones for quotes and images to the
 * general ones, and the first that changes the word wins. Failures are reduced to one cleaned
 * sentence, and the video variant builds on the general one with a stricter filter.
 */
import { customerMessage, publicStatusText } from '../api/error-texts/customer-message.ts';
import { errorPayloadOrSelf, mentionsUpstreamOrPermission } from '../api/error-texts/search-payload.ts';
import { longestServiceText } from '../api/error-texts/technical-text.ts';
import { classifyVideoFailureMessage } from '../api/error-texts/video-failure.ts';
import { recordText, replyText, standardDataRecord } from '../base/reply-readers.ts';
import { isTaskDone, isTaskUnavailable, taskUnavailableMessage } from '../base/status-words.ts';
import { statusCodeKeys, statusKeys } from '../base/task-replies.ts';
import { wordOfStatus } from '../base/task-states.ts';
import { isReviewStatusText } from '../base/task-status.ts';

/** What the seller reads about a task. Raw status words, codes and errors of the service never show. */

const quoteStatuses = new Map([
  ['报价中', '准备中'],
  ['待确认报价', '等待继续生成'],
  ['报价变化', '价格已更新'],
  ['报价失败', '费用校验失败'],
  ['已放弃报价', '已取消'],
  ['已取消报价', '已取消'],
]);

/** What the service looks at by hand is still being made. */
export function publicQuoteStatus(status: string): string {
  if (isReviewStatusText(status)) return '生成中';
  return quoteStatuses.get(status) ?? publicStatusText(status);
}

/**
 * Texts an image shows unchanged. Without 提交中 here, it would fall through to the general wording
 * and read 生成中.
 */
const publicImageStatuses = new Set([...quoteStatuses.values(), '费用校验中', '提交中', '待恢复']);

export function publicImageTaskStatus(status: string): string {
  const text = publicQuoteStatus(status);
  // A text equal to the status means that no wording was found for it so far, unless the set says
  // it is meant to stay.
  return text !== status || publicImageStatuses.has(text) ? text : publicTaskStatus(status);
}

/**
 * These stay as they are in the general wording too; otherwise they would go on to `wordOfStatus`.
 */
const ownStatuses = new Set([...quoteStatuses.keys(), '等待恢复', '已取消生成']);

export function publicTaskStatus(status: string): string {
  if (isReviewStatusText(status)) return '生成中';
  const text = publicStatusText(status);
  if (text !== status || ownStatuses.has(status)) return text;
  // Must come before the last line, which knows no difference between a failed save and other
  // states: 部分保存失败 becomes 保存部分失败 here.
  if (/保存/.test(status) && /失败/.test(status)) return status.includes('部分') ? '保存部分失败' : '保存失败';
  return isTaskDone(status) ? '生成完成' : wordOfStatus(status);
}

const generalFailure = '操作失败，请稍后重试';

export function publicTaskFailureMessage(reply: unknown): string {
  const said =
    recordText(standardDataRecord(reply), ['message']) || recordText(reply, ['reason', 'msg', 'detail', 'error']);
  const message = said.slice(0, longestServiceText);
  const status = replyText(reply, statusKeys);
  const code = replyText(reply, statusCodeKeys).trim();
  // Status and code are searched along with the message, so an unavailable service is recognised
  // even when its message says something else. The line breaks keep neighbouring fields from
  // running together.
  if (code === '503' || isTaskUnavailable([status, code, message].join('\n'))) return taskUnavailableMessage;
  if (/^生成失败或超时，预扣积分已返还。?$/.test(message)) return '生成失败，预扣积分已返还。';
  // A reply without any reason, even null, still yields a sentence.
  const text = customerMessage(message || '生成失败');
  return text === generalFailure ? '生成失败，请稍后重试' : text;
}

export function publicVideoFailureMessage(error: unknown): string {
  const known = classifyVideoFailureMessage(error);
  if (known) return known;
  const payload = errorPayloadOrSelf(error);
  const text = payload instanceof Error ? customerMessage(payload) : publicTaskFailureMessage(payload);
  // Both the raw error and the finished text are searched, since either may mention what the other
  // lacks.
  const isUnfit = mentionsUpstreamOrPermission(error) || mentionsUpstreamOrPermission(text) || text === generalFailure;
  return isUnfit ? '视频生成失败，请稍后重试' : text;
}

/** Enough of the id to name a task to the support, or several. */
export function publicTaskCode(taskId: string | readonly string[] | undefined): string {
  // An empty id counts as none, and `flat` lets a single id and a list take the same path.
  const codes = [taskId || []].flat().map((id) => id.slice(-6));
  return codes.length > 0 ? `任务尾号 ${codes.join('、')}` : '';
}
