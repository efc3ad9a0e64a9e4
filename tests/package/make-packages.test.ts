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

const patiently = { timeout: 60_000 };
const charges = () => service.state.records.charges.filter(({ refunded }) => !refunded);
const products = { 墨绿保温杯: 'thermos-white.jpg', 复古红帆布鞋: 'shoe-white.jpg' };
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
