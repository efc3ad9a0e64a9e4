import { afterEach, expect, test, vi } from 'vitest';
import { isTaskDone } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { type Order, randomShop, type Trouble } from '../random-shop.fixture.ts';
import type { TwoRoadSetup } from '../workspace/two-road-view.ts';
import type { PoseMode } from './draw-poses.ts';
import type { PoseForm } from './pose-form.ts';
import { createPoseWorkspace, type PoseWorkspace } from './pose-workspace.ts';
import { submitButton } from './submit-button.ts';

afterEach(() => vi.restoreAllMocks());

const photo = (name: string) => new File(['x'], `${name}.png`, { type: 'image/png' });

const pictureOf = ({ details }: StoredGenerationTask) => `${details?.poseModelAssetId} ${details?.poseGarmentAssetId}`;
const wishesOfForm = ({ settings: { prompt, model } }: PoseForm) => `${prompt.trim()} ${model}`;

/** No name of a pose, also where it is the only one. */
const boundTo = ({ pool }: PoseForm) => JSON.stringify(pool.map(({ name }) => name).toSorted());

/** A seller who lets poses be drawn wants any of them. */
function isAsGood(wanted: Order<PoseForm>, other: Order<PoseForm>): boolean {
  const [one, another] = [wanted, other].map(({ request, form }) => [pictureOf(request), wishesOfForm(form)].join());
  const isSamePose = wanted.request.details?.poseTemplateName === other.request.details?.poseTemplateName;
  const areDrawn = [wanted, other].every(({ form }) => form.settings.mode === 'random');
  return one === another && (isSamePose || (areDrawn && boundTo(wanted.form) === boundTo(other.form)));
}

/** Does forty things in any order, and checks each press. Gives how many failures were left out as made good. */
async function sell(seed: number): Promise<number> {
  const random = numbersOf(seed);
  vi.spyOn(Math, 'random').mockImplementation(random);
  const open = (setup: TwoRoadSetup) => createPoseWorkspace(setup, async ({ name }) => photo(name ?? ''));
  const shop = await randomShop<PoseForm, PoseWorkspace>(random, open, isAsGood);
  const { charged, page, below, oneOf, during } = shop;
  const story: string[] = [`seller ${seed}`];
  const isPaid = (id: string) => charged.some(({ request, hasFailed }) => request.id === id && !hasFailed);
  const statusOf = (id: string) =>
    page()
      .readPending()
      .find((request) => request.id === id)?.status;
  const hasFailed = (id: string) => !isPaid(id) && isAt({ status: statusOf(id) ?? '生成失败' }, 'failed');
  const isDone = (id: string) => isPaid(id) && isTaskDone(statusOf(id) ?? '已完成');

  /** Each picture by its pose, or by all that are bound, where any of them will do. */
  const namesOf: Record<PoseMode, (picture: string, pose: string | undefined, form: PoseForm) => string> = {
    sequence: (picture, pose, form) => [picture, pose, wishesOfForm(form)].join(),
    random: (picture, _, form) => [picture, boundTo(form), wishesOfForm(form)].join(),
  };
  const nameIn = (mode: PoseMode, form: PoseForm) => (request: StoredGenerationTask) =>
    namesOf[mode](pictureOf(request), request.details?.poseTemplateName, form);
  /** Requests that have left. */
  const left = new Set<string>();
  /** By piece: what he has ordered of it with the same words and settings, and not in vain. */
  const hadOf = (picture: string, form: PoseForm) =>
    [...shop.ordered.values()]
      .filter((order) => pictureOf(order.request) === picture && wishesOfForm(order.form) === wishesOfForm(form))
      .flatMap(({ request: { id, details } }) => (left.has(id) && !hasFailed(id) ? details?.poseTemplateName : []));
  /** By picture: the requests of each press for it. Whoever orders no more than has failed completes the one before. */
  const presses = new Map<string, Set<string>[]>();
  const lastPress = (name: string): string[] => {
    const all = presses.get(name) ?? [];
    const lastWith = (isIt: (id: string) => boolean) => all.findLast((ids) => [...ids].some(isIt));
    const isLeft = (id: string) => left.has(id);
    return [...(lastWith((id) => isLeft(id) && !hasFailed(id)) ?? lastWith(isLeft) ?? [])].filter(isLeft);
  };
  /** Of what was ordered last of a piece with the same poses, words and settings. */
  const failuresOf = (picture: string, form: PoseForm) =>
    lastPress(namesOf.random(picture, '', form)).filter(hasFailed).length;
  function notePress(requests: readonly StoredGenerationTask[], form: PoseForm): void {
    for (const mode of ['random', 'sequence'] as const) {
      const nameOf = nameIn(mode, form);
      for (const name of new Set(requests.map(nameOf))) {
        const isOfRest = (press: ReadonlySet<string>) => requests.some(({ id }) => press.has(id));
        const own = (presses.get(name) ?? []).toSorted((one, other) => Number(isOfRest(one)) - Number(isOfRest(other)));
        presses.set(name, own);
        const ids = requests.filter((request) => nameOf(request) === name).map(({ id }) => id);
        const added = ids.filter((id) => !own.some((press) => press.has(id)));
        const failures = lastPress(name).filter(hasFailed);
        if (added.length > failures.length) presses.set(name, [...own, new Set(ids)]);
        // Made in the same pose, it is there whatever is bound beside it.
        else
          for (const list of mode === 'sequence' ? presses.values() : [own]) {
            const known = list.flatMap((press) => [...press]);
            for (const [place, id] of added.entries()) {
              if (!known.includes(id)) for (const press of list) if (press.delete(failures[place] ?? '')) press.add(id);
            }
          }
      }
    }
  }

  async function changeAndTakeBack(): Promise<void> {
    const { pool, garments, quantities, settings } = page().form();
    const { prompt, ratio } = settings;
    const { id = '' } = oneOf(garments) ?? {};
    const { changeSettings, setPosePool, setGarmentCount, removeGarment, addGarmentFiles } = page();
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
    const { count, label, warning } = submitButton(page().form(), page().readPending());
    const form = page().form();
    const { model, garments, quantities, pool, settings } = form;
    if (!model || count < 1) return;
    /** Whoever orders no more of a piece than has failed gets poses that he hasn't got, and reads nothing. */
    const pieces = garments.map(({ assetId, id }) => {
      const picture = `${model.assetId} ${assetId}`;
      const number = quantities[id] ?? 0;
      const had = hadOf(picture, form);
      const missing = pool.filter(({ name }) => !had.includes(name));
      const hasEnough = missing.length >= number;
      // Where all of it was in vain, he may have ordered with fewer poses before.
      const isPartly = !lastPress(namesOf.random(picture, '', form)).every(hasFailed);
      const isCompleted = number <= failuresOf(picture, form) && (hasEnough || isPartly);
      return { picture, number, missing, isCompleted, hasEnough };
    });
    const anew = pieces.filter(({ isCompleted }) => !isCompleted);
    const wanted = anew.flatMap(({ picture, number }) =>
      Array.from({ length: number }, (_, place) =>
        namesOf[settings.mode](picture, pool[place % pool.length]?.name, form),
      ),
    );
    /** Whatever is drawn of his own poses, he has some of it. */
    const isOwnRemade =
      settings.mode === 'random' &&
      pool[0]?.source === 'custom' &&
      anew.some(
        ({ picture, hasEnough, missing }) =>
          !hasEnough && missing.length < pool.length && lastPress(namesOf.random(picture, '', form)).length === 0,
      );
    const gone = shop.goneIds();
    /** Of each picture that isn't only completed: what is there. */
    const there = [...new Set(wanted)].flatMap((name) => {
      const ids = lastPress(name);
      const number = wanted.filter((other) => other === name).length;
      const failures = ids.filter(hasFailed);
      return ids.length > failures.length && number > failures.length ? [{ number, ids }] : [];
    });
    const isWhole =
      there.length === new Set(wanted).size &&
      there.every(({ number, ids }) => ids.length >= number && ids.every((id) => isDone(id) && !gone.has(id)));
    if (below(2) === 0) await changeAndTakeBack();
    const made = charged.map(({ request }) => request.id).filter(isPaid);
    const sent: StoredGenerationTask[] = [];
    const onOrder = (request: StoredGenerationTask) => {
      sent.push(request);
      if (trouble.isConnected !== false) left.add(request.id);
      trouble.onOrder?.(request);
    };
    const paid = await during(page().generate, { ...trouble, onOrder });
    const { message } = page().view.getState();
    story.push(`${label} ${warning} ${paid.length} ${message}`);
    const expected = message ? 0 : count - keptBack(count);
    expect(Number.isNaN(expected) || paid.length === expected, story.join('\n')).toBe(true);
    const isRest = label.startsWith('继续');
    const isRemade = sent
      .map(nameIn(settings.mode, form))
      .some((name) =>
        presses.get(name)?.some((ids) => made.some((id) => ids.has(id)) && !sent.some(({ id }) => ids.has(id))),
      );
    // Whoever has all of it wants it once more.
    const isPlain = isRest ? !isRemade : !isOwnRemade && (there.length === 0 || isWhole);
    expect(paid.length === 0 || isPlain || warning !== '', story.join('\n')).toBe(true);
    expect(isRest || anew.length > 0 || warning === '', story.join('\n')).toBe(true);
    const isHadAlready = (request: StoredGenerationTask) =>
      pieces.some(
        ({ picture, isCompleted, hasEnough, missing }) =>
          picture === pictureOf(request) &&
          isCompleted &&
          hasEnough &&
          missing.every(({ name }) => name !== request.details?.poseTemplateName),
      );
    expect(!isRest && sent.some(isHadAlready), story.join('\n')).toBe(false);
    const batch = charged.filter(({ request }) => request.generationBatchId === paid[0]?.generationBatchId);
    const pictures = batch.map(({ request }) => `${pictureOf(request)} ${request.details?.poseGarmentOutputNumber}`);
    expect(new Set(pictures).size, story.join('\n')).toBe(pictures.length);
    const isOfPress = ({ generationBatchId }: StoredGenerationTask) => generationBatchId === sent[0]?.generationBatchId;
    const waiting = page()
      .readPending()
      .filter((request) => isOfPress(request) && isUnsent(request));
    notePress([...new Map([...sent, ...waiting].map((request) => [request.id, request])).values()], form);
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
    page().setPosePool([{ source: 'custom', assetId: name, name }, ...own]);
  }
  async function orderFailuresAnew(): Promise<void> {
    await press({ points: 1 }, (count) => Math.max(count - 1, 0));
    await shop.computer.pass(60_000);
    const form = page().form();
    for (const { id, assetId } of form.garments) {
      page().setGarmentCount(id, failuresOf(`${form.model?.assetId} ${assetId}`, form));
    }
    await press();
    for (const { id } of form.garments) page().setGarmentCount(id, form.quantities[id] ?? 0);
  }
  bind('abc');
  page().changeSettings({ prompt: '自然光' });
  await shop.sell(press, story, [
    [2, 'adds a piece', () => page().addGarmentFiles([photo(`衣服${below(4)}`)])],
    [1, 'changes the person', () => page().setModelFile([photo(`模特${below(2)}`)])],
    [2, 'removes a piece', () => page().removeGarment(garment())],
    [2, 'changes a count', () => page().setGarmentCount(garment(), below(4))],
    [1, 'changes the image model', () => page().changeSettings({ model: oneOf(['image_gpt', 'image_gpt_2_5']) ?? '' })],
    [3, 'runs out of points, and orders anew what has failed', orderFailuresAnew],
    [2, 'adds a pose of his own', addOwnPose],
    [1, 'binds other poses', () => bind(oneOf(['abc', 'ab', 'cd']) ?? '')],
    [1, 'has poses drawn, or in turn', () => page().changeSettings({ mode: oneOf(['random', 'sequence']) })],
    [1, 'changes the prompt', () => page().changeSettings({ prompt: oneOf(['自然光', '自然光\n', '影棚']) ?? '' })],
  ]);
  return shop.hidden.size;
}

test('sellers with random hands pay what the button says, and never unread for what they have; nothing of it is hidden', async () => {
  let hidden = 0;
  for (let seed = 0; seed < 30; seed += 1) hidden += await sell(seed);
  expect(hidden).toBeGreaterThan(10);
});
