/*
 * Loads films in a real browser to see that the body tells their length, moves off the first
 * frame, reports what can't be read and lets a film be played again after a stop or an error.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { renderSlowly } from '../../ui/render-slowly.fixture.tsx';
import { NodeVideoBody } from './node-video-body.tsx';

/**
 * Shared by the cases and not emptied between them. The first case expects exactly one length, so
 * it has to run before another film adds its own.
 */
const lengths: number[] = [];
const film = (address: string) => (
  <NodeVideoBody
    address={address}
    duration=""
    onDimensions={() => {}}
    onDuration={(seconds) => lengths.push(seconds)}
    onUpload={() => {}}
    onPickAsset={() => {}}
  />
);

test('a film isn’t black and tells its length, also when that was there before the page was drawn', async () => {
  renderSlowly(film('/service/samples/film.mp4'));
  await expect.poll(() => lengths).toEqual([expect.closeTo(4, 0)]);
  expect(document.querySelector('video')?.currentTime).toBeGreaterThan(0);
});

test('a film that can’t be read says so, also when it had failed before the page was drawn', async () => {
  renderSlowly(film('/missing.mp4'));
  await expect.element(page.getByText('视频无法播放')).toBeVisible();
});

test('a film that was stopped at once, or broke off, can be played again', async () => {
  render(film('/service/samples/film.mp4'));
  const play = page.getByRole('button', { name: '播放视频' });
  await expect.element(play).toBeVisible();
  const video = document.querySelector('video');
  const stopped = new Promise((resolve) => {
    video?.addEventListener('play', () => video.pause(), { once: true });
    // Waits one more task, so that the other pause listeners have run and the play button can be
    // back for the next click.
    video?.addEventListener('pause', () => setTimeout(resolve), { once: true });
  });
  await play.click();
  await stopped;
  await play.click();
  await expect.element(play).not.toBeInTheDocument();
  video?.dispatchEvent(new Event('error'));
  await page.getByRole('button', { name: '重新加载' }).click();
  await expect.element(play).toBeVisible();
});
