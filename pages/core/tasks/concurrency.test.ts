/*
 * Checks the limited job runner with short real timers and plain arrays that note what started and
 * what finished. The four tests cover the order of results under a limit, the first failure, work
 * that stops being wanted, and limits that are refused.
 */
import { expect, test } from 'vitest';
import { runWithConcurrency } from './concurrency.ts';

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

test('results keep the order of the list, and no more jobs run at once than allowed', async () => {
  let running = 0;
  let most = 0;
  const results = await runWithConcurrency(
    [5, 1, 3, 0, 2],
    async (ms, index) => {
      running += 1;
      most = Math.max(most, running);
      await pause(ms);
      running -= 1;
      return `${index}:${ms}`;
    },
    { concurrency: 2 },
  );
  // The jobs wait for different times, so they end in another order than they began; each result
  // still lands at its item's index.
  expect(results).toEqual(['0:5', '1:1', '2:3', '3:0', '4:2']);
  expect(most).toBe(2);
  // An empty list starts no worker, so the call gives an empty array at once.
  expect(await runWithConcurrency([], async () => 1)).toEqual([]);
});

test('after a failure nothing new starts, what runs may finish, and the first error is told', async () => {
  const started: number[] = [];
  const finished: number[] = [];
  const run = runWithConcurrency(
    [1, 2, 3, 4, 5],
    async (item) => {
      started.push(item);
      if (item === 2) throw new Error('second');
      await pause(5);
      finished.push(item);
      throw new Error('late');
    },
    { concurrency: 2 },
  );
  await expect(run).rejects.toThrow('second');
  // Item 2 fails while item 1 is still pausing. Item 1 then finishes and throws 'late', which
  // comes second and is dropped; 3 to 5 never start.
  expect([started, finished]).toEqual([[1, 2], [1]]);
});

test('work that is no longer wanted stops before the next job', async () => {
  let wanted = true;
  const started: number[] = [];
  const assertCurrent = () => {
    if (!wanted) throw new Error('account changed');
  };
  const job = async (item: number) => {
    started.push(item);
    // Job 1 leaves the flag true and job 2 clears it, so the check right after job 2 throws and
    // item 3 is never taken.
    wanted = item < 2;
  };
  const run = runWithConcurrency([1, 2, 3], job, { concurrency: 1, assertCurrent });
  await expect(run).rejects.toThrow('account changed');
  expect(started).toEqual([1, 2]);
});

test.each([0, 1.5, Number.NaN])('a limit of %s is refused before any job runs', async (concurrency) => {
  const started: number[] = [];
  const run = runWithConcurrency([1], async (item) => started.push(item), { concurrency });
  await expect(run).rejects.toThrow('Invalid task concurrency');
  expect(started).toEqual([]);
});
