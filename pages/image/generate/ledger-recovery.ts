import { assertGenerationV2Task } from '../../core/contracts/generation-v2/task-reply.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { checkedAnswer, isPathOf } from '../../core/tasks/image-requests/follow-request.ts';
import { requeryDelayMs } from '../../core/tasks/image-requests/follow-up.ts';
import { isToBeFollowed, type PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { acquireBatchPollTask, releaseBatchPollTask } from '../../core/tasks/poll-claims.ts';
import type { ImageWorkBase } from './image-work-base.ts';
import type { AcceptedRequests } from './ledger-follow.ts';
import { type LedgerRecords, refusalReason } from './ledger-records.ts';

/**
 * Takes up what an earlier run of the program, a lost connection or a lost reply has left open. It looks requests up and
 * queries tasks. Nothing here ever submits.
 */
export function createLedgerRecovery(work: ImageWorkBase, ledger: LedgerRecords, accepted: AcceptedRequests) {
  const recovering = new Set<string>();
  /** By request: how often its image could not be saved, and when to try again. */
  const failedSaves = new Map<string, { count: number; nextAt: number }>();

  /** One pass over the ledger. What stays open is asked about again by the next one. */
  async function recoverAll(): Promise<void> {
    if (!work.isWanted() || !work.session()?.access_token) return;
    const isFree = (id: string) =>
      !accepted.isFollowed(id) && !recovering.has(id) && (failedSaves.get(id)?.nextAt ?? 0) <= work.clock.now();
    const open = ledger.publish().filter((request) => isToBeFollowed(request) && isFree(request.id));
    await Promise.all(open.map(recover));
  }

  async function recover(request: PendingImageRequest): Promise<void> {
    const { id } = request;
    recovering.add(id);
    try {
      const kept = accepted.keptReply(id);
      if (kept) {
        if (!accepted.take(request, kept)) work.showFor(id, '本地记录暂时无法保存');
        return;
      }
      const found = request.taskId ? request : await lookUp(request);
      if (found?.taskId) await query(found, found.taskId);
    } catch {
      work.showFor(id, '正在恢复连接');
    } finally {
      recovering.delete(id);
    }
  }

  /** Gives the request once its task is known. */
  async function lookUp(request: PendingImageRequest): Promise<PendingImageRequest | undefined> {
    const { id, generationSubmissionState, status } = request;
    if (generationSubmissionState === 'rejected' && status === '生成失败') {
      ledger.remove([id], 'server-rejected');
      return undefined;
    }
    const answer = checkedAnswer(await work.apiClient.lookupGenerationV2Request(id), id);
    if (!work.isWanted()) return undefined;
    const { recovery_state: state, task_id: taskId, query_path: queryPath } = answer;
    refuseUnless(state !== 'failed', 'the answer is not about the request');
    const reason = request.details?.[refusalReason];
    // What the service doesn't know may still arrive, and stays open; unless the service has refused it in so many words.
    if (state === 'rejected' || (state === 'not_found' && reason)) {
      const message = reason || '生成请求未受理';
      ledger.patch(id, {
        generationSubmissionState: 'rejected',
        status: '生成失败',
        progress: 100,
        chargedPoints: '0',
        message,
      });
      ledger.remove([id], 'server-rejected');
      work.showFor(id, message, true);
    }
    return state === 'accepted' ? ledger.patch(id, foundTask(taskId, queryPath)) : undefined;
  }

  async function query(request: PendingImageRequest, taskId: string): Promise<void> {
    if (!acquireBatchPollTask(taskId)) return;
    try {
      const reply = await work.apiClient.queryTask(taskId, 'v2', 'image_gpt_2_5');
      if (!work.isWanted()) return;
      const task = assertGenerationV2Task(reply, taskId, 'image_gpt_2_5');
      refuseUnless([undefined, request.id].includes(task.client_request_id), 'the reply is about another request');
      if (!task.terminal) return;
      await accepted.follow(request, task);
      if (!ledger.find(request.id)) return;
      const count = (failedSaves.get(request.id)?.count ?? 0) + 1;
      failedSaves.set(request.id, { count, nextAt: work.clock.now() + requeryDelayMs(count, 0) });
    } finally {
      releaseBatchPollTask(taskId);
    }
  }

  return { recoverAll };
}

function foundTask(taskId: unknown, queryPath: unknown): Partial<PendingImageRequest> {
  refuseUnless(typeof taskId === 'string' && isPathOf(taskId, queryPath), 'the answer names no task');
  return { taskId, generationQueryPath: queryPath, status: '正在恢复连接', message: '正在恢复连接' };
}
