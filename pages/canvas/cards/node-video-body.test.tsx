import { expect, test } from 'vitest';
import { renderSlowly } from '../../ui/render-slowly.fixture.tsx';
import { NodeVideoBody } from './node-video-body.tsx';

test('a film isn’t black and tells its length, also when that was there before the page was drawn', async () => {
  const lengths: number[] = [];
  renderSlowly(
    <NodeVideoBody
      address="/service/samples/film.mp4"
      duration=""
      onDimensions={() => {}}
      onDuration={(seconds) => lengths.push(seconds)}
      onUpload={() => {}}
      onPickAsset={() => {}}
    />,
  );
  await expect.poll(() => lengths).toEqual([expect.closeTo(4, 0)]);
  expect(document.querySelector('video')?.currentTime).toBeGreaterThan(0);
});
