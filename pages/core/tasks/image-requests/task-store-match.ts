import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { keptGenerationTasks } from '../store/task-records.ts';
import type { PendingImageRequest } from './pending-request.ts';
import { sameText } from './request-steps.ts';

const comparedFields = [
  'storageAccountScope',
  'taskId',
  'generationRoute',
  'generationQueryPath',
  'selectedClientModel',
  'status',
  'chargedPoints',
  'resultImages',
  'generationResultIndexes',
] as const satisfies (keyof StoredGenerationTask)[];

/**
 * A request may leave its ledger only when the seller's list of tasks shows the same outcome. A task that the list has no
 * place for, because of its age or because it is full, needs no match: it would never come to one.
 */
export function assertTaskStoreMatches(
  request: PendingImageRequest,
  tasks: readonly StoredGenerationTask[],
  now: number,
): void {
  const stored = tasks.find(({ id }) => id === request.id);
  const matches = stored
    ? comparedFields.every((field) => sameText(stored[field], request[field]))
    : !keptGenerationTasks([request, ...tasks], now).includes(request);
  refuseUnless(matches, '任务结果尚未完整写入历史，原结果已保留并将重试保存');
}
