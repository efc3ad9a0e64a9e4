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
const stored = () => service.state.records.canvases?.[0]?.nodes[0]?.current_payload?.text;

async function turnTo(side: '国内电商' | '跨境电商'): Promise<void> {
  await canvas.page.getByText(side, { exact: true }).click();
  await canvas.shell.navigation().getByRole('button', { name: '创作画布', exact: true }).click();
}

test('an instruction is kept when the page is left right after 生成, before anything was ordered', async () => {
  await canvas.instruct('商品原图', '换成薄荷绿背景');
  service.faults.order({ path: 'snapshot', kind: 'hold-reply' });
  await canvas.dragTo('商品原图', 500, 500);
  await expect.poll(() => service.faults.list()).toEqual([]);
  await canvas.page.getByRole('button', { name: '生成', exact: true }).click();
  await canvas.leave();
  service.faults.release();
  await canvas.openFromList('春季帆布鞋上新');
  await canvas.select('商品原图');
  const prompt = canvas.page.getByRole('textbox', { name: '生成指令' }).first();
  await expect.poll(() => prompt.inputValue()).toBe('换成薄荷绿背景');
  expect(service.state.records.charges).toEqual([]);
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
  const ended = once(program.process, 'exit');
  await canvas.page.getByRole('button', { name: '关闭', exact: true }).click();
  service.faults.release();
  await ended;
  expect(stored()).toBe('米白鞋底，防滑');
});
