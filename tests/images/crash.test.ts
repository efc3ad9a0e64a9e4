/*
 * Kills the program at each shared crash point while it makes two images, then restarts it in the
 * same home and checks that what was paid for arrives once. The points run for a model that takes
 * one request for both images and for one that takes a request for each. Every case has its own
 * service and program, so the cases run concurrently.
 */
import { expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { crashPoints } from '../program/crash-points.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';
import { ImagePage } from './image-page.ts';
import { areTasksSaved, letTasksAge } from './stored-tasks.ts';

interface Shop {
  service: Service;
  program: RunningProgram;
  images: ImagePage;
}

const charges = ({ service }: Shop) => service.state.records.charges;
const files = ({ images }: Shop) => images.files().filter((name) => !name.startsWith('.'));

// One request for both images, and one for each.
const models = { 'Ombrix2.0': 1, 'Ombrix3.0': 2 };

test.concurrent.each(
  Object.entries(models).flatMap(([model, requests]) =>
    Object.entries(crashPoints).map(([point, reach]) => ({ model, requests, point, reach })),
  ),
)('$model: the program dies $point', async ({ model, requests, reach }) => {
  const service = await startService();
  service.state.taskMs = 500;
  const open = async (home?: string): Promise<Shop> => {
    const program = await launchProgram({ service, ...(home && { home }) });
    // Only a restart finds earlier tasks. They are aged before the image page opens and takes them
    // up.
    if (home) await letTasksAge(program.page);
    const images = new ImagePage(program);
    await images.open();
    return { service, program, images };
  };

  const first = await open();
  await first.images.fill({ model, count: 2, photo: 'shoe-white.jpg' });
  await reach({ ...first, start: first.images.generate, savedCount: () => files(first).length }, requests);
  await first.program.crash();
  service.faults.clear();
  // Read after the crash, when the dead program can order no more. The restart must not add to it.
  const charged = charges(first).length;

  const later = await open(first.program.home);
  // Each request pays for 2 / requests images. One charge of Ombrix2.0 gives 1 * 2 / 1 = 2 images;
  // one of the two charges of Ombrix3.0 gives 1 * 2 / 2 = 1.
  const paidImages = (charged * 2) / requests;
  await until(() => files(later).length >= paidImages);
  await until(() => areTasksSaved(later.program.page));
  // The wait above accepts too many files, so the exact numbers are compared once the tasks are
  // saved.
  expect([charges(later).length, files(later).length]).toEqual([charged, paidImages]);
  await later.program.crash();
  await service.stop();
});
