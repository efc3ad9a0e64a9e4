/*
 * Checks `createTurns` with four works that end only when the test says so, which makes the order
 * of starting visible.
 */
import { expect, test } from 'vitest';
import { createTurns } from './turns.ts';

test('so many work at once, the others follow in order, and one that fails holds up nobody', async () => {
  const inTurn = createTurns(2);
  const begun: number[] = [];
  const ends: (() => void)[] = [];
  const works = [0, 1, 2, 3].map((number) =>
    inTurn(
      () =>
        new Promise<number>((resolve, reject) => {
          begun.push(number);
          ends.push(() => (number === 0 ? reject(new Error('broken')) : resolve(number)));
        }),
    ).catch(() => 'failed'),
  );
  // The first two begin without waiting; 2 and 3 start only as turns are passed on, the first by a
  // rejection.
  expect(begun).toEqual([0, 1]);
  for (const number of [0, 1, 2, 3]) {
    ends[number]?.();
    await works[number];
  }
  expect([begun, await Promise.all(works)]).toEqual([
    [0, 1, 2, 3],
    ['failed', 1, 2, 3],
  ]);
});
