import { isPaused, longestPause } from '../clock.ts';

interface Entry {
  startedAt: number;
  /** Tries begun. */
  attempts: number;
  /** Failed tries in a row. */
  failures: number;
  nextAt: number;
}

const longWaitMs = 900_000;

/** Spaces out the queries of each lost task: the more often they fail, and the longer it takes, the rarer they get. */
export function createRecoveryPollThrottle(now: () => number = Date.now, tryLimit = 90) {
  const entries = new Map<string, Entry>();
  const paused = (taskId: string) => isPaused(entries.get(taskId)?.nextAt ?? 0, now());

  function pauseAfter({ failures, attempts, startedAt }: Entry): number {
    if (failures >= 4) return Math.min(longestPause, 30_000 * 2 ** Math.min(4, failures - 4));
    return attempts >= tryLimit || now() - startedAt >= longWaitMs ? 60_000 : 0;
  }

  return {
    paused,

    /** False: it is too early. `startedAt` counts for a task that is new here. */
    begin(taskId: string, startedAt = 0, reset = false): boolean {
      if (reset) entries.delete(taskId);
      if (paused(taskId)) return false;
      const first = startedAt > 0 && !reset ? startedAt : now();
      const entry = entries.get(taskId) ?? { startedAt: first, attempts: 0, failures: 0, nextAt: 0 };
      entries.set(taskId, { ...entry, attempts: entry.attempts + 1 });
      return true;
    },

    finish(taskId: string, hasFailed: boolean): void {
      const entry = entries.get(taskId);
      if (!entry) return;
      entry.failures = hasFailed ? entry.failures + 1 : 0;
      entry.nextAt = now() + pauseAfter(entry);
    },

    clear: () => entries.clear(),
  };
}
