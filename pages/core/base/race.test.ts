/*
 * Drives `race` into its failures: cancelled during the work, out of time, and cancelled
 * beforehand. Distinct error texts show which limit ended it.
 */
import { expect, it, vi } from 'vitest';
import { race } from './race.ts';

const limits = { aborted: () => new Error('cancelled'), timedOut: () => new Error('too late') };

it('ends at once when the caller cancels, and drops what the work still answers', async () => {
  const caller = new AbortController();
  // The promise's executor runs at once and puts the real reject here, so `fail` works from the
  // next statement on.
  let fail = (_: Error) => {};
  const work = new Promise<string>((_, reject) => {
    fail = reject;
  });
  const racing = race({ ...limits, signal: caller.signal }, () => work);
  caller.abort();
  await expect(racing).rejects.toThrow('cancelled');
  // `untilAborted` still handles the work's rejection, so this reaches a settled promise and
  // changes nothing.
  fail(new Error('late failure'));
  // The runner reports a rejection that nobody handles.
  await new Promise((resolve) => setTimeout(resolve));
});

it('ends when the time is up and tells the work', async () => {
  let told: unknown;
  // Never settles, so only the timer can end the race.
  const endless = (signal: AbortSignal) =>
    new Promise(() => signal.addEventListener('abort', () => (told = signal.reason)));
  await expect(race({ ...limits, timeoutMs: 5 }, endless)).rejects.toThrow('too late');
  expect(told).toEqual(new Error('too late'));
});

it('starts nothing for a caller who has cancelled already', async () => {
  const work = vi.fn();
  await expect(race({ ...limits, signal: AbortSignal.abort() }, work)).rejects.toThrow('cancelled');
  expect(work).not.toHaveBeenCalled();
});
