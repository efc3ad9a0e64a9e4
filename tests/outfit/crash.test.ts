/*
 * Kills the program at each of the given crash points while it orders outfit pictures, then
 * launches it again on the same home and checks that nothing is paid for twice or left unsaved.
 * The first program arranges eight pictures and is driven to the crash point by `reach`. The
 * second must first fetch what was already charged, and only then orders the rest. The journal in
 * `localStorage` is compared with the records of the service to tell requests that arrived from
 * those that never did.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { crashPoints } from '../program/crash-points.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';
import { OutfitPage } from './outfit-page.ts';

interface Shop {
  service: Service;
  program: RunningProgram;
  outfit: OutfitPage;
}

const pieces = ['bag-blush.jpg', 'shoe-amber.jpg'];
const models = ['bag-white.jpg', 'shoe-blue.jpg', 'lamp-tall.jpg', 'kettle-tall.jpg'];
/**
 * Two pieces with four pictures each; the field for the common count gets 8 / 2 = 4.
 */
const total = 8;
/** So many leave at once. */
const requests = 4;

const chargedIds = ({ service }: Shop) => service.state.records.tasks.map(({ clientRequestId }) => clientRequestId);

/** The ids of those in the journal that may have left. */
const sentRequests = ({ program }: Shop): Promise<string[]> =>
  program.page.evaluate(() => {
    // Without a journal the list is empty, which counts as nothing being under way.
    const journal = Object.entries(localStorage).find(([key]) => key.startsWith('plrn.outfit.legacy.pending'))?.[1];
    const pending: { id: string; generationSubmissionState: string }[] = JSON.parse(journal ?? '[]');
    return pending.filter((request) => request.generationSubmissionState === 'unknown').map(({ id }) => id);
  });

// The cases run side by side, so each starts a service of its own and shares no state with the
// others.
test.concurrent.each(Object.entries(crashPoints))('the program dies %s', async (_, reach) => {
  const service = await startService();
  service.state.taskMs = 500;
  const open = async (home?: string): Promise<Shop> => {
    // The home is passed only for the second launch, which thereby finds the journal and the
    // folder of the crashed program.
    const program = await launchProgram({ service, ...(home && { home }) });
    const outfit = new OutfitPage(program);
    await outfit.shell.enter();
    return { service, program, outfit };
  };

  const first = await open();
  await first.outfit.show();
  await first.outfit.add('衣服', pieces);
  await first.outfit.add('模特', models);
  await first.outfit.chooseModel('Ombrix2.0');
  await first.outfit.page.getByRole('textbox', { name: '统一张数' }).fill(String(total / pieces.length));
  // The later program goes on with what was arranged.
  await first.program.untilOnDisk();
  // The first four submissions are answered as usual. Later ones reach the service, but their
  // replies are dropped.
  service.faults.order({ path: 'generation/submit', kind: 'drop-reply', skip: requests, times: 99 });
  const start = () => first.outfit.submit().click();
  const savedCount = () => first.outfit.files().length;
  await reach({ ...first, start, savedCount, savingStatus: '待保存结果' }, requests);
  await first.program.crash();
  service.faults.clear();
  service.state.taskMs = 500;
  // What was on its way arrives all the same.
  await pause(500);
  // Counted only after the pause, so requests that were still travelling at the crash are
  // included.
  const charged = chargedIds(first).length;

  // What was paid for comes without the page.
  const later = await open(first.program.home);
  const { outfit } = later;
  /** May have left, and never arrived: nobody can know that, so these are looked up for good. */
  let lost = 0;
  // Goes on until no open request is known to the service. Those still open then never arrived,
  // and their number is final.
  await until(async () => {
    const sent = await sentRequests(later);
    lost = sent.length;
    return !sent.some((id) => chargedIds(later).includes(id));
  });
  expect([chargedIds(later).length, outfit.files().length]).toEqual([charged, charged]);

  await outfit.show();
  // What never left is ordered anew.
  await outfit.submit().and(outfit.page.locator(':not([aria-busy])')).waitFor();
  // With 3 charged and 1 lost, 8 - 3 - 1 = 4 are left to order. The button has to name that very
  // number to be found.
  const rest = total - charged - lost;
  if (rest > 0) await outfit.page.getByRole('button', { name: `开始生成（${rest} 张）` }).click();
  await until(() => outfit.files().length >= total - lost);
  await until(async () => (await sentRequests(later)).length === lost);
  const all = chargedIds(later);
  // In that example all three numbers must be 7. A repeated id would make the first smaller than
  // the second, and an unsaved picture would lower the third.
  expect([new Set(all).size, all.length, outfit.files().length]).toEqual(Array(3).fill(total - lost));
  await later.program.crash();
  await service.stop();
});
