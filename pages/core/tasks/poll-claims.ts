export const activeBatchPollTaskIds = new Set<string>();

/** False: another loop follows this task already, so the caller must not. Whoever gets true releases it at the end. */
export function acquireBatchPollTask(taskId: string): boolean {
  if (!taskId || activeBatchPollTaskIds.has(taskId)) return false;
  activeBatchPollTaskIds.add(taskId);
  return true;
}

export function releaseBatchPollTask(taskId: string): void {
  activeBatchPollTaskIds.delete(taskId);
}
