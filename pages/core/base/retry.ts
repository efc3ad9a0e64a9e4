import { untilAborted } from './race.ts';

export interface RetryRules {
  attempts: number;
  /** Milliseconds before the next attempt, after the given number of failures. */
  pauseMs?: (failures: number) => number;
  /** True for a failure that another attempt can't mend: it is passed on at once. */
  stop?: (error: unknown) => boolean;
  signal?: AbortSignal | undefined;
  pause?: (ms: number) => Promise<void>;
}

export const pauseFor = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/** Repeats an attempt until it succeeds; the last failure is passed on. Never for a request that costs points. */
export async function retry<T>(rules: RetryRules, attempt: (number: number) => Promise<T>): Promise<T> {
  const { pause = pauseFor, signal } = rules;
  for (let number = 1; ; number += 1) {
    signal?.throwIfAborted();
    try {
      return await attempt(number);
    } catch (error) {
      if (number >= rules.attempts || rules.stop?.(error)) throw error;
    }
    const ms = rules.pauseMs?.(number) ?? 0;
    if (ms > 0) await (signal ? untilAborted(signal, pause(ms)) : pause(ms));
  }
}
