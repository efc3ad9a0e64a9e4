/*
 * Checks what becomes of photos and films that the seller picked from disk when they are moved,
 * altered or refused before the order is sent. `photosOf` writes real JPEGs into the home of the
 * program, and `pick` hands over the files themselves, so that a later rename or new timestamp on
 * disk matters to the page. The tests then read the message that names the file, and the uploads
 * and charges recorded by the service. Each test has its own service, whose records start anew.
 */
import { copyFileSync, renameSync, utimesSync } from 'node:fs';
import path from 'node:path';
import type { Locator } from 'playwright';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { OutfitPage } from '../outfit/outfit-page.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { samples, VideoPage } from '../video/video-page.ts';
import { ImagePage } from './image-page.ts';

let service: Service;

beforeEach(async () => {
  service = await startService();
  service.state.taskMs = 500;
});
afterEach(() => service.stop());

/** JPEGs of the seller, whatever their names end in. */
function photosOf({ home }: RunningProgram, ...names: string[]): Promise<string[]> {
  // The paths come back in the order of the names, whichever file is written first.
  return Promise.all(
    names.map(async (name, index) => {
      const file = path.join(home, name);
      // The height grows with the index, 480 and then 481, so no two photos of one call have the
      // same content. The format is set by `jpeg()`, not by the ending, which is how a .jfif file
      // gets ordinary JPEG data.
      await sharp({ create: { width: 640, height: 480 + index, channels: 3, background: 'teal' } })
        .jpeg()
        .toFile(file);
      return file;
    }),
  );
}

/** The test would hand copies to the page. Only these stand for the files themselves, as those that a seller picks. */
async function pick(input: Locator, ...files: string[]): Promise<void> {
  const page = input.page();
  // A DevTools session can't take a Playwright locator. The element is therefore left on `window`,
  // where the expression `picked` finds it.
  await input.evaluate((element) => Object.assign(window, { picked: element }));
  const browser = await page.context().newCDPSession(page);
  // The result is a handle to the element, not a copy of it, and its `objectId` tells the next
  // command which input gets the files.
  const { result } = await browser.send('Runtime.evaluate', { expression: 'picked' });
  await browser.send('DOM.setFileInputFiles', { files, objectId: String(result.objectId) });
  await browser.detach();
}

const uploads = () => service.state.records.uploads.map(({ name, contentType }) => `${name} ${contentType}`);
const charges = () => service.state.records.charges.length;
/**
 * `skip` is how many matching requests pass before one is refused: 0 hits the first photo, 1 the
 * second.
 */
const refuseUpload = (skip: number) => {
  const body = { message: 'content type not allowed' };
  service.faults.order({ path: 'upload/prepare', kind: 'refuse', status: 415, body, skip });
};

test.each(['Ombrix3.5', 'Ombrix3.0'])(
  '图片生成 with %s names the photo that was moved or refused, and takes one that a browser has saved',
  async (model) => {
    const program = await launchProgram({ service });
    const images = new ImagePage(program);
    const { page } = images;
    await images.open();
    const [web = '', own = ''] = await photosOf(program, '网图.jfif', '3.jpg');
    await pick(page.locator('input[type=file]').first(), web, own);
    await images.fill({ model, count: 1 });

    // The photo is renamed after it was picked, so the page still holds a file whose path leads
    // nowhere.
    renameSync(own, `${own}.bak`);
    await images.generate();
    await page.getByText('文件已被移动或修改，请重新选择：3.jpg').first().waitFor();
    renameSync(`${own}.bak`, own);
    // The missing file must be noticed before anything is sent: even the photo that is still in
    // place was not uploaded.
    expect(uploads()).toEqual([]);

    refuseUpload(1);
    await images.generate();
    await page.getByText('素材格式不支持或文件内容不匹配：3.jpg').first().waitFor();
    expect(charges()).toBe(0);

    // The refusal was meant for one request, so the same press now goes through with the photos
    // picked at the start.
    await images.generate();
    await expect.poll(images.pictures).toBe(1);
    // The first entry is 网图 from the refused attempt, and `slice(1)` drops it. The last press
    // uploads both photos, and the .jfif name arrives as .jpg.
    expect(uploads().slice(1)).toEqual(['网图.jpg image/jpeg', '3.jpg image/jpeg']);
    await program.closeWindow();
  },
);

test('批量换装 names the photo that was refused, and takes one that a browser has saved', async () => {
  const program = await launchProgram({ service });
  const outfit = new OutfitPage(program);
  const { page } = outfit;
  await outfit.open();
  const [web = '', own = ''] = await photosOf(program, '网图.jfif', '3.jpg');
  for (const [kind, file] of [
    ['衣服', web],
    ['模特', own],
  ] as const) {
    await pick(page.getByLabel(`本地批量添加${kind}`), file);
    await page.getByText('素材已保存在本地').waitFor();
    await outfit.untilFree();
  }
  // Whichever photo is prepared first gets refused. The order of the two isn't fixed, so the
  // pattern below accepts either name.
  refuseUpload(0);
  await outfit.submit().click();
  await page
    .getByText(/^素材格式不支持或文件内容不匹配：(?:网图\.jfif|3\.jpg)$/)
    .first()
    .waitFor();
  expect(charges()).toBe(0);
  await outfit.shell.press(outfit.submit());
  await outfit.cards('生成完成').waitFor();
  // Checks only that both photos arrived under a .jpg name. Their order, and further uploads from
  // the refused attempt, don't matter.
  expect(uploads()).toEqual(expect.arrayContaining(['网图.jpg image/jpeg', '3.jpg image/jpeg']));
  await program.closeWindow();
});

test('动作迁移 names the film that was moved', async () => {
  const program = await launchProgram({ service });
  const video = new VideoPage(program);
  const { page } = video;
  await video.signIn();
  await video.open('动作迁移');
  const film = path.join(program.home, '跳舞.mp4');
  copyFileSync(path.join(samples, 'film.mp4'), film);
  await pick(page.getByLabel('上传动作视频', { exact: true }), film);
  await video.add('添加参考图', 'shoe-blue.jpg');
  // The film is moved only once the page shows an expected cost, so the press below is what meets
  // the missing file.
  await page.getByText(/预计消耗 \d/).waitFor();
  renameSync(film, `${film}.bak`);
  await video.press('立即生成视频');
  await page.getByText('文件已被移动或修改，请重新选择：跳舞.mp4').first().waitFor();
  expect(charges()).toBe(0);
  await program.closeWindow();
});

test('视频生成 orders a photo again that was moved since, but none that was retouched', async () => {
  const program = await launchProgram({ service });
  const video = new VideoPage(program);
  const { page } = video;
  await video.signIn();
  await video.open('视频生成');
  const [photo = ''] = await photosOf(program, '3.jpg');
  await pick(page.getByLabel('添加参考图', { exact: true }), photo);
  await page.getByLabel('提示词').fill('绕手冲壶一圈');
  const order = () => video.press('立即生成视频');
  await order();
  await expect.poll(charges).toBe(1);
  // The photo was uploaded with the first order. The second one succeeds without the file, because
  // that upload is used again.
  renameSync(photo, `${photo}.bak`);
  await order();
  await expect.poll(charges).toBe(2);

  renameSync(`${photo}.bak`, photo);
  // Renaming keeps the time of last change, so it has to be set by hand. One minute ahead makes
  // the photo count as changed, though its content is the same.
  const later = new Date(Date.now() + 60_000);
  utimesSync(photo, later, later);
  await order();
  await page.getByText('文件已被移动或修改，请重新选择：3.jpg').first().waitFor();
  await video.shell.picture('video-retouched');
  // Three presses, two charges, one upload: the second order reused the photo, and the third was
  // stopped before it cost anything.
  expect([charges(), uploads()]).toEqual([2, ['3.jpg image/jpeg']]);
  await program.closeWindow();
});
