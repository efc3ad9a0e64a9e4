/*
 * Shows two pictures whose addresses lead nowhere, hides their layer and shows it again, and
 * counts the requests for each through the browser's resource timing.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { Layer, Picture } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { TaskPreviewGrid } from './task-preview-grid.tsx';

test('a picture that could not be read is asked for again when its page is shown the next time', async () => {
  // Timing entries are looked up by full address, so the path is resolved against the page's own.
  const addressOf = (name: string) => new URL(`/missing-${name}.png`, location.href).href;
  const [photo, result] = [addressOf('photo'), addressOf('result')];
  const state = { failed: false, completed: true, progress: 100, onOpen: () => {} };
  const show = (active: boolean) =>
    render(
      <Layer active={active}>
        <Picture src={photo} alt="商品图" />
        <TaskPreviewGrid {...state} mode="single-square" images={[result]} slotCount={1} />
      </Layer>,
    );
  const timesAsked = () => [photo, result].map((address) => performance.getEntriesByName(address).length);
  show(true);
  await expect.element(page.getByText('图片加载失败')).toBeVisible();
  // Polled, since the entries may arrive later than the text of the failure.
  await expect.poll(timesAsked).toEqual([1, 1]);
  show(false);
  await expect.element(page.getByText('图片加载失败')).not.toBeVisible();
  show(true);
  await expect.poll(timesAsked).toEqual([2, 2]);
});
