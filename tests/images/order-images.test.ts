import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { OrderPage, type OrderPageName } from './order-page.ts';

let service: Service;

beforeEach(async () => {
  service = await startService();
  service.state.taskMs = 500;
});
afterEach(() => service.stop());

async function open(name: OrderPageName) {
  const program = await launchProgram({ service });
  const page = new OrderPage(program, name);
  await page.open();
  return { program, page };
}

const patiently = { timeout: 60_000 };
const charges = () => service.state.records.charges.filter(({ refunded }) => !refunded);

test.each<[name: OrderPageName, model: string, images: number]>([
  ['hot_clone', 'Ombrix3.0', 3],
  ['hot_clone', 'Ombrix3.5', 3],
  ['sku_image', 'Ombrix3.0', 2],
  ['sku_image', 'Ombrix3.5', 2],
  ['white', 'Ombrix2.0', 7],
  ['white', 'Ombrix2.5', 7],
  ['white', 'Ombrix3.5', 7],
])('%s with %s: one press makes %i images, each saved and paid for once', async (name, model, images) => {
  const { program, page } = await open(name);
  await page.shell.picture(`${name}-empty`);
  await page.fill();
  await page.chooseModel(model);
  await page.shell.picture(`${name}-filled`);
  await page.order();
  await page.cards('生成中').first().waitFor();
  await page.shell.picture(`${name}-busy`);

  await expect.poll(() => page.files().length, patiently).toBe(images);
  await expect.poll(() => page.cards('生成完成').count(), patiently).toBeGreaterThanOrEqual(images);
  expect([charges().length, page.files().length]).toEqual([images, images]);
  await page.shell.picture(`${name}-${model}`);
  expect(page.shell.errors).toEqual([]);
  await program.closeWindow();
});
