import { type Fields, isRecord } from '../../base/read-first.ts';
import { Refusal } from '../../base/refusal.ts';
import { isAt } from '../../base/task-states.ts';
import { generationV2ErrorCode } from '../../contracts/generation-v2/error-code.ts';
import { generationV2QueryPath } from '../../contracts/generation-v2/task-reply.ts';
import {
  assertGenerationV2TerminalReceipt,
  buildGenerationV2TerminalReceipt,
  type GenerationV2TerminalReceipt,
  generationV2TerminalReceiptHasResults,
} from '../../contracts/generation-v2/terminal-receipt.ts';
import { applyReply } from './apply-reply.ts';
import { endRefused } from './end-refused.ts';
import { isToBeFollowed, type PendingImageRequest } from './pending-request.ts';
import type { ImageRequestEvent } from './request-events.ts';
import { errorStatusOf, queryFailureMessage, refusalReason } from './request-messages.ts';
import { eventOf, type RequestSteps, sameText, takenUpElsewhere } from './request-steps.ts';
import { isOnTheWay } from './submit-request.ts';

/** Finds out what has become of a request. Nothing here ever submits. */
export async function followRequest(steps: RequestSteps, record: PendingImageRequest): Promise<ImageRequestEvent> {
  if (record.taskId || steps.latestReplies.has(record.id)) return queryRequest(steps, record);
  if (isToBeFollowed(record)) return lookUpRequest(steps, record);
  const isRefused = record.generationSubmissionState === 'quote_changed';
  return eventOf(record, isRefused ? 'quote_changed' : 'awaiting_confirmation');
}

/** Asks about an accepted request, unless its stored receipt says it all. */
async function queryRequest(steps: RequestSteps, request: PendingImageRequest): Promise<ImageRequestEvent> {
  let record = request;
  const receipt = storedReceipt(steps, record);
  if (receipt) {
    const hasFailed = isAt(record, 'unsaved');
    return applyReply(steps, record, hasFailed ? await renewedReceipt(steps, record, receipt) : receipt);
  }

  const latest = steps.latestReplies.get(record.id);
  if (!record.taskId && latest) {
    // The service accepted it, and the ledger could not take that down.
    const event = applyReply(steps, record, latest);
    if (event.state === 'storage_blocked' || latest.terminal) return event;
    record = event.task;
  }
  const { taskId } = record;
  if (!taskId) throw new Refusal('尚未收到任务号，不能查询其他任务代替');
  try {
    return applyReply(steps, record, await steps.api.queryTask(taskId, 'v2', 'image_gpt_2_5'));
  } catch (error) {
    return queryFailed(steps, record, error);
  }
}

function storedReceipt(steps: RequestSteps, record: PendingImageRequest) {
  if (record.generationTerminalReceipt === undefined) return undefined;
  const body = steps.bodyOf(record, 'quote');
  const receipt = assertGenerationV2TerminalReceipt(record.generationTerminalReceipt, body, record.taskId);
  return generationV2TerminalReceiptHasResults(receipt) ? receipt : undefined;
}

/** The addresses of results may expire while they can't be saved; the service then has new ones. */
async function renewedReceipt(
  steps: RequestSteps,
  record: PendingImageRequest,
  receipt: GenerationV2TerminalReceipt,
): Promise<GenerationV2TerminalReceipt> {
  try {
    const reply = await steps.api.queryTask(receipt.task_id, 'v2', 'image_gpt_2_5');
    const renewed = buildGenerationV2TerminalReceipt(reply, steps.bodyOf(record, 'quote'), receipt.task_id);
    const hasResults = renewed.status === 'completed' && generationV2TerminalReceiptHasResults(renewed);
    return hasResults ? renewed : receipt;
  } catch {
    return receipt;
  }
}

function queryFailed(steps: RequestSteps, request: PendingImageRequest, error: unknown): ImageRequestEvent {
  steps.assertLifecycle();
  const record = steps.readRecord(request.id);
  if (!record) return takenUpElsewhere(request);
  const final = steps.terminalReplies.get(record.id);
  if (final) {
    return steps.emit(record, final.status === 'failed' ? 'terminal_failed' : 'result_ready', { response: final });
  }
  if (generationV2ErrorCode(error) !== 'TASK_PROTOCOL_UNVERIFIED') {
    return steps.emit(record, 'query_paused', { message: queryFailureMessage(error) });
  }
  const message = '原任务回执暂不可用，系统将继续查询；不会重复生成';
  const details = { ...record.details, generationProtocolError: 'TASK_PROTOCOL_UNVERIFIED' };
  return steps.emit(steps.storeOne({ ...record, message, details }), 'query_paused', { message });
}

/** Asks for a request by its own id, because nobody knows whether it arrived. */
async function lookUpRequest(steps: RequestSteps, request: PendingImageRequest): Promise<ImageRequestEvent> {
  const answer = await steps.api.lookupGenerationV2Request(request.id).then(
    (reply) => checkedAnswer(reply, request.id),
    (error: unknown): Fields => ({ recovery_state: errorStatusOf(error) === 404 ? 'no_route' : 'failed' }),
  );
  steps.assertLifecycle();
  const record = steps.readRecord(request.id);
  if (!record) return takenUpElsewhere(request);
  // Its own reply has come meanwhile, and says more.
  if (record.taskId || record.generationSubmissionState !== request.generationSubmissionState) {
    return followRequest(steps, record);
  }
  const stillUnknown = (message: string) => steps.emit(record, 'unknown', { message });

  const { recovery_state: state, task_id: taskId, query_path: path } = answer;
  if (state === 'accepted') {
    if (typeof taskId !== 'string' || !isPathOf(taskId, path)) {
      return stillUnknown('原请求查询回执不完整；记录已保留，不会重新提交');
    }
    const found = { taskId, generationQueryPath: path, status: '正在恢复连接' } as const;
    return queryRequest(steps, steps.storeOne({ ...record, ...found, message: '已找到原任务，正在继续查询结果' }));
  }
  // What the service doesn't know may still arrive, unless it has refused the request in so many words.
  const reason = record.details?.[refusalReason];
  if (state === 'rejected' || (state === 'not_found' && reason)) {
    if (taskId || path) return stillUnknown('原请求查询状态不一致；记录已保留，不会重新提交');
    // After a change of price the same request is sent again, and the refusal may be about the first time.
    if (isOnTheWay(record.id) || !sameText(record, request)) return stillUnknown(stillAccepting);
    const message = reason || '服务端确认请求未受理、未扣点；可重新发起任务';
    return endRefused(steps, record, message);
  }
  const message = reasonsToWait[String(state)] ?? '原请求查询暂时失败；记录已保留，不会重新提交';
  // The program was cut off while it left: nobody is sending it any more.
  const wasCutOff = state === 'not_found' && isAt(record, 'open') && !isOnTheWay(record.id);
  const told = wasCutOff ? steps.storeOne({ ...record, status: '等待恢复', message }) : record;
  return steps.emit(told, 'unknown', { message });
}

const stillAccepting = '原请求仍在受理中，稍后自动查询；不会重复提交';

const reasonsToWait: Record<string, string> = {
  no_route: '服务器暂不能按原请求查找；记录已保留，不会重新提交',
  accepting: stillAccepting,
  not_found: '暂未查到原请求，稍后自动查询；不会重复提交',
};

const foundStates: readonly unknown[] = ['accepted', 'accepting', 'rejected'];

/** The service's answer when it is about this request and doesn't contradict itself, else that of a failed look-up. */
export function checkedAnswer(answer: unknown, requestId: string): Fields {
  const isAboutRequest =
    isRecord(answer) &&
    answer.lookup_contract_version === 1 &&
    answer.client_request_id === requestId &&
    answer.can_resubmit === false;
  const isFound =
    isAboutRequest &&
    answer.found === true &&
    answer.model_id === 'image_gpt_2_5' &&
    answer.generation_route === 'v2' &&
    foundStates.includes(answer.recovery_state);
  const isMissing = isAboutRequest && answer.found === false && answer.recovery_state === 'not_found';
  return isFound || isMissing ? answer : { recovery_state: 'failed' };
}

export function isPathOf(taskId: string, path: unknown): path is string {
  try {
    return path === generationV2QueryPath(taskId);
  } catch {
    return false;
  }
}
