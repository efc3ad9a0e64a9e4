import { setTimeout as pause } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { ImagePage } from './image-page.ts';
import { areTasksSaved, letTasksAge } from './stored-tasks.ts';

interface Shop {
  service: Service;
  program: RunningProgram;
  images: ImagePage;
}

/** Looks often, because the program is to die right then. */
const until = (holds: () => boolean | Promise<boolean>) => vi.waitUntil(holds, { interval: 5, timeout: 60_000 });

const charges = ({ service }: Shop) => service.state.records.charges;
const files = ({ images }: Shop) => images.files().filter((name) => !name.startsWith('.'));
const untilStored = ({ program }: Shop, text: string) =>
  program.page.waitForFunction(
    (part) => Object.entries(localStorage).some(([key, entry]) => key.includes('tasks') && entry.includes(part)),
    text,
    { polling: 5 },
  );

async function generateWithoutReply(shop: Shop, requests: number): Promise<void> {
  shop.service.faults.order({ path: 'generation/submit', kind: 'hold-reply', times: requests });
  await shop.images.generate();
  await until(() => charges(shop).length === requests);
}

/** How far the program gets before it dies. */
const crashPoints: Record<string, (shop: Shop, requests: number) => Promise<unknown>> = {
  'while the photo is uploaded': async ({ service, images }) => {
    service.faults.order({ path: 'upload/', kind: 'late', ms: 60_000 });
    await images.generate();
    await until(() => service.faults.list().length === 0);
  },
  'after the request was written down and before it leaves': async (shop, requests) => {
    // An answer would end the state that is waited for.
    shop.service.faults.order({ path: 'generation/submit', kind: 'hold-reply', times: requests });
    await shop.images.generate();
    await untilStored(shop, '"unknown"');
  },
  'after it was sent and before the reply': async (shop, requests) => {
    await generateWithoutReply(shop, requests);
    await pause(1_000);
  },
  'after the reply and before that is written down': async (shop, requests) => {
    await generateWithoutReply(shop, requests);
    shop.service.faults.release();
  },
  'while the images are being made': async (shop) => {
    shop.service.state.taskMs = 3_600_000;
    await shop.images.generate();
    await untilStored(shop, '"生成中"');
    await pause(1_000);
    shop.service.clock.advance(3_600_000);
  },
  'while they are being saved': async (shop) => {
    shop.service.faults.order({ path: 'media/', kind: 'late', ms: 60_000, times: 10 });
    await shop.images.generate();
    await untilStored(shop, '"保存中"');
    await pause(1_000);
  },
  'after they were saved and before that is written down': async (shop) => {
    await shop.images.generate();
    await until(() => files(shop).length > 0);
  },
};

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
    if (home) await letTasksAge(program.page);
    const images = new ImagePage(program);
    await images.open();
    return { service, program, images };
  };

  const first = await open();
  await first.images.fill({ model, count: 2, photo: 'shoe-white.jpg' });
  await reach(first, requests);
  await first.program.crash();
  service.faults.clear();
  const charged = charges(first).length;

  const later = await open(first.program.home);
  const paidImages = (charged * 2) / requests;
  await until(() => files(later).length >= paidImages);
  await until(() => areTasksSaved(later.program.page));
  expect([charges(later).length, files(later).length]).toEqual([charged, paidImages]);
  await later.program.crash();
  await service.stop();
});
