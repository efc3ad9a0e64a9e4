import { isTaskDone } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import type { ImageRequestEvent, ImageRequestState } from '../../core/tasks/image-requests/request-events.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';
import { type BatchRows, type BuyerRowStatus, waiting } from './batch-rows.ts';

/**
 * - preparing: not sent, or refused for its price
 * - pending: the service works on it, or its photos are being saved
 * - blocked: nobody knows at the moment
 */
type RequestState = 'preparing' | 'pending' | 'blocked' | 'done';

const steps: Record<ImageRequestState, readonly [RequestState, BuyerRowStatus]> = {
  awaiting_confirmation: ['preparing', '提交中'],
  quote_changed: ['preparing', '等待恢复'],
  accepted: ['pending', '生成中'],
  result_ready: ['pending', '保存中'],
  unknown: ['blocked', '等待恢复'],
  query_paused: ['blocked', '等待恢复'],
  storage_blocked: ['blocked', '等待恢复'],
  rejected: ['done', '失败'],
  terminal_failed: ['done', '失败'],
};

/** What goes well needs no words of the service. */
const ownMessages: Partial<Record<ImageRequestState, string>> = {
  awaiting_confirmation: '',
  result_ready: '正在切图并保存',
};

const isSaved = (status = '') => status === '已完成' || status === '部分完成';

/** Keeps the rows in step with their requests. Requests may name rows that are gone with an earlier page. */
export function createBatchProgress(rows: BatchRows) {
  const requestStates = new Map<string, RequestState>();

  function take(task: StoredGenerationTask, state: RequestState, status: BuyerRowStatus, message: string): void {
    requestStates.set(task.id, state);
    rows.change(task.details?.buyerShowRowId ?? '', { requestId: task.id, status, message });
  }

  /** Never written down, or given up before it left. */
  const isGivenBack = (id: string, ledger: readonly PendingImageRequest[]): boolean =>
    requestStates.get(id) === 'preparing' && !ledger.some((request) => request.id === id);

  return {
    /** They are about to be written down. */
    begin(requests: readonly PendingImageRequest[]): void {
      for (const request of requests) take(request, 'preparing', '提交中', '');
    },

    onEvent({ task, state, message }: ImageRequestEvent): void {
      const own = state === 'accepted' ? publicTaskCode(task.taskId) : ownMessages[state];
      take(task, ...steps[state], own ?? (message || task.message || '正在处理原任务'));
    },

    onPreview(task: StoredGenerationTask, images: readonly string[]): void {
      // Selected on the wall, and nothing was saved yet.
      if (images.length === 0) return;
      const message = task.message || '正在切图并保存';
      // A finished row speaks for itself, unless its picture came in another size than ordered.
      if (isSaved(task.status)) take(task, 'done', '已完成', task.details?.裁切提示 ?? '');
      else if (task.status === '保存失败') take(task, 'blocked', '等待恢复', message);
      else take(task, 'pending', '保存中', message);
    },

    /** Whether it comes to its end without anybody's help. */
    isUnderWay: (id: string): boolean => requestStates.get(id) === 'pending' || requestStates.get(id) === 'done',

    isGivenBack,

    /** Their rows can be ordered anew. */
    giveBack(ledger: readonly PendingImageRequest[], message: string): void {
      rows.changeWhere(({ requestId = '' }) => isGivenBack(requestId, ledger), waiting(message));
    },

    /** Its row can't go on by itself. */
    hold: ({ details }: PendingImageRequest, message: string): void =>
      rows.change(details?.buyerShowRowId ?? '', { status: '等待恢复', message }),

    /** The photos may have been saved from their card on another page. */
    followTasks(tasks: readonly StoredGenerationTask[]): void {
      const saved = new Set(tasks.filter(({ status = '' }) => isTaskDone(status)).map(({ id }) => id));
      const isMissed = (id = '') => saved.has(id) && requestStates.get(id) === 'blocked';
      rows.changeWhere(({ requestId }) => isMissed(requestId), { status: '已完成', message: '' });
    },
  };
}
