/*
 * Turns what is known about a lost request into one result, from either a lookup answer or a
 * history scan. Both lookup readers check what is particular to their route and hand over to
 * checkedResult, which checks the shared frame and then lets resultOfState judge the fields of
 * each state. An answer that fails a check throws, whereas a doubtful history entry becomes an
 * unresolved result. Task paths are derived here from the task id and model; a path sent by the
 * service is only compared with the derived one.
 */
import type { Fields } from '../../base/read-first.ts';
import { recordOrEmpty } from '../../base/reply-readers.ts';
import { ApiRequestError } from '../../base/request-errors.ts';
import { generationV2QueryPath } from '../../contracts/generation-v2/task-reply.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { isMotionTransferModelId, motionTaskPath } from '../../contracts/video/motion-transfer/model-list.ts';
import { hasControl } from '../../contracts/web-address.ts';
import { isLegacyTaskId, legacyTaskPath } from '../client/legacy-names.ts';
import {
  type AccountHistoryItem,
  type HistoryScan,
  isAccountId,
  isExactText,
  type UnresolvedReason,
} from './history-scan.ts';

/** What became of a request whose reply never came. Only a rejected one may be sent again. */
export type LegacyLookupResult =
  | {
      kind: 'accepted';
      source: 'lookup' | 'history';
      taskId: string;
      modelId: string;
      queryPath: string;
      /**
       * Present only when the source is the history; a lookup answer brings no entry.
       */
      record?: AccountHistoryItem;
    }
  | { kind: 'rejected'; source: 'lookup' }
  | { kind: 'accepting'; source: 'lookup'; retryAfterSeconds: number }
  | { kind: 'unresolved'; source: 'lookup' | 'history'; reason: UnresolvedReason; retryAfterSeconds: number };

/**
 * Throws unless all three identifiers are usable. The request id must be trimmed already, at most
 * 120 characters long and free of control characters, while the model id needs only some text
 * besides blanks.
 */
export function assertLookupRequest(clientRequestId: string, actorUserId: number, modelId: string): void {
  const isRequestId =
    isExactText(clientRequestId) &&
    clientRequestId.length <= 120 &&
    !hasControl(clientRequestId) &&
    !clientRequestId.startsWith('v2bill_');
  refuseUnless(isRequestId && isAccountId(actorUserId) && Boolean(modelId?.trim()), '原请求、账号或模型标识无效');
}

/** The lookup route's answer. One that breaks its contract is an error: nothing may be concluded from it. */
export function lookupAnswer(reply: unknown, clientRequestId: string, modelId: string): LegacyLookupResult {
  const answer = recordOrEmpty(reply);
  // The waiting time must be a whole number from 0 up, since resultOfState converts it without
  // checking again.
  const isAnswer =
    answer.generation_route === 'legacy' &&
    Number.isInteger(answer.retry_after_seconds) &&
    Number(answer.retry_after_seconds) >= 0;
  return checkedResult(isAnswer, answer, clientRequestId, modelId);
}

/** The v2 route answers the same, without a hint about the time. It names itself for what it has found. */
export function v2LookupAnswer(reply: unknown, clientRequestId: string, modelId: string): LegacyLookupResult {
  const answer = recordOrEmpty(reply);
  const isAnswer = answer.found === false || answer.generation_route === 'v2';
  // The 0 replaces whatever the reply held, so an accepted v2 answer passes the check that demands
  // no waiting time.
  return checkedResult(isAnswer, { ...answer, retry_after_seconds: 0 }, clientRequestId, modelId);
}

function checkedResult(
  isOfRoute: boolean,
  answer: Fields,
  clientRequestId: string,
  modelId: string,
): LegacyLookupResult {
  // The echoed request id ties the answer to this request. `can_resubmit` must be false in every
  // state, rejected included.
  const isAnswer =
    isOfRoute &&
    answer.lookup_contract_version === 1 &&
    answer.success === true &&
    typeof answer.found === 'boolean' &&
    answer.client_request_id === clientRequestId &&
    answer.can_resubmit === false;
  // An undefined result means the fields contradict each other or the state is unknown; it ends in
  // the same error as a bad frame.
  const result = isAnswer ? resultOfState(answer, modelId) : undefined;
  if (result) return result;
  const payload = { code: 'invalid_generation_lookup_contract' };
  throw new ApiRequestError(200, payload, '原任务回执无效，请稍后恢复');
}

function resultOfState(answer: Fields, modelId: string): LegacyLookupResult | undefined {
  const { recovery_state: state, found, model_id: model, task_id: taskId, query_path: queryPath } = answer;
  const retryAfterSeconds = Number(answer.retry_after_seconds);
  // Every state but `not_found` needs this: the service knows the request and names the very model
  // that was asked about.
  const isKnown = found === true && model === modelId;
  if (state === 'accepted') {
    // The route decides which form of task id counts, so 'v2_1' in a legacy answer is refused.
    const isTaskId = answer.generation_route === 'v2' ? isV2TaskId : isLegacyTaskId;
    // The path must equal the derived one to the letter: for 't:1' an answer with a bare colon
    // fails, because the colon is encoded in the derived path.
    if (!isKnown || !isTaskId(taskId) || queryPath !== taskPathOf(taskId, modelId) || retryAfterSeconds !== 0)
      return undefined;
    return { kind: 'accepted', source: 'lookup', taskId, modelId, queryPath };
  }
  // From here on no task may be named. Undefined fails too, so both fields must be present as
  // null.
  if (taskId !== null || queryPath !== null) return undefined;
  if (state === 'rejected' && isKnown) return { kind: 'rejected', source: 'lookup' };
  if (state === 'accepting' && isKnown) return { kind: 'accepting', source: 'lookup', retryAfterSeconds };
  // Here the model may be null or absent, but a named model contradicts having found nothing.
  if (state !== 'not_found' || found || (model ?? null) !== null) return undefined;
  return { kind: 'unresolved', source: 'lookup', reason: 'not_found', retryAfterSeconds };
}

const isV2TaskId = (value: unknown): value is string => typeof value === 'string' && value.startsWith('v2_');

/** Where the task of a model is asked about. */
function taskPathOf(taskId: string, modelId: string): string {
  // The prefix is tested before the model, so a v2 task gets the v2 path whatever its model is.
  if (taskId.startsWith('v2_')) return generationV2QueryPath(taskId);
  return isMotionTransferModelId(modelId) ? motionTaskPath(taskId) : legacyTaskPath(taskId);
}

/** The history names no request by its whole content: an entry of another kind than one image or film proves nothing. */
export function lookupResultOfScan(scan: HistoryScan, modelId: string): LegacyLookupResult {
  const unresolved = { kind: 'unresolved', source: 'history', retryAfterSeconds: 3 } as const;
  if (scan.kind === 'unresolved') return { ...unresolved, reason: scan.reason };
  const { taskId, record } = scan;
  // For image_gpt the list is 'video' and 'poster', for any other model 'video' and 'multi_image'.
  // An image_gpt entry from 'multi_image' is therefore a conflict.
  const workspaces: unknown[] = ['video', modelId === 'image_gpt' ? 'poster' : 'multi_image'];
  // `output_count` must be the number 1; a text '1' or a missing count makes the entry a conflict.
  const isSingle = record.model_id === modelId && workspaces.includes(record.workspace) && record.output_count === 1;
  if (!isSingle) return { ...unresolved, reason: 'conflict' };
  return { kind: 'accepted', source: 'history', taskId, modelId, queryPath: taskPathOf(taskId, modelId), record };
}
