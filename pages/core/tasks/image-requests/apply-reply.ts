/*
 * Turns one reply of the service into a changed ledger record and an event for the owner. The
 * reply is checked against the newest stored version of the request, translated into status,
 * progress and message, given a receipt if the task has ended, and stored before the event goes
 * out. Replies that ended a task are remembered in the steps object, so a late answer can't take
 * the request back to running. Failures to build the receipt or to write the ledger become events
 * of their own.
 */
import type { Fields } from '../../base/read-first.ts';
import type { TaskStatus } from '../../base/task-states.ts';
import { assertGenerationV2Task, type GenerationV2TaskReply } from '../../contracts/generation-v2/task-reply.ts';
import {
  buildGenerationV2TerminalReceipt,
  type GenerationV2TerminalReceipt,
  generationV2TerminalReceiptHasResults,
} from '../../contracts/generation-v2/terminal-receipt.ts';
import { publicTaskFailureMessage } from '../public-texts.ts';
import type { PendingImageRequest } from './pending-request.ts';
import type { ImageRequestEvent, ImageRequestState } from './request-events.ts';
import { errorMessageOf } from './request-messages.ts';
import { chargedPointsText } from './request-points.ts';
import { type RequestSteps, takenUpElsewhere } from './request-steps.ts';

const resultsMissing = '结果正在同步';

/** Takes down what the service says about a request, and tells the owner. */
export function applyReply(steps: RequestSteps, request: PendingImageRequest, reply: unknown): ImageRequestEvent {
  steps.assertLifecycle();
  const record = presentVersion(steps, request);
  if (!record) return takenUpElsewhere(request);

  // The reply must fit the task and request ids of the stored record, not those of the request
  // that was handed in, which may be older.
  const received = assertGenerationV2Task(reply, record.taskId, 'image_gpt_2_5', record.id);
  // Once an end has been stored, it stands in for whatever arrives later, for example a slow
  // 'running' answer.
  const task = steps.terminalReplies.get(record.id) ?? received;
  steps.latestReplies.set(record.id, task);
  const { state, ...shown } = meaningOf(task);
  // The owner's own wording wins; if it is absent or empty, the general sentence stays.
  shown.message = steps.words?.[state]?.(task) || shown.message;
  // Later spreads win: what the reply says replaces the stored fields, while the charged points
  // fall back to the stored ones when the reply names none.
  let updated: PendingImageRequest = {
    ...record,
    ...shown,
    taskId: task.task_id,
    generationQueryPath: task.query_path,
    chargedPoints: chargedPointsText(task.charged_points) || record.chargedPoints,
  };

  let receipt: GenerationV2TerminalReceipt | undefined;
  if (task.terminal) {
    try {
      receipt = buildGenerationV2TerminalReceipt(task, steps.bodyOf(updated, 'quote'), task.task_id);
    } catch (error) {
      const message = errorMessageOf(error);
      // The end isn't put into terminalReplies here, so the next reply is judged afresh and the
      // receipt can be tried again.
      const waiting = steps.storeOne({ ...updated, status: '等待恢复', message });
      return steps.emit(waiting, 'query_paused', { message });
    }
    updated = { ...updated, generationTerminalReceipt: { ...receipt } };
  }
  const isIncomplete = receipt !== undefined && !generationV2TerminalReceiptHasResults(receipt);
  // A receipt without results overrides the finished status, so that the request waits and is
  // asked about again.
  if (isIncomplete) updated = { ...updated, status: '等待恢复', message: resultsMissing };

  try {
    // Most answers about a running task say nothing new, and its ledger may be long.
    updated = hasNews(updated, record) ? steps.storeOne(updated) : record;
  } catch (error) {
    const advice = `请保留完整任务号 ${task.task_id}，不要重新生成。`;
    const message = `任务已受理，但本地记录保存失败。${advice}${errorMessageOf(error)}`;
    // The event carries the changes that could not be written, and the message names the task id
    // because the ledger may not hold it.
    return steps.emit(updated, 'storage_blocked', { response: task, message });
  }
  if (isIncomplete) return steps.emit(updated, 'query_paused', { message: resultsMissing });
  // Only after the write has succeeded and the results are there; set earlier, it would fix an end
  // that the ledger doesn't know.
  if (task.terminal) steps.terminalReplies.set(record.id, task);
  return steps.emit(updated, state, {
    response: task,
    ...(state === 'query_paused' && { message: shown.message }),
  });
}

/** `updated` was made from the record, so what is the same in it is the very same. */
function hasNews(updated: PendingImageRequest, record: PendingImageRequest): boolean {
  // Values are compared by identity. A receipt is a fresh object each time, so a reply that brings
  // one is always written.
  const before: Fields = { ...record };
  return Object.entries(updated).some(([name, value]) => value !== before[name]);
}

/**
 * A reply may come long after its request was read: meanwhile the folder may have changed, or another recovery may have
 * gone further. A ledger that can't be read is reported by the write that follows.
 */
function presentVersion(steps: RequestSteps, request: PendingImageRequest): PendingImageRequest | undefined {
  try {
    return steps.readRecord(request.id);
  } catch {
    // Going on with the request at hand keeps the reply from being lost.
    return request;
  }
}

interface Meaning {
  state: ImageRequestState;
  status: TaskStatus;
  progress: number;
  message: string;
}

function meaningOf(task: GenerationV2TaskReply): Meaning {
  if (task.status === 'failed') {
    const isRefunded = task.error_code === 'TIMEOUT_REFUNDED';
    const message = isRefunded ? '生成超时，服务端已完成退点结算' : publicTaskFailureMessage(task);
    return { state: 'terminal_failed', status: '生成失败', progress: 100, message };
  }
  if (task.status === 'completed') {
    const message = '服务端已完成，请保存或切片原结果';
    return { state: 'result_ready', status: '待保存结果', progress: 100, message };
  }
  // Asked after the two ends, so a failed task with this error code is still told as failed. What
  // is left is an unclear submission, which pauses instead of counting as accepted.
  if (task.status === 'needs_review' || task.error_code === 'SUBMIT_OUTCOME_UNKNOWN') {
    const message = '生成服务尚未确认受理，系统正在查询；不会重复生成';
    return { state: 'query_paused', status: '等待恢复', progress: 55, message };
  }
  return { state: 'accepted', status: '生成中', progress: 55, message: '任务已受理，正在等待生成' };
}
