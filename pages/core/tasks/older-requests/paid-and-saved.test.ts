/*
 * Takes each of eleven seeded sellers through eight lives in turn, then expects nothing lost, sent
 * again or denied.
 */
import { expect, test } from 'vitest';
import { unluckySeller } from './unlucky-seller.fixture.ts';

test.each([1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11])(
  'seller %i gets every picture that was paid for, and pays for it once',
  async (seed) => {
    const seller = unluckySeller(seed);
    for (let life = 0; life < 8; life += 1) await seller.live();
    expect(await seller.rest()).toEqual({ lost: [], sentAgain: [], denied: [] });
  },
);
