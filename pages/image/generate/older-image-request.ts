import type { Fields } from '../../core/base/read-first.ts';
import { taskStatusFromResponse } from '../../core/base/task-replies.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { errorStatusOf } from '../../core/tasks/image-requests/request-messages.ts';
import { type OlderRequest, pointsOfReply, type SubmittedRequest } from '../../core/tasks/older-request-run.ts';
import { publicGenerationProgressDetail, statusProgress } from '../../core/tasks/progress-texts.ts';
import { publicTaskCode, publicTaskStatus } from '../../core/tasks/public-texts.ts';
import { isTaskRunning } from '../../core/tasks/store/task-records.ts';
import type { ImageWorkBase } from './image-work-base.ts';

type SharedSteps = Pick<OlderRequest, 'id' | 'send' | 'onLeaving' | 'onProgress' | 'onTransientError' | 'isSettled'>;

/**
 * The steps that every request of the older route has in common: its task holds the body before it leaves, so that a
 * request whose reply is lost can be looked up, and says how far the service is.
 */
export function olderImageRequest(work: ImageWorkBase, id: string, body: Fields, unstableText: string): SharedSteps {
  const { tasks } = work;
  return {
    id,
    send: (onBody) => work.apiClient.submitGeneration(body, onBody),

    onLeaving() {
      const regenerateRequest = { submitMethod: 'generation', payload: body } as const;
      const isWritten = tasks.patchGenerationTask(id, { regenerateRequest, generationSubmissionState: 'unknown' });
      const isStored = isWritten && work.storedTask(id)?.regenerateRequest !== undefined;
      refuseUnless(isStored, '本地任务记录未能保存，本次未提交；请检查本地存储空间后重试');
    },

    onProgress(reply, attempt) {
      const status = taskStatusFromResponse(reply);
      tasks.patchGenerationTask(id, {
        status: publicTaskStatus(status),
        progress: statusProgress(status, Math.min(90, 55 + 2 * attempt)),
        ...knownPoints(reply),
        message: publicGenerationProgressDetail(reply, attempt, 'image'),
      });
    },

    onTransientError(errorsInRow, mostErrors) {
      const message = `${unstableText}，正在重试（${errorsInRow}/${mostErrors}）`;
      tasks.patchGenerationTask(id, { status: '生成中', progress: 55, message });
      work.showFor(id, message);
    },

    isSettled() {
      const task = work.storedTask(id);
      return !task || !isTaskRunning(task);
    },
  };
}

/** Neither a request that never left nor one that the service refused costs anything. */
export function pointsOfFailure(error: unknown): { chargedPoints?: string } {
  return errorStatusOf(error) < 500 ? { chargedPoints: '0' } : {};
}

/** Without those that the reply leaves out: what is known of the cost stays. */
export function knownPoints(reply: unknown) {
  const { estimatedPoints, chargedPoints } = pointsOfReply(reply);
  return { ...(estimatedPoints && { estimatedPoints }), ...(chargedPoints && { chargedPoints }) };
}

export const waitingText = (taskId: string) => `${publicTaskCode(taskId)}，正在等待生成`;

/** A task that the service has taken. One without a number can only be found again by its request. */
export function acceptedChanges({ taskId, estimatedPoints, chargedPoints }: SubmittedRequest) {
  return {
    taskId: taskId || undefined,
    status: taskId ? '生成中' : '已提交',
    progress: taskId ? 55 : 45,
    estimatedPoints,
    chargedPoints,
    message: taskId ? waitingText(taskId) : '服务端已接收任务',
    generationSubmissionState: taskId ? undefined : ('unknown' as const),
  };
}
