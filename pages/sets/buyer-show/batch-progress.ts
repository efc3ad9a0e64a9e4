import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { taskStateOf } from '../../core/base/task-states.ts';
import type { Clock } from '../../core/tasks/clock.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import type { ImageRequestEvent, ImageRequestState } from '../../core/tasks/image-requests/request-events.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';
import { isLostForLong } from '../../core/tasks/repeated-order.ts';
import { type BatchRows, type RowChanges, waiting } from './batch-rows.ts';

/** States in which only the next answer of the service shows how it goes on. */
const interruptions: readonly ImageRequestState[] = ['unknown', 'query_paused', 'storage_blocked'];

/** What a row says of its request, whoever has taken that so far. What goes well needs no words of the service. */
function rowOfRecord(task: StoredGenerationTask): RowChanges {
  const { message = '', taskId, details } = task;
  switch (taskStateOf(task)) {
    case 'open':
      return taskId ? { status: '生成中', message: publicTaskCode(taskId) } : { status: '提交中', message: '' };
    case 'made':
      return { status: '保存中', message: '正在切图并保存' };
    case 'saved':
    case 'partly':
      // Its picture may have come in another size than ordered.
      return { status: '已完成', message: details?.裁切提示 ?? '' };
    case 'failed':
      return { status: '失败', message };
    case 'cancelled':
      return waiting('已取消未提交请求');
    case 'waiting':
      return { status: '等待继续生成', message: message || '尚未提交，可继续生成' };
    case 'unsaved':
      return { status: '等待恢复', message: message || '原结果需要重新保存' };
    case 'lost':
      return { status: '等待恢复', message: message || '正在处理原任务' };
  }
}

/** Keeps the rows in step with the records of their requests. Requests may name rows that are gone with an earlier page. */
export function createBatchProgress(rows: BatchRows, { now }: Pick<Clock, 'now'>) {
  /** By request: why nobody can say at the moment how far it is. */
  const interrupted = new Map<string, string>();

  function stateOf(task: StoredGenerationTask): RowChanges {
    const state = rowOfRecord(task);
    const isOpen = ['提交中', '生成中', '等待恢复'].includes(state.status ?? '');
    // The request may still turn up, so the row itself is never ordered anew.
    const isLost = isOpen && isLostForLong(task, now());
    const message = isLost ? '重新上传这张商品图可再次提交，会重新扣点' : interrupted.get(task.id);
    return message && isOpen ? { status: '等待恢复', message } : state;
  }

  function follow(tasks: readonly StoredGenerationTask[]): void {
    const records = new Map(tasks.map((task) => [task.id, task]));
    rows.changeEach(({ requestId = '' }) => {
      const record = records.get(requestId);
      return record && stateOf(record);
    });
  }

  return {
    follow,

    /** They are about to be written down. */
    begin(requests: readonly PendingImageRequest[]): void {
      for (const { id, details } of requests) {
        rows.change(details?.buyerShowRowId ?? '', { requestId: id, status: '提交中', message: '' });
      }
    },

    onEvent({ task, state, message = '' }: ImageRequestEvent): void {
      if (interruptions.includes(state)) interrupted.set(task.id, message || task.message || '');
      else interrupted.delete(task.id);
      follow([task]);
    },

    /** Whether it comes to its end without anybody's help. */
    isUnderWay: (request: PendingImageRequest): boolean => ['生成中', '保存中'].includes(stateOf(request).status ?? ''),

    /** Rows whose requests were never written down can be ordered anew. */
    giveBack: (isGivenBack: (requestId: string) => boolean): void =>
      rows.changeEach(({ status, requestId = '' }) =>
        status === '提交中' && isGivenBack(requestId) ? waiting('本批尚未提交，请处理提示后重试') : undefined,
      ),
  };
}
