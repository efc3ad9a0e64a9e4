import { errorMessage } from '../../core/base/error-message.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { isTaskQueryRecoveryError, TaskQueryRecoveryError } from '../../core/base/request-errors.ts';
import { isTaskFailed } from '../../core/base/status-words.ts';
import { taskStatusFromResponse } from '../../core/base/task-replies.ts';
import { generationV2ErrorCode } from '../../core/contracts/generation-v2/error-code.ts';
import { assertGenerationV2Task, type GenerationV2TaskReply } from '../../core/contracts/generation-v2/task-reply.ts';
import { holdTask } from '../../core/tasks/hold-task.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { assertTaskStoreMatches } from '../../core/tasks/image-requests/task-store-match.ts';
import { pointsOfReply } from '../../core/tasks/older-request-run.ts';
import { imageTaskPollOptions, pollTaskStatus } from '../../core/tasks/poll-task.ts';
import { publicGenerationProgressDetail } from '../../core/tasks/progress-texts.ts';
import { publicTaskCode, publicTaskFailureMessage, publicTaskStatus } from '../../core/tasks/public-texts.ts';
import type { ImageWorkBase } from './image-work-base.ts';
import type { LedgerRecords } from './ledger-records.ts';
import { resultImageUrls } from './result-addresses.ts';
import type { ResultSaver } from './save-results.ts';

const model = 'image_gpt_2_5';

/** Requests of the 3.5 model that the service has taken, on their way to the seller's folder. */
export function createAcceptedRequests(work: ImageWorkBase, ledger: LedgerRecords, { saveImageResults }: ResultSaver) {
  /** By request: the reply of an accepted task that could not be written down yet. */
  const keptReplies = new Map<string, unknown>();
  const followed = new Set<string>();

  /** Writes an accepted task down and reads it back. False: that failed, and the reply is kept for the next try. */
  function record(id: string, task: GenerationV2TaskReply): boolean {
    keptReplies.set(id, task);
    try {
      const recorded = ledger.patch(id, {
        taskId: task.task_id,
        generationQueryPath: task.query_path,
        status: '生成中',
        progress: 55,
        chargedPoints: pointsOfReply(task).chargedPoints,
        message: `${publicTaskCode(task.task_id)}，正在等待生成`,
      });
      if (!isShown(recorded)) return false;
    } catch {
      return false;
    }
    keptReplies.delete(id);
    return true;
  }

  /** Whether the list that the seller sees says the same as the ledger. */
  function isShown(request: PendingImageRequest): boolean {
    try {
      assertTaskStoreMatches(request, work.tasks.loadGenerationTasks(), work.clock.now());
      return true;
    } catch {
      return false;
    }
  }

  /** Brings an accepted task to its end. Never fails: what can't be finished now is taken up again later. */
  async function follow(request: PendingImageRequest, task: GenerationV2TaskReply): Promise<void> {
    const { id } = request;
    const { task_id: taskId } = task;
    let { chargedPoints } = pointsOfReply(task);
    const readPoints = (reply: unknown) => {
      chargedPoints = pointsOfReply(reply).chargedPoints || chargedPoints;
    };
    const onProgress = (reply: unknown, attempt: number) => {
      readPoints(reply);
      work.tasks.patchGenerationTask(id, {
        status: publicTaskStatus(taskStatusFromResponse(reply)),
        progress: Math.min(90, 55 + 2 * attempt),
        chargedPoints,
        message: publicGenerationProgressDetail(reply, attempt, 'image'),
      });
    };
    try {
      const options = imageTaskPollOptions({ generationRoute: 'v2', generationModel: model });
      const last = task.terminal ? task : await pollTaskStatus(work.apiClient, taskId, onProgress, options, work.clock);
      if (!work.isWanted()) return;
      readPoints(last);
      work.announceQuotaChange();
      if (isTaskFailed(taskStatusFromResponse(last))) {
        const message = publicTaskFailureMessage(last);
        const failed = ledger.patch(id, { status: '生成失败', progress: 100, chargedPoints, message });
        work.showFor(id, message, true);
        if (isShown(failed)) ledger.remove([id], 'terminal-recorded');
        return;
      }
      const [image] = resultImageUrls(last, referencesOf(request.regenerateRequest.payload));
      if (!image) throw new TaskQueryRecoveryError(taskId, '结果同步中');
      ledger.patch(id, { chargedPoints });
      const sources = [{ taskId, resultIndex: 0 }];
      await saveImageResults({ images: [image], id, taskId, reply: last, chargedPoints, sources, request });
    } catch (error) {
      if (work.isWanted()) noteInterruption(id, chargedPoints, error);
    }
  }

  function noteInterruption(id: string, chargedPoints: string, error: unknown): void {
    const code = generationV2ErrorCode(error);
    const isUnverified = code === 'TASK_PROTOCOL_UNVERIFIED';
    const isOpen = isUnverified || isTaskQueryRecoveryError(error);
    const message = isUnverified ? '任务状态异常，请联系支持' : errorMessage(error, '正在恢复连接');
    try {
      const details = isUnverified && { ...ledger.find(id)?.details, generationProtocolError: code };
      ledger.patch(id, {
        status: isOpen ? '等待恢复' : '生成失败',
        progress: isOpen ? 55 : 100,
        chargedPoints,
        message,
        ...(details && { details }),
      });
      work.showFor(id, message, !isOpen);
    } catch (blocked) {
      work.showFor(id, errorMessage(blocked, '正在恢复连接'));
    }
  }

  return {
    follow,
    keptReply: (id: string) => keptReplies.get(id),
    isFollowed: (id: string) => followed.has(id),

    /**
     * Takes over a request that was just accepted. False: it could not be written down. Throws for a reply that isn't about
     * the request.
     */
    take(request: PendingImageRequest, reply: unknown): boolean {
      const { id } = request;
      const task = assertGenerationV2Task(reply, undefined, model, id);
      if (!record(id, task)) return false;
      followed.add(id);
      const isSettled = () => !ledger.find(id);
      const finish = () => follow(request, task);
      void holdTask(task.task_id, isSettled, finish, work.clock).finally(() => followed.delete(id));
      return true;
    },
  };
}

export type AcceptedRequests = ReturnType<typeof createAcceptedRequests>;

/** The reference images of a body: a reply may name them again beside its results. */
function referencesOf({ image_refs: references }: Fields): string[] {
  return Array.isArray(references) ? references.flatMap(({ url }) => (typeof url === 'string' ? url : [])) : [];
}
