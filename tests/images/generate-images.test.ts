/*
 * Orders images the way a seller does and follows them from the cards on the wall to the files in
 * the folder and the charges at the service. The first test covers a whole run for three models,
 * with screenshots on the way; the second kills the program half way and expects everything back.
 * Task times and clock jumps decide when the service finishes, so a test can look at the busy
 * state for as long as it needs.
 */
import type { Locator } from 'playwright';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { ImagePage } from './image-page.ts';

let service: Service;

beforeEach(async () => {
  service = await startService();
  service.state.taskMs = 500;
});
afterEach(() => service.stop());

async function open(home?: string) {
  const program = await launchProgram({ service, ...(home && { home }) });
  const images = new ImagePage(program);
  await images.open();
  return { program, images };
}

const patiently = { timeout: 200_000 };
const minute = 60_000;
/**
 * Refunded charges are left out, so a request that failed and was paid back does not count.
 */
const charges = () => service.state.records.charges.filter(({ refunded }) => !refunded);

// A request for all images, one for each of them, and one for each of them through the ledger.
test.each([
  ['Ombrix2.0', 1],
  ['Ombrix3.0', 4],
  ['Ombrix3.5', 4],
])('a seller makes four images of a photo with %s', async (model, requests) => {
  const { program, images } = await open();
  await images.shell.picture('image-page-empty');
  await images.fill({ model, photo: 'shoe-white.jpg' });
  await images.shell.picture('image-page-filled');
  // Long enough for the busy cards to be seen and pictured before any image is done.
  service.state.taskMs = minute;
  await images.generate();
  await images.cards('生成中').first().waitFor();
  await images.shell.picture('image-page-busy');
  // Whatever is accepted from now on must end too.
  service.state.taskMs = 500;
  // Finishes the tasks accepted under the one-minute setting without waiting for it.
  service.clock.advance(minute);

  await expect.poll(images.pictures, patiently).toBe(4);
  await expect.poll(() => images.cards('生成完成').count(), patiently).toBe(4);
  expect(await images.cards('shoe-white.jpg放在晨光里').count()).toBe(4);
  expect(images.files()).toHaveLength(4);
  // Four images cost one charge where a single request covers them all, and four where each has
  // its own.
  expect(charges()).toHaveLength(requests);
  await images.shell.picture(`image-page-${model}`);

  // The wall has small copies: whole pictures would fill the memory of a small laptop.
  const results = images.page.getByRole('button', { name: /^图片生成结果/ });
  // `naturalWidth` is the width of the loaded picture itself, whatever size the layout gives it.
  // That tells the 480-pixel copy on the wall from the 1024-pixel picture in the dialog.
  const widthOf = (image: Locator) => image.evaluate(({ naturalWidth }: HTMLImageElement) => naturalWidth);
  await expect.poll(() => widthOf(results.locator('img').first())).toBe(480);
  await results.first().click();
  await expect.poll(() => widthOf(images.page.getByRole('dialog').locator('img'))).toBe(1024);
  expect(images.shell.errors).toEqual([]);
  await program.closeWindow();
});

test('Ombrix3.5 images come back after the program was killed half way, and are paid once', async () => {
  // An hour per task keeps all three unfinished until the clock is moved after the crash.
  service.state.taskMs = 3_600_000;
  const { program, images } = await open();
  await images.fill({ model: 'Ombrix3.5', count: 3 });
  // The reply to one of the requests never arrives.
  service.faults.order({ path: 'generation-v2/submit', kind: 'hold-reply' });
  await images.generate();
  await expect.poll(() => charges().length, patiently).toBe(3);
  // Two and not three: the service has charged for all of them, but the page is still without the
  // reply to one.
  await expect.poll(() => images.cards('生成中').count(), patiently).toBe(2);
  await program.crash();
  service.faults.clear();

  // Moved on before the restart, so the new program finds its tasks finished.
  service.clock.advance(3_600_000);
  const again = await open(program.home);
  await expect.poll(() => again.images.cards('生成完成').count(), patiently).toBe(3);
  await expect.poll(again.images.pictures, patiently).toBe(3);
  expect(again.images.files()).toHaveLength(3);
  expect(charges()).toHaveLength(3);

  // Saving again adds a file beside the three that are there and replaces none, hence four.
  await again.images.page.getByRole('button', { name: '重新保存' }).first().click();
  await expect.poll(() => again.images.files().length, patiently).toBe(4);
  await again.program.closeWindow();
});
