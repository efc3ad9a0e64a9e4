import path from 'node:path';
import { expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { areTasksSaved, letTasksAge } from '../images/stored-tasks.ts';
import { crashPoints } from '../program/crash-points.ts';
import { launchProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';
import { BatchPage, saveTemplates } from './batch-page.ts';

/** What is paid for, and the folders that it belongs to, in the order of the lines. */
const kinds = {
  sheets: {
    // Fills in the page but returns the press instead of doing it, because the crash point decides
    // when the order starts.
    async fill(batch: BatchPage) {
      await batch.addPhotos('thermos-white.jpg', 'shoe-white.jpg');
      // The templates have come from the service.
      await batch.page.getByText('线路 4').waitFor();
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

/**
 * With a `home` the program starts again on what an earlier run left there, and the stored tasks
 * are aged before the page is opened. Without one it starts fresh.
 */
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
  // Each case has its own service, since the cases run concurrently and count charges.
  const service = await startService();
  service.state.taskMs = 500;
  saveTemplates(service, '影棚', '居家');
  const first = await open(service);
  const start = await fill(first.batch);
  // `savedCount` reads the disk at each call, so a crash point can wait for files to appear. The
  // number of folders is the number of lines in the batch.
  await reach({ ...first, start, savedCount: () => first.batch.files().length }, folders.length);
  await first.program.crash();
  // Faults ordered by the crash point must not hold up the second run.
  service.faults.clear();
  const { charges } = service.state.records;
  // `paid` is a copy made at the crash, while `charges` is read again at the end. Equal lengths
  // then show that the restart paid for nothing.
  const paid = charges.map(({ clientRequestId }) => clientRequestId);
  // No request id may have been charged twice.
  expect(new Set(paid).size).toBe(paid.length);

  const later = await open(service, first.program.home);
  // Waits for at least the files that were paid for; surplus ones are caught by the exact
  // comparison below. If nothing was paid, this passes at once and no file is expected.
  await until(() => later.batch.files().length >= paid.length * filesPerLine);
  await until(() => areTasksSaved(later.program.page));
  // The part of a request id after its last dash is the index of its line, counted from 0. For
  // sheets, an id ending in `-2` stands for nine files in `影棚/shoe-white`.
  const expected = paid.flatMap((id) => Array(filesPerLine).fill(folders[Number(id.split('-').at(-1))]));
  expect(later.batch.files().map(path.dirname).sort()).toEqual(expected.sort());
  expect(charges).toHaveLength(paid.length);
  await later.program.crash();
  await service.stop();
});
