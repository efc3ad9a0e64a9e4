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
