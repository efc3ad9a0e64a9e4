/*
 * Checks in a browser what Film reads from its video element: the duration for the length label,
 * and the error for the text in its place.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { renderSlowly } from '../../ui/render-slowly.fixture.tsx';
import { Film } from './film.tsx';

test('a film shows its length, also when that was there before the page was drawn', async () => {
  renderSlowly(<Film src="/service/samples/film.mp4" alt="成片" onOpen={() => {}} />);
  // filmLength rounds, so 0:04 stands for 3.5 up to just under 4.5 seconds.
  await expect.element(page.getByText('0:04')).toBeVisible();
});

test('a film that can’t be read says so, also when it had failed before the page was drawn', async () => {
  renderSlowly(<Film src="/missing.mp4" alt="成片" problem="找不到文件" onOpen={() => {}} />);
  await expect.element(page.getByText('找不到文件')).toBeVisible();
});
