import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { keptGenerationTasks } from '../store/task-records.ts';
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

/** Whether the fields have the same content, lists and records included. */
export function haveSameFields<Record extends object>(
  one: Record,
  other: Record,
  fields: readonly (keyof Record)[],
): boolean {
  return fields.every((field) => sameText(one[field], other[field]));
}

/**
 * A request may leave its ledger only when the seller's list of tasks shows the same outcome. A task that the list has no
 * place for, because of its age or because it is full, needs no match: it would never come to one.
 */
export function isInTaskList(
  request: StoredGenerationTask,
  tasks: readonly StoredGenerationTask[],
  now: number,
): boolean {
  const stored = tasks.find(({ id }) => id === request.id);
  return stored
    ? haveSameFields<StoredGenerationTask>(stored, request, comparedFields)
    : !keptGenerationTasks([request, ...tasks], now).includes(request);
}
