/*
 * Kills the program at each crash point while it makes product packages, once per model, and
 * checks that a second launch saves every picture that was paid for without a new charge. The
 * second program uses the same home, and its stored tasks are made a day older before the page is
 * opened. Unlike a seller, the test doesn't press start again, so whatever arrives after the crash
 * comes from the stored tasks alone.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { startService } from '../../service/service.ts';
import { areTasksSaved, letTasksAge } from '../images/stored-tasks.ts';
import { crashPoints } from '../program/crash-points.ts';
import { launchProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';
import { PackagePage } from './package-page.ts';

const products = { 墨绿保温杯: 'thermos-white.jpg', 复古红帆布鞋: 'shoe-white.jpg' };
/** Main pictures and a white background for each. */
const requests = 4;

test.concurrent.each(
  ['原有模型配置', 'Ombrix3.5'].flatMap((model) =>
    Object.entries(crashPoints).map(([point, reach]) => ({ model, point, reach })),
  ),
)('$model: the program dies $point', async ({ model, reach }) => {
  const service = await startService();
  service.state.taskMs = 500;
  const open = async (home?: string) => {
    const program = await launchProgram({ service, ...(home && { home }) });
    if (home) await letTasksAge(program.page, 1);
    const packages = new PackagePage(program);
    await packages.open();
    return { service, program, packages };
  };

  const first = await open();
  await first.packages.fill(products);
  await first.packages.openStep('详情页参数');
  // Without detail pages each product needs two requests, which gives the four that `reach` is
  // told about.
  await first.packages.page.getByLabel('启用详情页').uncheck();
  await first.packages.chooseModel(model);
  const { start, pictures } = first.packages;
  // The label of a picture being saved differs between the models, and the crash point needs the
  // right one to recognise that moment.
  const savingStatus = model === 'Ombrix3.5' ? '待保存结果' : '保存中';
  await reach({ ...first, start, savedCount: () => pictures().length, savingStatus }, requests);
  await first.program.crash();
  service.faults.clear();
  // What was on its way arrives all the same.
  await pause(500);
  const charged = service.state.records.charges.map(({ clientRequestId }) => clientRequestId);

  const later = await open(first.program.home);
  // A request for main pictures yields 4, one for a white background 1. If all four were charged,
  // that is 4 + 1 + 4 + 1 = 10.
  const paid = charged.map((id) => (id.includes('main') ? 4 : 1)).reduce((sum, count) => sum + count, 0);
  await until(() => later.packages.pictures().length >= paid);
  await until(() => areTasksSaved(later.program.page));
  // Checked again once all tasks are saved, because the wait above would also accept too many
  // pictures.
  expect(later.packages.pictures()).toHaveLength(paid);
  expect(new Set(charged).size).toBe(charged.length);
  expect(service.state.records.charges).toHaveLength(charged.length);
  await later.program.crash();
  await service.stop();
});
