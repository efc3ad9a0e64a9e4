/*
 * Checks in a real layout that a long table grows while it is scrolled, shrinks when its layer is
 * hidden and returns to the same place. Row counts and scroll positions are polled, as both change
 * only after rendering.
 */
import { expect, test } from 'vitest';
import { Layer, Table } from '../ui/index.ts';
import { box, render } from '../ui/render.fixture.ts';
import { LongList } from './long-list.tsx';

const tasks = Array.from({ length: 2000 }, (_, index) => `任务 ${index}`);
const columns = [{ head: '任务', cell: (task: string) => task }];

const show = (active: boolean) =>
  render(
    <Layer active={active}>
      <LongList rows={tasks}>{(rows) => <Table columns={columns} rows={rows} rowKey={(task) => task} />}</LongList>
    </Layer>,
  );

const rowCount = () => box.querySelectorAll('tbody tr').length;

/** As fast as rows come. */
async function scrollTo(scroller: Element, place: number) {
  await expect
    .poll(() => {
      // The browser caps this at the rows present, so it is set again until enough have been
      // added.
      scroller.scrollTop = place;
      return scroller.scrollTop;
    })
    .toBe(place);
  // The list hears of it with the next picture.
  await new Promise((shown) => requestAnimationFrame(() => setTimeout(shown)));
}

test('a hidden page keeps its place in the list and lets go of the rows below it', async () => {
  box.style.cssText = 'display: flex; flex-direction: column; height: 400px';
  show(true);
  await expect.poll(rowCount).toBeGreaterThan(0);
  const first = rowCount();
  const scroller = box.querySelector('table')?.parentElement as Element;
  await scrollTo(scroller, 40_000);
  // Going back leaves rows below the place to let go of. With rows 40 high and a screen of 800,
  // about 520 stay of more than 1000.
  await scrollTo(scroller, 20_000);
  const all = rowCount();

  // The second time it hasn't been scrolled in between.
  for (const _ of ['once', 'again']) {
    show(false);
    await expect.poll(rowCount).toBeLessThan(0.7 * all);
    await new Promise((resolve) => setTimeout(resolve, 100));
    show(true);
    await expect.poll(() => scroller.scrollTop).toBe(20_000);
  }

  // At the top, one screenful is enough, as at the start.
  await scrollTo(scroller, 0);
  show(false);
  await expect.poll(rowCount).toBe(first);
});
