import { afterEach, expect, test, vi } from 'vitest';
import { isTaskDone } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { type Order, randomShop, type Trouble } from '../random-shop.fixture.ts';
import type { TwoRoadSetup } from '../workspace/two-road-view.ts';
import type { PoseForm } from './pose-form.ts';
import { createPoseWorkspace, type PoseWorkspace } from './pose-workspace.ts';
import { submitButton } from './submit-button.ts';

afterEach(() => vi.restoreAllMocks());

const photo = (name: string) => new File(['x'], `${name}.png`, { type: 'image/png' });

const pictureOf = ({ details }: StoredGenerationTask) => `${details?.poseModelAssetId} ${details?.poseGarmentAssetId}`;
const wishesOfForm = ({ settings: { prompt, model } }: PoseForm) => `${prompt.trim()} ${model}`;

/** A seller who lets poses be drawn wants any of them. */
function isAsGood(wanted: Order<PoseForm>, other: Order<PoseForm>): boolean {
  const [one, another] = [wanted, other].map(({ request, form }) => [pictureOf(request), wishesOfForm(form)].join());
  const isSamePose = wanted.request.details?.poseTemplateId === other.request.details?.poseTemplateId;
  const boundTo = ({ form }: Order<PoseForm>) =>
    form.pool
      .map(({ name }) => name)
      .toSorted()
      .join();
  const areDrawn = [wanted, other].every(({ form }) => form.settings.mode === 'random');
  return one === another && (isSamePose || (areDrawn && boundTo(wanted) === boundTo(other)));
}

/** Does forty things in any order, and checks each press. Gives how many failures were left out as made good. */
async function sell(seed: number): Promise<number> {
  const random = numbersOf(seed);
  vi.spyOn(Math, 'random').mockImplementation(random);
  const open = (setup: TwoRoadSetup) => createPoseWorkspace(setup, async ({ name }) => photo(name ?? ''));
  const shop = await randomShop<PoseForm, PoseWorkspace>(random, open, isAsGood);
  const { charged, page, below, oneOf, during } = shop;
  const story: string[] = [`seller ${seed}`];
  const wishes = () => wishesOfForm(page().form());
  /** By request: what was wished beside the pictures. */
  const wishesOf = new Map<string, string>();
  const numberedOf = (request: StoredGenerationTask) =>
    `${pictureOf(request)} ${request.details?.poseGarmentOutputNumber}`;
  /** Each pose comes once more when all have come. */
  const roundOf = (number: number, { pool }: Pick<PoseForm, 'pool'>) => Math.ceil(number / pool.length);
  const posedOf = (request: StoredGenerationTask) => {
    const { poseTemplateId, poseGarmentOutputNumber } = request.details ?? {};
    const { form } = shop.ordered.get(request.id) as Order<PoseForm>;
    return `${pictureOf(request)} ${poseTemplateId} ${roundOf(Number(poseGarmentOutputNumber), form)}`;
  };
  const statusOf = ({ id }: StoredGenerationTask) =>
    page()
      .readPending()
      .find((request) => request.id === id)?.status ?? '已完成';

  const lastMaker = (id: string): string => {
    const other = shop.hidden.get(id);
    return other ? lastMaker(other) : id;
  };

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
    const { model, garments, quantities, pool, settings } = page().form();
    if (!model || count < 1) return;
    const wanted = garments.flatMap(({ assetId, id }) =>
      Array.from({ length: quantities[id] ?? 0 }, (_, place) => `${model.assetId} ${assetId} ${place + 1}`),
    );
    const alike = charged.filter(({ request, hasFailed }) => !hasFailed && wishesOf.get(request.id) === wishes());
    /** A picture whose failure was made good is there, too, under another number. */
    const madeGood = [...shop.ordered.values()].flatMap(({ request, form }) => {
      const other = alike.find((made) => made.request.id === lastMaker(request.id));
      return wishesOfForm(form) === wishes() && other ? [{ picture: numberedOf(request), request: other.request }] : [];
    });
    const there = wanted.flatMap(
      (picture) =>
        alike.findLast(({ request }) => numberedOf(request) === picture)?.request ??
        madeGood.findLast((made) => made.picture === picture)?.request ??
        [],
    );
    const gone = shop.goneIds();
    /** Taken in turn, a pose may have had another number. */
    const posed = garments.flatMap(({ assetId, id }) =>
      Array.from({ length: quantities[id] ?? 0 }, (_, place) => {
        const pose = pool[place % pool.length]?.templateId;
        return `${model.assetId} ${assetId} ${pose} ${roundOf(place + 1, { pool })}`;
      }),
    );
    const lastPosed = posed.flatMap((one) => alike.findLast(({ request }) => posedOf(request) === one)?.request ?? []);
    const isGone = (settings.mode === 'sequence' ? lastPosed : there).some(({ id }) => gone.has(id));
    const areMade = there.length === wanted.length && there.every((request) => isTaskDone(statusOf(request)));
    const isWhole = areMade && !isGone;
    if (below(2) === 0) await changeAndTakeBack();
    const paid = await during(page().generate, trouble);
    for (const { id } of paid) wishesOf.set(id, wishes());
    const { message } = page().view.getState();
    story.push(`${label} ${warning} ${paid.length} ${message}`);
    const expected = message ? 0 : count - keptBack(count);
    expect(Number.isNaN(expected) || paid.length === expected, story.join('\n')).toBe(true);
    // Whoever has all of it wants it once more.
    const isPlain = (there.length === 0 && !isGone) || isWhole;
    if (paid.length > 0 && label.startsWith('开始')) expect(isPlain || warning !== '', story.join('\n')).toBe(true);
    const isSame = settings.mode === 'sequence' ? [numberedOf, posedOf] : [numberedOf];
    const remade = paid.filter((one) => alike.some(({ request }) => isSame.some((of) => of(request) === of(one))));
    if (label.startsWith('继续')) expect(remade.length === 0 || warning !== '', story.join('\n')).toBe(true);
    const batch = charged.filter(({ request }) => request.generationBatchId === paid[0]?.generationBatchId);
    const pictures = batch.map(({ request }) => numberedOf(request));
    expect(new Set(pictures).size, story.join('\n')).toBe(pictures.length);
  }

  const garment = () => oneOf(page().form().garments)?.id ?? '';
  await page().setModelFile([photo('模特0')]);
  await page().addGarmentFiles([photo('衣服0'), photo('衣服1')]);
  const bind = (ids: string) => page().setPosePool([...ids].map((templateId) => ({ templateId, name: templateId })));
  bind('abc');
  page().changeSettings({ prompt: '自然光' });
  await shop.sell(press, story, [
    [2, 'adds a piece', () => page().addGarmentFiles([photo(`衣服${below(4)}`)])],
    [1, 'changes the person', () => page().setModelFile([photo(`模特${below(2)}`)])],
    [2, 'removes a piece', () => page().removeGarment(garment())],
    [2, 'changes a count', () => page().setGarmentCount(garment(), below(4))],
    [1, 'changes the image model', () => page().changeSettings({ model: oneOf(['image_gpt', 'image_gpt_2_5']) ?? '' })],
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
