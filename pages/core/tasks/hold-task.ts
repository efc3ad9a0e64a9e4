import { type Clock, pageClock } from './clock.ts';
import { acquireBatchPollTask, releaseBatchPollTask } from './poll-claims.ts';

const nextTryMs = 3_000;

/**
 * Follows and saves a task while no other loop does. Where another one has it, this one asks again; when the task is
 * settled by then, nothing is left to do.
 */
export async function holdTask(
  taskId: string,
  isSettled: () => boolean,
  work: () => Promise<void>,
  clock: Clock = pageClock,
): Promise<void> {
  while (!acquireBatchPollTask(taskId)) {
    await clock.pause(nextTryMs);
    if (isSettled()) return;
  }
  try {
    await work();
  } finally {
    releaseBatchPollTask(taskId);
  }
}
