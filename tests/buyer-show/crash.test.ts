/*
 * Kills the program while a paid buyer-show order is under way, then checks that a second start on
 * the same home folder saves four files per charge and pays nothing again. Both pages are combined
 * with the listed crash points, and the cases run concurrently, each with its own service. The
 * first run orders and dies; the second only enters the shell, without opening the page.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { startService } from '../../service/service.ts';
import { areTasksSaved, letTasksAge } from '../images/stored-tasks.ts';
import { crashPoints } from '../program/crash-points.ts';
import { launchProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';
import { BuyerShowPages, photo } from './buyer-show-pages.ts';

const works = {
  买家秀生成: {
    folder: 'buyer_show',
    requests: 1,
    async start(pages: BuyerShowPages) {
      await pages.bring('上传商品图', photo('mug-white.jpg'));
      await pages.fill('商品名称', '手作陶瓷咖啡杯');
      // A comment is a charge without photos, so with it four files per charge would no longer add
      // up.
      await pages.page.getByLabel('同时生成评语').uncheck();
      await pages.order('生成 4 张买家秀');
    },
  },
  买家秀批量: {
    folder: 'buyer_show_batch',
    requests: 2,
    async start(pages: BuyerShowPages) {
      await pages.fill('批量商品类型', '家居用品');
      await pages.bring('上传商品图', photo('mug-white.jpg'), photo('lamp-white.jpg'));
      await pages.order('开始生成 2 个任务');
    },
  },
};
type PageName = keyof typeof works;

test.concurrent.each(
  (Object.keys(works) as PageName[]).flatMap((name) =>
    Object.entries(crashPoints).map(([point, reach]) => ({ name, point, reach })),
  ),
)('$name: the program dies $point', async ({ name, reach }) => {
  const { folder, requests, start } = works[name];
  const service = await startService();
  service.state.taskMs = 500;
  const open = async (home?: string) => {
    const program = await launchProgram({ service, ...(home && { home }) });
    if (home) await letTasksAge(program.page, 1);
    const pages = new BuyerShowPages(program);
    // What was paid for comes without the page.
    await (home ? pages.shell.enter() : pages.open(name));
    const savedCount = () => Object.values(pages.files(folder)).reduce((sum, count) => sum + count, 0);
    return { service, program, pages, savedCount };
  };

  const first = await open();
  await reach({ ...first, start: () => start(first.pages), savingStatus: '待保存结果' }, requests);
  await first.program.crash();
  service.faults.clear();
  // What was on its way arrives all the same.
  await pause(500);
  // The crash point decides how much was charged: two charges ask for 8 files, none asks for 0.
  const charged = service.state.records.charges.length;

  const later = await open(first.program.home);
  await until(() => later.savedCount() >= charged * 4);
  // The wait above ends at enough files; settled tasks let the exact comparison catch extra files
  // or charges.
  await until(() => areTasksSaved(later.program.page));
  expect([later.savedCount(), service.state.records.charges.length]).toEqual([charged * 4, charged]);
  await later.program.crash();
  await service.stop();
});
