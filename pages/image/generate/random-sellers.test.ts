/*
 * Plays random sellers against a faked image page and checks that each paid picture ends up as a
 * file in the folder it was ordered for. A run performs 35 random acts, such as orders, restarts,
 * lost folders and a bad line, while the faked answers note which requests arrived, what they made
 * and where that belongs. Then the bad luck ends, the page gets time to finish, and the notes are
 * compared with the page's files. Random numbers, notes and the page's store are shared throughout
 * a run, and each fault is given with the seed and acts that led to it.
 */
import { beforeEach, test, vi } from 'vitest';
import type { Fields } from '../../core/base/read-first.ts';
import { ApiRequestError, hasNeverLeft, transportError } from '../../core/base/request-errors.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { carelessOrders, tryHundredSellers } from '../../core/tasks/careless-orders.fixture.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { noDownload, noFolder } from '../../core/tasks/saving/saving-host.fixture.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';
import { countOwn, thingsOfPress } from '../../core/tasks/store/own-things.ts';
import { isTaskRunning, isUnsaved } from '../../core/tasks/store/task-records.ts';
import { mayRemoveTask } from '../../tasks/cards/card-state.ts';
import { leftOfOtherForms } from '../left-of-other-forms.ts';
import { imagePage, pictures, submission } from './image-page.fixture.ts';
import { formSignature, leftOfForm } from './newer-run.ts';
import { isBusy } from './page-work.ts';
import { thingOf } from './task-records.ts';

beforeEach(() => {
  // Only the date is faked, so promises and real timers still run. The returned function is called
  // by vitest after each test and restores the real date.
  vi.useFakeTimers({ toFake: ['Date'] });
  return () => vi.useRealTimers();
});

const folders = ['D:\\红裙', 'D:\\蓝裤', 'E:\\上架'];

/** Orders whatever comes to mind, with bad luck. Gives what went wrong, and how many failures were left out as made good. */
async function randomSeller(seed: number, model: string) {
  const random = numbersOf(seed);
  // Picks by position: with three values, 0.7 gives index 2, since 2.1 is rounded down.
  const oneOf = <Value>(...values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value;
  const page = imagePage();
  const { store, answers, clock } = page;
  /** By request whose end was asked for: what came of it. */
  const made = new Map<string, string[]>();
  // Shares the random numbers and the map of made pictures with the answers below, so both sides
  // judge a request by the same outcome.
  const orders = carelessOrders({
    random,
    tasks: store,
    pictureOf: ({ details, regenerateRequest }) =>
      [details?.prompt ?? regenerateRequest?.payload.prompt, details?.photo].join(),
    isDrawn: true,
    made,
  });

  /** Of so many pictures the download fails. */
  let lossOfLine = 0;
  // Reads the loss anew at each call, so an act that changes it also affects savings already under
  // way. At 0 no download fails.
  const unfetched = () => (random() < lossOfLine ? noDownload : '');
  let folder = '';
  /** That of the press whose requests leave. */
  let pressFolder = '';
  // Folders that can't be written to at the moment. Finding them empties this set, but not the one
  // below.
  const gone = new Set<string>();
  /** What was left behind there takes along whatever comes later, when he chooses another one. */
  const everGone = new Set<string>();
  /** By request that was paid for: the folder for which it was ordered. */
  const places = new Map<string, string>();
  const arrived: string[] = [];
  // Wraps the submissions of both routes. It notes the arrival, lets the order be answered, notes
  // the folder, and only then may delay or lose the reply.
  async function take(id: string, answer: () => unknown): Promise<unknown> {
    arrived.push(id);
    let reply: unknown;
    try {
      reply = answer();
    } catch (error) {
      // An order that never left may come again under the same id. The last entry is this one, as
      // nothing is awaited between push and pop.
      if (hasNeverLeft(error)) arrived.pop();
      throw error;
    }
    // Noted before the pause, because a later press may change the press folder while this reply
    // is still on its way.
    places.set(id, pressFolder);
    if (random() < 0.3) await clock.pause(random() * 100_000);
    // The order has been taken by now and only its reply is lost. The page sees a network error
    // for something that still has to be delivered.
    if (random() < 0.15) throw transportError('network_error');
    return reply;
  }
  Object.assign(answers, orders.answers, {
    // The refusal comes before the arrival is noted, so sending the same id later doesn't count as
    // a second arrival.
    submit(id: string) {
      // What that keeps back leaves with a later press.
      if (random() < 0.05) throw new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, '');
      return take(id, () => orders.answers.submit(id));
    },
    query(id: string) {
      const reply = orders.answers.query(id);
      // A failed request gets an empty list, so no file is expected of it. One without an entry
      // counts as never asked for.
      if (reply.terminal) made.set(id, reply.status === 'completed' ? [`https://media.example/${id}.png`] : []);
      return reply;
    },
    submitOlder: (body: Fields) => take(String(body.client_request_id), () => orders.answers.submitOlder(body)),
    queryOlder(id: string) {
      const { status } = orders.answers.queryOlder(id);
      const { output_count: count } = page.sent.find((body) => body.client_request_id === id) ?? {};
      // Of some orders only a part comes.
      const came = random() < 0.3 ? Math.ceil(random() * Number(count)) : Number(count);
      // The first end stands. Later queries give the same pictures, although the number that came
      // is drawn again each time.
      const images = made.get(id) ?? (status === 'completed' ? pictures(id, came) : []);
      if (status !== 'running') made.set(id, images);
      return { task_id: id, status, result_urls: images };
    },
    lookupOlder: (id: string) =>
      orders.hasTaken(id) ? { kind: 'accepted', taskId: id } : { kind: 'unresolved', reason: 'not_found' },
    upload: () => clock.pause(random() * 5_000),
    save: (_place: number, name: string) => (gone.has(name) ? noFolder : unfetched()),
  });

  // Moves the page's clock first and then sets the faked date to it, so both tell the same time.
  async function pass(ms: number): Promise<void> {
    await page.pass(ms);
    vi.setSystemTime(clock.now());
  }
  let shell = await page.restart();
  let work = page.open();
  const choose = () => {
    folder = oneOf(...folders);
    page.chooseFolder(folder);
  };
  choose();
  let shown = { prompt: '晨光', count: 4, photos: ['cup.png'] };
  async function order(): Promise<void> {
    const { photos, ...form } = shown;
    const resolution = model === 'image_ombrix2_5' ? '2K' : '1K';
    const given = submission(model, { ...form, resolution }, photos);
    async function press() {
      void work.press(given);
      // A double click: the second press doesn't wait for the first.
      if (random() < 0.3) void work.press(given);
      // The next product's, while this order leaves.
      if (random() < 0.2) choose();
      await pass(1_000);
    }
    // The button is at work with the order before.
    if (isBusy(work.view.getState())) return press();
    pressFolder = folder;
    // Requests that this form left unsent are counted together with the new order.
    const unsent = leftOfForm(work.view.getState().workflow.pending, formSignature(given)).filter(isUnsent);
    await orders.press(read(thingsOfPress(unsent, [thingOf(given, 'domestic')])), press);
  }
  const read = (things: readonly string[]) => countOwn(store.ownThings(), things, true);
  // Each entry is equally likely, so naming the order three times makes it three of sixteen.
  const acts = {
    order,
    'order again': order,
    'order once more': order,
    change() {
      shown = {
        prompt: oneOf('晨光', '黄昏'),
        count: oneOf(1, 2, 4),
        photos: oneOf([], ['cup.png'], ['bag.png', 'cup.png']),
      };
      work.formChanged();
    },
    'change the number'() {
      shown = { ...shown, count: oneOf(1, 2, 4) };
      work.formChanged();
    },
    async 'send what other forms have left'() {
      const { photos, ...form } = shown;
      const draftKey = formSignature(submission(model, { ...form, resolution: '1K' }, photos));
      const { pending } = work.view.getState().workflow;
      const left = leftOfOtherForms(pending, draftKey, { things: [], drawn: '图片' }, work.sendUnsent);
      // There is nothing to click while the page is busy or no other form has left anything.
      if (isBusy(work.view.getState()) || left.count === 0) return;
      pressFolder = folder;
      await orders.press(read(left.own.things), async () => {
        // One or two clicks in the same moment, without waiting between them.
        for (let click = oneOf(1, 2); click > 0; click -= 1) left.onSend();
        await pass(1_000);
      });
    },
    wait: () => pass(random() * 10_000),
    async 'wait long'() {
      void shell.sweep();
      for (let minute = 0; minute < 3; minute += 1) await pass(60_000);
    },
    'buy points': orders.buyPoints,
    'choose a folder': choose,
    'lose a folder'() {
      const lost = oneOf(...folders);
      // The second set remembers the loss for the final check, even if the folder is found again.
      for (const names of [gone, everGone]) names.add(lost);
    },
    'find the folders': () => gone.clear(),
    'get a bad line, or a good one'() {
      lossOfLine = oneOf(0, 0.5, 1);
    },
    'close a card'() {
      const cards = page.tasks().filter((task) => !isMadeGood(task) && mayRemoveTask(task));
      if (cards.length > 0) page.remove(oneOf(...cards).id);
    },
    async save() {
      const { current } = work.view.getState();
      if (current && isUnsaved(current)) void work.saveCurrent();
    },
    async restart() {
      // The page is opened anew after the restart, and the acts that follow use the new shell and
      // work.
      shell = await page.restart();
      work = page.open();
    },
  };
  const did: string[] = [];
  while (did.length < 35) {
    const [name, act] = oneOf(...Object.entries(acts));
    did.push(name);
    await act();
    await pass(1);
  }

  // Nothing goes wrong any longer.
  gone.clear();
  // Line and folders are mended before the last restart, so that whatever is still open can be
  // finished.
  lossOfLine = 0;
  shell = await page.restart();
  work = page.open();
  page.chooseFolder(folder);
  const isOpen = (task: StoredGenerationTask) => isTaskRunning(task) || isUnsaved(task);
  // Stops as soon as no task is running or unsaved, at the latest after forty minutes of the
  // page's time.
  for (let minute = 0; minute < 40 && page.tasks().some(isOpen); minute += 1) {
    void shell.sweep();
    await pass(60_000);
  }
  const wrong = [...places].flatMap(([id, place]) => {
    // The placeholder matches no file, so a paid request whose end was never asked for is reported
    // as a fault.
    const images = made.get(id) ?? ['never asked for'];
    return images.flatMap((image) => {
      const lie = page.files.flatMap((file) => (file.image === image ? file.folder : []));
      // At least one file must exist, and every copy must lie in the ordered folder. Only an order
      // for a folder that was lost at some time may lie elsewhere.
      const isRight = lie.length > 0 && (everGone.has(place) || lie.every((one) => one === place));
      return isRight ? [] : { id, image, lie, place };
    });
  });
  // Finds ids that arrived more than once: of a, b, a the last one is given, as its first place is
  // 0 and not 2.
  const again = arrived.filter((id, place) => arrived.indexOf(id) !== place);
  const faults = [...orders.faults(), ...wrong, ...again];
  work.stop();
  return { faults: faults.map((fault) => ({ seed, did, fault })), hidden: orders.hiddenCount() };
}

test.each(['image_nanoBanana2', 'image_ombrix2_5', 'image_gpt', 'image_gpt_2_5'])(
  'a seller of %s gets all that is paid for, in its folder, and no failure is hidden that nothing stands for',
  (model) => tryHundredSellers((seed) => randomSeller(seed, model)),
);
