const defaultTaskConcurrency = 4;

interface ConcurrencyOptions {
  concurrency?: number;
  /** Throws once the work is no longer wanted; asked before and after every job. */
  assertCurrent?: () => void;
}

/**
 * Runs the jobs with a limit and gives their results in the order of the list. After the first failure no further job
 * starts; running ones may finish (they may have been paid for), and then the call fails with that first error.
 */
export async function runWithConcurrency<Item, Result>(
  items: readonly Item[],
  job: (item: Item, index: number) => Promise<Result>,
  { concurrency = defaultTaskConcurrency, assertCurrent }: ConcurrencyOptions = {},
): Promise<Result[]> {
  if (!Number.isSafeInteger(concurrency) || concurrency < 1) throw new Error('Invalid task concurrency');
  const results = new Array<Result>(items.length);
  let taken = 0;
  let failure: { error: unknown } | undefined;

  const work = async () => {
    while (!failure && taken < items.length) {
      try {
        assertCurrent?.();
        const index = taken++;
        results[index] = await job(items[index] as Item, index);
        assertCurrent?.();
      } catch (error) {
        failure ??= { error };
      }
    }
  };

  await Promise.all(Array.from({ length: Math.min(concurrency, items.length) }, work));
  if (failure) throw failure.error;
  return results;
}

/** Runs the jobs with a limit and tells how each ended, in the order of the list. A failure stops none of the others. */
export async function settleWithConcurrency<Item, Result>(
  items: readonly Item[],
  limit: number,
  job: (item: Item, index: number) => Promise<Result>,
): Promise<PromiseSettledResult<Result>[]> {
  if (!Number.isSafeInteger(limit) || limit < 1) throw new Error('Concurrency limit must be a positive safe integer');
  const settle = async (item: Item, index: number): Promise<PromiseSettledResult<Result>> => {
    try {
      return { status: 'fulfilled', value: await job(item, index) };
    } catch (reason) {
      return { status: 'rejected', reason };
    }
  };
  return runWithConcurrency(items, settle, { concurrency: limit });
}
