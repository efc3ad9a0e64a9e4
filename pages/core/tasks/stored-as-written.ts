import type { RegenerateRequest, StoredGenerationTask } from '../base/stored-generation-task.ts';

/** A request as it is about to be sent. */
export interface WrittenRequest {
  id: string;
  payload: RegenerateRequest['payload'];
}

/**
 * Whether a list that was read back holds every request exactly as it will be sent, for this account and one image each.
 * Only then may the requests leave.
 */
export function areStoredAsWritten(
  stored: readonly StoredGenerationTask[],
  requests: readonly WrittenRequest[],
  submitMethod: RegenerateRequest['submitMethod'],
  accountScope: string,
): boolean {
  const byId = new Map(stored.map((task) => [task.id, task]));
  return requests.every(({ id, payload }) => {
    const task = byId.get(id);
    return (
      task?.storageAccountScope === accountScope &&
      task.resultIndex === 0 &&
      task.regenerateRequest?.submitMethod === submitMethod &&
      JSON.stringify(task.regenerateRequest.payload) === JSON.stringify(payload)
    );
  });
}
