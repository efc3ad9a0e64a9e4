/*
 * Plays one hundred seeded sellers per model against a package page, each doing fifteen random
 * acts such as ordering, changing the order, waiting or buying points. `carelessOrders` supplies
 * the page's answers and keeps the faults, while `randomSeller` picks the acts and passes every
 * order through `press`. The page must be opened and given its first pass before any act runs.
 * Faults come back with the seed and the acts done, so that a failing run can be followed.
 */
import { beforeEach, test, vi } from 'vitest';
import { carelessOrders, tryHundredSellers } from '../../core/tasks/careless-orders.fixture.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { countOwn } from '../../core/tasks/store/own-things.ts';
import type { PackageModel, PackageOrder } from './package-options.ts';
import type { PackageStep } from './package-steps.ts';
import { packageOrder, packagePage } from './package-work.fixture.ts';

beforeEach(() => {
  const sliceGeneratedImage = async () => ({ ok: true, previewUrls: ['plrn-local://tile/1.png'] });
  vi.stubGlobal('window', { pelorin: { sliceGeneratedImage } });
  // Only `Date` is faked, so real timers and promises still run while the test sets the time.
  vi.useFakeTimers({ toFake: ['Date'] });
  // Vitest runs the returned function after each test, so neither the clock nor `window` leaks
  // into the next one.
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

/** Orders whatever comes to mind. Gives what went wrong, and how many failures were left out as made good. */
async function randomSeller(seed: number, model: PackageModel) {
  // The acts and `carelessOrders` draw from this one source, so an added or moved draw changes the
  // rest of that seed's run.
  const random = numbersOf(seed);
  const oneOf = <Value>(...values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value;
  const page = packagePage();
  const { answers, press, buyPoints, faults, hiddenCount } = carelessOrders({
    random,
    tasks: page.tasks,
    // The request id is blanked because two requests that differ only in it ask for the same
    // picture.
    pictureOf: ({ regenerateRequest }) => JSON.stringify({ ...regenerateRequest?.payload, client_request_id: '' }),
  });
  Object.assign(page.answers, answers);
  const work = page.open();
  await page.pass(0);

  const whole = packageOrder(['杯子', '鞋子', '台灯'], { model });
  function anyOrder(): PackageOrder {
    const steps = oneOf<PackageStep[]>(['main_images'], ['main_images', 'white_bg'], ['white_bg', 'sku_images']);
    const { options } = packageOrder([], {
      ...{ model, steps, mainSellingPoints: oneOf('保温', '轻便'), mainPromptMode: oneOf('auto', 'combined') },
      mainCombinedPrompt: oneOf('晨光', '黄昏'),
      mainProductHint: oneOf('', '礼盒装'),
      skuReferenceMode: oneOf('auto', 'style'),
    });
    const places = oneOf([0], [1], [0, 1], [0, 1, 2]);
    const named = whole.products.map((product) => ({ ...product, name: oneOf(product.name, '新品') }));
    return { ...whole, options, products: places.flatMap((place) => named[place] ?? []) };
  }
  /** What was on the page, and what is there now. */
  const orders = [anyOrder()];
  async function order(): Promise<void> {
    // The last entry is what the page shows now; changing back pushes an earlier order again
    // instead of removing any.
    const shown = orders.at(-1) ?? whole;
    // The own things are counted before submitting, since the submit itself can change them.
    await press(countOwn(page.tasks.ownThings(), work.thingsOfPress(shown)), async () => {
      await work.submit(shown);
      await page.pass(5_000);
    });
  }
  // Ordering stands here twice, so it takes two of six draws, a third of the acts on average.
  const acts = {
    order,
    'order again': order,
    change: () => orders.push(anyOrder()),
    'change back': () => orders.push(oneOf(...orders)),
    wait: () => page.pass(60_000),
    'buy points': buyPoints,
  };
  const did: string[] = [];
  while (did.length < 15) {
    const [name, act] = oneOf(...Object.entries(acts));
    did.push(name);
    // `Date` has to follow the page's own clock, which the previous act may have moved on.
    vi.setSystemTime(page.now());
    await act();
  }
  work.stop();
  return { faults: faults().map((fault) => ({ seed, did, fault })), hidden: hiddenCount() };
}

test.each(['image_gpt_2_5', 'legacy'] as const)(
  'no seller of packages with %s pays again, unread, for what is there, and nothing of it is hidden',
  (model) => tryHundredSellers((seed) => randomSeller(seed, model)),
);
