import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import {
  mergeImageRecoveryRecords,
  readImageRecoveryLedger,
  removeImageRecoveryRecords,
} from '../../core/tasks/image-requests/ledger.ts';
import { pendingWorkflowOfTask } from '../../core/tasks/image-requests/ledger-pairs.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { patchGenerationTask } from '../../core/tasks/store/task-store.ts';
import { type HistoryWork, isListedAs } from './history-work.ts';

/** Takes the record of a paid image task from step to step; each is read back before the next one begins. */
export function recordWriter({ account, isCurrent }: HistoryWork, stored: StoredGenerationTask) {
  const { id, businessMode } = stored;
  const ledger = pendingWorkflowOfTask(stored);
  let changed: Partial<PendingImageRequest> = {};
  const task = (): StoredGenerationTask => ({ ...stored, ...changed });

  /** The request in its ledger; undefined once it has left it. */
  const openRequest = () =>
    ledger && readImageRecoveryLedger(businessMode, account, ledger).find((request) => request.id === id);

  function assertWanted(): void {
    const isWanted = isCurrent() && stored.storageAccountScope === account.accountScope;
    refuseUnless(isWanted, '账号或页面已切换，请在原账号恢复结果');
  }

  function write(changes: Partial<PendingImageRequest>): void {
    assertWanted();
    changed = { ...changed, ...changes };
    const request = openRequest();
    if (request) mergeImageRecoveryRecords(businessMode, [{ ...request, ...changed }], account, ledger);
    patchGenerationTask(id, changed);
    refuseUnless(isListedAs(task()), '历史结果尚未完整写入，请保留原请求后重试保存');
  }

  return {
    task,
    assertWanted,
    isOpen: () => openRequest() !== undefined,

    /** How it ended. */
    write,

    /**
     * What is known before that. Once the request has left its ledger, this is written with the outcome only: on a drive that
     * hangs there may be none, and nobody would take the record from this step to its end.
     */
    writeStep(changes: Partial<PendingImageRequest>): void {
      if (openRequest()) write(changes);
      else changed = { ...changed, ...changes };
    },

    /** Its results are recorded: nothing has to be looked up any more. */
    closeRequest(): void {
      if (!openRequest()) return;
      removeImageRecoveryRecords(businessMode, [id], 'terminal-recorded', account, ledger);
      // Its page hears of changes of the list only.
      patchGenerationTask(id, {});
    },
  };
}
