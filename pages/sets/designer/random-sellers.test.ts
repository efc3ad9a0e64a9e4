/*
 * Lets two kinds of random seller loose on the designer page. `randomSeller` orders, edits and
 * remakes pictures, and passes each press through `carelessOrders`, which gives the faults at the
 * end. `writingSeller` keeps its own account of what each prompt has to read and which product it
 * was written for, and compares the page with it after each act. All chance comes from the seed,
 * and a fault carries the seed and the list of acts, so that a run can be repeated.
 */
import { expect, test } from 'vitest';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { carelessOrders, tryHundredSellers } from '../../core/tasks/careless-orders.fixture.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { countOwn, thingsOfPress } from '../../core/tasks/store/own-things.ts';
import { generationBlocker } from './button-rules.ts';
import { analysisReply, designerPage, materialOf } from './designer.fixture.ts';
import { isBusy, isSending } from './designer-state.ts';
import type { SetMaterial } from './materials.ts';
import { nextThings, thingOfRow } from './ordered-things.ts';
import { promptWarnings } from './press-warnings.ts';
import { setDraftKey } from './set-request.ts';

/** Does whatever comes to mind. Gives what went wrong, and how many failures were left out as made good. */
async function randomSeller(seed: number, model: string) {
  const random = numbersOf(seed);
  // The cast hides that an empty list gives undefined, so there has to be at least one value;
  // 'change back' looks at `drafts` first for this reason.
  const oneOf = <Value>(...values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value;
  const page = designerPage();
  const orders = carelessOrders({
    random,
    tasks: page.tasks,
    // What tells one picture from another: prompt, ratio and the first photo. The pattern stops at
    // the second dash, so `asset-cup-0` and `asset-cup-1` both give `asset-cup`, and a photo that
    // was only renamed by a restart still makes the same picture.
    pictureOf({ regenerateRequest }) {
      const { prompt, aspect_ratio: ratio, image_refs: refs } = recordOrEmpty(regenerateRequest?.payload);
      // An analysis may send one photo of a product alone.
      return [prompt, ratio, /asset-[a-z]+/.exec(JSON.stringify(refs))].join();
    },
  });
  Object.assign(page.answers, orders.answers, {
    // Answers at once, with one prompt for each row that the page has at that moment. `state` is
    // declared further down, which does no harm as this runs only when the page asks.
    queryAnalysis() {
      const items = state().rows.map(({ index }) => ({
        index,
        prompt: `@图片1 在第 ${index} 屏`,
        references: ['@图片1'],
      }));
      return { status: 'completed', data: { analysis_id: 'a1', items } };
    },
  });

  let work = page.open();
  let starts = 0;
  // Looks `work` up with each call, because a restart puts another one there.
  const state = () => work.view.getState();
  /** With every start of the program the service has another name for it. */
  const photo = (name: string, role = 'product') => ({
    ...materialOf(name, role),
    asset_id: `asset-${name}-${starts}`,
  });
  // A function, so that the photos get the name that belongs to the present start.
  const cup = () => [photo('cup'), photo('lid')];
  // The first text has no number in it, so two rows of a set can have the very same prompt.
  const write = (index: number) =>
    work.updateSetItem(index, oneOf('晨光', `第 ${index} 屏，晨光`, `第 ${index} 屏，黄昏`));
  async function begin(): Promise<void> {
    await page.pass(1);
    work.changeSetModel(model);
    work.updateMaterials(cup);
  }
  /** What he gets by it stands above the button, or on it. */
  const press = (things: readonly string[], go: () => Promise<void>) =>
    orders.press(countOwn(page.tasks.ownThings(), things), () => {
      // Not awaited: after two seconds the seller goes on, even if the order is still under way.
      void go();
      return page.pass(2);
    });

  /** Each brings the page back to what was on it before an earlier press. */
  const drafts: (() => void)[] = [];
  async function order(): Promise<void> {
    // Fills the gaps first, so that the draft kept below has a text in each row.
    for (const { index, prompt } of state().rows) if (!prompt) write(index);
    const { count, ratio, rows } = state();
    // Keeps the values of this moment and not the state. The number goes back first, so that the
    // rows are there before their texts are written. The draft stays in the list even if the order
    // is then blocked.
    drafts.push(() => {
      work.changeSetCount(count);
      work.changeChoice({ ratio });
      for (const { index, prompt } of rows) work.updateSetItem(index, prompt);
    });
    const draftKey = setDraftKey(state(), work.ownerKey);
    // A blocked button can't be pressed, so nothing is counted as an order.
    if (generationBlocker(state(), draftKey)) return;
    await press(nextThings(work.businessMode, state(), draftKey), work.startSetGeneration);
  }
  async function remake(): Promise<void> {
    // Picks from the first two rows only, which makes it likelier that the same picture is made
    // anew again.
    const row = oneOf(...state().rows.slice(0, 2));
    await press([thingOfRow(work.businessMode, state(), row)], () => work.regenerateSetImage(row.index));
  }
  // An act is drawn by its name with equal chance for each. Ordering stands here three times,
  // which gives it 3 chances in 15 for odd seeds and 3 in 16 for even ones.
  const acts = {
    order,
    'order again': order,
    'order once more': order,
    wait: () => page.pass(20),
    type: () => write(1 + Math.floor(random() * state().count)),
    'change the number': () => work.changeSetCount(oneOf(2, 3, 4)),
    'change the ratio': () => work.changeChoice({ ratio: oneOf('1:1', '3:4') }),
    'change the photos': () => {
      const photos = oneOf(cup(), [photo('lamp')], [...cup(), photo('room', 'scene')]);
      work.updateMaterials(() => photos);
    },
    'change back': () => drafts.length > 0 && oneOf(...drafts)(),
    async analyse() {
      void work.startAnalysis();
      await page.pass(5);
    },
    'write by hand': () => work.writeByHand(),
    'make one anew': remake,
    'send the rest': () => press(thingsOfPress(state().perImageWorkflow.pending.filter(isUnsent), []), work.sendUnsent),
    'buy points': orders.buyPoints,
    // What the list drops, only the open page remembers.
    ...(seed % 2
      ? {
          async restart() {
            page.leave(work);
            // Has to go up before `begin`, which brings the photos under their new names.
            starts += 1;
            work = page.open();
            await begin();
          },
        }
      : { 'work elsewhere': () => page.workElsewhere(), 'rest for the weekend': () => page.rest(3) }),
  };
  await begin();
  const did: string[] = [];
  while (did.length < 25) {
    const [name, act] = oneOf(...Object.entries(acts));
    did.push(name);
    // Nobody presses anything while pictures leave.
    while (isSending(state()) && name !== 'restart') await page.pass(5);
    // A restart gets here without the waiting above, so the program can also end while pictures
    // are leaving.
    await act();
  }
  page.leave(work);
  return { faults: orders.faults().map((fault) => ({ seed, did, fault })), hidden: orders.hiddenCount() };
}

test.each(['image_gpt_2_5', 'image_gpt'])(
  'no seller with %s pays again, unread, for what is there, and nothing of it is hidden',
  (model) => tryHundredSellers((seed) => randomSeller(seed, model)),
);

/** Writes, has prompts written, and changes the number of pictures meanwhile. Gives what he has read or sent by mistake. */
async function writingSeller(seed: number) {
  const random = numbersOf(seed);
  const oneOf = <Value>(...values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value;
  const page = designerPage();
  /** By place, as he knows them. */
  const known = Array<string>(12).fill('');
  /** Places where an analysis has written: that goes with the size of its set, until it is his own. */
  const written = new Set<number>();
  /** By place, the product that an analysis has written the prompt for; '' where it is his own. */
  const products = Array<string>(12).fill('');
  let product = '';
  /** The analysis that he waits for, and where he has typed since. */
  let asked = { id: '', count: 0, product, typed: new Set<number>() };
  // The size of the set each analysis was asked for, by its id: an answer keeps that size,
  // whatever the page shows by then.
  const counts = new Map<string, number>();
  // Half of the starts get no reply at first; what would release them is kept here for 'get an
  // answer'.
  const unanswered = new Set<() => void>();
  page.answers.analyse = ({ image_count: count }) => {
    const id = `a${page.analyses.length}`;
    counts.set(id, Number(count));
    // Takes down the product of this moment and begins a new list of typed places. From here on
    // only this latest analysis is waited for.
    asked = { id, count: Number(count), product, typed: new Set() };
    const reply = { task_id: id, status: 'running' };
    return random() < 0.5 ? reply : new Promise((resolve) => unanswered.add(() => resolve(reply)));
  };
  page.answers.queryAnalysis = (id) => {
    const items = Array.from({ length: counts.get(id) ?? 0 }, (_, place) => ({ prompt: `${id} 第 ${place + 1} 屏` }));
    return random() < 0.5 ? { status: 'running' } : analysisReply(0, { data: { analysis_id: id, items } });
  };

  let work = page.open();
  const state = () => work.view.getState();
  const faults: unknown[] = [];
  async function pass(seconds: number): Promise<void> {
    await page.pass(seconds);
    // Nothing to write down until the page shows the analysis that was asked for last. An empty id
    // means that this has been done already.
    if (state().analysisId !== asked.id || !asked.id) return;
    written.clear();
    for (let place = 0; place < asked.count; place += 1) {
      // What was typed since the start stays, unless it was emptied. With three pictures, text
      // typed at place 0 and place 2 emptied, place 0 is kept, while 1 and 2 get "第 2 屏" and "第 3
      // 屏" of the analysis.
      if (asked.typed.has(place) && known[place]) continue;
      known[place] = `${asked.id} 第 ${place + 1} 屏`;
      products[place] = asked.product;
      written.add(place);
    }
    // Without this the next pass would write the analysis over what he has typed in the meantime.
    asked.id = '';
  }
  async function begin(): Promise<void> {
    await pass(1);
    bring('cup');
  }
  function bring(name: string, ...others: SetMaterial[]): void {
    product = name;
    work.updateMaterials(() => [materialOf(name, 'product'), ...others]);
  }
  let texts = 0;
  function write(place: number, isEmptied = false): void {
    texts += 1;
    // Two of the texts hold ratios or sizes, and these must reach the service just as typed. The
    // running number makes each text unlike all others, so a lost or misplaced one shows.
    const text = oneOf('按1:1比例冲泡\n杯子比例 3:4', '装饰画布尺寸：40x60cm', '晨光');
    known[place] = isEmptied ? '' : `${text} ${texts}`;
    // Now it is his own, so no product is tied to it, and a change of the number no longer takes
    // it away.
    products[place] = '';
    written.delete(place);
    asked.typed.add(place);
    work.updateSetItem(place + 1, known[place]);
  }
  const acts = {
    wait: () => pass(3),
    type: () => write(Math.floor(random() * state().count)),
    'type more': () => acts.type(),
    'take away': () => write(Math.floor(random() * state().count), true),
    'change the number'() {
      if (isBusy(state())) return;
      // Only what an analysis wrote goes with the old size. Typed prompts stay known beyond the
      // shown rows: from 6 pictures to 3 and back to 6, the one in row 5 is expected again.
      for (const place of written) known[place] = '';
      written.clear();
      // Offers only other numbers, as the prompts of the analysis have been struck out above
      // already.
      work.changeSetCount(oneOf(...[3, 4, 6].filter((count) => count !== state().count)));
    },
    async analyse() {
      void work.startAnalysis();
      await pass(1);
    },
    'change the kind'() {
      if (isBusy(state())) return;
      known.fill('');
      written.clear();
      work.changeSetMode(state().mode === 'main_image_set' ? 'detail_page_set' : 'main_image_set');
    },
    'change the photos': () => bring(oneOf('cup', 'kettle'), ...oneOf([], [materialOf('room')])),
    'change the model'() {
      if (!isBusy(state())) work.changeSetModel(oneOf('image_gpt', 'image_gpt_2_5'));
    },
    'write by hand'() {
      if (isBusy(state())) return;
      // The prompts stay known and keep their product, but count as his own from now on and
      // outlast a change of the number.
      written.clear();
      work.writeByHand();
    },
    'stop waiting': () => work.stopForegroundWait(),
    async 'get an answer'() {
      for (const answer of unanswered) answer();
      unanswered.clear();
      await pass(1);
    },
    async order() {
      for (const { index, prompt } of state().rows) if (!prompt) write(index - 1);
      const draftKey = setDraftKey(state(), work.ownerKey);
      if (generationBlocker(state(), draftKey)) return;
      const read = state().rows.map(({ prompt }) => prompt);
      // The warning is due when at least one shown prompt was written for a product other than the
      // present one. It is a fault if it is missing, and also if it stands there without cause.
      const isOfOther = products.slice(0, read.length).some((name) => name && name !== product);
      const isTold = promptWarnings(state(), draftKey).some((sentence) => sentence.includes('之前商品图'));
      if (isTold !== isOfOther) faults.push({ product, products, isTold });
      void work.startSetGeneration();
      await pass(20);
      const sent = page.set().images.map(({ regenerateRequest }) => regenerateRequest?.payload.prompt);
      if (sent.join() !== read.join()) faults.push({ read, sent });
    },
    async restart() {
      page.leave(work);
      // What an analysis had written is expected to come back as his own, so `known` stays and
      // only the marks go.
      written.clear();
      work = page.open();
      await begin();
    },
  };
  await begin();
  // He has sold a lamp before.
  work.changeSetCount(6);
  bring('lamp');
  await acts.analyse();
  // The service says "running" to about half of the questions, so one answer may not be enough.
  while (asked.id) await acts['get an answer']();
  // Leaves six prompts of the lamp that outlast a change of the number, so that the warning has a
  // cause from the beginning.
  acts['write by hand']();
  bring('cup');
  const did: string[] = [];
  // Ends with the first fault, since `known` may no longer fit the page after it.
  while (did.length < 30 && faults.length === 0) {
    const [name, act] = oneOf(...Object.entries(acts));
    did.push(name);
    await act();
    const read = state().rows.map(({ prompt }) => prompt);
    if (read.some((prompt, place) => prompt !== known[place])) faults.push({ read, known });
  }
  page.leave(work);
  return faults.map((fault) => ({ seed, did, fault }));
}

test('every seller reads what he has typed last or an analysis has written since, and for which product, and orders just that', async () => {
  for (let seed = 1; seed <= 100; seed += 1) expect(await writingSeller(seed)).toEqual([]);
});
