import { beforeEach, expect, test, vi } from 'vitest';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { lookupAnswer } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import type { PackageOrder } from './package-options.ts';
import type { PackageStep } from './package-steps.ts';
import { packageOrder, packagePage, taskReply } from './package-work.fixture.ts';

beforeEach(() => {
  const sliceGeneratedImage = async () => ({ ok: true, previewUrls: ['plrn-local://tile/1.png'] });
  vi.stubGlobal('window', { pelorin: { sliceGeneratedImage } });
  return () => vi.unstubAllGlobals();
});

interface Press {
  read: string;
  /** The rest of an earlier package alone. */
  isRest: boolean;
  /** How far the same pictures were that it has charged. */
  paid: { pictures: string; before: string | undefined }[];
}

/** Orders whatever comes to mind. Gives the presses that have made again, unread, what was there. */
async function randomSeller(seed: number, model: PackageOrder['options']['model']) {
  const random = numbersOf(seed);
  const oneOf = <Value>(...values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value;
  const page = packagePage();
  const asked = new Map<string, string>();
  const had = new Map<string, 'running' | 'made'>();
  const presses: Press[] = [];
  const did: string[] = [];
  let before = new Map(had);
  let points = 20;

  function take(id: string): void {
    if (random() < 0.2) throw transportError('network_error', { neverLeft: true });
    if (points === 0) throw new ApiRequestError(402, {}, '点数不足');
    points -= 1;
    const { title, regenerateRequest } = page.tasks.loadGenerationTasks().find((task) => task.id === id) ?? {};
    const pictures = `${title} ${/保温|轻便/.exec(JSON.stringify(regenerateRequest?.payload))}`;
    asked.set(id, pictures);
    presses.at(-1)?.paid.push({ pictures, before: before.get(pictures) });
    if (!had.has(pictures)) had.set(pictures, 'running');
  }
  const ends = new Map<string, 'completed' | 'failed'>();
  function endOf(id: string) {
    if (!ends.has(id) && random() < 0.3) return 'running';
    const end = ends.get(id) ?? oneOf('completed', 'completed', 'completed', 'failed');
    ends.set(id, end);
    const pictures = asked.get(id) ?? '';
    if (end === 'completed') had.set(pictures, 'made');
    else if (had.get(pictures) === 'running') had.delete(pictures);
    return end;
  }
  Object.assign(page.answers, {
    submit(id: string) {
      take(id);
      return taskReply(id, 'running');
    },
    query: (id: string) => taskReply(id, endOf(id)),
    lookup: (id: string) => lookupAnswer(id, asked.has(id) ? 'accepted' : 'not_found'),
    submitOlder({ client_request_id: id }: { client_request_id: string }) {
      take(id);
      return { task_id: id, status: 'processing' };
    },
    queryOlder: (id: string) => ({ status: endOf(id), result_urls: [`https://media.example/${id}.png`] }),
  });
  const work = page.open();
  await page.pass(0);
  const whole = packageOrder(['杯子', '鞋子', '台灯'], { model });

  function anyOrder(): PackageOrder {
    const steps = oneOf<PackageStep[]>(['main_images'], ['main_images', 'white_bg']);
    const { options } = packageOrder([], { model, steps, mainSellingPoints: oneOf('保温', '轻便') });
    const places = oneOf([0], [1], [0, 1], [0, 1, 2]);
    return { ...whole, options, products: places.flatMap((place) => whole.products[place] ?? []) };
  }
  /** The first one is on the page. */
  const orders = [anyOrder()];
  while (did.length < 15) {
    const act = oneOf('order', 'order', 'change', 'change back', 'wait', 'buy');
    did.push(act);
    if (act === 'change') orders.unshift(anyOrder());
    if (act === 'change back') orders.unshift(oneOf(...orders));
    if (act === 'wait') await page.pass(60_000);
    if (act === 'buy') points = Math.floor(random() * 8);
    const [order] = orders;
    if (act !== 'order' || !order) continue;
    before = new Map(had);
    presses.push({ read: work.warningBefore(order), isRest: work.sendsRest(order), paid: [] });
    await work.submit(order);
    await page.pass(5_000);
  }
  work.stop();
  const isUnread = ({ read, isRest, paid }: Press) =>
    !read && paid.some((one) => one.before) && (isRest || !paid.every((one) => one.before === 'made'));
  const unread = presses.filter(isUnread);
  return unread.length > 0 ? [{ seed, did: did.join(), unread }] : [];
}

test.each(['image_gpt_2_5', 'legacy'] as const)(
  'no seller of packages with %s pays again, unread, for what is there',
  async (model) => {
    for (let seed = 1; seed <= 100; seed += 1) expect(await randomSeller(seed, model)).toEqual([]);
  },
);
