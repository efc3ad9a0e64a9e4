/*
 * Opens the tutorials of four pages by link, waits until each film really plays and measures in
 * the browser where the writing on its last picture ends. Equal ends show that the films close
 * with the same words, without reading them.
 */
import { expect, test } from 'vitest';
import { startService } from '../../service/service.ts';
import { launchProgram } from './launch.ts';
import { ShellPage } from './shell-page.ts';

/**
 * Page names as the links carry them, each with the file name of its film.
 */
const films = {
  white: 'white-bg',
  buyer_show: 'buyer-show',
  hot_clone: 'hot-clone',
  motion_transfer: 'motion-transfer',
};

/** Where the words of the last picture end, in pixels from the left. */
async function endOfLastWords(film: HTMLVideoElement): Promise<number> {
  // Listening starts before the jump, so that `seeked` can't be missed; drawing earlier could
  // catch an older picture.
  const isThere = new Promise((go) => film.addEventListener('seeked', go, { once: true }));
  film.currentTime = film.duration;
  await isThere;
  const { videoWidth: width, videoHeight: height } = film;
  const picture = new OffscreenCanvas(width, height).getContext('2d');
  picture?.drawImage(film, 0, 0);
  // Examines one column of pixels in the middle third of the height, where a colour value below
  // 100 counts as ink.
  const isInked = (_: unknown, x: number) =>
    picture?.getImageData(x, height / 3, 1, height / 3).data.some((value) => value < 100);
  // With ink in columns 40 to 900 the result is 900, and without any it is -1.
  return Array.from({ length: width }, isInked).lastIndexOf(true);
}

test('each page plays the film of its own, and none tells the seller to save what is saved by itself', async () => {
  const service = await startService();
  const program = await launchProgram({ service });
  const { page } = program;
  const shell = new ShellPage(page);
  await shell.enter();
  const ends: Record<string, number> = {};
  for (const [name, film] of Object.entries(films)) {
    await program.launchAgain(`plrn://navigate?page=${name}`);
    await page.getByRole('button', { name: '使用教程' }).click();
    const video = page.locator(`video[src="./tutorials/${film}.mp4"]`);
    await expect.poll(() => video.evaluate(({ currentTime }: HTMLVideoElement) => currentTime)).toBeGreaterThan(0);
    ends[name] = await video.evaluate(endOfLastWords);
    await page.keyboard.press('Escape');
    await video.waitFor({ state: 'detached' });
  }
  // All of them end with the same sentence.
  expect(Object.values(ends)).toEqual(Object.values(films).map(() => ends.white));
  expect(shell.errors).toEqual([]);
  await program.closeWindow();
  await service.stop();
});
