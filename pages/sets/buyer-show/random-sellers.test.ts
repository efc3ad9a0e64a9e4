/*
 * Plays sellers who press, stop, quit, retry and give up at random, and gathers whatever costs
 * them money twice or makes a request vanish. A seed drives all random choices of a seller, so a
 * fault that is reported with its seed and its acts can be played again. The wrapped submit answer
 * watches for second sends, the loop compares the unfinished requests before and after an act, and
 * the shared fixture adds the faults that it finds itself.
 */
import { beforeEach, test, vi } from 'vitest';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { hasNeverLeft } from '../../core/base/request-errors.ts';
import { carelessOrders, tryHundredSellers } from '../../core/tasks/careless-orders.fixture.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { batchPage } from './buyer-batch.fixture.ts';

beforeEach(() => {
  // Real timers stay in place: time passes by the page's own clock, and the loop sets the date to
  // it before each act.
  vi.useFakeTimers({ toFake: ['Date'] });
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

/**
 * Brings products, also those of before, and may stop or quit in the middle of a press. Gives what went wrong, and how many
 * failures were left out as made good.
 */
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
  /** Requests that may have been paid for. */
  const left = new Set<string>();
  const twice: string[] = [];
  Object.assign(page.answers, answers, {
    leave: () => page.clock.pause(Math.floor(random() * 20)),
    submit(id: string) {
      // An id that may already have reached the service must not come here again.
      if (left.has(id)) twice.push(id);
      left.add(id);
      try {
        return answers.submit(id);
      } catch (error) {
        // Only an error that proves the request stayed at home takes the id out again; after any
        // other failure a second send counts as a double payment.
        if (hasNeverLeft(error)) left.delete(id);
        throw error;
      }
    },
  });
  let batch = await page.open();
  let scene = '窗边';

  async function start(isRetry = false, breakOff?: () => unknown): Promise<void> {
    // Nothing can be started during a run, but a stop or a quit is still carried out.
    if (batch.view.getState().isRunning || batch.workflow().busy) return void (await breakOff?.());
    const go = async () => {
      void (isRetry ? batch.retry({ scene }) : batch.start({ scene }));
      // Breaks off after 0 to 9 short steps, so that the stop or quit falls at different stages of
      // the press.
      for (let steps = Math.floor(random() * 10); breakOff && steps > 0; steps -= 1) await page.pass(1);
      await breakOff?.();
      for (let times = 0; times < 5; times += 1) await page.pass(1_000);
    };
    await press(batch.countOwn({ scene }, isRetry), go, breakOff !== undefined);
  }
  async function restart(): Promise<void> {
    batch.end();
    batch = await page.open();
  }
  const bring = () => batch.bring(...oneOf(['杯'], ['鞋'], ['杯', '鞋', '灯'], ['杯', '鞋', '灯', '壶', '碗', '盘']));
  // Names that share an act make it likelier: a plain start and a bring are each drawn 2 times in
  // 13.
  const acts = {
    start: () => start(),
    'start again': () => start(),
    retry: () => start(true),
    'start and stop': () => start(false, () => batch.stop()),
    'start and quit': () => start(false, restart),
    'give up': () => batch.cancelUnsent(),
    bring,
    'bring more': bring,
    'change the scene'() {
      scene = oneOf('窗边', '草地');
    },
    'clear the list': () => batch.clear(),
    wait: () => page.pass(60_000),
    'buy points': buyPoints,
    restart,
  };
  const did: string[] = [];
  /** Products that he could never order again. */
  const lost: string[] = [];
  while (did.length < 25) {
    // Taken before the act, as a lost request can be told only by comparison.
    const before = page.unfinished();
    const [name, act] = oneOf(...Object.entries(acts));
    did.push(name);
    vi.setSystemTime(page.clock.now());
    await act();
    // Unless he gives it up, what never left stays there to be sent, or in its row.
    const kept = [...page.sent, ...page.unfinished().map(({ id }) => id)];
    const isInRow = ({ details }: (typeof before)[number]) =>
      batch.rows.getState().some(({ id }) => id === details?.buyerShowRowId);
    // Gone means neither sent, nor still unfinished, nor standing in a row from which it could be
    // ordered again.
    const gone = before.filter((request) => !kept.includes(request.id) && !isInRow(request));
    if (name !== 'give up') lost.push(...gone.map(({ id }) => id));
  }
  batch.end();
  const all = [...faults(), ...lost.map((id) => ({ lost: id })), ...twice.map((id) => ({ twice: id }))];
  return { faults: all.map((fault) => ({ seed, did, fault })), hidden: hiddenCount() };
}

test('no seller of buyer shows pays again, unread, for what is there, and nothing of it is hidden', () =>
  tryHundredSellers(randomSeller));
