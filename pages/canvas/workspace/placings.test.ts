/*
 * Pins the pixel positions that the placing functions give a composer and a toolbar. The expected
 * points come from centring on the card and, while the card is on the stage, holding the result
 * inside its margins, so a changed margin in placings.ts shifts these numbers.
 */
import { expect, test } from 'vitest';
import { aboveTitle, underCard, underEmptyCard } from './placings.ts';

const stage = { width: 1100, height: 672 };
const paper = { width: 340, height: 110 };

// For the first two, x is 400 + (280 - 340) / 2 = 370, and the lowest y is 672 - 110 - 124 = 438.
test.each([
  ['lies under its card', { x: 400, y: 100, width: 280, height: 280 }, { x: 370, y: 400 }],
  ['stays above the instruction at the foot', { x: 400, y: 300, width: 280, height: 280 }, { x: 370, y: 438 }],
  ['stays on the stage at its side', { x: 1000, y: 100, width: 280, height: 280 }, { x: 748, y: 400 }],
  ['leaves the rail free', { x: 20, y: 100, width: 280, height: 280 }, { x: 76, y: 400 }],
  ['goes out of sight with its card', { x: 1200, y: 700, width: 280, height: 280 }, { x: 1170, y: 1000 }],
])('the composer %s', (_, card, place) => expect(underCard(card, paper, stage, 1)).toEqual(place));

// At 540 the check gives 540 + 110 + 12 = 662, within 672; at 580 it gives 702, so the paper goes
// above: 580 - 28 - 6 - 150 = 396.
test.each([
  ['lies under it', 400, { x: 350, y: 486 }],
  ['leaves its title free where there is less room', 540, { x: 350, y: 550 }],
  ['goes over its tools at the foot of the stage', 580, { x: 350, y: 396 }],
])('what an empty card of a zoomed-out board can be given %s', (_, y, place) =>
  expect(underEmptyCard({ x: 470, y, width: 100, height: 66 }, paper, stage, 0.3)).toEqual(place),
);

test('a toolbar of a high card goes between the bars at the top, and under them at the sides', () => {
  const toolbar = { width: 300, height: 34 };
  const placeAt = (x: number) =>
    aboveTitle({ x, y: 80, width: 240, height: 240 }, toolbar, { ...stage, width: 1440 }, 1);
  // A centred x of 770 moves by 80 to 690, within half the toolbar's width; 82 and 970 would have
  // to move by more than 150, so they keep their x and go down to 60.
  expect([112, 500, 800, 1000].map(placeAt)).toEqual([
    { x: 82, y: 60 },
    { x: 470, y: 12 },
    { x: 690, y: 12 },
    { x: 970, y: 60 },
  ]);
});

test('a toolbar leaves the title free at every zoom', () => {
  const card = { x: 400, y: 300, width: 280, height: 280 };
  expect([0.5, 1, 2].map((zoom) => aboveTitle(card, { width: 280, height: 34 }, stage, zoom).y)).toEqual([
    232, 232, 204,
  ]);
});
