import type { LegacyLookupResult } from '../../core/api/request-lookup/lookup.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { mayHaveLeft } from '../../core/tasks/image-requests/pending-request.ts';
import { errorStatusOf, refusalReason } from '../../core/tasks/image-requests/request-messages.ts';
import { unlessClaimed } from '../../core/tasks/poll-claims.ts';
import type { SavePress } from '../../core/tasks/saving/save-press.ts';
import { inSavingTurn, whilePressed } from '../../core/tasks/saving/saving-turns.ts';
import { legacyWireBusinessMode } from './canonical-request.ts';
import type { OutfitLegacyPendingRequest } from './pending-outfit.ts';
import { readOutfitReply } from './read-reply.ts';
import { createRetryTimers, longPauseMs } from './retry-timers.ts';
import type { OutfitLegacyRun } from './run.ts';
import { freshResults, keptResults, saveOutfitLegacyResult } from './save-result.ts';

/** Follows requests that have left until their picture is saved, or the service says how they ended. It never sends. */
export function createOutfitFollowUp(run: OutfitLegacyRun) {
  const timers = createRetryTimers(run, follow);
  /** Task ids as the service named them, also where the journal could not take them down. */
  const accepted = new Map<string, string>();
  const announced = new Set<string>();
  const querying = new Set<string>();
  const lookingUp = new Set<string>();

  const taskIdOf = (record: OutfitLegacyPendingRequest) => record.taskId ?? accepted.get(record.id);

  function follow(id: string, isWanted = false, press?: SavePress): Promise<void> {
    const record = run.recordOf(id);
    if (!record) return Promise.resolve();
    if (isWanted) run.expectAnswer();
    return taskIdOf(record) ? queryOutfitLegacyTask(id, isWanted, press) : lookupOutfitLegacyRequest(id);
  }

  function refuse(id: string, message: string): void {
    run.assertCurrent();
    run.drop([id], 'submit_rejected', {
      generationSubmissionState: 'unconfirmed',
      status: '提交失败',
      progress: 0,
      chargedPoints: '0',
      message,
    });
    run.tell(message, true, { tasks: [id], fields: 'all' });
  }

  /**
   * Takes down what the service says about a request. Throws for a reply that can't be believed. `holdsTask`: the caller
   * keeps other loops away from the task, so its picture can be saved.
   */
  async function applyOutfitLegacyReceipt(id: string, reply: unknown, holdsTask = false): Promise<void> {
    run.assertCurrent();
    const record = run.recordOf(id);
    if (!record) return;
    const { taskId, chargedPoints, state, failure, result } = readOutfitReply(record, reply);
    accepted.set(id, taskId);
    announceCharge(`${id}:${state === 'done' || state === 'failed' ? 'terminal' : 'accepted'}`);
    const running = { progress: 55, chargedPoints: chargedPoints || record.chargedPoints };
    const taken = run.updateOutfitLegacyRequest(id, 'accepted', {
      taskId,
      generationSubmissionState: 'unknown',
      status: '生成中',
      ...running,
    });
    if (!taken) return;
    if (state === 'failed') {
      run.updateOutfitLegacyRequest(id, 'terminal_failed', { status: '生成失败', progress: 100, message: failure });
      run.settleOutfitLegacyRequest(id);
    } else if (state === 'done') {
      refuseUnless(result !== '', '服务端结果数量与任务不一致，系统将继续查询原任务');
      if (holdsTask) await inSavingTurn(taken, () => saveOutfitLegacyResult(run, timers, taken, [result]));
      else timers.schedule(id, 0);
    } else if (state === 'in_review') {
      run.updateOutfitLegacyRequest(id, 'query_retry', { status: '正在恢复连接', message: '正在查询原任务状态' });
      timers.schedule(id, longPauseMs);
    } else timers.schedule(id);
  }

  function announceCharge(phase: string): void {
    if (announced.has(phase)) return;
    announced.add(phase);
    run.announceQuotaChange();
  }

  /** Asks for a request by its own id, because nobody knows whether it arrived. It goes on for as long as that is open. */
  async function lookupOutfitLegacyRequest(id: string): Promise<void> {
    run.assertCurrent();
    const record = run.recordOf(id);
    if (lookingUp.has(id) || !record || record.taskId || !mayHaveLeft(record)) return;
    lookingUp.add(id);
    let isFound = false;
    try {
      const actorId = Number(run.options().session?.actor_user_id);
      const { lookupOriginalGenerationRequest: ask } = run.apiClient;
      const answer = await ask(id, actorId, record.selectedClientModel);
      run.assertCurrent();
      isFound = applyLookup(run.recordOf(id), answer, actorId);
    } catch (error) {
      if (!run.isCurrent()) return;
      run.sendOutfitDiagnostic(record, 'lookup', error);
      run.updateOutfitLegacyRequest(id, 'lookup_retry', { status: '正在恢复连接', message: '原任务查询暂时中断' });
      timers.backOff(id);
    } finally {
      lookingUp.delete(id);
    }
    if (isFound) await queryOutfitLegacyTask(id);
  }

  /** True: the service has the request, and its task can be asked for. */
  function applyLookup(
    record: OutfitLegacyPendingRequest | undefined,
    answer: LegacyLookupResult,
    actorId: number,
  ): boolean {
    if (!record) return false;
    // Its own reply has come meanwhile, and says more.
    if (taskIdOf(record)) return true;
    const { id } = record;
    if (answer.kind === 'accepted') {
      refuseUnless(answer.source === 'lookup' || isOwnEntry(record, answer, actorId), '原任务历史身份不一致');
      timers.succeeded(id);
      const { taskId } = answer;
      run.updateOutfitLegacyRequest(id, 'accepted', { taskId, status: '正在恢复连接', message: '正在恢复原任务' });
      return true;
    }
    // What the service doesn't know may still arrive, unless it has refused the request in so many words.
    const isUnknown = answer.kind === 'unresolved' && answer.source === 'lookup' && answer.reason === 'not_found';
    const reason = record.details?.[refusalReason];
    if (answer.kind === 'rejected' || (isUnknown && reason)) {
      timers.succeeded(id);
      refuse(id, reason || '原请求未受理，请检查后重试');
      return false;
    }
    const shown: Partial<OutfitLegacyPendingRequest> =
      answer.kind === 'accepting'
        ? { status: '提交中', message: '原请求正在受理' }
        : { status: '等待恢复', message: '提交状态尚未确认，正在查询原请求' };
    run.updateOutfitLegacyRequest(id, 'unknown', shown);
    timers.backOff(id, answer.retryAfterSeconds * 1_000);
    return false;
  }

  /** `isWanted`: the seller asks for it, so it waits for another loop that follows the task instead of giving way. */
  async function queryOutfitLegacyTask(id: string, isWanted = false, press?: SavePress): Promise<void> {
    run.assertCurrent();
    const record = run.recordOf(id);
    const taskId = record && taskIdOf(record);
    if ((querying.has(id) && !press) || !taskId) return;
    if (!timers.throttle.begin(id, 0, isWanted)) {
      run.updateOutfitLegacyRequest(id, 'query_retry', { status: '正在恢复连接', message: '正在查询原任务状态' });
      timers.schedule(id, longPauseMs);
      return;
    }
    querying.add(id);
    try {
      const ask = () => askOrSave(id, taskId, isWanted, press);
      if (isWanted) await whilePressed(taskId, ask);
      else if (!(await unlessClaimed(taskId, ask))) {
        timers.schedule(id);
        return;
      }
      timers.throttle.finish(id, false);
    } catch (error) {
      if (!run.isCurrent()) return;
      timers.throttle.finish(id, true);
      run.sendOutfitDiagnostic(record, 'query', error);
      queryFailed(id, taskId, error);
    } finally {
      querying.delete(id);
    }
  }

  async function askOrSave(id: string, taskId: string, isWanted: boolean, press?: SavePress): Promise<void> {
    run.assertCurrent();
    // Whoever followed the task until now may have ended it.
    const record = run.recordOf(id);
    if (!record) return;
    if (keptResults(record).length > 0) {
      const save = async () =>
        saveOutfitLegacyResult(run, timers, record, await freshResults(run, record, taskId), press);
      await (isWanted ? save() : inSavingTurn({ ...record, taskId }, save));
      return;
    }
    await applyOutfitLegacyReceipt(id, await run.apiClient.queryTask(taskId), true);
    timers.succeeded(id);
  }

  function queryFailed(id: string, taskId: string, error: unknown): void {
    if (!isRecord(error) || error.status === undefined) {
      const message = '原任务回执身份异常，系统稍后再次查询';
      run.updateOutfitLegacyRequest(id, 'query_protocol_error', { taskId, status: '回执异常', message });
      timers.schedule(id, longPauseMs);
      return;
    }
    run.updateOutfitLegacyRequest(id, 'query_retry', {
      taskId,
      status: '正在恢复连接',
      message: queryFailureText(error),
    });
    timers.backOff(id);
  }

  return {
    timers,
    follow,
    refuse,
    applyOutfitLegacyReceipt,
    isAccepted: (id: string) => accepted.has(id),
  };
}

export type OutfitFollowUp = ReturnType<typeof createOutfitFollowUp>;

function queryFailureText(error: unknown): string {
  const status = errorStatusOf(error);
  if (status === 404) return '原任务暂时未查到，稍后继续';
  const { code } = recordOrEmpty(isRecord(error) ? error.payload : undefined);
  return status >= 500 || code === 'invalid_json' ? '查询响应异常，正在恢复连接' : '原任务查询暂时中断';
}

/** The history names no request by its whole content, so each thing that it says must agree. */
function isOwnEntry(
  { id, selectedClientModel, businessMode, regenerateRequest }: OutfitLegacyPendingRequest,
  answer: Extract<LegacyLookupResult, { kind: 'accepted' }>,
  actorId: number,
): boolean {
  const entry = answer.record;
  return (
    entry?.actor_user_id === actorId &&
    entry.client_request_id === id &&
    entry.task_id === answer.taskId &&
    entry.model_id === selectedClientModel &&
    legacyWireBusinessMode(entry.business_mode) === legacyWireBusinessMode(businessMode) &&
    entry.workspace === regenerateRequest.payload.workspace
  );
}
