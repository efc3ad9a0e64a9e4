import type { PendingImageRequest } from './pending-request.ts';
import type { WorkflowRun } from './workflow-run.ts';

/**
 * Where saving has failed, the seller may have saved the pictures from their card meanwhile. Such requests are done and
 * leave their ledger; gives the others.
 */
export function withoutSaved(run: WorkflowRun, requests: readonly PendingImageRequest[]): PendingImageRequest[] {
  return requests.filter((request) => {
    if (!request.taskId || request.status !== '保存失败') return true;
    const task = run.tasks.loadGenerationTasks().find(({ id }) => id === request.id);
    if (task?.taskId !== request.taskId || task.status !== '已完成') return true;
    const { account, businessMode, pendingWorkflow, ledger } = run;
    ledger.mergeImageRecoveryRecords(businessMode, [{ ...request, status: task.status }], account, pendingWorkflow);
    ledger.removeImageRecoveryRecords(businessMode, [request.id], 'terminal-recorded', account, pendingWorkflow);
    return false;
  });
}
