/*
 * Presses the main button of three pages that order several images at once, and compares the
 * charges kept by the service with the files in the seller's folder. Each test gets a fresh
 * service, and `open` launches a program against it and wraps that in an `OrderPage`. What goes
 * wrong is arranged first, either as a fault on the service or as a blocked folder, and only then
 * comes the press that meets it. The service is stopped after each test, also when one fails
 * halfway.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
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

const patiently = { timeout: 200_000 };
const minute = 60_000;
/** That one press makes. */
const imagesOf: Record<OrderPageName, number> = { hot_clone: 3, sku_image: 2, white: 7 };
/**
 * Refunded charges don't count, so this number can be compared directly with the images that were
 * delivered.
 */
const charges = () => service.state.records.charges.filter(({ refunded }) => !refunded);

test.each<[name: OrderPageName, model: string]>([
  ['hot_clone', 'Ombrix3.0'],
  ['hot_clone', 'Ombrix3.5'],
  ['sku_image', 'Ombrix3.0'],
  ['sku_image', 'Ombrix3.5'],
  ['white', 'Ombrix2.0'],
  ['white', 'Ombrix2.5'],
  ['white', 'Ombrix3.5'],
])('%s with %s: every image of a press is saved and paid for once', async (name, model) => {
  const images = imagesOf[name];
  const { program, page } = await open(name);
  await page.shell.picture(`${name}-empty`);
  await page.fill();
  await page.chooseModel(model);
  await page.shell.picture(`${name}-filled`);
  // Tasks of a minute keep the cards at 生成中 long enough to be waited for and pictured. Moving the
  // clock of the service by that same minute then ends them without a real wait.
  service.state.taskMs = minute;
  await page.order();
  await page.cards('生成中').first().waitFor();
  await page.shell.picture(`${name}-busy`);
  // Whatever is accepted from now on must end too.
  service.state.taskMs = 500;
  service.clock.advance(minute);

  await expect.poll(() => page.files().length, patiently).toBe(images);
  await expect.poll(() => page.cards('生成完成').count(), patiently).toBeGreaterThanOrEqual(images);
  // Compared only after both polls have ended. An image that was charged twice or saved twice
  // would break one of the two numbers.
  expect([charges().length, page.files().length]).toEqual([images, images]);
  await page.shell.picture(`${name}-${model}`);
  expect(page.shell.errors).toEqual([]);
  await program.closeWindow();
});

test.each<OrderPageName>(['hot_clone', 'sku_image', 'white'])(
  '%s says what went wrong with one request, and the others go on',
  async (name) => {
    const { program, page } = await open(name);
    await page.fill();
    const body = { message: '点数不足，请充值后再试' };
    service.faults.order({ path: 'generation/submit', kind: 'refuse', status: 402, body });
    await page.order();
    await page.says(/失败 1 张：点数不足/).waitFor();
    const images = page.files().length;
    // The refused request must leave neither a charge nor a file. For hot_clone that means 2 and 2
    // after a press for 3.
    expect([charges().length, images]).toEqual([images, images]);

    // The form is as it was, so another press is all it takes. This time a reply gets lost.
    service.faults.order({ path: 'generation/submit', kind: 'drop-reply' });
    await page.order();
    await page.says(/1 张处理中，结果会自动更新/).waitFor();
    // Both presses add up here. For hot_clone `images` is 2, so 2 * 2 + 1 = 5: two from the first
    // press and three from the second, among them the one whose reply was lost.
    expect(charges()).toHaveLength(2 * images + 1);
    await program.closeWindow();
  },
);

test.each<OrderPageName>(['hot_clone', 'sku_image', 'white'])(
  '%s with Ombrix3.5 finds a request whose reply was lost, and says why one was refused',
  async (name) => {
    const { program, page } = await open(name);
    await page.fill();
    await page.chooseModel('Ombrix3.5');
    service.faults.order({ path: 'generation-v2/submit', kind: 'drop-reply' });
    await page.order();
    await page.cards('正在恢复连接').first().waitFor();
    await expect.poll(() => page.files().length, patiently).toBe(imagesOf[name]);
    // The request with the lost reply was taken by the service, so sending it again as a new order
    // would show up here as one charge too many.
    expect(charges()).toHaveLength(imagesOf[name]);
    await page.says(`已自动保存 ${imagesOf[name]} 张图片`).waitFor();

    const body = { message: '点数不足，请充值后再试' };
    service.faults.order({ path: 'generation-v2/submit', kind: 'refuse', status: 402, body });
    await page.order();
    await page.says(/点数不足/).waitFor();
    // The second press lacks just the refused image: 2 * 3 - 1 = 5 files for hot_clone, 13 for
    // white.
    await expect.poll(() => page.files().length, patiently).toBe(2 * imagesOf[name] - 1);
    expect(charges()).toHaveLength(2 * imagesOf[name] - 1);
    await program.closeWindow();
  },
);

test.each<OrderPageName>(['hot_clone', 'sku_image', 'white'])(
  '%s leaves out what is no picture, and what could not be saved is saved later without another charge',
  async (name) => {
    const { program, page } = await open(name);
    await page.fill();
    const offer = path.join(program.home, '报价单.pdf');
    writeFileSync(offer, '%PDF-1.4');
    await page.bring(offer);
    await page.says(/仅支持 JPG/).waitFor();

    // A plain file now stands where the folder belongs, so the images are made and charged but
    // can't be written.
    const giveBack = page.takeFolder();
    await page.order();
    await page.says(/无法创建保存目录/).waitFor();
    const images = charges().length;
    // `files` answers with an empty list here, since a plain file can't be listed as a folder.
    expect([images, page.files()]).toEqual([imagesOf[name], []]);
    giveBack();
    program.seller.willAnswer(page.folder);
    // Only the first failed card is saved again, hence one file, while the number of charges stays
    // where it was.
    await page.cards('保存失败').first().getByRole('button', { name: '重新保存' }).click();
    await expect.poll(() => page.files().length, patiently).toBe(1);
    expect(charges()).toHaveLength(images);
    await program.closeWindow();
  },
);
