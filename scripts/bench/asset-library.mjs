/*
 * Compares opening and scrolling a library of 5,000 pictures with the same on one of 50, each in
 * its own program on one shared service. In the returned pairs, `own` works on the large library
 * and `bare` on the small one. Signing in anew puts both pages back to an unread library, while
 * `scroll` opens the library itself first. Windows are closed before the service that they talk
 * to.
 */
import { copyFile, link, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startService } from '../../service/service.ts';
import { launchProgram } from '../../tests/program/launch.ts';
import { asset } from './results.mjs';

/** A seller's library of years beside a new one: whatever grows with the number of files shows in the ratio. */
export async function prepare() {
  const service = await startService({ samples: 'service/samples' });
  const [large, small] = await Promise.all([openProgram(service, 'demo', 5000), openProgram(service, 'second', 50)]);
  const signInAnew = () => Promise.all([large.signInAnew(), small.signInAnew()]);
  await signInAnew();
  return {
    measurements: [
      { name: '5,000 assets until the first cards', before: signInAnew, own: large.open, bare: small.open },
      { name: 'scrolled to their end in 20 steps', own: large.scroll, bare: small.scroll },
    ],
    async cleanUp() {
      for (const { close } of [large, small]) await close();
      await service.stop();
    },
  };
}

async function openProgram(service, account, count) {
  const home = await homeWithAssets(count);
  const { page, closeWindow } = await launchProgram({ service, home, entry: 'dist/host/chromium.js' });
  const signIn = async () => {
    await page.getByLabel('账号').fill(account);
    await page.getByPlaceholder('密码').fill('pelorin');
    await page.getByRole('button', { name: '登录' }).press('Enter');
  };
  await signIn();
  await page.getByRole('button', { name: '使用当前路径' }).click();

  /** Resolves with the first picture that shows cards. */
  const open = () =>
    page.evaluate(async () => {
      document.querySelector('nav [title="资产库"]').click();
      // A frame callback runs before drawing, so the timeout inside it lets that frame go out
      // first. The loop waits for at least one frame even if a picture is already there.
      do await new Promise((shown) => requestAnimationFrame(() => setTimeout(shown)));
      while (!document.querySelector('main img'));
    });

  return {
    open,
    /** The page then reads the library as if for the first time. */
    async signInAnew() {
      await page.getByRole('button', { name: '设置菜单' }).click();
      await page.getByRole('menuitem', { name: '退出' }).click();
      await signIn();
      // `open` clicks in the navigation without waiting, and would fail on a missing element.
      await page.locator('nav').waitFor();
    },
    async scroll() {
      await open();
      await page.evaluate(async () => {
        let scroller = document.querySelector('main img');
        // Climbs from the first picture to the nearest ancestor that scrolls.
        while (getComputedStyle(scroller).overflowY !== 'auto') scroller = scroller.parentElement;
        // Steps 0 to 20 make 21 positions: at a height of 40,000, step 10 goes to 20,000. The last
        // asks for more than the range, and the browser stops at the end.
        for (let step = 0; step <= 20; step++) {
          scroller.scrollTop = (scroller.scrollHeight * step) / 20;
          await new Promise((shown) => requestAnimationFrame(() => setTimeout(shown)));
        }
      });
    },
    async close() {
      await closeWindow();
      await rm(home, { recursive: true });
    },
  };
}

/** Every asset has a file of its own, so that each picture is read and decoded. */
async function homeWithAssets(count) {
  const home = await mkdtemp(path.join(tmpdir(), 'bench-'));
  const root = path.join(home, 'app-data/Pelorin-dev/pelorin/assets');
  const entries = Array.from({ length: count }, (_, index) => asset(root, index));
  const picture = path.join(home, 'picture.jpg');
  await copyFile('service/samples/shoe-white.jpg', picture);
  // Just the folder of the first entry is made, so all entries must lie in that one.
  await mkdir(path.dirname(entries[0].filePath), { recursive: true });
  // Hard links give thousands of names to the bytes of one picture. They can't cross file systems,
  // which is why the picture is first copied into the same home.
  for (const { filePath } of entries) await link(picture, filePath);
  await writeFile(path.join(root, 'asset-index.json'), JSON.stringify(entries));
  return home;
}
