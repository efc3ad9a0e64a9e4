/*
 * Reduces a service reply to one status text, a progress number and a task id. The status is
 * decided in steps: a recognised word, then signs of failure in the code or message, then the
 * unknown word or the fallback. The key lists are exported, so other readers can look in the same
 * fields.
 */
import { inBothSpellings } from './read-first.ts';
import {
  numericFromResponse,
  recordText,
  responseRecord,
  standardDataRecord,
  stringFromResponse,
} from './reply-readers.ts';
import { isFailureMessage, isTaskDone, isTaskFailed, isTaskUnavailable } from './status-words.ts';
import { isReviewStatusText, isRunningStatusText } from './task-status.ts';

export const statusKeys = inBothSpellings('status', 'state', 'task_status', 'generation_status', 'provider_status');

export const statusCodeKeys = inBothSpellings('status_code', 'http_status', 'upstream_status', 'provider_status_code');

export const messageKeys = inBothSpellings(
  'message',
  'reason',
  'msg',
  'error',
  'detail',
  'failure_reason',
  'status_message',
  'log',
);

/** It is kept with the task. */
const longestStatus = 1_000;

/**
 * A text that isn't a number becomes NaN, which fails every comparison and so is no failure; "502"
 * is one, "200" isn't.
 */
function isFailureCode(text: string): boolean {
  const code = Number(text);
  return text !== '' && (code === -1 || code === 3 || code === 4 || code >= 400);
}

/**
 * A status word that says something stands. Otherwise a failure may hide in the status code or the message: the
 * service reports "accepted" together with 502.
 */
export function taskStatusFromRecord(record: unknown, fallback = '生成中'): string {
  // Cut before the tests, so a telling word beyond the limit isn't seen.
  const status = recordText(record, statusKeys).slice(0, longestStatus);
  const tests = [isTaskUnavailable, isTaskDone, isTaskFailed, isRunningStatusText, isReviewStatusText];
  const isKnown = tests.some((test) => test(status));
  if (status && isKnown) return status;
  // Reached only with an empty or unrecognised status; a running task keeps its word whatever the
  // code says.
  if (isFailureCode(recordText(record, statusCodeKeys)) || isFailureMessage(recordText(record, messageKeys))) {
    return '生成失败';
  }
  return status || fallback;
}

/**
 * An undefined fallback passed on still brings in the default 生成中.
 */
export function taskStatusFromResponse(reply: unknown, fallback?: string): string {
  return taskStatusFromRecord(standardDataRecord(reply), fallback);
}

export function taskProgressFromResponse(reply: unknown): number | undefined {
  return numericFromResponse(reply, ['progress', 'percent', 'percentage']);
}

/**
 * The general name id comes after task_id, and the outer one last of all.
 */
export function taskIdFromResponse(reply: unknown): string {
  return (
    stringFromResponse(reply, ['task_id']) ||
    stringFromResponse(responseRecord(reply).data, ['task_id', 'id']) ||
    stringFromResponse(reply, ['taskId', 'id'])
  );
}
