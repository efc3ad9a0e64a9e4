interface RetryRules {
  attempts: number;
  /** Milliseconds before the next attempt, after the given number of failures. */
  pauseMs: (failures: number) => number;
  /** True for a failure that another attempt can't mend: it is passed on at once. */
  stop?: (error: unknown) => boolean;
}

/** Repeats an attempt until it succeeds; the last failure is passed on. Never for a request that costs points. */
export async function retry<T>({ attempts, pauseMs, stop }: RetryRules, attempt: () => Promise<T>): Promise<T> {
  for (let failures = 1; ; failures += 1) {
    try {
      return await attempt();
    } catch (error) {
      if (failures >= attempts || stop?.(error)) throw error;
    }
    await new Promise((resolve) => setTimeout(resolve, pauseMs(failures)));
  }
}
