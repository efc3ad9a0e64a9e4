import { createRecoveryPollThrottle } from '../../core/tasks/older-requests/poll-throttle.ts';
import type { OutfitLegacyRun } from './run.ts';

const firstPauseMs = 3_000;
export const longPauseMs = 60_000;
const longestPauseMs = 300_000;
/** A batch of a hundred pictures may take hours. */
const tryLimit = 300;

/** When each request is asked about next. A request has one timer at most, and a waiting one is never shortened. */
export function createRetryTimers(run: OutfitLegacyRun, follow: (id: string) => Promise<void>) {
  const timers = new Map<string, symbol>();
  const failuresInRow = new Map<string, number>();
  const throttle = createRecoveryPollThrottle(run.clock.now, tryLimit);

  function schedule(id: string, pauseMs = firstPauseMs): void {
    if (!run.isCurrent() || timers.has(id)) return;
    const timer = Symbol(id);
    timers.set(id, timer);
    void run.clock.pause(pauseMs).then(async () => {
      if (timers.get(id) !== timer) return;
      timers.delete(id);
      if (!run.isCurrent()) return;
      await follow(id).catch(() => {
        if (!run.isCurrent()) return;
        run.tellTrouble(id, '原任务暂时无法查询，系统会继续尝试', true);
        backOff(id);
      });
    });
  }

  /** Waits twice as long after each failure in a row. */
  function backOff(id: string, leastMs = 0): void {
    const failures = (failuresInRow.get(id) ?? 0) + 1;
    failuresInRow.set(id, failures);
    const pauseMs = Math.min(firstPauseMs * 2 ** Math.min(failures - 1, 7), longestPauseMs);
    schedule(id, Math.max(leastMs, pauseMs));
  }

  return {
    throttle,
    schedule,
    backOff,

    succeeded(id: string): void {
      failuresInRow.delete(id);
      run.troubleIsOver(id);
    },
    end: () => timers.clear(),
  };
}

export type RetryTimers = ReturnType<typeof createRetryTimers>;
