import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { areTasksSaved, letTasksAge } from '../images/stored-tasks.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';
import { BatchPage, saveTemplates } from './batch-page.ts';

interface Shop {
  service: Service;
  program: RunningProgram;
  batch: BatchPage;
  /** Presses the button that costs points. */
  start: () => Promise<void>;
}

const charges = ({ service }: Pick<Shop, 'service'>) => service.state.records.charges;
const untilStored = ({ program }: Shop, text: string) =>
  program.page.waitForFunction(
    (part) => Object.entries(localStorage).some(([key, entry]) => key.includes('tasks') && entry.includes(part)),
    text,
    { polling: 5 },
  );

async function startWithoutReplies(shop: Shop): Promise<void> {
  shop.service.faults.order({ path: '/submit', kind: 'hold-reply', times: 4 });
  await shop.start();
  await until(() => charges(shop).length > 1);
}

/** How far the program gets before it dies. */
const crashPoints: Record<string, (shop: Shop) => Promise<unknown>> = {
  'while the photos are uploaded': async ({ service, start }) => {
    service.faults.order({ path: 'upload/', kind: 'late', ms: 60_000 });
    await start();
    await until(() => service.faults.list().length === 0);
  },
  'after the requests were written down and before they leave': async (shop) => {
    await shop.start();
    await untilStored(shop, '"unknown"');
  },
  'after they were sent and before the replies': async (shop) => {
    await startWithoutReplies(shop);
    await pause(1_000);
  },
  'after the replies and before those are written down': async (shop) => {
    await startWithoutReplies(shop);
    shop.service.faults.release();
  },
  'while the results are being made': async (shop) => {
    shop.service.state.taskMs = 3_600_000;
    await shop.start();
    await untilStored(shop, '"生成中"');
    await pause(1_000);
    // Whatever is accepted from now on must end too.
    shop.service.state.taskMs = 500;
    shop.service.clock.advance(3_600_000);
  },
  'while they are being saved': async (shop) => {
    shop.service.faults.order({ path: 'media/', kind: 'late', ms: 60_000, times: 10 });
    await shop.start();
    await untilStored(shop, '"保存中"');
    await pause(1_000);
  },
  'after they were saved and before that is written down': async (shop) => {
    await shop.start();
    await until(() => shop.batch.files().length > 0);
  },
};

/** What is paid for, and the folders that it belongs to, in the order of the lines. */
const kinds = {
  sheets: {
    async fill(batch: BatchPage) {
      await batch.addPhotos('thermos-white.jpg', 'shoe-white.jpg');
      return () => batch.press('开始批量生成');
    },
    folders: ['影棚/thermos-white', '居家/thermos-white', '影棚/shoe-white', '居家/shoe-white'],
    filesPerLine: 9,
  },
  films: {
    async fill(batch: BatchPage) {
      await batch.show('视频批量');
      await batch.addPhotos('thermos-white.jpg', 'shoe-white.jpg');
      await batch.write('热水注入', '踩过台阶', '灯光亮起');
      return () => batch.press('开始批量生成');
    },
    folders: ['视频脚本/视频任务 01', '视频脚本/视频任务 02', '视频脚本/视频任务 03'],
    filesPerLine: 1,
  },
};

async function open(service: Service, home?: string) {
  const program = await launchProgram({ service, ...(home && { home }) });
  if (home) await letTasksAge(program.page);
  const batch = new BatchPage(program);
  await batch.signIn();
  await batch.open();
  return { service, program, batch };
}

test.concurrent.each(
  Object.entries(kinds).flatMap(([kind, rules]) =>
    Object.entries(crashPoints).map(([point, reach]) => ({ kind, rules, point, reach })),
  ),
)('$kind: the program dies $point', async ({ rules: { fill, folders, filesPerLine }, reach }) => {
  const service = await startService();
  service.state.taskMs = 500;
  saveTemplates(service, '影棚', '居家');
  const first = await open(service);
  await reach({ ...first, start: await fill(first.batch) });
  await first.program.crash();
  service.faults.clear();
  const paid = charges(first).map(({ clientRequestId }) => clientRequestId);
  expect(new Set(paid).size).toBe(paid.length);

  const later = await open(service, first.program.home);
  await until(() => later.batch.files().length >= paid.length * filesPerLine);
  await until(() => areTasksSaved(later.program.page));
  const expected = paid.flatMap((id) => Array(filesPerLine).fill(folders[Number(id.split('-').at(-1))]));
  expect(later.batch.files().map(path.dirname).sort()).toEqual(expected.sort());
  expect(charges(later)).toHaveLength(paid.length);
  await later.program.crash();
  await service.stop();
});
