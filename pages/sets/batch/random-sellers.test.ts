/*
 * Plays sellers who do 25 random acts each, such as ordering, changing the order, waiting or
 * restarting, and collects what went wrong. The random numbers come from a seed, so a failing run
 * can be played again. The shared fixture answers for the service and judges the presses; this
 * code supplies the batch page and the acts.
 */
import { beforeEach, test, vi } from 'vitest';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { carelessOrders, tryHundredSellers } from '../../core/tasks/careless-orders.fixture.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { batchOrder, batchPages, photo, template } from './batch-work.fixture.ts';
import type { BatchOrder } from './batch-work.ts';

// Only Date is faked; real timers go on. Vitest runs the returned function after each test.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

/** Orders whatever comes to mind. Gives what went wrong, and how many failures were left out as made good. */
async function randomSeller(seed: number, taskType: BatchOrder['taskType']) {
  const random = numbersOf(seed);
  // Takes the value at the rounded-down place: of three values, a draw of 0.5 gives 1.5 and so the
  // second. It needs at least one value.
  const oneOf = <Value>(...values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value;
  const pages = batchPages();
  const { parts, pass } = pages;
  const { clock } = parts;
  const { answers, press, buyPoints, faults, hiddenCount } = carelessOrders({
    random,
    tasks: parts.tasks,
    // Two requests are for the same picture if prompt, pictures, ratio and duration agree. A task
    // without a request gives empty parts instead of throwing.
    pictureOf({ regenerateRequest }) {
      const { prompt, urls, aspectRatio, duration } = recordOrEmpty(regenerateRequest?.payload);
      return JSON.stringify([prompt, urls, aspectRatio, duration]);
    },
  });
  Object.assign(pages.answers, { submit: answers.submitOlder, query: answers.queryOlder });

  let program = pages.start();
  const studio = { 详情页方案1提示词: '影棚', 提示词模式: '综合填写' };
  const templates = [template('影棚', studio), template('窗边', { ...studio, 详情页方案1提示词: '窗边' })];
  function anyOrder(): BatchOrder {
    const photos = oneOf(['杯'], ['鞋'], ['杯', '鞋'], ['鞋', '杯', '灯']);
    const settings = {
      ...{ imageModel: oneOf('image_gpt', 'image_nanoBanana2'), videoRatio: oneOf('9:16', '16:9') },
      ...{ videoDuration: oneOf('6', '10'), videoScripts: oneOf(['转动'], ['转动', '上升'], ['上升', '转动', '转动']) },
    };
    const materials = { sceneFiles: oneOf([], [photo('窗台')]) };
    // Each template stays with a chance of one half, so an order can have both, one or none.
    return batchOrder(photos, { taskType, settings, materials, templates: templates.filter(() => random() < 0.5) });
  }
  /** What was on the page, and what is there now. */
  const orders = [anyOrder()];
  async function order(): Promise<void> {
    const shown = orders.at(-1) ?? anyOrder();
    if (program.work.view.getState().isUploading) return;
    // The count is worked out before the press begins, so it is the number that the seller could
    // read at that moment.
    await press(program.countOwn(shown), async () => {
      void program.run(shown);
      await pass(1_000);
    });
  }
  const acts = {
    order,
    'order again': order,
    change: () => orders.push(anyOrder()),
    'change back': () => orders.push(oneOf(...orders)),
    wait: () => pass(60_000),
    'choose pictures anew': () => program.work.clearTable(),
    'buy points': buyPoints,
    // The acts read the variable when they run, so after this they reach the new program.
    restart() {
      pages.signInAnew();
      program = pages.start();
    },
    'work elsewhere'() {
      const updatedAt = new Date(clock.now()).toISOString();
      // Many finished tasks come in at once with the current time, so the batch's own tasks are no
      // longer the latest.
      const others = Array.from({ length: 120 }, (_, place) =>
        storedTask({ id: `${updatedAt} ${place}`, updatedAt, createdAt: updatedAt, status: '已完成' }),
      );
      parts.tasks.upsertGenerationTasks(others);
    },
  };
  const did: string[] = [];
  while (did.length < 25) {
    const [name, act] = oneOf(...Object.entries(acts));
    did.push(name);
    // The faked date is set to the simulated clock before each act, so that both tell the same
    // time.
    vi.setSystemTime(clock.now());
    await act();
  }
  // Each fault carries its seed and the acts in order, which is what is needed to play it again.
  return { faults: faults().map((fault) => ({ seed, did, fault })), hidden: hiddenCount() };
}

test.each(['detail', 'video'] as const)(
  'no seller of batches (%s) pays again, unread, for what is there, and nothing of it is hidden',
  (taskType) => tryHundredSellers((seed) => randomSeller(seed, taskType)),
);
