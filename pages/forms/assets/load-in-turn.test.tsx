/*
 * Checks loadInTurn against real images in a browser: how many get an address at once, and that a
 * waiting one can be given up.
 */
import { expect, test } from 'vitest';
import { loadInTurn } from './load-in-turn.ts';

const picture = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

test('pictures are fetched a few at a time, and those that were given up never', async () => {
  const images = Array.from({ length: 20 }, () => new Image());
  // Places 0, 4, 8, 12 and 16 fail to load; each must still free its slot for the rest.
  const giveUps = images.map((image, place) => loadInTurn(image, place % 4 === 0 ? 'data:broken' : picture));
  const asked = () => images.filter(({ src }) => src).length;
  expect(asked()).toBe(6);
  giveUps[10]?.();
  await expect.poll(asked).toBe(19);
  expect(images[10]?.src).toBe('');
});
