import { setTimeout as pause } from 'node:timers/promises';
import { PublicHttpPolicyError } from './policy-error.ts';

/** Deadlines are moments of `performance.now()`, which a corrected system clock doesn't move. */
export const deadlineIn = (ms: number): number => performance.now() + ms;

export const remainingDeadlineMs = (deadline: number): number => Math.max(0, deadline - performance.now());

const cancellationReason = (signal: AbortSignal): Error =>
  signal.reason instanceof Error ? signal.reason : new Error('资源下载已取消');

export function throwIfCancelled(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw cancellationReason(signal);
}

/** Calls `stop` with the reason when the signal fires; the returned function releases the listener. */
export function onCancelled(signal: AbortSignal | undefined, stop: (reason: Error) => void): () => void {
  if (!signal) return () => {};
  const listener = () => stop(cancellationReason(signal));
  signal.addEventListener('abort', listener, { once: true });
  return () => signal.removeEventListener('abort', listener);
}

/** Ends with the work, the deadline or the cancellation, whichever comes first. The work is told to stop by its signal. */
export async function withinDownloadDeadline<T>(
  deadline: number,
  signal: AbortSignal | undefined,
  work: (stop: AbortSignal) => Promise<T>,
): Promise<T> {
  throwIfCancelled(signal);
  const timeLeft = remainingDeadlineMs(deadline);
  const timeout = new PublicHttpPolicyError('图片下载超时，请稍后重试');
  if (timeLeft === 0) throw timeout;

  const ended = new AbortController();
  const timer = setTimeout(() => ended.abort(timeout), timeLeft);
  const release = onCancelled(signal, (reason) => ended.abort(reason));
  try {
    return await new Promise((resolve, reject) => {
      ended.signal.addEventListener('abort', () => reject(ended.signal.reason));
      work(ended.signal).then(resolve, reject);
    });
  } finally {
    clearTimeout(timer);
    release();
  }
}

/** The longer, the more attempts have failed, but never past the deadline. */
export async function pauseBeforeRetry(failedAttempts: number, deadline: number, signal?: AbortSignal): Promise<void> {
  const rest = Math.min(500 * failedAttempts, remainingDeadlineMs(deadline));
  await withinDownloadDeadline(deadline, signal, (stop) => pause(rest, undefined, { signal: stop }));
}
