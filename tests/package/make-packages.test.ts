/*
 * Turns products into folders of pictures with a single press and checks the folders, the reports
 * and the charges. The tests share `open` and a service that is started anew for each of them.
 * They cover both kinds of model, since these differ in when a report is written and in how a
 * blocked folder is announced. The last test makes sure that neither a blocked folder nor a
 * sign-out leads to a charge.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { PackagePage } from './package-page.ts';

let service: Service;

beforeEach(async () => {
  service = await startService();
  service.state.taskMs = 500;
});
afterEach(() => service.stop());

async function open(home?: string) {
  const program = await launchProgram({ service, ...(home && { home }) });
  const packages = new PackagePage(program);
  await packages.open();
  return { program, packages };
}

const patiently = { timeout: 200_000 };
const charges = () => service.state.records.charges.filter(({ refunded }) => !refunded);
const products = { 墨绿保温杯: 'thermos-white.jpg', 复古红帆布鞋: 'shoe-white.jpg' };
/**
 * What the folder of a finished product holds: two text files and 4 + 1 + 9 = 14 pictures.
 */
const folder = 'package.json, report.txt, 主图 4, 白底图 1, 详情页 9';

test('two products become two folders of pictures with one press', async () => {
  const { program, packages } = await open();
  await packages.shell.picture('package-empty');
  await packages.fill(products);
  await packages.shell.picture('package-filled');
  await packages.start();
  await packages.page.getByText('一键商品素材包已完成', { exact: true }).waitFor(patiently);
  expect(packages.folders()).toEqual({ 墨绿保温杯: folder, 复古红帆布鞋: folder });
  expect(packages.report('墨绿保温杯')).toContain('[成功] 详情页生成：9 张');
  // Charges count requests, not pictures: three for each product (main pictures, white background,
  // details), so 6 for 28 pictures.
  expect(charges()).toHaveLength(6);
  await packages.shell.picture('package-done');
  expect(packages.shell.errors).toEqual([]);
  await program.closeWindow();
});

test('the same with Ombrix3.5, whose reports are written when the seller asks for them', async () => {
  const { program, packages } = await open();
  await packages.fill(products);
  await packages.chooseModel('Ombrix3.5');
  await packages.start();
  const done = packages.page.getByRole('table').getByText('已完成', { exact: true });
  // One row for each of the six requests. The report is asked for only when all are done, because
  // it records the state at that moment.
  await expect.poll(() => done.count(), patiently).toBe(6);
  await packages.page.getByRole('button', { name: '按实际结果保存报告' }).click();
  await packages.page.getByText('已按 2 个商品的实际任务和保存结果更新报告').waitFor();
  expect(packages.folders()).toEqual({ 墨绿保温杯: folder, 复古红帆布鞋: folder });
  expect(packages.report('复古红帆布鞋')).toContain('[成功] 详情页生成：9 张');
  expect(charges()).toHaveLength(6);
  await packages.shell.picture('package-newer-done');
  expect(packages.shell.errors).toEqual([]);
  await program.closeWindow();
});

test('what is no picture stays out, and two products of one long name get folders of their own', async () => {
  const { program, packages } = await open();
  const { page } = packages;
  // Four characters repeated 18 times make 72, close to the limit of 80 that is checked at the
  // end.
  const name = '加厚保温'.repeat(18);
  await page
    .getByLabel('批量上传商品图')
    .setInputFiles([{ name: '说明.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF') }]);
  await page.getByText('请上传 JPG、PNG 或 WEBP 商品图').waitFor();
  // The second name differs only by a space at its end, so the two products would share a folder
  // if names alone decided.
  await packages.fill({ [name]: 'thermos-white.jpg', [`${name} `]: 'thermos.jpg' });
  await packages.openStep('详情页参数');
  await page.getByLabel('启用详情页').uncheck();
  for (const model of ['原有模型配置', 'Ombrix3.5']) {
    await packages.chooseModel(model);
    await packages.start();
    // Each round adds 2 * (4 + 1) = 10 pictures, since the detail pages are off. The second round
    // starts with the 10 of the first.
    const before = model === 'Ombrix3.5' ? 10 : 0;
    await expect.poll(() => packages.pictures().length, patiently).toBe(before + 10);
    await page.getByRole('button', { name: '开始生成' }).waitFor(patiently);
  }
  // Two products in two rounds give four folders. A shared one would shorten the list, and a name
  // that is too long would turn one entry to false.
  expect(packages.productFolders().map(({ length }) => length <= 80)).toEqual(Array(4).fill(true));
  await program.closeWindow();
});

test.each([
  ['原有模型配置', '素材包有 6 个任务失败，其余任务已继续执行'],
  ['Ombrix3.5', '商品保存目录准备失败，尚未提交生成'],
])('%s: a folder that can not be written and a sign-out during the uploads cost nothing', async (model, refusal) => {
  const { program, packages } = await open();
  const { page } = packages;
  await packages.fill(products);
  await packages.chooseModel(model);
  // A file stands where the folder should be made.
  const root = path.join(program.home, 'Pictures/Pelorin/domestic');
  mkdirSync(root, { recursive: true });
  writeFileSync(path.join(root, 'product_package'), '');
  await packages.start();
  await page.getByText(refusal).last().waitFor();
  await packages.shell.picture(`package-no-folder-${model}`);
  // The way has to be free again, or the next press would stop at the folder and never reach the
  // uploads.
  rmSync(path.join(root, 'product_package'));

  service.faults.order({ path: 'upload/', kind: 'hold-reply', times: 2 });
  await packages.start();
  // An empty list means that both held uploads have arrived, so the sign-out falls right between
  // upload and order.
  await expect.poll(() => service.faults.list().length).toBe(0);
  await packages.shell.signOut();
  // The replies come only after the sign-out. A program that simply went on would now submit its
  // orders, and they would be charged.
  service.faults.release();
  // Long enough for the requests to follow, if they did.
  await pause(2_000);
  expect(charges()).toHaveLength(0);
  await program.closeWindow();
});
