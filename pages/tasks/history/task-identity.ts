/*
 * Ties a task from the service's list to the records kept on this computer. First `identityOf`
 * takes request id, task id, model and query path from the listed item, or refuses. Then
 * `matchingV2TaskRecords` looks for stored tasks with that identity and demands that each one
 * found agrees with it in full.
 */
import { Refusal } from '../../core/base/refusal.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { GenerationV2Model } from '../../core/contracts/generation-v2/models.ts';
import { generationV2QueryPath } from '../../core/contracts/generation-v2/task-reply.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { taskModelFromRecord, taskQueryRouteFromRecord } from '../../core/tasks/task-route.ts';
import type { HistoryWork } from './history-work.ts';
import type { ListedTask } from './listed-task.ts';

/** What makes a listed task one and the same as a stored one. */
export interface TaskIdentity {
  clientRequestId: string;
  taskId: string;
  model: GenerationV2Model;
  queryPath: string;
}

export function identityOf({ item, taskId }: ListedTask): TaskIdentity {
  const { model_id, model: otherName, client_request_id: clientRequestId } = item;
  const model = taskModelFromRecord({ model_id, model: otherName });
  const queryPath = generationV2QueryPath(taskId);
  // A missing name passes, but two names that differ don't. The query path must be exactly the one
  // built from the task id, so an item without it is refused. The request id goes on untrimmed,
  // and blanks count towards its 120 characters.
  if (
    !model ||
    ![model_id, otherName].every((name) => !name || name === model) ||
    typeof clientRequestId !== 'string' ||
    clientRequestId.trim() === '' ||
    clientRequestId.length > 120 ||
    item.query_path !== queryPath
  ) {
    throw new Refusal('专用历史记录缺少完整模型或原请求身份，请保留记录并从原工作流恢复');
  }
  return { clientRequestId, taskId, model, queryPath };
}

/** The records of this computer about the task. One that says something else about it stops everything. */
export function matchingV2TaskRecords(identity: TaskIdentity, { account }: HistoryWork): StoredGenerationTask[] {
  const { clientRequestId, taskId, model, queryPath } = identity;
  // Either id is enough to be picked, so that a record matching by half is found and then refused
  // instead of overlooked. One with the right request id but another task id is such a case.
  const records = loadGenerationTasks().filter(
    (task) => task.id === clientRequestId || (task.taskId === taskId && task.generationRoute === 'v2'),
  );
  const isSame = (task: StoredGenerationTask) => {
    const { storageAccountScope: scope, generationTerminalReceipt: receipt, regenerateRequest } = task;
    const requestId = regenerateRequest?.payload.client_request_id;
    // Scope, stored request and receipt may be absent, but what is there must agree. The receipt's
    // model stands in only where the record yields none.
    return (
      task.id === clientRequestId &&
      task.taskId === taskId &&
      taskQueryRouteFromRecord(taskId, task) === 'v2' &&
      (taskModelFromRecord(task) ?? receipt?.model_id) === model &&
      (!scope || scope === account.accountScope) &&
      (!requestId || requestId === clientRequestId) &&
      (!receipt ||
        (receipt.client_request_id === clientRequestId &&
          receipt.model_id === model &&
          receipt.task_id === taskId &&
          receipt.query_path === queryPath))
    );
  };
  // With no records this passes, and the caller gets an empty list.
  refuseUnless(records.every(isSame), '任务记录信息不一致，请保留记录并联系支持');
  return records;
}
