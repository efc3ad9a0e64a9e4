import { setTimeout as pause } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { OutfitPage } from './outfit-page.ts';

interface Shop {
  service: Service;
  program: RunningProgram;
  outfit: OutfitPage;
}

const pieces = ['bag-blush.jpg', 'shoe-amber.jpg', 'lamp-red.jpg', 'kettle.jpg'];
const models = ['bag-white.jpg', 'shoe-blue.jpg', 'lamp-tall.jpg', 'kettle-tall.jpg', 'mug-white.jpg'];
const total = 20;

/** Looks often, because the program is to die right then. */
const until = (holds: () => boolean | Promise<boolean>) => vi.waitUntil(holds, { interval: 5, timeout: 110_000 });

const chargedIds = ({ service }: Shop) => service.state.records.tasks.map(({ clientRequestId }) => clientRequestId);

/** The ids of those in the journal that may have left. */
const sentRequests = ({ program }: Shop): Promise<string[]> =>
  program.page.evaluate(() => {
    const journal = Object.entries(localStorage).find(([key]) => key.startsWith('plrn.outfit.legacy.pending'))?.[1];
    const requests: { id: string; generationSubmissionState: string }[] = JSON.parse(journal ?? '[]');
    return requests.filter((request) => request.generationSubmissionState === 'unknown').map(({ id }) => id);
  });

/** Until so many requests of the journal say that. */
const untilJournal = ({ program }: Shop, text: string, count = 1) =>
  program.page.waitForFunction(
    ([part, wanted]) => {
      const journal = Object.entries(localStorage).find(([key]) => key.startsWith('plrn.outfit.legacy.pending'))?.[1];
      return (journal?.split(part).length ?? 0) > wanted;
    },
    [text, count] as const,
    { polling: 5 },
  );

/** Before a request leaves, nobody waits for the disk: the browser takes some seconds to write what was arranged. */
const untilOnDisk = () => pause(10_000);

/** How far the program gets before it dies. */
const crashPoints: Record<string, (shop: Shop) => Promise<unknown>> = {
  'while the photos are uploaded': async ({ service, outfit }) => {
    await untilOnDisk();
    service.faults.order({ path: 'upload/', kind: 'late', ms: 60_000 });
    await outfit.submit().click();
    await until(() => !service.faults.list().some(({ fault }) => fault.kind === 'late'));
  },
  'after the requests were written down and before any leaves': async (shop) => {
    await untilOnDisk();
    await shop.outfit.submit().click();
    await untilJournal(shop, '"unconfirmed"');
  },
  'after some were sent and before their replies': async (shop) => {
    shop.service.faults.order({ path: 'generation/submit', kind: 'hold-reply', times: 4 });
    await shop.outfit.submit().click();
    await until(() => chargedIds(shop).length === 4);
    await pause(500);
  },
  'after their replies and before those are written down': async (shop) => {
    shop.service.faults.order({ path: 'generation/submit', kind: 'hold-reply', times: 4 });
    await shop.outfit.submit().click();
    await until(() => chargedIds(shop).length === 4);
    shop.service.faults.release();
  },
  'while the pictures are being made': async (shop) => {
    shop.service.state.taskMs = 3_600_000;
    await shop.outfit.submit().click();
    await untilJournal(shop, '"生成中"', total / 2);
    shop.service.clock.advance(3_600_000);
  },
  'while they are being saved': async (shop) => {
    shop.service.faults.order({ path: 'media/', kind: 'late', ms: 60_000, times: 3 });
    await shop.outfit.submit().click();
    await untilJournal(shop, '"待保存结果"', 3);
    await pause(500);
  },
  'after some were saved and before that is written down': async (shop) => {
    await shop.outfit.submit().click();
    await until(() => shop.outfit.files().length > 0);
  },
};

test.concurrent.each(Object.entries(crashPoints))('the program dies %s', async (_, reach) => {
  const service = await startService();
  service.state.taskMs = 500;
  const open = async (home?: string): Promise<Shop> => {
    const program = await launchProgram({ service, ...(home && { home }) });
    const outfit = new OutfitPage(program);
    await outfit.open();
    return { service, program, outfit };
  };

  const first = await open();
  await first.outfit.add('衣服', pieces);
  await first.outfit.add('模特', models);
  await first.outfit.chooseModel('Ombrix2.0');
  await first.outfit.page.getByRole('textbox', { name: '统一张数' }).fill(String(total / pieces.length));
  service.faults.order({ path: 'generation/submit', kind: 'drop-reply', skip: 4, times: 99 });
  await reach(first);
  await first.program.crash();
  service.faults.clear();
  service.state.taskMs = 500;
  const charged = chargedIds(first).length;

  const later = await open(first.program.home);
  const { outfit } = later;
  /** May have left, and never arrived: nobody can know that, so these are looked up for good. */
  let lost = 0;
  await until(async () => {
    const sent = await sentRequests(later);
    lost = sent.length;
    return !sent.some((id) => chargedIds(later).includes(id));
  });
  expect([chargedIds(later).length, outfit.files().length]).toEqual([charged, charged]);

  // What never left can be given up, and is ordered anew.
  await outfit.submit().and(outfit.page.locator(':not([aria-busy])')).waitFor();
  const cancel = outfit.page.getByRole('button', { name: '取消未提交请求' });
  if (await cancel.isVisible()) await cancel.click();
  const rest = total - charged - lost;
  if (rest > 0) await outfit.page.getByRole('button', { name: `开始生成（${rest} 张）` }).click();
  await until(() => outfit.files().length >= total - lost);
  await until(async () => (await sentRequests(later)).length === lost);
  const all = chargedIds(later);
  expect([new Set(all).size, all.length, outfit.files().length]).toEqual(Array(3).fill(total - lost));
  await later.program.crash();
  await service.stop();
});
