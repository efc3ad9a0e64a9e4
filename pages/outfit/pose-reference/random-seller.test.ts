/*
 * Plays random sellers against the pose workspace and checks each press against what the button
 * said beforehand. sell sets up a shop from a seed, fills the form and hands press and a list of
 * actions to shop.sell. press reads the button, orders, and compares the paid pictures, their
 * poses and the pictures already owned with that reading. The story gathers a line for each press
 * that gets as far as ordering, and is shown when an expectation fails.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { type Order, randomShop, type Trouble } from '../random-shop.fixture.ts';
import type { TwoRoadSetup } from '../workspace/two-road-view.ts';
import { poseEntryKey } from './pose-entry.ts';
import { orderedPicture, type PoseForm } from './pose-form.ts';
import { createPoseWorkspace, type PoseWorkspace } from './pose-workspace.ts';
import { submitButton } from './submit-button.ts';

afterEach(() => vi.restoreAllMocks());

const photo = (name: string) => new File(['x'], `${name}.png`, { type: 'image/png' });

/** One of each road. */
const models = ['image_gpt', 'image_gpt_2_5'];

/** The model in the same clothes, in any pose, with the same words. */
const thingOf = ({ request: { details }, form }: Order<PoseForm>): string =>
  JSON.stringify([details?.poseModelAssetId, details?.poseGarmentAssetId, form.settings.prompt.trim()]);

const poseOf = ({ details }: StoredGenerationTask): string => details?.poseTemplateName ?? '';

/** Does forty things in any order, and checks each press. Gives how many failures were left out as made good. */
async function sell(seed: number): Promise<number> {
  // The same run of numbers feeds Math.random and the shop, and the seed opens the story, so a
  // failure names the seller to run again.
  const random = numbersOf(seed);
  vi.spyOn(Math, 'random').mockImplementation(random);
  const open = (setup: TwoRoadSetup) => createPoseWorkspace(setup, async ({ name }) => photo(name ?? ''));
  const shop = await randomShop<PoseForm, PoseWorkspace>(random, open, thingOf, (one) => poseOf(one) === 'b');
  const { charged, page, below, oneOf, during } = shop;
  const story: string[] = [`seller ${seed}`];

  /** In which of the bound poses pictures of the piece have failed, and weren't ordered anew. */
  function failedPoses(assetId: string): string[] {
    const { form, tasks } = page();
    const { model, pool, settings } = form();
    const own = tasks.ownThings().get(orderedPicture('domestic', settings, model?.assetId, assetId)) ?? [];
    // A pose that has failed twice is listed twice, and press relies on that when it ticks
    // failures off. Keys whose pose is no longer in the pool fall out in the next step.
    const failed = own.flatMap(({ pictures, pose }) => (pictures === 0 ? pose : []));
    return failed.flatMap((key) => pool.flatMap((pose) => (poseEntryKey(pose) === key ? pose.name : [])));
  }

  async function changeAndTakeBack(): Promise<void> {
    const { pool, garments, quantities, settings } = page().form();
    const { prompt, ratio } = settings;
    const { id = '' } = oneOf(garments) ?? {};
    const { changeSettings, setPosePool, setGarmentCount, removeGarment, addGarmentFiles } = page();
    // Removing a piece drops its quantity and adding it again sets 1, so that round needs this as
    // a third step. The steps are awaited in turn because the piece must be back before its count
    // can be set.
    const countAgain = () => setGarmentCount(id, quantities[id] ?? 0);
    const changes = [
      [() => changeSettings({ prompt: `${prompt}a` }), () => changeSettings({ prompt })],
      [() => changeSettings({ ratio: '1:1' }), () => changeSettings({ ratio })],
      [() => setPosePool([]), () => setPosePool(pool)],
      [() => setGarmentCount(id, 9), countAgain],
      [() => removeGarment(id), () => addGarmentFiles([photo(id)]), countAgain],
    ];
    for (const act of oneOf(changes) ?? []) await act();
  }

  async function press(trouble: Trouble = {}, keptBack = (_count: number) => 0): Promise<void> {
    const { form, readPending, tasks } = page();
    const { model, garments, quantities, pool, settings } = form();
    const { ownCount: read, count, label } = submitButton(form(), readPending(), 'domestic', tasks.ownThings());
    if (!model || count < 1) return;
    const pieces = garments.map(({ id, assetId }) => {
      const [number, failed] = [quantities[id] ?? 0, failedPoses(assetId)];
      // Failures are expected to be ordered anew only if they cover the whole number: with two
      // failed poses a number of 2 gets the list, and 3 gets undefined.
      return { assetId, number, failed: number <= failed.length ? failed : undefined };
    });
    const isSure = Object.keys(trouble).length === 0 && !shop.hasLost();
    // Taken before the order, so that the pictures of this press don't count as already owned.
    const own = shop.ownPictures();
    const ownThings = shop.thingsOf(own);
    // The button has been read by now. A change that is taken back must leave that reading true,
    // so the expectations below aren't worked out again.
    if (below(2) === 0) await changeAndTakeBack();
    const sent: StoredGenerationTask[] = [];
    const onOrder = (request: StoredGenerationTask) => {
      sent.push(request);
      trouble.onOrder?.(request);
    };
    // onOrder stands after the spread and so replaces the one in trouble, which it calls itself.
    const paid = await during(page().generate, { ...trouble, onOrder });
    const { message } = page().view.getState();
    story.push(`${label} ${read} ${paid.length} ${message}`);
    const expected = count - keptBack(count);
    // A keptBack that gives NaN means that the number paid can't be foretold, and any number
    // passes.
    expect(Number.isNaN(expected) || paid.length === expected, story.join('\n')).toBe(true);

    const isRest = label.startsWith('继续');
    const isDrawn = settings.mode === 'random';
    const names = pool.map(({ name }) => name);
    /** What the seller has of each piece in the poses that the press could take. */
    const again = pieces.flatMap(({ assetId, number, failed }) => {
      const ofPiece = sent.filter(({ details }) => details?.poseGarmentAssetId === assetId);
      const poses = ofPiece.map(poseOf);
      const [thing] = shop.thingsOf(ofPiece);
      const ownIn = (possible: readonly string[]) =>
        own.filter((request, place) => ownThings[place] === thing && possible.includes(poseOf(request)));
      // The poses are judged only if every picture of the piece went out, as a press that was cut
      // short shows just a part of them.
      if (!isRest && poses.length === number) {
        // The pool taken in turn, from the start again when it runs out: five pictures from a, b
        // and c give a, b, c, a, b. Drawn poses must show as many different ones, here three.
        const first = Array.from({ length: number }, (_, place) => names[place % names.length]);
        const areNew = isDrawn && ownIn(poses).length === 0 && new Set(poses).size === number;
        const isRight = failed
          ? areNew || poses.every((pose) => failed.includes(pose) && failed.splice(failed.indexOf(pose), 1))
          : new Set(poses).size === new Set(first).size;
        expect(isRight, story.join('\n')).toBe(true);
        if (!failed && !isDrawn) expect(poses.toSorted(), story.join('\n')).toEqual(first.toSorted());
      }
      // A drawn press could have taken any pose of the pool, so whatever is owned in any of them
      // counts. Otherwise only the poses really sent do.
      return ownIn(isRest || failed || !isDrawn ? poses : names);
    });
    expect(read, story.join('\n')).toBeGreaterThanOrEqual(again.length);
    if (isSure && paid.length > 0) expect(read, story.join('\n')).toBe(again.length);
    // Pictures charged earlier under the same batch id are included, so sending the rest mustn't
    // repeat a piece's output number.
    const batch = charged.filter(({ request }) => request.generationBatchId === paid[0]?.generationBatchId);
    const pictures = batch.map(({ request: { details } }) =>
      [details?.poseGarmentAssetId, details?.poseGarmentOutputNumber].join(),
    );
    expect(new Set(pictures).size, story.join('\n')).toBe(pictures.length);
  }

  const garment = () => oneOf(page().form().garments)?.id ?? '';
  await page().setModelFile([photo('模特0')]);
  await page().addGarmentFiles([photo('衣服0'), photo('衣服1')]);
  const bind = (ids: string) => page().setPosePool([...ids].map((templateId) => ({ templateId, name: templateId })));
  /** The newest comes first. */
  function addOwnPose(): void {
    const { pool } = page().form();
    const own = pool.filter(({ source }) => source === 'custom').slice(0, 4);
    const name = `own${own.length}`;
    // Bound templates drop out here, as only custom poses are kept: four at most, and the new one
    // in front.
    page().setPosePool([{ source: 'custom', assetId: name, name }, ...own]);
  }
  async function orderFailuresAnew(): Promise<void> {
    // One point pays for one picture: of a count of 3, two are kept back. Each quantity is then
    // set to the number of failures, so that the next press should order just those. form was read
    // before that and still holds the old quantities, which are put back at the end.
    await press({ points: 1 }, (count) => Math.max(count - 1, 0));
    await shop.computer.pass(60_000);
    const form = page().form();
    for (const { id, assetId } of form.garments) page().setGarmentCount(id, failedPoses(assetId).length);
    await press();
    for (const { id } of form.garments) page().setGarmentCount(id, form.quantities[id] ?? 0);
  }
  bind('abcd');
  page().changeSettings({ prompt: '自然光', model: models[seed % 2] ?? '' });
  // Two of the prompts differ only by a line break, which thingOf trims off, so pictures made with
  // either count as the same thing.
  await shop.sell(press, story, [
    [2, 'adds a piece', () => page().addGarmentFiles([photo(`衣服${below(4)}`)])],
    [1, 'changes the person', () => page().setModelFile([photo(`模特${below(2)}`)])],
    [2, 'removes a piece', () => page().removeGarment(garment())],
    [2, 'changes a count', () => page().setGarmentCount(garment(), below(4))],
    [1, 'changes the image model', () => page().changeSettings({ model: oneOf(models) ?? '' })],
    [3, 'runs out of points, and orders anew what has failed', orderFailuresAnew],
    [2, 'adds a pose of his own', addOwnPose],
    [1, 'binds other poses', () => bind(oneOf(['abcd', 'abc', 'ab', 'cd']) ?? '')],
    [1, 'has poses drawn, or in turn', () => page().changeSettings({ mode: oneOf(['random', 'sequence']) })],
    [1, 'changes the prompt', () => page().changeSettings({ prompt: oneOf(['自然光', '自然光\n', '影棚']) ?? '' })],
  ]);
  return shop.hidden.size;
}

test('sellers with random hands pay what the button says, and never unread for what they have; nothing of it is hidden', async () => {
  let hidden = 0;
  for (let seed = 0; seed < 100; seed += 1) hidden += await sell(seed);
  // Without this, a run in which no failure was ever left out would pass as well, and that case
  // would go untested.
  expect(hidden).toBeGreaterThan(10);
});
