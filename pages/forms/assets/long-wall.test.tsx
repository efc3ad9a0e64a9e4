/*
 * Renders LongWall with 5000 items in a scrolling box of fixed size and reads the result from the
 * real layout. Row heights, columns and scroll positions settle over several renders, so most
 * checks poll until the expected state is reached.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { box, render } from '../../ui/render.fixture.ts';
import { LongWall } from './long-wall.tsx';

const items = Array.from({ length: 5000 }, (_, place) => `图 ${place}`);

beforeEach(() => {
  Object.assign(box.style, { width: '1000px', height: '600px', overflow: 'auto' });
});

const show = (list: readonly string[], name = '') =>
  render(
    <LongWall
      items={list}
      list={name}
      min={180}
      card={(item) => (
        <li key={item} style={{ height: 200 }}>
          {item}
        </li>
      )}
    />,
  );

const cards = () => [...box.querySelectorAll('li')];
/**
 * A card that isn't rendered gets -1 for both edges and so counts as out of sight, as long as the
 * box doesn't begin above the window.
 */
const isInSight = (text: string) => {
  const { top = -1, bottom = -1 } =
    cards()
      .find(({ textContent }) => textContent === text)
      ?.getBoundingClientRect() ?? {};
  const frame = box.getBoundingClientRect();
  return top < frame.bottom && bottom > frame.top;
};

test('of thousands of cards only those in sight are rendered, up to the last one', async () => {
  show(items);
  await expect.element(page.getByText('图 14', { exact: true })).toBeVisible();
  expect(cards().length).toBeLessThan(40);
  expect(getComputedStyle(box.querySelector('ul') as Element).gridTemplateColumns.split(' ')).toHaveLength(5);

  box.scrollTop = box.scrollHeight;
  await expect.poll(() => isInSight('图 4999')).toBe(true);
  expect(cards().length).toBeLessThan(40);
});

test('the place is kept in a narrower window and on a hidden page, and a new list starts at its top', async () => {
  show(items);
  await expect.poll(() => cards().length).toBeGreaterThan(15);
  // With five columns, 5000 cards make 1000 rows, and half of the height is row 500, which begins
  // with card 2500.
  box.scrollTop = box.scrollHeight / 2;
  await expect.poll(() => isInSight('图 2500')).toBe(true);

  box.style.width = '500px';
  await expect.poll(() => cards().length).toBeLessThan(15);
  await expect.poll(() => isInSight('图 2500')).toBe(true);

  // A hidden box has no client height, so LongWall ignores the offset it reports.
  box.hidden = true;
  await expect.poll(() => cards().length).toBe(0);
  // The end of a move is noticed a moment later, when the hidden box says that it stands at its top.
  box.dispatchEvent(new Event('scroll'));
  await new Promise((resolve) => setTimeout(resolve, 400));
  box.hidden = false;
  await expect.poll(() => isInSight('图 2500')).toBe(true);

  // The new name, not the new items, is what sends the wall back to its top.
  show(items.slice(100), 'others');
  await expect.poll(() => isInSight('图 100')).toBe(true);
  expect(box.scrollTop).toBe(0);
});
