export const activeBatchPollTaskIds = new Set<string>();

/** By task: who waits for it, in the order in which they came. */
const waiting = new Map<string, (() => void)[]>();

/** False: another loop follows this task already, so the caller must not. Whoever gets true releases it at the end. */
export function acquireBatchPollTask(taskId: string): boolean {
  if (!taskId || activeBatchPollTaskIds.has(taskId)) return false;
  activeBatchPollTaskIds.add(taskId);
  return true;
}

/** For loops, which give way to each other. False: another one follows this task, and the work wasn't begun. */
export async function unlessClaimed(taskId: string, work: () => Promise<unknown>): Promise<boolean> {
  if (!acquireBatchPollTask(taskId)) return false;
  await work().finally(() => releaseBatchPollTask(taskId));
  return true;
}

/** For work that waits instead: it begins once nobody else follows the task, and keeps the others away until its end. */
export async function whileClaimed<Result>(taskId: string, work: () => Promise<Result>): Promise<Result> {
  if (taskId && !acquireBatchPollTask(taskId)) {
    await new Promise<void>((go) => waiting.set(taskId, [...(waiting.get(taskId) ?? []), go]));
  }
  try {
    return await work();
  } finally {
    releaseBatchPollTask(taskId);
  }
}

export function releaseBatchPollTask(taskId: string): void {
  const [next, ...others] = waiting.get(taskId) ?? [];
  if (others.length > 0) waiting.set(taskId, others);
  else waiting.delete(taskId);
  // The task passes from hand to hand: a loop that comes in between gets nothing.
  if (next) next();
  else activeBatchPollTaskIds.delete(taskId);
}
