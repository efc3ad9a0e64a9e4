/*
 * Lets random sellers loose on the order forms and checks the number of existing pieces that a
 * form shows beside its order button. `sell` draws its choices from a seeded source, does one deed
 * after another and lets the page settle in between. Requests reach the shared map `ordered` from
 * the task store and from what the shop received; `count` turns them into pictures per thing.
 * `press` reads the number before the click and compares it afterwards with what was charged, sent
 * or lost. When a test fails, its story of deeds is logged.
 */
import { expect, onTestFailed, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { PageId } from '../../core/base/page-id.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { hasEnded } from '../../core/base/task-states.ts';
import { pageClock } from '../../core/tasks/clock.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { loadGenerationTasks, watchGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { type OrderPage, orderPages, savingPages, speech } from './order-pages.fixture.ts';
import { agePageStore, fillTaskList, lookForLost, open, quit, shop } from './shop.fixture.tsx';

/** Of each form. Whoever has changed what is counted, or how, tries a hundred by hand. */
const sellers = Number(import.meta.env.VITE_SELLERS ?? 1);
const deedsOfSeller = 8;

const pages = {
  ...orderPages,
  buyer_show_batch: savingPages.buyer_show_batch,
  digital_human: { 数字人口播: speech },
};
/** Each form once: its sellers take the model that they like. */
const forms = Object.entries(pages).flatMap(([id, variants = {}]) => {
  // Cuts the model off the name: '商品套图 with Ombrix3.5' becomes '商品套图'.
  const named = Object.entries<OrderPage | undefined>(variants).flatMap(([name, orderPage]) =>
    orderPage ? { name: name.replace(/ with .*/, ''), id: id as PageId, ...orderPage } : [],
  );
  // Functions are compared by their source text, so two variants that fill the form with the same
  // code count as one form unless their markets differ.
  const isFirst = ({ fill, market }: OrderPage, place: number) =>
    named.findIndex((other) => `${other.fill}` === `${fill}` && other.market === market) === place;
  return named.filter(isFirst);
});

/** What a request brings that has no record with a thing. */
const thingsAskedFor: Partial<Record<PageId, (body: Fields, opening: number) => unknown>> = {
  // Outside image mode `poseSources` gives way to false, so that sources left in the request don't
  // make two equal things look different.
  pose_studio: ({ mode, customerAssetId, poseSources, textPrompt, aspectRatio }) => [
    ...[mode, customerAssetId, mode === 'image' && poseSources, textPrompt, aspectRatio],
  ],
  video_tools: ({ tool, resolution }) => [tool, resolution],
  digital_human: ({ script_text }) => script_text,
  // The comment is gone with the page.
  buyer_show: (_, opening) => `comment ${opening}`,
};

/**
 * Requests spell their id in one of two ways; both have to lead to the same key in `ordered`.
 */
const idOf = ({ client_request_id, clientRequestId }: Fields) => String(client_request_id ?? clientRequestId);
const pause = (ms: number) => new Promise<void>((go) => setTimeout(go, ms));

/** The main one comes first. The other one sends what a form before it has left. */
const orderButtons = () =>
  [...document.querySelectorAll<HTMLButtonElement>('[data-paid]')]
    .filter(({ dataset, textContent }) => dataset.size === 'l' || /^继续生成上次的/.test(textContent))
    .toSorted((one, other) => Number(other.dataset.size === 'l') - Number(one.dataset.size === 'l'));

/** As he reads it: a line speaks of the button that it is nearest to. */
function readNumber(button: HTMLButtonElement): number {
  const line = page
    .getByText(/已有.*（含处理中、未保存）/)
    .elements()
    .find((one) => {
      const { top, bottom } = one.getBoundingClientRect();
      const gapTo = (other: HTMLButtonElement) => {
        const place = other.getBoundingClientRect();
        // The vertical gap, whichever of the two is higher. A line from 100 to 120 and a button
        // from 130 to 160 give max(-60, 10) = 10. An overlap gives a negative number and so counts
        // as nearer.
        return Math.max(top - place.bottom, place.top - bottom);
      };
      return orderButtons().toSorted((first, second) => gapTo(first) - gapTo(second))[0] === button;
    });
  // Takes the first run of digits. No line near this button means that nothing is claimed, which
  // is 0.
  return Number(/\d+/.exec(line?.textContent ?? '0'));
}

/**
 * Pictures by thing, where a thing is the text that tells equal orders from different ones.
 */
type Counts = ReadonlyMap<string, number>;

async function sell(seed: number, { id, market, fill, add, redo, close, unit, isKept }: (typeof forms)[number]) {
  const random = numbersOf(seed);
  // An empty list gives undefined in spite of the cast, so callers with a list that may be empty
  // check for it.
  const pick = <Item,>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item;
  const isDrawn = unit === '图片' || unit === '视频';
  const common = ['refused', 'unsent', 'lost', 'unanswered', 'running'] as const;
  // 模特换姿 has fixed prices, and hears of a failure after a while.
  const misfortunes = id === 'pose_studio' ? common : ([...common, 'repriced', 'failed'] as const);

  const story: unknown[] = [];
  onTestFailed(() => console.log(story.map((deed) => JSON.stringify(deed)).join('\n')));
  let openings = 0;
  // What has happened to the form since it was last filled. `add` and `redo` depend on it.
  let [isAdded, isPressed] = [false, false];
  let draw = () => {};

  /** By request. */
  const ordered = new Map<string, { thing: string; pictures: number }>();
  // Collects while the store changes, so a request stays in `ordered` even when its record is
  // removed later.
  const stopWatching = watchGenerationTasks(() => {
    for (const { id: request, details, saveAs, outputCount } of loadGenerationTasks()) {
      const thing = details?.orderedThing;
      // An `outputCount` of 4 counts as 4 pictures, but as 1 when `saveAs` has a slice. A missing
      // or zero count also becomes 1.
      if (thing) ordered.set(request, { thing, pictures: (!saveAs?.slice && Number(outputCount)) || 1 });
    }
  });
  // Covers the pages of `thingsAskedFor`, whose requests have no record with a thing. It has to
  // run before `openings` goes up, because the number of the opening can be part of the thing.
  function noteReceived() {
    const thingOf = thingsAskedFor[id];
    for (const body of thingOf ? shop.received : []) {
      // For `buyer_show` the latest thing from a record is joined to the comment. Things made here
      // contain the word 'comment' themselves and are passed over, or they would nest.
      const thing = JSON.stringify([
        thingOf?.(body, openings),
        id === 'buyer_show' && [...ordered.values()].findLast((one) => !one.thing.includes('comment'))?.thing,
      ]);
      // A known request keeps its thing; noted again after a restart, it would get the wrong
      // number of opening.
      if (!ordered.has(idOf(body))) ordered.set(idOf(body), { thing, pictures: 1 });
    }
  }
  function count(requests: Iterable<string>): Counts {
    const counts = new Map<string, number>();
    for (const request of requests) {
      const { thing, pictures } = ordered.get(request) ?? {};
      if (thing) counts.set(thing, (counts.get(thing) ?? 0) + (pictures ?? 0));
    }
    return counts;
  }
  // How much of the requested things was there before. With 8 pictures of a thing had and 4
  // requested, drawn units count 8 and others min(8, 4) = 4.
  const countHad = (had: Counts, requests: Iterable<string>) =>
    [...count(requests)].reduce((sum, [thing, pictures]) => {
      const own = had.get(thing) ?? 0;
      return sum + (isDrawn ? own : Math.min(own, pictures));
    }, 0);

  const state = () => {
    const tasks = loadGenerationTasks().map(({ id: task, status }) => `${task} ${status}`);
    return JSON.stringify([shop.received.length, orderButtons().map(({ outerHTML }) => outerHTML), tasks]);
  };
  const isBusy = () => orderButtons()[0]?.ariaBusy === 'true';
  // Waits until the snapshot has stayed the same for 3 looks in a row, 20 ms apart, or for 15
  // while the main button is busy. Any change starts the count again.
  async function settle() {
    let [before, same] = [state(), 0];
    // Some buttons stay busy until all is made.
    while (same < (isBusy() ? 15 : 3)) {
      await pause(20);
      const now = state();
      same = now === before ? same + 1 : 0;
      before = now;
    }
  }

  // Received requests are noted first, under the old number of opening, and the store is aged
  // between quitting and opening.
  async function begin(daysLater = 0) {
    noteReceived();
    quit();
    agePageStore(daysLater);
    open(id, market);
    openings += 1;
    // A form that keeps its contents is not filled again, and the flags about it stay true as
    // well.
    if (openings > 1 && isKept) return;
    [isAdded, isPressed] = [false, false];
    await fill();
    if (random() < 0.5) await choose(/模型$/);
  }

  /** Another model, ratio or whatever else there is to choose. */
  async function choose(name = /./) {
    const selects = [...document.querySelectorAll<HTMLSelectElement>('select:enabled')];
    const select = pick(selects.filter((one) => one.checkVisibility() && name.test(one.labels[0]?.textContent ?? '')));
    const options = [...(select?.options ?? [])].filter(({ disabled, hidden }) => !disabled && !hidden);
    if (!select || options.length < 2) return;
    // The last model takes another road.
    const { value } = pick([pick(options), options.at(-1) as HTMLOptionElement]);
    // The last option is favoured: of three it comes up about two times in three, half the time
    // outright and otherwise by a third.
    await userEvent.selectOptions(select, value);
    story.push(`${select.labels[0]?.textContent} ${value}`);
  }

  async function press() {
    const button = pick([orderButtons()[0], pick(orderButtons())]);
    // Nothing can be ordered now, so this deed becomes a wait. It returns no outcome, which the
    // check in the loop lets pass.
    if (!button || button.disabled || button.ariaBusy) return wait();
    const ends = Array.from({ length: 4 }, () => (random() < 0.5 ? 'completed' : pick(misfortunes)));
    const isCut = random() < 0.1;
    // Earlier requests have to be in `ordered` before `had` and `known` are taken, or they would
    // pass for new ones.
    noteReceived();
    const read = readNumber(button);
    // Sure and possible pieces are kept apart: what was charged, and that together with requests
    // whose fate the seller doesn't know.
    const had = count(shop.charges);
    const hadPerhaps = count([...shop.charges, ...shop.lost]);
    const known = new Set(ordered.keys());
    const [charged, received] = [shop.charges.length, shop.received.length];
    const name = button.textContent;

    // A copy, since the entries missing from the shop's list afterwards tell how many ends were
    // used.
    shop.ends = [...ends];
    pressElsewhere();
    button.click();
    isPressed = true;
    if (isCut) {
      await pause(random() * 100);
      await begin();
    }
    await settle();
    noteReceived();
    const paid = shop.charges.slice(charged);
    const fresh = [...ordered.keys()].filter((request) => !known.has(request));
    // Joins both sources: new records include requests that didn't reach the shop, and received
    // requests include those without a record.
    const sent = new Set([...fresh, ...shop.received.slice(received).map(idOf)]);
    // He has quit before he could hear of them.
    if (isCut) shop.lost.push(...[...sent].filter((request) => !paid.includes(request)));

    // Counts on ends being taken from the front: with one of four left, the first three were used.
    const used = ends.slice(0, ends.length - shop.ends.length);
    // Without a record nobody knows what else would have left.
    const isSmooth = used.every((end) => end === 'completed' || end === 'running');
    // The stricter check needs to know everything that was sent. A cut press doesn't tell, nor
    // does a mishap on a page whose requests have no record.
    const isWhole = sent.size > 0 && !isCut && (isSmooth || !thingsAskedFor[id]);
    const [least, own, most] = [countHad(had, paid), countHad(had, sent), countHad(hadPerhaps, sent)];
    // The number may not be below what was charged again. With a whole picture of the press it
    // must also lie between `own` and `most`: for 4 and 8, reading 6 passes and 3 or 9 fails.
    const isRight = read >= least && (!isWhole || (read >= own && read <= most));
    return { name, used, isCut, read, least, own, most, isRight };
  }

  function wait() {
    // Releases the promise of the previous wait first; once `draw` is replaced, nothing could
    // resolve that one any more.
    draw();
    shop.drawing = new Promise((go) => {
      draw = go;
    });
  }

  const deeds: Record<string, () => unknown> = {
    async add() {
      if (!isAdded && !isBusy()) await add?.();
      isAdded ||= !isBusy();
    },
    // Needs a press since the last try, and uses that press up even if the page was busy.
    async redo() {
      if (isPressed && !isBusy()) await redo?.();
      isPressed = false;
    },
    model: () => choose(/模型$/),
    setting: () => choose(),
    async words() {
      const fields = [
        ...document.querySelectorAll<HTMLInputElement>(
          'textarea:enabled, input[type=text]:enabled, input:not([type]):enabled',
        ),
      ];
      const field = pick(
        fields.filter(
          (one) => one.checkVisibility() && one.offsetHeight > 0 && !one.readOnly && one.inputMode !== 'numeric',
        ),
      );
      if (!field) return;
      // Adds a full stop or takes it away again, so a second change can bring back an earlier text
      // and with it a thing already ordered.
      await userEvent.fill(field, field.value.endsWith('。') ? field.value.slice(0, -1) : `${field.value}。`);
      story.push(`${field.labels?.[0]?.textContent || field.ariaLabel || field.placeholder} ${field.value}`);
    },
    card() {
      const cards = page.getByRole('button', { name: '关闭任务卡片' }).elements() as HTMLElement[];
      if (cards.length > 0) pick(cards).click();
    },
    wait,
    'busy day': () => loadGenerationTasks().every(hasEnded) && fillTaskList(),
    restart: () => begin(),
    weekend: () => begin(3),
    hour: () => lookForLost(),
  };
  wait();
  await begin();
  for (let deed = 0; deed < deedsOfSeller; deed += 1) {
    const name = random() < 0.4 ? 'press' : pick(Object.keys(deeds));
    story.push(name);
    if (name === 'press') {
      const outcome = await press();
      story.push(outcome);
      // Compared with false and not with true, because a press that turned into a wait has no
      // outcome.
      expect(outcome?.isRight).not.toBe(false);
    } else await deeds[name]?.();
    await settle();
    if (close) (page.getByRole('button', { name: close }).query() as HTMLElement | null)?.click();
  }
  stopWatching();
}

/**
 * Seeds of different forms stay apart for up to 1,000 sellers each: the third form starts at 2000.
 */
const cases = forms.flatMap((form, place) =>
  Array.from({ length: sellers }, (_, seller) => [form.name, 1_000 * place + seller, form] as const),
);
test.each(cases)('%s: seller %i', async (_name, seed, form) => {
  // Waits of the page's clock are cut to 20 ms at most, so that `settle` doesn't take a long pause
  // for the end.
  vi.spyOn(pageClock, 'pause').mockImplementation((ms) => pause(Math.min(ms, 20)));
  await sell(seed, form);
});
