/*
 * Blocks the sample files in the browser, renders two pictures and a film, and waits until they
 * have failed. It then unblocks them and checks that a single trigger, the reload button or the
 * online event, brings back all three.
 */
import type {} from '@vitest/browser-playwright';
import { afterEach, expect, test } from 'vitest';
import { cdp, page } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { NodeImageBody } from './node-image-body.tsx';
import { NodeVideoBody } from './node-video-body.tsx';

/** The line to all pictures and films. */
const cutLine = (isCut: boolean) =>
  cdp().send('Network.setBlockedURLs', { urls: isCut ? ['*/service/samples/*'] : [] });

// The block belongs to the browser session and not to the rendered page, so it is lifted even when
// a test stops halfway.
afterEach(() => cutLine(false));

test.each([
  ['a press on one of them', () => page.getByRole('button', { name: '重新加载' }).first().click()],
  ['the return of the line', async () => window.dispatchEvent(new Event('online'))],
])('all that could not be read while the line was cut is there after %s', async (what, happen) => {
  // Films that were read once are remembered.
  const own = `?${what}`;
  await cdp().send('Network.enable');
  await cutLine(true);
  const shown: string[] = [];
  const media = { onUpload: () => {}, onPickAsset: () => {} };
  const picture = (name: string) => (
    <NodeImageBody address={`/service/samples/${name}.jpg${own}`} {...media} onDimensions={() => shown.push(name)} />
  );
  render(
    <>
      {picture('mug-white')}
      {picture('shoe-white')}
      <NodeVideoBody
        address={`/service/samples/film.mp4${own}`}
        duration=""
        onDuration={() => {}}
        {...media}
        onDimensions={() => shown.push('film')}
      />
    </>,
  );
  // All three must have failed before the line returns; otherwise one could load by itself and
  // prove nothing about the trigger.
  await expect.poll(() => page.getByText('无法').elements().length).toBe(3);
  await cutLine(false);
  await happen();
  // Sorted, because the files may finish in any order. A card reports its dimensions once its
  // media has been read.
  await expect.poll(() => shown.toSorted()).toEqual(['film', 'mug-white', 'shoe-white']);
  await expect.element(page.getByText('无法')).not.toBeInTheDocument();
});
