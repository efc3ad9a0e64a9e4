/*
 * Kills the running program at chosen moments of a paid order and starts it again on the same home
 * folder, to check that paid results still arrive and nothing is charged twice. Each test has its
 * own service, which outlives the crash and whose charge records are the measure before and after.
 * That separate service is also what lets the tests run concurrently.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';
import { CanvasPage, gridTitle } from './canvas-page.ts';

interface Shop {
  service: Service;
  program: RunningProgram;
  canvas: CanvasPage;
}

const hour = 3_600_000;

const charges = ({ service }: Shop) => service.state.records.charges.length;
const run = ({ canvas }: Shop) => canvas.tool('运行').click();

async function open(service: Service, home?: string): Promise<Shop> {
  const program = await launchProgram({ service, ...(home && { home }) });
  const canvas = new CanvasPage(program);
  await canvas.enter();
  return { service, program, canvas };
}

/** How far the program gets before it dies. */
const crashPoints: Record<string, (shop: Shop) => Promise<unknown>> = {
  'while a reference picture is uploaded': async (shop) => {
    shop.service.faults.order({ path: 'upload/', kind: 'late', ms: 60_000 });
    await run(shop);
    await until(() => shop.service.faults.list().length === 0);
  },
  'before the request leaves': async (shop) => {
    shop.service.faults.order({ path: '/run', kind: 'drop-request' });
    await run(shop);
    await until(() => shop.service.faults.list().length === 0);
  },
  'after the request was sent': async (shop) => {
    shop.service.faults.order({ path: '/run', kind: 'hold-reply' });
    await run(shop);
    // The charge is recorded while the reply is still held, so the program dies without knowing
    // that it has paid.
    await until(() => charges(shop) === 1);
  },
  'while the picture is being made': async (shop) => {
    shop.service.state.taskMs = hour;
    await run(shop);
    await shop.canvas.card('主图').getByText('正在生成图片…').waitFor();
    // The crash must come after the state has been written, or the next start would have nothing
    // to resume this run from.
    await shop.program.untilOnDisk();
    shop.service.clock.advance(hour);
    shop.service.state.taskMs = 500;
  },
};

test.concurrent.each(Object.entries(crashPoints))('the program dies %s', async (_point, reach) => {
  const service = await startService();
  service.state.taskMs = 500;
  const first = await open(service);
  await first.canvas.create('春季上新');
  await first.canvas.addMedia('图片', '主图');
  // The photo is needed for the upload crash point: without a reference picture no request would
  // meet that fault.
  await first.canvas.instruct('主图', '薄荷绿纸背景', 'shoe-white.jpg');
  await reach(first);
  await first.program.crash();
  service.faults.clear();
  const charged = charges(first);
  expect(charged).toBeLessThanOrEqual(1);

  const later = await open(service, first.program.home);
  const { canvas } = later;
  await canvas.page.clock.install();
  await canvas.openFromList('春季上新');
  const card = canvas.card('主图');
  await canvas.select('主图');
  // The service may take its time with a request that nobody has heard of again.
  const isWorking = () => canvas.page.getByRole('toolbar').getByText('处理中').isVisible();
  // Page time and real time both have to pass: runFor fires a minute of the page's timers at once,
  // and the pause gives real requests the time to be answered.
  while (await isWorking()) {
    await canvas.page.clock.runFor(60_000);
    await pause(300);
  }
  if (charged) await card.locator('img').first().waitFor();

  await canvas.instruct('主图', '换成晨光');
  await run(later);
  // Counts from what the first program paid: after 1 charge this waits for 2, after 0 for 1. The
  // earlier order must not add one of its own.
  await until(() => charges(later) === charged + 1);
  await later.program.crash();
  await service.stop();
});

test.concurrent('the program dies while a grid is made, and each of its cards gets its own picture', async () => {
  const service = await startService();
  service.state.taskMs = hour;
  const first = await open(service);
  await first.canvas.create('分镜');
  await first.canvas.addMedia('视频', '上脚', 'film.mp4');
  await first.canvas.orderGrid(4);
  await first.canvas.card(gridTitle).getByText('正在处理视频…').first().waitFor();
  await first.program.crash();
  service.clock.advance(hour);
  service.state.taskMs = 500;

  const later = await open(service, first.program.home);
  const { canvas, program } = later;
  await canvas.openFromList('分镜');
  const cards = canvas.card(gridTitle);
  const pictures = async (count: number) => {
    const images = cards.getByRole('img');
    await until(async () => (await images.count()) === count);
    return images.evaluateAll((list) => list.map((image) => (image as HTMLImageElement).src));
  };
  const made = await pictures(4);
  // Four different sources show that no two cards share a picture, and the single charge that the
  // restart did not order the grid again.
  expect([new Set(made).size, charges(later)]).toEqual([4, 1]);

  // Position 1 is deleted twice. The list closes up after the first time, so made[1] and made[2]
  // go while made[0] and made[3] stay; waiting for the count keeps the second click from hitting
  // the old list.
  for (const left of [3, 2]) {
    await cards.nth(1).getByText(gridTitle).click();
    await canvas.tool('删除节点').click();
    await until(async () => (await cards.count()) === left);
  }
  await canvas.orderGrid(4);
  const all = await pictures(6);
  // The two pictures left and four new ones make six, for a second charge.
  expect([new Set(all).size, charges(later)]).toEqual([6, 2]);
  expect(all).toEqual(expect.arrayContaining([made[0], made[3]]));
  await program.crash();
  await service.stop();
});
