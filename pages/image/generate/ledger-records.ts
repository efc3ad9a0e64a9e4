import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { RemovalReason } from '../../core/tasks/image-requests/ledger.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { areStoredAsWritten } from '../../core/tasks/stored-as-written.ts';
import type { ImageWorkBase } from './image-work-base.ts';

/** The page's paid requests of the 3.5 model: in their ledger, and beside it in the list that the seller sees. */
export function createLedgerRecords({ account, businessMode, ledger, tasks, view, storedTask }: ImageWorkBase) {
  const publish = (pending: readonly PendingImageRequest[]) => view.setState({ pending });
  /** Throws where the ledger can't be read: then nothing new may start. */
  const read = () => ledger.readImageRecoveryLedger(businessMode, account);
  const find = (id: string) => read().find((request) => request.id === id);
  const merge = (requests: readonly PendingImageRequest[]) =>
    publish(ledger.mergeImageRecoveryRecords(businessMode, requests, account));
  const remove = (ids: readonly string[], reason: RemovalReason) =>
    publish(ledger.removeImageRecoveryRecords(businessMode, ids, reason, account));

  /** Takes over what the list says of a request, which leaves the ledger once its image is saved. */
  function takeOver(id: string, changes: Partial<PendingImageRequest>): void {
    const request = find(id);
    if (!request) return;
    merge([{ ...request, ...changes }]);
    const task = storedTask(id) ?? { ...request, ...changes };
    if (task.status === '已完成' && task.taskId === request.taskId) remove([id], 'terminal-recorded');
  }

  return {
    read,
    find,
    merge,
    remove,
    takeOver,

    /** Shows what is open. Images may have been saved from their cards meanwhile: those requests are done. */
    publish(): readonly PendingImageRequest[] {
      for (const { id, taskId } of read()) {
        const task = storedTask(id);
        if (taskId && task?.taskId === taskId && task.status === '已完成') takeOver(id, { status: task.status });
      }
      const open = read();
      publish(open);
      return open;
    },

    /** Changes a request in the ledger, and then where the seller sees it. */
    patch(id: string, changes: Partial<PendingImageRequest>): PendingImageRequest {
      const request = find(id);
      if (!request) throw new Error('图片原请求恢复记录不存在，请保留原任务并联系支持');
      const patched = { ...request, ...changes };
      merge([patched]);
      tasks.upsertGenerationTask(patched);
      return patched;
    },

    verify(requests: readonly PendingImageRequest[]): void {
      const written = requests.map(({ id, regenerateRequest: { payload } }) => ({ id, payload }));
      const areStored = areStoredAsWritten(read(), written, 'generation-v2', account.accountScope);
      refuseUnless(areStored, '本地任务记录无法完整保存，本次未提交；请检查本地存储后重试');
    },
  };
}

export type LedgerRecords = ReturnType<typeof createLedgerRecords>;

export const hasProtocolError = ({ details }: Pick<StoredGenerationTask, 'details'>): boolean =>
  Boolean(details?.generationProtocolError);

/** The detail that says why the service refused a request. */
export const refusalReason = '未受理原因';
