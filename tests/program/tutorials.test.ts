import { expect, test } from 'vitest';
import { startService } from '../../service/service.ts';
import { launchProgram } from './launch.ts';
import { ShellPage } from './shell-page.ts';

const films = {
  white: 'white-bg',
  buyer_show: 'buyer-show',
  hot_clone: 'hot-clone',
  motion_transfer: 'motion-transfer',
};

test('each page plays the film of its own', async () => {
  const service = await startService();
  const program = await launchProgram({ service });
  const { page } = program;
  const shell = new ShellPage(page);
  await shell.enter();
  for (const [name, film] of Object.entries(films)) {
    await program.launchAgain(`plrn://navigate?page=${name}`);
    await page.getByRole('button', { name: '使用教程' }).click();
    const video = page.locator(`video[src="./tutorials/${film}.mp4"]`);
    await expect.poll(() => video.evaluate(({ currentTime }: HTMLVideoElement) => currentTime)).toBeGreaterThan(0);
    await page.keyboard.press('Escape');
    await video.waitFor({ state: 'detached' });
  }
  expect(shell.errors).toEqual([]);
  await program.closeWindow();
  await service.stop();
});
