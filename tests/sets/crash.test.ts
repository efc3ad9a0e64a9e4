/*
 * Kills the program at chosen moments of a paid order and checks after a restart that the number
 * of pictures on disk equals the number of charges, with no new charge. Each crash point receives
 * a `Shop`, presses its `order` and returns when the moment has come; the test then crashes the
 * program, clears the faults and starts it again in the same home. Every case runs with its own
 * service, so the cases can run side by side.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { areTasksSaved, letTasksAge } from '../images/stored-tasks.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';
import { SetDesigner } from './set-designer.ts';

interface Shop {
  service: Service;
  program: RunningProgram;
  sets: SetDesigner;
  /** Presses the button that costs points. */
  order: () => Promise<void>;
}

const charges = ({ service }: Shop) => service.state.records.charges;
/**
 * Runs in the page and looks every 5 ms, so that a state which lasts only briefly is still seen.
 * The text is passed as an argument because the page can't reach variables of the test.
 */
const untilStored = ({ program }: Shop, text: string) =>
  program.page.waitForFunction(
    (part) => Object.entries(localStorage).some(([key, entry]) => /tasks|pending/.test(key) && entry.includes(part)),
    text,
    { polling: 5 },
  );

async function orderWithoutReply(shop: Shop): Promise<void> {
  // Charges may already exist, as when a picture is made anew, so the wait is for growth and not
  // for a number.
  const before = charges(shop).length;
  // Must be ordered before the press, or the first replies could get through.
  shop.service.faults.order({ paid: true, kind: 'hold-reply', times: 9 });
  await shop.order();
  await until(() => charges(shop).length > before);
}

/** How far the program gets before it dies. */
const crashPoints: Record<string, (shop: Shop) => Promise<unknown>> = {
  'after the requests were written down and before they leave': async (shop) => {
    // A quick reply would change the record before anybody sees it.
    shop.service.faults.order({ paid: true, kind: 'hold-reply', times: 9 });
    await shop.order();
    await untilStored(shop, '"unknown"');
  },
  'after they were sent and before the replies': async (shop) => {
    await orderWithoutReply(shop);
    // The wait before ends with the first new charge. The pause gives other requests of the same
    // order time to leave too.
    await pause(1_000);
  },
  'after the replies and before those are written down': async (shop) => {
    await orderWithoutReply(shop);
    // Returns right after letting the replies go, without waiting for the program to record them.
    shop.service.faults.release();
  },
  'while the pictures are being made': async (shop) => {
    // With an hour per task, no picture can be finished before the crash.
    shop.service.state.taskMs = 3_600_000;
    const before = charges(shop).length;
    await shop.order();
    await until(() => charges(shop).length > before);
    await pause(1_500);
    // Whatever is accepted from now on must end too.
    shop.service.state.taskMs = 500;
    // The service's clock jumps by that same hour, so tasks accepted before are due by the time
    // the program is back.
    shop.service.clock.advance(3_600_000);
  },
  'while they are being saved': async (shop) => {
    // Pictures are finished after half a second, but their files arrive a minute late. Four
    // seconds after the charge the program is therefore still waiting for them.
    shop.service.faults.order({ path: 'media/', kind: 'late', ms: 60_000, times: 10 });
    const before = charges(shop).length;
    await shop.order();
    await until(() => charges(shop).length > before);
    await pause(4_000);
  },
  'after they were saved and before that is written down': async (shop) => {
    const before = shop.sets.files().flat().length;
    await shop.order();
    // Returns at the first new file on disk, as close as possible to the moment before the program
    // notes it.
    await until(() => shop.sets.files().flat().length > before);
  },
};

async function open(service: Service, home?: string): Promise<Omit<Shop, 'order'>> {
  const program = await launchProgram({ service, ...(home && { home }) });
  if (home) await letTasksAge(program.page, 0.1);
  const sets = new SetDesigner(program);
  await sets.open();
  return { service, program, sets };
}

const orders = ['a set', 'a picture made anew'];

// Two models, two kinds of order and six crash points make 24 cases.
test.concurrent.each(
  ['Ombrix3.5', 'Ombrix3.0'].flatMap((model) =>
    orders.flatMap((what) => Object.entries(crashPoints).map(([point, reach]) => ({ model, what, point, reach }))),
  ),
)('$what with $model: the program dies $point', async ({ model, what, reach }) => {
  const service = await startService();
  service.state.taskMs = 500;
  const first = await open(service);
  const { sets } = first;
  await sets.addPhotos('thermos-white.jpg');
  await sets.choose('套图数量', '2 张');
  await sets.choose('模型', model);
  await sets.write(2);
  if (what === 'a set') await reach({ ...first, order: sets.order });
  else {
    // The first set is completed before the crash point is applied, so only the remake is
    // interrupted. Its charges and files are already there, which is why crash points compare with
    // a count taken beforehand.
    await sets.order();
    await sets.says('全部生成完成').waitFor();
    await reach({ ...first, order: () => sets.makeAnew(2) });
  }
  await first.program.crash();
  service.faults.clear();
  // Taken after the crash, when the dead program can send no further orders. This is the number
  // that the restart must neither raise nor fall short of.
  const charged = service.state.records.charges.length;

  const later = await open(service, first.program.home);
  await until(() => later.sets.files().flat().length >= charged);
  await until(() => areTasksSaved(later.program.page));
  // The waits above accept more files than charges; this comparison does not. A picture saved
  // twice or an order paid again fails here.
  expect([service.state.records.charges.length, later.sets.files().flat().length]).toEqual([charged, charged]);

  // Whatever has arrived, other pictures can be ordered.
  await later.sets.addPhotos('mug-sand.jpg');
  await later.sets.choose('套图数量', '2 张');
  await later.sets.write(2, '另一套');
  // An enabled button shows that recovered tasks don't block the next order.
  await until(() => later.sets.button('生成套图').isEnabled());
  await later.program.crash();
  await service.stop();
});
