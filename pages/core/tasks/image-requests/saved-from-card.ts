import { isAt } from '../../base/task-states.ts';
import type { PendingImageRequest } from './pending-request.ts';
import type { WorkflowRun } from './workflow-run.ts';

/**
 * While the program tries to save pictures, or has failed to, the seller may have saved them from their card. Such requests
 * are done and leave their ledger; gives the others.
 */
export function withoutSaved(run: WorkflowRun, requests: readonly PendingImageRequest[]): PendingImageRequest[] {
  return requests.filter((request) => {
    if (!request.taskId || !isAt(request, 'made', 'unsaved')) return true;
    const task = run.tasks.loadGenerationTasks().find(({ id }) => id === request.id);
    if (task?.taskId !== request.taskId || !isAt(task, 'saved', 'partly')) return true;
    const { account, businessMode, pendingWorkflow, ledger } = run;
    ledger.mergeImageRecoveryRecords(businessMode, [{ ...request, status: task.status }], account, pendingWorkflow);
    ledger.removeImageRecoveryRecords(businessMode, [request.id], 'terminal-recorded', account, pendingWorkflow);
    return false;
  });
}
