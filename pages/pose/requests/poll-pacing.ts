import { longestPause } from '../../core/tasks/clock.ts';

/** When a task is asked about next. */
export interface PollPacing {
  attempts: number;
  /** In a row. */
  failures: number;
  nextAt: number;
}

export const newPollPacing = (): PollPacing => ({ attempts: 0, failures: 0, nextAt: 0 });

/** Half an hour of questions. */
const manyAttempts = 360;

/** After many tries a task is asked about once a minute, and ever more rarely while questions fail. */
export function afterQuery({ attempts, failures }: PollPacing, hasFailed: boolean, now: number): PollPacing {
  const tried = attempts + 1;
  if (!hasFailed) return { attempts: tried, failures: 0, nextAt: now + (tried >= manyAttempts ? 60_000 : 0) };
  const inRow = failures + 1;
  return { attempts: tried, failures: inRow, nextAt: now + Math.min(longestPause, 5000 * 2 ** Math.min(6, inRow)) };
}
