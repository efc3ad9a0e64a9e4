import { test } from 'vitest';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { carelessOrders, tryHundredSellers } from '../../core/tasks/careless-orders.fixture.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { canContinue, generationBlocker } from './button-rules.ts';
import { designerPage, materialOf } from './designer.fixture.ts';
import { isSending } from './designer-state.ts';
import { remakeWarning } from './remake-warning.ts';
import { setDraftKey } from './set-request.ts';

/** Does whatever comes to mind. Gives what went wrong, and how many failures were left out as made good. */
async function randomSeller(seed: number, model: string) {
  const random = numbersOf(seed);
  const oneOf = <Value>(...values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value;
  const page = designerPage();
  const orders = carelessOrders({
    random,
    tasks: page.tasks,
    pictureOf({ regenerateRequest }) {
      const { prompt, aspect_ratio: ratio, image_refs: refs } = recordOrEmpty(regenerateRequest?.payload);
      // An analysis may send one photo of a product alone.
      return [prompt, ratio, /asset-[a-z]+/.exec(JSON.stringify(refs))].join();
    },
  });
  Object.assign(page.answers, orders.answers, {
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
  const state = () => work.view.getState();
  /** With every start of the program the service has another name for it. */
  const photo = (name: string, role = 'product') => ({
    ...materialOf(name, role),
    asset_id: `asset-${name}-${starts}`,
  });
  const cup = () => [photo('cup'), photo('lid')];
  const write = (index: number) => work.updateSetItem(index, `第 ${index} 屏，${oneOf('晨光', '黄昏')}`);
  async function begin(): Promise<void> {
    await page.pass(1);
    work.changeSetModel(model);
    work.updateMaterials(cup);
  }
  const press = (read: string, go: () => Promise<void>, isWhole = false) =>
    orders.press(read, isWhole, () => {
      void go();
      return page.pass(2);
    });

  /** Each brings the page back to what was on it before an earlier press. */
  const drafts: (() => void)[] = [];
  async function order(): Promise<void> {
    for (const { index, prompt } of state().rows) if (!prompt) write(index);
    const { count, ratio, rows } = state();
    drafts.push(() => {
      work.changeSetCount(count);
      work.changeChoice({ ratio });
      for (const { index, prompt } of rows) work.updateSetItem(index, prompt);
    });
    const draftKey = setDraftKey(state(), work.ownerKey);
    if (generationBlocker(state(), draftKey)) return;
    const read = remakeWarning(state(), draftKey, work.lastOrders);
    await press(read, work.startSetGeneration, !canContinue(state(), draftKey));
  }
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
    'make one anew': () => press('重新生成', () => work.regenerateSetImage(oneOf(1, 2))),
    'send the rest': () => press('', work.sendUnsent),
    'buy points': orders.buyPoints,
    async restart() {
      page.leave(work);
      starts += 1;
      work = page.open();
      await begin();
    },
  };
  await begin();
  const did: string[] = [];
  while (did.length < 25) {
    const [name, act] = oneOf(...Object.entries(acts));
    did.push(name);
    // Nobody presses anything while pictures leave.
    while (isSending(state()) && name !== 'restart') await page.pass(5);
    await act();
  }
  page.leave(work);
  return { faults: orders.faults().map((fault) => ({ seed, did, fault })), hidden: orders.hiddenCount() };
}

test.each(['image_gpt_2_5', 'image_gpt'])(
  'no seller with %s pays again, unread, for what is there, and nothing of it is hidden',
  (model) => tryHundredSellers((seed) => randomSeller(seed, model)),
);
