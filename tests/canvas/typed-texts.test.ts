/*
 * Drives the launched program through its pages and checks that typed texts outlast leaving the
 * canvas, refused saves, a change between the two markets and the end of the program. Faults
 * ordered at the service hold or refuse chosen requests, and the fields and the service's records
 * are then compared with what was typed. All tests share one service, one program and one canvas,
 * and each starts on the page where the one before it stopped, so their order matters.
 */
import { once } from 'node:events';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { CanvasPage } from './canvas-page.ts';
import { putShoeCanvas } from './canvas-rows.ts';

let service: Service;
let program: RunningProgram;
let canvas: CanvasPage;

beforeAll(async () => {
  service = await startService();
  putShoeCanvas(service);
  program = await launchProgram({ service });
  canvas = new CanvasPage(program);
  await canvas.open('春季帆布鞋上新');
});
afterAll(() => service.stop());

const field = () => canvas.card('卖点文案').getByLabel('节点正文');
/**
 * Read with `at`, so -1 is the last card in the list. The default 0 is the card that `field` types
 * into.
 */
const stored = (card = 0) => service.state.records.canvases?.[0]?.nodes.at(card)?.current_payload?.text;

async function turnTo(side: '国内电商' | '跨境电商'): Promise<void> {
  await canvas.page.getByText(side, { exact: true }).click();
  await canvas.shell.navigation().getByRole('button', { name: '创作画布', exact: true }).click();
}

test('an instruction is kept when the page is left right after 生成, before anything was ordered', async () => {
  await canvas.instruct('商品原图', '换成薄荷绿背景');
  service.faults.order({ path: 'snapshot', kind: 'hold-reply' });
  await canvas.dragTo('商品原图', 500, 500);
  // The fault leaves the list once a request has met it, so from here on the drag's snapshot is
  // under way and its reply is held.
  await expect.poll(() => service.faults.list()).toEqual([]);
  await canvas.page.getByRole('button', { name: '生成', exact: true }).click();
  await canvas.leave();
  // Released only after the page was left, so the press on 生成 falls into the time when the save
  // was still open. The empty charges below show that no order went out.
  service.faults.release();
  await canvas.openFromList('春季帆布鞋上新');
  await canvas.select('商品原图');
  const prompt = canvas.page.getByRole('textbox', { name: '生成指令' }).first();
  await expect.poll(() => prompt.inputValue()).toBe('换成薄荷绿背景');
  expect(service.state.records.charges).toEqual([]);
});

test('an instruction that was only typed is there when the canvas is opened again', async () => {
  await canvas.instruct('主图 琥珀', '换成木桌');
  await canvas.leave();
  await canvas.openFromList('春季帆布鞋上新');
  await canvas.select('主图 琥珀');
  const prompt = canvas.page.getByRole('textbox', { name: '生成指令' }).first();
  await expect.poll(() => prompt.inputValue()).toBe('换成木桌');
});

test('what was typed while the service made no card comes back in the next one, and is written on there', async () => {
  const node = canvas.card('文本节点');
  const text = node.getByLabel('节点正文');
  service.faults.order({ path: 'snapshot', kind: 'hold-reply' });
  await canvas.dragTo('卖点文案', 300, 300);
  await expect.poll(() => service.faults.list()).toEqual([]);
  // Refused so many times that no further try gets through before `clear`.
  service.faults.order({ path: 'client/canvas', kind: 'refuse', status: 503, body: {}, times: 1_000 });
  for (const words of ['米白鞋底', '复古红鞋面']) {
    await canvas.insert('文本');
    // The new card must have the focus first, or the keys would go into the one before it.
    await text.last().and(canvas.page.locator(':focus')).waitFor();
    await canvas.page.keyboard.type(words);
  }
  service.faults.release();
  await canvas.page.getByText('你输入的文字已保留').waitFor();
  expect(await node.count()).toBe(0);

  service.faults.clear();
  // The card is made, and its text can't be saved yet.
  service.faults.order({ path: 'nodes/', method: 'PATCH', kind: 'refuse', status: 503, body: {}, times: 1_000 });
  await canvas.insert('文本');
  await canvas.page.getByText('当前服务暂不可用').waitFor();
  // Lifted before more is typed, so that the next save of the whole text can succeed.
  service.faults.clear();
  await canvas.page.keyboard.type('，薄荷绿背景');
  await canvas.page.keyboard.press('Escape');
  // The two kept texts are joined by an empty line, and what is typed now goes on at the end of
  // the second.
  const written = '米白鞋底\n\n复古红鞋面，薄荷绿背景';
  await expect.poll(() => stored(-1)).toBe(written);
  expect(await text.inputValue()).toBe(written);
  await canvas.page.getByRole('button', { name: '重置', exact: true }).click();
  // Saved a moment later. Until then the other side would open the canvas around the new card.
  await expect.poll(() => service.state.records.canvases?.[0]?.viewport).toEqual({ x: 0, y: 0, zoom: 1 });
});

test('an instruction that was typed on one side of the program shows on the other', async () => {
  // Looked up anew at each use, so one locator serves both sides.
  const prompt = canvas.page.getByRole('textbox', { name: '生成指令' }).first();
  await canvas.instruct('商品原图', '换成木桌');
  await turnTo('跨境电商');
  await canvas.openFromList('春季帆布鞋上新');
  await canvas.instruct('商品原图', '换成木桌，晨光');
  await turnTo('国内电商');
  await expect.poll(() => prompt.inputValue()).toBe('换成木桌，晨光');
  // Closes the canvas on this side again, because the next test opens it here from the list.
  await turnTo('跨境电商');
  await canvas.leave();
  await turnTo('国内电商');
});

test('a text shows on both sides of the program, and one typed right before the end is kept', async () => {
  await turnTo('跨境电商');
  await canvas.openFromList('春季帆布鞋上新');
  await field().fill('米白鞋底');
  await turnTo('国内电商');
  await expect.poll(() => field().inputValue()).toBe('米白鞋底');

  service.faults.order({ path: 'snapshot', kind: 'hold-reply' });
  await canvas.dragTo('卖点文案', 300, 300);
  await field().fill('米白鞋底，防滑');
  // Listens before the button is pressed, so that a quick exit isn't missed.
  const ended = once(program.process, 'exit');
  await canvas.page.getByRole('button', { name: '关闭', exact: true }).click();
  // Released only after closing was asked for: the program has to wait for the save before it
  // exits, or the last words would be missing below.
  service.faults.release();
  await ended;
  expect(stored()).toBe('米白鞋底，防滑');
});
