import type { ApiClient } from '../api/client/create-client.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../base/account-scope.ts';
import {
  isTaskQueryRecoveryError,
  isTransientRequestError,
  TaskQueryRecoveryError,
  taskQueryInterruptedText,
} from '../base/request-errors.ts';
import { isTaskDone, isTaskFailed } from '../base/status-words.ts';
import { taskStatusFromResponse } from '../base/task-replies.ts';
import { type Clock, pageClock } from './clock.ts';

const pollNetworkErrorGraceMs = 300_000;
export const imageTaskPollTimeoutMs = 1_200_000;
const imageTaskPollTimeoutMessage = '处理超时，结果将自动更新';

export interface PollOptions {
  firstDelayMs?: number;
  intervalMs?: number;
  maxAttempts?: number;
  /** How many failed queries in a row are borne when each may be mended by waiting. */
  maxConsecutiveErrors?: number;
  /** End with `timeoutMessage` when the time is up, not with the text about an interrupted query. */
  failOnTimeout?: boolean;
  timeoutMessage?: string;
  signal?: AbortSignal;
  generationRoute?: 'v2' | 'motion';
  generationModel?: string;
  /** Whether a finished reply holds what the caller needs; until then the task counts as running. */
  isPayloadReady?: (reply: unknown) => boolean;
  onTransientError?: (error: unknown, errorsInRow: number, maxConsecutiveErrors: number) => void;
}

/** How often and how long to ask, in whole numbers within their bounds. */
function pacingOf(options: PollOptions) {
  const firstDelayMs = Math.max(Math.round(options.firstDelayMs ?? 800), 0);
  const intervalMs = Math.max(Math.round(options.intervalMs ?? 3_000), 500);
  return { firstDelayMs, intervalMs };
}

export function imageTaskPollOptions(options: PollOptions = {}): PollOptions {
  const { firstDelayMs, intervalMs } = pacingOf(options);
  const queries = Math.ceil(Math.max(imageTaskPollTimeoutMs - firstDelayMs, 0) / intervalMs) + 1;
  return {
    ...options,
    firstDelayMs,
    intervalMs,
    maxAttempts: Math.max(options.maxAttempts ?? 0, queries),
    maxConsecutiveErrors: Math.max(options.maxConsecutiveErrors ?? 0, Math.ceil(imageTaskPollTimeoutMs / intervalMs)),
    failOnTimeout: true,
    timeoutMessage: options.timeoutMessage ?? imageTaskPollTimeoutMessage,
  };
}

function pollWindowTimeoutText(windowMs: number): string {
  return `生成任务等待超过${Math.max(Math.ceil(windowMs / 60_000), 1)}分钟仍未返回结果，请稍后重试`;
}

/**
 * Follows an accepted task until its reply says done or failed, and gives that reply. Every other end is a
 * `TaskQueryRecoveryError`: the task goes on at the service, and the caller asks for it again later. Nothing here ever
 * submits.
 */
export async function pollTaskStatus(
  client: Pick<ApiClient, 'queryTask'>,
  taskId: string,
  onUpdate: (reply: unknown, attempt: number) => void,
  options: PollOptions = {},
  clock: Clock = pageClock,
): Promise<unknown> {
  const { firstDelayMs, intervalMs } = pacingOf(options);
  const maxAttempts = Math.max(Math.round(options.maxAttempts ?? 200), 1);
  const maxErrors = Math.max(
    Math.round(options.maxConsecutiveErrors ?? Math.ceil(pollNetworkErrorGraceMs / intervalMs)),
    1,
  );
  const account = currentAccountScope();
  const assertWanted = () => {
    if (options.signal?.aborted || !isAccountScopeCurrent(account)) {
      throw new TaskQueryRecoveryError(taskId, '登录状态已变化');
    }
  };

  const windowMs = firstDelayMs + (maxAttempts - 1) * intervalMs;
  const deadline = clock.now() + windowMs;
  let wasAnswered = false;
  let errorsInRow = 0;
  let lastError: unknown;

  for (let attempt = 1; attempt <= maxAttempts; attempt += 1) {
    assertWanted();
    await clock.pause(attempt === 1 ? firstDelayMs : intervalMs);
    assertWanted();
    if (attempt > 1 && clock.now() >= deadline) break;
    try {
      const reply = await client.queryTask(taskId, options.generationRoute, options.generationModel);
      assertWanted();
      wasAnswered = true;
      errorsInRow = 0;
      onUpdate(reply, attempt);
      const status = taskStatusFromResponse(reply);
      if (isTaskFailed(status)) return reply;
      if (isTaskDone(status) && (options.isPayloadReady?.(reply) ?? true)) return reply;
    } catch (error) {
      if (isTaskQueryRecoveryError(error)) throw error;
      lastError = error;
      errorsInRow += 1;
      options.onTransientError?.(error, errorsInRow, maxErrors);
      if (!isTransientRequestError(error) || errorsInRow >= maxErrors) {
        throw new TaskQueryRecoveryError(taskId, taskQueryInterruptedText(error));
      }
    }
  }

  if (!wasAnswered && lastError) throw new TaskQueryRecoveryError(taskId, taskQueryInterruptedText(lastError));
  if (!options.failOnTimeout) throw new TaskQueryRecoveryError(taskId);
  throw new TaskQueryRecoveryError(taskId, options.timeoutMessage || pollWindowTimeoutText(windowMs));
}
