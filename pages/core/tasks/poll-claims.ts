export const activeBatchPollTaskIds = new Set<string>();

/** By task: who waits for it, in the order in which they came. */
const waiting = new Map<string, (() => void)[]>();

/** False: another loop follows this task already, so the caller must not. Whoever gets true releases it at the end. */
export function acquireBatchPollTask(taskId: string): boolean {
  if (!taskId || activeBatchPollTaskIds.has(taskId)) return false;
  activeBatchPollTaskIds.add(taskId);
  return true;
}

/** For what the seller asked for: resolves once nobody else follows the task. The caller releases it at the end. */
export function waitForBatchPollTask(taskId: string): Promise<void> {
  return new Promise((resolve) => {
    if (!taskId || acquireBatchPollTask(taskId)) resolve();
    else waiting.set(taskId, [...(waiting.get(taskId) ?? []), resolve]);
  });
}

export function releaseBatchPollTask(taskId: string): void {
  const [next, ...others] = waiting.get(taskId) ?? [];
  if (others.length > 0) waiting.set(taskId, others);
  else waiting.delete(taskId);
  // The task passes from hand to hand: a loop that comes in between gets nothing.
  if (next) next();
  else activeBatchPollTaskIds.delete(taskId);
}
