import type { ApiClient } from '../api/client/create-client.ts';
import type { OnBody } from '../api/client/send.ts';
import { messageForSeller } from '../api/error-texts/message-for-seller.ts';
import { type AccountScopeSnapshot, currentAccountScope, isAccountScopeCurrent } from '../base/account-scope.ts';
import { isRecord } from '../base/read-first.ts';
import { Refusal } from '../base/refusal.ts';
import { firstRecordText, pointFromResponse, standardDataRecord } from '../base/reply-readers.ts';
import { isTaskQueryRecoveryError, TaskQueryRecoveryError } from '../base/request-errors.ts';
import { payloadHasResultUrls } from '../base/result-addresses.ts';
import { isTaskDone, isTaskFailed } from '../base/status-words.ts';
import { taskStatusFromResponse } from '../base/task-replies.ts';
import { refuseUnless } from '../contracts/refuse-unless.ts';
import { type Clock, pageClock } from './clock.ts';
import { holdTask } from './hold-task.ts';
import { acquireBatchPollTask, releaseBatchPollTask } from './poll-claims.ts';
import { imageTaskPollOptions, type PollOptions, pollTaskStatus } from './poll-task.ts';
import { publicTaskFailureMessage } from './public-texts.ts';

/** What the service said to a request when it took it. */
export interface SubmittedRequest {
  reply: unknown;
  /** '' while the service has named none. */
  taskId: string;
  status: string;
  estimatedPoints: string;
  chargedPoints: string;
}

export interface OlderRequest {
  /** Its client request id. */
  id: string;
  /** The service has taken it already: it is only followed. */
  taskId?: string | undefined;
  /** How often to ask for the results. Pictures have twenty minutes. */
  patience?: PollOptions;
  /** Sends the request once. `onBody` has to be called in the instant before it leaves. */
  send: (onBody: OnBody) => Promise<unknown>;
  /** In that instant: writes down that the request may be with the service. What it throws keeps the request back. */
  onLeaving?: () => void;
  /** The service has taken it. The task id has to be written down here. */
  onSubmitted: (submitted: SubmittedRequest) => void;
  onProgress?: (reply: unknown, attempt: number) => void;
  onTransientError?: (errorsInRow: number, mostErrors: number) => void;
  /** A failed task may have left results all the same. */
  hasPartialResult?: (reply: unknown) => boolean;
  /** Takes and saves the results of the last reply, while no other loop follows the task. */
  onFinished: (reply: unknown, submitted: SubmittedRequest) => Promise<void>;
  /** Whether somebody else has brought the task to its end meanwhile. */
  isSettled: () => boolean;
}

export type OlderRequestOutcome =
  | { state: 'done'; submitted: SubmittedRequest }
  /** Without `submitted` it was refused, or never left. */
  | { state: 'failed'; submitted?: SubmittedRequest; error: unknown }
  /** The service may still work on it: it may be looked up and queried, and never be sent again. */
  | { state: 'recover'; submitted?: SubmittedRequest; error: unknown }
  /** Another account has signed in: nothing may be written any more. */
  | { state: 'abandoned' };

/**
 * One paid request of the older route, from its only submission to its saved results. It writes nothing itself: every
 * page keeps its own records and words.
 */
export async function runOlderRequest(
  client: Pick<ApiClient, 'queryTask'>,
  request: OlderRequest,
  clock: Clock = pageClock,
): Promise<OlderRequestOutcome> {
  const account = currentAccountScope();
  let submitted: SubmittedRequest | undefined;
  try {
    const { taskId } = request;
    const accepted = readSubmission(taskId ? { task_id: taskId } : await submitOnce(request, account));
    if (!isAccountScopeCurrent(account)) return { state: 'abandoned' };
    submitted = accepted;
    if (!taskId) request.onSubmitted(accepted);

    const finish = async () => {
      // Whoever held the task until now may have ended it.
      if (request.isSettled()) return;
      const reply = await lastReply(client, request, accepted, clock);
      if (isAccountScopeCurrent(account)) await request.onFinished(reply, accepted).catch(asOpenEnd);
    };
    if (accepted.taskId) await holdTask(accepted.taskId, request.isSettled, finish, clock);
    else await finish();
    return isAccountScopeCurrent(account) ? { state: 'done', submitted: accepted } : { state: 'abandoned' };
  } catch (error) {
    if (!isAccountScopeCurrent(account)) return { state: 'abandoned' };
    return { state: isTaskQueryRecoveryError(error) ? 'recover' : 'failed', ...(submitted && { submitted }), error };
  }
}

/** The service has made the results, so whatever keeps them from the seller can be tried again. */
function asOpenEnd(cause: unknown): never {
  throw isTaskQueryRecoveryError(cause) ? cause : new TaskQueryRecoveryError('', messageForSeller(cause));
}

/** A reply that was lost on its way says nothing about the request: the service may have taken and charged it. */
async function submitOnce({ id, send, onLeaving }: OlderRequest, account: AccountScopeSnapshot): Promise<unknown> {
  let hasLeft = false;
  // The service may take minutes to answer. Nobody looks the request up meanwhile.
  const isHeld = acquireBatchPollTask(id);
  try {
    return await send(() => {
      // Files may take minutes to upload.
      refuseUnless(isAccountScopeCurrent(account), '账号已切换，本次未提交');
      onLeaving?.();
      hasLeft = true;
    });
  } catch (cause) {
    if (hasLeft && isLostReply(cause)) throw new TaskQueryRecoveryError('', '提交状态同步中');
    throw cause;
  } finally {
    if (isHeld) releaseBatchPollTask(id);
  }
}

/** Also when the service broke off at its work, and when a refusal names the task that it refuses. */
export function isLostReply(error: unknown): boolean {
  if (!isRecord(error)) return false;
  const { status, payload } = error;
  const isUnreadable = status === 200 && isRecord(payload) && payload.code === 'invalid_json';
  const namesTask = [standardDataRecord(payload), payload].some((part) => firstRecordText(part, ['task_id', 'taskId']));
  return isUnreadable || status === 0 || status === 408 || Number(status) >= 500 || namesTask;
}

function readSubmission(reply: unknown): SubmittedRequest {
  const idNames = ['task_id', 'taskId', 'id'];
  return {
    reply,
    taskId: firstRecordText(standardDataRecord(reply), idNames) || firstRecordText(reply, idNames),
    status: taskStatusFromResponse(reply),
    ...pointsOfReply(reply),
  };
}

/** '' for what the reply doesn't name. */
export function pointsOfReply(reply: unknown): Pick<SubmittedRequest, 'estimatedPoints' | 'chargedPoints'> {
  return {
    estimatedPoints: pointFromResponse(reply, ['estimated_points', 'estimatedPoints']),
    chargedPoints: pointFromResponse(reply, ['charged_points', 'chargedPoints']),
  };
}

async function lastReply(
  client: Pick<ApiClient, 'queryTask'>,
  request: OlderRequest,
  { reply: first, taskId, status }: SubmittedRequest,
  clock: Clock,
): Promise<unknown> {
  const isFinal = isTaskFailed(status) || (isTaskDone(status) && payloadHasResultUrls(first));
  const options: PollOptions = {
    ...(request.patience ?? imageTaskPollOptions()),
    onTransientError: (_error, errorsInRow, mostErrors) => request.onTransientError?.(errorsInRow, mostErrors),
  };
  const onProgress = request.onProgress ?? (() => undefined);
  const reply = isFinal || !taskId ? first : await pollTaskStatus(client, taskId, onProgress, options, clock);

  const lastStatus = taskStatusFromResponse(reply);
  if (isTaskFailed(lastStatus) && !request.hasPartialResult?.(reply))
    throw new Refusal(publicTaskFailureMessage(reply));
  if (!isTaskFailed(lastStatus) && !isTaskDone(lastStatus)) throw new TaskQueryRecoveryError(taskId, '提交状态同步中');
  return reply;
}
