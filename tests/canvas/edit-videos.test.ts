/*
 * Takes results out of a video and brings many earlier pictures onto the board, all in one program
 * window that both tests share. The first test therefore leaves its canvas at the end, and the
 * second starts from the navigation. Results are awaited on the page, while charges are compared
 * with the count taken just before each order.
 */
import { appendFileSync, copyFileSync, mkdirSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { CanvasPage, gridTitle } from './canvas-page.ts';

let service: Service;
let program: RunningProgram;
let canvas: CanvasPage;

beforeAll(async () => {
  service = await startService();
  service.state.taskMs = 500;
  program = await launchProgram({ service });
  canvas = new CanvasPage(program);
  await canvas.enter();
});
afterAll(async () => {
  await program.closeWindow();
  await service.stop();
});

const charges = () => service.state.records.charges.length;
const button = (name: string) => canvas.page.getByRole('button', { name, exact: true });

test('everything that a seller takes out of a video is charged once and lies on the board', async () => {
  await canvas.create('剪辑');
  await canvas.addMedia('视频', '上脚', 'film.mp4');

  /** What the card with this name shows of its result. */
  const order = async (title: string, shows: string, press: () => Promise<void>) => {
    const before = charges();
    // The last result has come into sight, and may have taken the video out of it.
    await canvas.unselect();
    await button('整理视图').click();
    await canvas.select('上脚');
    await press();
    await canvas.card(title).first().locator(shows).first().waitFor();
    // Compared with the count before this press and not with a fixed number, so the orders can be
    // moved or added to without changing the others.
    await expect.poll(charges).toBe(before + 1);
  };
  // Returns the press instead of doing it, because order first has to select the video whose panel
  // is opened here.
  const inPanel = (name: string) => async () => {
    await button('剪辑').click();
    await canvas.page.getByRole('region', { name: '剪辑' }).getByRole('button', { name, exact: true }).first().click();
  };

  await order('分镜-逐秒拆分', 'img', () => canvas.tool('视频抽帧').click());
  await order('镜头拆分', 'video', () => canvas.tool('按镜头拆分').click());
  await order('脚本拆解', 'textarea', () => canvas.tool('脚本拆解').click());
  await expect.poll(() => canvas.card('脚本拆解').locator('textarea').inputValue()).toContain('镜头');
  await order('视频裁剪', 'video', inPanel('裁剪'));
  await order('取帧', 'img', inPanel('取一帧'));
  await order('分离音轨', 'video', inPanel('分离音轨'));
  await order(gridTitle, 'img', () => canvas.orderGrid(4));
  await expect.poll(() => canvas.card(gridTitle).getByRole('img').count()).toBe(4);
  await canvas.leave();
});

test('of fifty earlier pictures the one that fails is named, and tried again alone', async () => {
  const folder = path.join(program.home, '素材');
  mkdirSync(folder);
  const files = Array.from({ length: 50 }, (_, index) => {
    const file = path.join(folder, `商品 ${index + 1}.jpg`);
    copyFileSync('service/samples/shoe-white.jpg', file);
    // The library keeps no two equal files.
    appendFileSync(file, String(index));
    return file;
  });
  await canvas.shell.navigation().getByRole('button', { name: '资产库' }).click();
  // The answer has to be ready before the import button asks for files.
  program.seller.willAnswer(files);
  await button('导入资产').click();
  await canvas.page.getByText('商品 50').first().waitFor();

  await canvas.shell.navigation().getByRole('button', { name: '创作画布', exact: true }).click();
  await canvas.create('历史');
  await button('历史').click();
  await button('批量选择').click();
  await canvas.page
    .getByRole('checkbox', { name: /的全部资产/ })
    .first()
    .check();
  await canvas.page.getByText('已选 50 项').waitFor();
  // Lets 20 uploads through and refuses the next one, so one picture fails in the middle of the
  // fifty.
  service.faults.order({ path: 'client/upload', method: 'POST', kind: 'refuse', status: 500, body: {}, skip: 20 });
  await button('添加到画布').click();
  const error = canvas.page.getByRole('alert').filter({ hasText: '1 项添加失败：商品' });
  await error.waitFor();
  // Only the failed picture stays selected. The retry thus adds that one alone, and the board ends
  // at 50 pictures and not at more.
  await canvas.page.getByText('已选 1 项').waitFor();
  await error.getByRole('button', { name: '重试失败项' }).click();
  await canvas.page.getByText('已选 0 项').waitFor();
  const pictures = () => canvas.page.getByRole('article').locator('img').count();
  await expect.poll(pictures).toBe(50);
  await canvas.shell.picture('canvas-history');

  // Who closes the panel to see the picture gets it.
  await button('批量选择').click();
  service.faults.order({ path: 'client/upload', method: 'POST', kind: 'hold-reply' });
  const newest = canvas.page.getByRole('region', { name: '历史记录' }).getByRole('listitem').first();
  await newest.hover();
  await newest.getByRole('button', { name: '使用' }).click();
  // Once the fault is used up, the upload is under way. Closing the panel now must not cancel it:
  // the picture still arrives as the 51st.
  await expect.poll(() => service.faults.list()).toEqual([]);
  await button('关闭历史记录').click();
  service.faults.release();
  await expect.poll(pictures).toBe(51);
  expect(canvas.shell.errors).toEqual([]);
});
