/*
 * Drives the buyer show hook through a page that draws nothing, so the tests press, change and
 * read it the way a screen would. The first test hands `tryHundredSellers` a seller whose acts
 * come from seeded numbers and who reports faults and hidden failures. The second follows three
 * presses by hand and checks which message is read after each. Both share the variable `show`,
 * which is replaced at each render, so state has to be read from it afresh after waiting. An
 * account scope and a remembered folder have to be in place before the page is rendered.
 */
import { flushSync } from 'react-dom';
import { expect, test, vi } from 'vitest';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { carelessOrders, tryHundredSellers } from '../../core/tasks/careless-orders.fixture.ts';
import { imageService, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { countOwn } from '../../core/tasks/store/own-things.ts';
import * as tasks from '../../core/tasks/store/task-store.ts';
import { render } from '../../ui/render.fixture.ts';
import { type BuyerShow, useBuyerShow } from './use-buyer-show.ts';

/**
 * The context is asked for just for its effect, since a browser may refuse to make a blob from a
 * canvas that never had one.
 */
const canvas = new OffscreenCanvas(8, 8);
canvas.getContext('2d');
const picture = await canvas.convertToBlob();
/**
 * Without the fixed time a File takes the current moment, and two photos of the same name would
 * differ.
 */
const photo = (name: string) => new File([picture], `${name}.png`, { type: 'image/png', lastModified: 1 });

/**
 * Taken while the module loads, before the fake timers replace it, because `pass` needs one timer
 * that runs in real time.
 */
const { setTimeout: afterRealTime } = window;

/** The page without its screen, as it was drawn last. */
let show: BuyerShow;
function Page(inputs: Parameters<typeof useBuyerShow>[0]) {
  show = useBuyerShow(inputs);
  return null;
}

/** Orders whatever comes to mind. Gives what went wrong, and how many failures were left out as made good. */
async function randomSeller(seed: number) {
  // The acts, the failing comments and the orders all draw from this one generator, so the seed in
  // a fault belongs to the whole run.
  const random = numbersOf(seed);
  // Rounds down to an index: 0.5 with three values gives 1.5 and so index 1.
  const oneOf = <Value,>(...values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value;
  const session = { access_token: 't', actor_user_id: seed };
  beginAccountScope(session);
  // `canGenerate` does not look at the folder, so without one a press would end at a message and
  // order nothing.
  rememberOutputDir('buyer_show', 'domestic', 'D:\\买家秀');
  const { api, answers } = imageService();
  const orders = carelessOrders({
    random,
    tasks,
    pictureOf: ({ regenerateRequest }) => JSON.stringify(recordOrEmpty(regenerateRequest?.payload).reference_roles),
  });
  Object.assign(answers, orders.answers);
  /** Comments that were paid for, by the names of their products. */
  const comments = new Set<unknown>();
  const apiClient = {
    ...api,
    fetchUploadConfig: async () => ({ preferred_mode: 'server_proxy' }),
    uploadViaServer: async (_url: string, { name }: File) => ({ url: `https://up.example/${name}` }),
    async generateContentPackage({ product_name: name }: Fields) {
      // Thrown before the name is noted, so a comment that failed, about three in ten, does not
      // count as paid for.
      if (random() < 0.3) throw new Error('评语生成失败');
      comments.add(name);
      return { data: { body: '很好看' } };
    },
  } as unknown as ApiClient;

  const inputs = { apiClient, session: session as unknown as LoginSession, businessMode: 'domestic' } as const;
  // Moves the fake clock and then yields to one real timer, because reading a file is not driven
  // by the fake clock and would not end otherwise.
  async function pass(ms: number): Promise<void> {
    await vi.advanceTimersByTimeAsync(ms);
    await new Promise((resolve) => afterRealTime(resolve, 0));
  }
  // Three names and two resolutions give just six forms, so a seller often comes back to one that
  // was ordered before.
  function change(): void {
    const name = oneOf('杯', '鞋', '灯');
    show.change({ product: photo(name), productName: name, resolution: oneOf('1K', '2K') });
  }
  // Lets waiting renders finish first, then presses only where the hook is idle and allows it.
  async function press(): Promise<void> {
    await pass(0);
    if (show.workflow.busy || !show.canGenerate) return;
    const hasComment = show.withComment && comments.has(show.form.productName);
    // The hook counts a comment as one picture owned. It is taken off here, so that `orders.press`
    // gets the number for the photos alone.
    await orders.press(countOwn(show.own, show.things) - Number(hasComment), async () => {
      // Not awaited, because the work needs the clock that the loop below moves on: four steps of
      // a second each.
      void show.generate();
      // Photos are read in their own time.
      for (let times = 0; times < 4; times += 1) await pass(1_000);
    });
  }
  // Two of the six entries press, so about one act in three is a press.
  const acts = {
    press,
    'press again': press,
    change,
    'want a comment': () => show.setWithComment(random() < 0.5),
    wait: () => pass(60_000),
    'buy points': orders.buyPoints,
  };
  flushSync(() => render(<Page {...inputs} />));
  await pass(1_000);
  // The empty form has no product photo, and a press before this change would be refused.
  change();
  const did: string[] = [];
  while (did.length < 15) {
    const [name, act] = oneOf(...Object.entries(acts));
    did.push(name);
    await act();
  }
  // Takes the page away, so that it does not go on reacting while the next seller is at work.
  flushSync(() => render(null));
  return { faults: orders.faults().map((fault) => ({ seed, did, fault })), hidden: orders.hiddenCount() };
}

test('no seller pays again, unread, for photos or a comment that are there, and nothing of it is hidden', async () => {
  vi.useFakeTimers();
  const sliceGeneratedImage = async () => ({ ok: true, previewUrls: ['a', 'b', 'c', 'd'] });
  vi.stubGlobal('pelorin', { ...savingHost(), sliceGeneratedImage });
  try {
    // Inside `try`, so that a failing seller does not leave fake timers or the stubbed global to
    // the next test.
    await tryHundredSellers(randomSeller);
  } finally {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  }
});

// The first case fails while `generate` uploads. The second is stopped by the check of the form,
// before any upload.
test.each([
  ['the photo could not be uploaded', { productName: '鞋' }, '素材上传失败'],
  ['a name was missing', { productName: ' ' }, '商品名称或商品类目至少填写一个'],
])('that %s is still read once the photos of an earlier press are saved', async (_, changes, reason) => {
  const sliceGeneratedImage = async () => ({ ok: true, previewUrls: ['a', 'b', 'c', 'd'] });
  vi.stubGlobal('pelorin', { ...savingHost(), sliceGeneratedImage });
  const session = { access_token: 't', actor_user_id: 7 } as unknown as LoginSession;
  beginAccountScope(session);
  rememberOutputDir('buyer_show', 'domestic', 'D:\\买家秀');
  const { api, answers } = imageService();
  let draw = () => {};
  // Holds the service's answer back until `draw` is called. Each query replaces `draw`, so it
  // answers the latest one.
  answers.query = (id) => new Promise((answer) => (draw = () => answer(taskReply(id, 'completed'))));
  const uploadViaServer = vi.fn(async () => ({ url: 'https://up.example/1.png' }));
  const fetchUploadConfig = async () => ({ preferred_mode: 'server_proxy' });
  const apiClient = { ...api, fetchUploadConfig, uploadViaServer } as unknown as ApiClient;
  flushSync(() => render(<Page {...{ apiClient, session, businessMode: 'domestic' }} />));
  await expect.poll(() => show.workflow.capability.available).toBe(true);
  // A domestic page starts with the comment wanted; this test is about photos alone.
  show.setWithComment(false);
  show.change({ product: photo('杯'), productName: '杯', resolution: '1K' });
  await expect.poll(() => show.canGenerate).toBe(true);
  await show.generate();
  // The page is idle again although the first task still waits for its answer. That gap is what
  // lets the second press happen.
  await expect.poll(() => show.workflow.busy).toBe(false);

  uploadViaServer.mockRejectedValue(new Error());
  show.change(changes);
  // `generate` closes over the form of its render, so pressing before the new form is drawn would
  // send the old one.
  await expect.poll(() => show.form).toMatchObject(changes);
  await show.generate();
  await expect.poll(() => show.said.message).toContain(reason);
  // The first press is finished only now, after the second has failed. Its notice of success must
  // not take the place of the reason.
  draw();
  await expect.poll(() => tasks.loadGenerationTasks().map(({ status }) => status)).toEqual(['已完成']);
  await expect.poll(() => show.workflow.pending).toEqual([]);
  expect(show.said).toMatchObject({ message: expect.stringContaining(reason), hasFailed: true });

  // From here uploads and queries succeed at once. The new name must clear the old reason, and the
  // third press may then report its saved photos.
  uploadViaServer.mockResolvedValue({ url: 'https://up.example/2.png' });
  answers.query = (id) => taskReply(id, 'completed');
  show.change({ productName: '灯' });
  await expect.poll(() => show.said.message).toBe('');
  await show.generate();
  await expect.poll(() => show.said.message).toBe('已保存 4 张买家秀');
  vi.unstubAllGlobals();
});
