/*
 * Checks the pauses of createRecoveryPollThrottle against clocks that the tests set themselves, so
 * nothing really waits.
 */
import { expect, test } from 'vitest';
import { createRecoveryPollThrottle } from './poll-throttle.ts';

/** How many seconds pass before each try when all of them end like this. */
function pausesOf(tries: number, hasFailed: boolean, tryLimit?: number): number[] {
  let now = 0;
  const throttle = createRecoveryPollThrottle(() => now, tryLimit);
  return Array.from({ length: tries }, () => {
    const since = now;
    // A begin that comes too early returns false before it counts a try, so asking every second
    // doesn't distort the result.
    while (!throttle.begin('t')) now += 1_000;
    throttle.finish('t', hasFailed);
    return (now - since) / 1_000;
  });
}

test('the more often a task fails, the rarer it is asked about', () => {
  // The fourth failure in a row brings the first pause, 30 s, which then doubles. The eighth would
  // bring 480 s and is cut to 300 s.
  expect(pausesOf(10, true)).toEqual([0, 0, 0, 0, 30, 60, 120, 240, 300, 300]);
});

test('after many tries, a task that only takes long is asked about once a minute', () => {
  expect(pausesOf(5, false, 3)).toEqual([0, 0, 0, 60, 60]);
});

test('after a quarter of an hour too', () => {
  const throttle = createRecoveryPollThrottle(() => 1_000_000);
  throttle.begin('t', 50_000);
  // 1_000_000 - 50_000 = 950_000 ms, which is over longWaitMs, so a single try is enough for the
  // pause of a minute.
  throttle.finish('t', false);
  expect(throttle.begin('t')).toBe(false);
  expect(throttle.begin('t', 0, true)).toBe(true);
});

test('a clock that was put back holds nothing up', () => {
  let now = 10_000_000;
  const throttle = createRecoveryPollThrottle(() => now, 1);
  throttle.begin('t');
  throttle.finish('t', false);
  expect(throttle.paused('t')).toBe(true);
  // The pause was to end at 10_060_000, which now lies 3_660_000 ms ahead, longer than any pause
  // set here.
  now -= 3_600_000;
  expect(throttle.begin('t')).toBe(true);
});
