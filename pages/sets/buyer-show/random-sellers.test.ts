import { beforeEach, test, vi } from 'vitest';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { carelessOrders, tryHundredSellers } from '../../core/tasks/careless-orders.fixture.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { batchPage } from './buyer-batch.fixture.ts';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

/** Brings products, also those of before. Gives what went wrong, and how many failures were left out as made good. */
async function randomSeller(seed: number) {
  const random = numbersOf(seed);
  const oneOf = <Value>(...values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value;
  const page = batchPage();
  const { answers, press, buyPoints, faults, hiddenCount } = carelessOrders({
    random,
    tasks: page.tasks,
    pictureOf({ regenerateRequest }) {
      const { prompt, reference_roles: photos, aspect_ratio: ratio } = recordOrEmpty(regenerateRequest?.payload);
      return JSON.stringify([prompt, photos, ratio]);
    },
  });
  Object.assign(page.answers, answers);
  let batch = await page.open();
  let scene = '窗边';

  async function start(isRetry = false): Promise<void> {
    if (batch.view.getState().isRunning || batch.workflow().busy) return;
    await press(batch.countOwn({ scene }, isRetry), async () => {
      void (isRetry ? batch.retry({ scene }) : batch.start({ scene }));
      for (let times = 0; times < 5; times += 1) await page.pass(1_000);
    });
  }
  const bring = () => batch.bring(...oneOf(['杯'], ['鞋'], ['杯', '鞋', '灯']));
  const acts = {
    start: () => start(),
    'start again': () => start(),
    retry: () => start(true),
    bring,
    'bring more': bring,
    'change the scene'() {
      scene = oneOf('窗边', '草地');
    },
    'clear the list': () => batch.clear(),
    wait: () => page.pass(60_000),
    'buy points': buyPoints,
    async restart() {
      batch.end();
      batch = await page.open();
    },
  };
  const did: string[] = [];
  while (did.length < 25) {
    const [name, act] = oneOf(...Object.entries(acts));
    did.push(name);
    vi.setSystemTime(page.clock.now());
    await act();
  }
  batch.end();
  return { faults: faults().map((fault) => ({ seed, did, fault })), hidden: hiddenCount() };
}

test('no seller of buyer shows pays again, unread, for what is there, and nothing of it is hidden', () =>
  tryHundredSellers(randomSeller));
