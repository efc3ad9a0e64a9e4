/** Waits for the work until the signal fires, and fails then with the signal's reason. */
function untilAborted<T>(signal: AbortSignal, work: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason);
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop);
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}

interface RaceLimits {
  /** The caller's cancellation. */
  signal?: AbortSignal | undefined;
  /** Absent, 0 or less: no limit. */
  timeoutMs?: number | undefined;
  /** The error of a cancelled race. */
  aborted?: () => unknown;
  /** The error of a race that ran out of time. */
  timedOut?: () => unknown;
}

/**
 * Runs work that ends at once when the caller cancels or the time is up. The work gets a signal that fires in both
 * cases; what it still answers afterwards is dropped, a late failure included.
 */
export async function race<T>(limits: RaceLimits, run: (signal: AbortSignal) => Promise<T>): Promise<T> {
  if (limits.signal?.aborted) throw limits.aborted?.();
  const ended = new AbortController();
  const cancel = () => ended.abort(limits.aborted?.());
  limits.signal?.addEventListener('abort', cancel);
  const timer =
    limits.timeoutMs && limits.timeoutMs > 0
      ? setTimeout(() => ended.abort(limits.timedOut?.()), limits.timeoutMs)
      : undefined;
  try {
    return await untilAborted(ended.signal, run(ended.signal));
  } finally {
    clearTimeout(timer);
    limits.signal?.removeEventListener('abort', cancel);
  }
}
