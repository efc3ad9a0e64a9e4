/*
 * Builds one canvas in the running program and photographs it after each of four steps, as the
 * covers of the tutorials. The steps share the canvas and refer to cards by title, so each relies
 * on the ones before it and their order can't change. The service comes from the caller and is
 * left running, while the program opened here is closed at the end.
 */
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { CanvasPage } from '../../tests/canvas/canvas-page.ts';
import { launchProgram } from '../../tests/program/launch.ts';

const covers = path.resolve('resources/pages/canvas/video-tutorials');
/** Of the board, without the bars around it. */
const part = { left: 130, top: 156, width: 896, height: 560 };

/** The covers of the canvas tutorials: one canvas in four steps, from the photo to the film. */
export async function takeCanvasCovers(service) {
  const program = await launchProgram({ service, entry: 'dist/host/chromium.js' });
  const canvas = new CanvasPage(program);
  const { page } = canvas;
  const screen = await page.context().newCDPSession(page);
  // With a scale of 1, a pixel of the page is one of the screenshot, so `part` can be given in
  // page pixels. It reaches to 1026 across and 716 down, inside this window.
  const size = { width: 1100, height: 800, deviceScaleFactor: 1, mobile: false };
  await screen.send('Emulation.setDeviceMetricsOverride', size);
  await canvas.enter();
  await canvas.create('春季帆布鞋上新');
  // Three cards side by side have room then.
  for (const _ of '12') await page.getByRole('button', { name: '缩小' }).click();

  const steps = [
    async () => {
      await canvas.addMedia('图片', '商品原图', 'shoe-white.jpg');
      await canvas.dragTo('商品原图', 480, 300);
    },
    async () => {
      // The photo moves from the middle to the left, which makes room for the cards that join it.
      await canvas.dragTo('商品原图', 170, 200);
      await canvas.addText('卖点文案', '春季新款帆布鞋。米白鞋底，复古红鞋面。画面干净，左侧柔光，突出缝线和鞋带。');
      await canvas.addMedia('图片', '主图');
      await canvas.dragTo('卖点文案', 170, 500);
      await canvas.dragTo('主图', 470, 290);
      await canvas.join('商品原图', '主图');
      await canvas.join('卖点文案', '主图');
    },
    async () => {
      await canvas.run('主图');
      // The picture must not be taken before the result is there, and the film of the next step is
      // joined to this card.
      await canvas.card('主图').locator('img').first().waitFor();
    },
    async () => {
      await canvas.addMedia('视频', '上脚短视频');
      await canvas.dragTo('上脚短视频', 770, 370);
      await canvas.join('主图', '上脚短视频');
      await canvas.join('卖点文案', '上脚短视频');
      await canvas.run('上脚短视频');
      await canvas.card('上脚短视频').locator('video').waitFor();
    },
  ];
  mkdirSync(covers, { recursive: true });
  for (const [index, step] of steps.entries()) {
    // The selection is dropped before the wait, so its marks don't show in the cover.
    await step();
    await canvas.unselect();
    // Notices go by themselves.
    await page.waitForTimeout(4000);
    const taken = await page.screenshot({ animations: 'disabled' });
    // The index starts at 0 and the names at 1, so the files end in 01 to 04.
    const file = path.join(covers, `canvas-tutorial-step-0${index + 1}.jpg`);
    await sharp(taken).extract(part).jpeg({ quality: 84, mozjpeg: true }).toFile(file);
  }
  await program.closeWindow();
}
