/*
 * Plays random sellers against the outfit workspace and compares each press of the main button
 * with what the shop then charged. `sell` builds one shop from one seed, adds a few clothes and
 * models, and hands `press` and a list of other steps to the shop, which carries them out. `press`
 * notes what the button and the page say before submitting, and only then looks at what was paid.
 * The steps share `story`, which explains a failure, and `running`, which remembers by allocation
 * what was already being made.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { assetOf } from '../outfit-page.fixture.ts';
import type { OutfitPair } from '../pairs.ts';
import { type Order, randomShop, type Trouble } from '../random-shop.fixture.ts';
import type { TwoRoadSetup } from '../workspace/two-road-view.ts';
import { followMadePairs } from './follow-made-pairs.ts';
import type { OutfitForm } from './outfit-form.ts';
import { createOutfitWorkspace, type OutfitWorkspace } from './outfit-workspace.ts';
import { allMade, submitButton } from './submit-button.ts';

// The seeded `Math.random` would otherwise stay in place after the test.
afterEach(() => vi.restoreAllMocks());

/** The same clothes on the same model, with the same words. */
const thingOfPair = ({ garmentId, modelId }: Partial<OutfitPair>, { settings }: OutfitForm): string =>
  JSON.stringify([garmentId, modelId, settings.requirements]);
/**
 * Gives an order the same key as a pair, so that the two can be matched. The words come from the
 * order's own form, not from what the page says now.
 */
const thingOf = ({ request: { details }, form }: Order<OutfitForm>): string =>
  thingOfPair({ garmentId: details?.outfitGarmentId ?? '', modelId: details?.outfitModelId ?? '' }, form);

/**
 * Each photo in which a pose is found gets this same one, so different models can share a pose and
 * the switch for duplicates has something to do.
 */
const standing = Object.fromEntries([11, 12, 13, 14, 15, 16].map((joint) => [joint, { x: joint, y: 0 }]));

/** Does forty things in any order, and checks each press. Gives how many failures were left out as made good. */
async function sell(seed: number): Promise<number> {
  // One generator feeds both the shop and `Math.random`, so a seed stands for one whole run.
  const random = numbersOf(seed);
  vi.spyOn(Math, 'random').mockImplementation(random);
  // Does nothing at first, so that `open` can call it without asking whether a page was open
  // before. Later it ends the former follower before a new one starts.
  let stopFollowing = () => {};
  const open = (setup: TwoRoadSetup) => {
    stopFollowing();
    stopFollowing = followMadePairs(setup.parts.storage, setup.parts.tasks);
    return createOutfitWorkspace(setup, async ({ name }) => {
      // `below` is declared only once the shop exists, so no pose may be asked for while
      // `randomShop` is still awaited. The pause lets other steps come before the answer.
      await setup.parts.clock.pause(below(3) * 10_000);
      // A name without 0, 1 or 2 has no pose, which covers photos where nothing is detected.
      return /[012]/.test(name) ? standing : null;
    });
  };
  const shop = await randomShop<OutfitForm, OutfitWorkspace>(random, open, thingOf);
  const { computer, charged, page, below, oneOf, during } = shop;
  const story: string[] = [`seller ${seed}`];

  // Changes one setting and puts back the value read beforehand. `press` calls it after reading
  // the button, so a form that was touched but says the same must still cost what was announced.
  function changeAndTakeBack(): void {
    const { garments, quantities, avoidDuplicatePoses, settings } = page().form();
    const { requirements } = settings;
    const { id = '' } = oneOf(garments) ?? {};
    const { setQuantity, setAvoidDuplicatePoses, changeSettings } = page();
    const changes = [
      [() => setQuantity(id, 9), () => setQuantity(id, quantities[id] ?? 0)],
      [() => setAvoidDuplicatePoses(!avoidDuplicatePoses), () => setAvoidDuplicatePoses(avoidDuplicatePoses)],
      [() => changeSettings({ requirements: `${requirements}a` }), () => changeSettings({ requirements })],
    ];
    for (const act of oneOf(changes) ?? []) act();
  }

  /** By allocation: what was being made when it was ordered. */
  const running = new Map<string, StoredGenerationTask[]>();
  /** Each pair has its picture: of this allocation, or one that was being made then. */
  function checkAllMade(): void {
    const { pairs, settings, allocationBatchId } = page().form();
    // Undefined when no press has been noted for this allocation. Then only pictures of the
    // allocation itself count.
    const ids = running.get(allocationBatchId)?.map(({ id }) => id);
    const made = charged.filter(
      ({ request: { id, generationBatchId, selectedClientModel }, hasFailed }) =>
        !hasFailed &&
        selectedClientModel === settings.model &&
        (generationBatchId === allocationBatchId || ids?.includes(id)),
    );
    const madeIds = made.map(({ request }) => request.details?.outfitPairId);
    expect(
      pairs.filter(({ id }) => !madeIds.includes(id)),
      story.join('\n'),
    ).toEqual([]);
  }

  /**
   * So many pictures are paid for as the button says, less those that the seller or the service keeps back. Of a new
   * allocation an earlier batch may be making some.
   */
  async function press(trouble: Trouble = {}, keptBack = (_count: number) => 0): Promise<void> {
    // What the seller sees as he presses has to be read before `submit`, which may change the form
    // and the tasks.
    const isNew = page().form().allocationDirty;
    const pending = page().readPending();
    const { count, label } = submitButton(page().form(), pending, page().clock.now());
    if (label === allMade) checkAllMade();
    // The button is closed then.
    if (count < 1 || count > 100 || page().form().models.length === 0) return;
    const read = page().countOwnOfPress();
    const { avoidDuplicatePoses } = page().form();
    // The exact comparison further down holds only without trouble, without losses, and where no
    // new batch avoids duplicate poses. Otherwise only the lower bound is checked.
    const isSure = !(isNew && avoidDuplicatePoses) && Object.keys(trouble).length === 0 && !shop.hasLost();
    // Taken before the press, or the pictures paid for now would count as ones he already had.
    const own = shop.thingsOf(shop.ownPictures());
    if (below(2) === 0) changeAndTakeBack();
    const paid = await during(page().submit, trouble);
    const { message } = page().view.getState();
    story.push(`${label} ${read} ${paid.length} ${message}`);
    const { garments, models, pairs, allocationBatchId } = page().form();
    // Those of the same pair that he doesn't order now are among what he has.
    const ordered = shop.thingsOf(paid);
    const others = pairs.map((pair) => thingOfPair(pair, page().form()));
    // Removes one occurrence and tells whether there was one, so equal things are counted singly:
    // taking a from [a, a, b] leaves [a, b].
    const take = (from: string[], thing: string) => from.includes(thing) && from.splice(from.indexOf(thing), 1);
    // The order of these two loops matters. Say two pairs want the same thing, he has one picture
    // of it and orders one: `others` shrinks from two to one, that one uses up his picture, and
    // the order is no repeat.
    for (const thing of ordered) take(others, thing);
    for (const thing of others) take(own, thing);
    // Where the press has drawn anew who wears what, a piece was as good on any of his models.
    const wanted = new Map(
      garments.flatMap(({ id: garmentId }) =>
        models.map(({ id: modelId }) => {
          const thing = thingOfPair({ garmentId, modelId }, page().form());
          // In a new allocation the piece alone is the key, so a coat he has on one model makes an
          // order for it on another a repeat. In a kept allocation the model must match too.
          return [thing, isNew ? garmentId : thing];
        }),
      ),
    );
    // Pictures of things outside the present form become ''. Orders outside it become 'unknown'
    // below, so the two never match each other.
    const had = own.map((thing) => wanted.get(thing) ?? '');
    // Each earlier picture is used up by one order, so a single picture can't make two orders into
    // repeats.
    const again = ordered.filter((thing) => take(had, wanted.get(thing) ?? 'unknown')).length;
    // He may be told of more pictures than he orders again, but not of fewer.
    expect(read, story.join('\n')).toBeGreaterThanOrEqual(again);
    if (isSure && paid.length > 0) expect(read, story.join('\n')).toBe(again);
    // Added to what earlier presses noted, because one allocation can be pressed several times.
    // `checkAllMade` accepts these tasks as pictures of its pairs.
    running.set(allocationBatchId, [...(running.get(allocationBatchId) ?? []), ...pending]);
    const expected = (wanted: number) => wanted - keptBack(wanted);
    const isBeingMade = ({ id }: OutfitPair) => pending.some(({ details }) => details?.outfitPairId === id);
    // With 5 pairs in a new allocation, 2 of them already being made, between 3 and 5 may be paid
    // for. An allocation that isn't new must cost exactly the count.
    const least = isNew ? pairs.filter((pair) => !isBeingMade(pair)).length : count;
    const isAsSaid = paid.length >= expected(least) && paid.length <= expected(count);
    // A `keptBack` that gives NaN says that the number can't be foretold, and the range isn't
    // checked.
    expect(Number.isNaN(expected(count)) || isAsSaid, story.join('\n')).toBe(true);
  }

  async function regenerate(): Promise<void> {
    const pair = oneOf(page().form().pairs);
    if (pair) await during(() => page().regenerate(pair.id));
  }

  async function pressForNewBatch(): Promise<void> {
    await during(page().allocatePairs);
    await press();
  }

  async function loseAndOrderAnew(): Promise<void> {
    // Everything is kept back, so both bounds become 0 and the check demands that nothing is paid.
    await press({ isReached: false }, (count) => count);
    await shop.computer.pass(30 * 60_000);
    await press();
    await shop.computer.pass(60_000);
    await pressForNewBatch();
  }

  function add(kind: 'garment' | 'model'): Promise<void> {
    // Only four names for each kind, so the same piece or model is soon added again.
    const asset = assetOf(`${kind}${below(4)}`);
    computer.library.set(asset.id, asset);
    return page().addAssets(kind, [asset]);
  }

  for (const kind of ['garment', 'garment', 'model', 'model'] as const) await add(kind);
  await shop.sell(press, story, [
    [2, 'adds a piece', () => add('garment')],
    [2, 'adds a model', () => add('model')],
    [1, 'removes a piece', () => page().removeMaterial(oneOf(page().form().garments)?.id ?? '')],
    [1, 'removes a model', () => page().removeMaterial(oneOf(page().form().models)?.id ?? '')],
    [2, 'changes a count', () => page().setQuantity(oneOf(page().form().garments)?.id ?? '', below(4))],
    [1, 'changes all counts', () => page().setAllQuantities(below(3) + 1)],
    [2, 'changes the image model', () => page().changeSettings({ model: oneOf(['image_gpt', 'image_gpt_2_5']) ?? '' })],
    [1, 'changes the wishes', () => page().changeSettings({ requirements: oneOf(['', '保留印花']) ?? '' })],
    [1, 'turns the switch for poses', () => page().setAvoidDuplicatePoses(!page().form().avoidDuplicatePoses)],
    [3, 'allocates', () => during(page().allocatePairs)],
    [2, 'regenerates a picture', regenerate],
    [2, 'regenerates a picture beside a new batch', () => regenerate().then(pressForNewBatch)],
    [2, 'orders anew what got lost, and then all of it', loseAndOrderAnew],
  ]);
  return shop.hidden.size;
}

test('sellers with random hands pay what the button says, and never unread for what they have; nothing of it is hidden', async () => {
  let hidden = 0;
  for (let seed = 0; seed < 100; seed += 1) hidden += await sell(seed);
  // Without this, the test could pass although its sellers hardly ever left out a failure as made
  // good.
  expect(hidden).toBeGreaterThan(10);
});
