/*
 * Measures how long the image page takes to show 30 finished results of 4096 px each. The tasks
 * are written straight into the page's local storage while nobody is signed in, and the next
 * sign-in finds them there. Every run repeats this with new file names, then opens the page and
 * waits until each picture is decoded. The memory of the program is printed once, before and after
 * the first opening.
 */
import { link, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import sharp from 'sharp';
import { localPreviewUrl } from '../../host/links/local-preview.ts';
import { startService } from '../../service/service.ts';
import { launchProgram } from '../../tests/program/launch.ts';
import { memoryOf } from '../program-memory.mjs';
import { photo } from './results.mjs';
import { storedTask } from './task-lists.mjs';

const pictures = 30;
const side = 4096;

/** A wall of large results until all of them show. Bare is the library making the same small copies. */
export async function prepare() {
  const service = await startService({ samples: 'service/samples' });
  const { page, closeWindow, process: program } = await launchProgram({ service, entry: 'dist/host/chromium.js' });
  const root = await mkdtemp(path.join(tmpdir(), 'bench-'));
  const result = path.join(root, 'result.png');
  // The picture is made and written once. All results of all runs are links to this file.
  await writeFile(result, await photo(side));

  const signIn = async () => {
    await page.getByLabel('账号').fill('demo');
    await page.getByPlaceholder('密码').fill('pelorin');
    await page.getByRole('button', { name: '登录' }).press('Enter');
    await page.locator('nav').waitFor();
  };
  /** The page then opens as if for the first time. Files of other names, or the browser would know their pictures. */
  const signInAnew = async () => {
    await page.getByRole('button', { name: '设置菜单' }).click();
    await page.getByRole('menuitem', { name: '退出' }).click();
    // The folder lies inside the root, so the links stay on one file system, as hard links must,
    // and the cleaning up removes it too.
    const folder = await mkdtemp(path.join(root, 'results-'));
    const tasks = Array.from({ length: pictures }, async (_, index) => {
      const file = path.join(folder, `${index}.png`);
      await link(result, file);
      // The stored task supplies the other fields, and the status and pictures after it replace
      // its own.
      return { ...storedTask(index), status: '已完成', resultImages: [localPreviewUrl(file)] };
    });
    // This has to happen between signing out and signing in, so that the tasks are there when the
    // workspace opens.
    await page.evaluate(
      (text) => localStorage.setItem('plrn.generation.tasks.v2:account:actor-1001', text),
      JSON.stringify(await Promise.all(tasks)),
    );
    await signIn();
  };
  const open = () =>
    page.evaluate(async (count) => {
      document.querySelector('nav [title="图片生成"]').click();
      const images = () => [...document.querySelectorAll('main li img')];
      // The timeout set within the frame callback fires after that frame, so the pictures are
      // counted at most once per frame. A naturalWidth above 0 means that a picture has loaded.
      do await new Promise((shown) => requestAnimationFrame(() => setTimeout(shown)));
      while (images().filter(({ naturalWidth }) => naturalWidth > 0).length < count);
      // A loaded picture may still be undecoded, so the time ends only when all can be drawn.
      await Promise.all(images().map((image) => image.decode()));
    }, pictures);

  await signIn();
  // The working folder is confirmed once here. The later sign-ins do not ask for it and go
  // straight on to the navigation.
  await page.getByRole('button', { name: '使用当前路径' }).click();
  await signInAnew();
  const before = memoryOf(program);
  await open();
  console.log(`\nmemory of the program: ${before} MB, ${memoryOf(program)} MB with ${pictures} results of ${side} px`);

  return {
    measurements: [
      {
        name: `${pictures} results of ${side} px until they show`,
        before: signInAnew,
        own: open,
        bare: () => Promise.all(Array.from({ length: pictures }, () => sharp(result).resize(480).webp().toBuffer())),
      },
    ],
    async cleanUp() {
      await closeWindow();
      await service.stop();
      await rm(root, { recursive: true });
    },
  };
}
