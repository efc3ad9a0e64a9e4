/*
 * Plays whole sessions of a seller on a fake computer and checks what is sent, saved and shown.
 * openPage builds a workspace on that computer and wraps it with readers and short cuts; tests
 * then arrange materials, press, let fake time pass and compare the results. The computer holds
 * storage, library, tasks and the answers of the service, so stopping one page and opening another
 * on the same computer is a restart. Tests bend the service by replacing functions in
 * computer.answers, often in pairs, since some models go the newer way (sentIds, query) and others
 * the older (sent, queryOlder).
 */
import { afterEach, expect, test, vi } from 'vitest';
import { movedFile } from '../../core/api/uploads/moved-file.fixture.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { isAt } from '../../core/base/task-states.ts';
import { lookupAnswer, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { noFolder } from '../../core/tasks/saving/saving-host.fixture.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';
import { assetOf, outfitComputer, unknownRequest } from '../outfit-page.fixture.ts';
import type { OutfitSettings } from '../outfit-task.ts';
import { type OutfitPair, outfitPair } from '../pairs.ts';
import { followMadePairs } from './follow-made-pairs.ts';
import { createOutfitWorkspace } from './outfit-workspace.ts';
import { pairStates } from './pair-states.ts';
import { submitButton } from './submit-button.ts';

// Math.random is shared by all tests of the file. Left mocked, it would settle the order of models
// in the tests that follow.
afterEach(() => vi.restoreAllMocks());

/**
 * Gives { 11: { x: 11, y: 0 }, … 16: { x: 16, y: 0 } }. Each photo gets this same pose unless a
 * test replaces poseOf, so by default no two models differ in pose.
 */
const pose = Object.fromEntries([11, 12, 13, 14, 15, 16].map((joint) => [joint, { x: joint, y: 0 }]));

/**
 * Tests read and rewrite the stored draft under this key between two openings. It has to be the
 * key the workspace itself uses for the account of the fixture, or their changes would reach
 * nothing.
 */
const draftKey = 'plrn.outfit.workspace.v1:domestic:account:actor-7';

/** The page as a seller finds it after a start of the program. */
async function openPage(computer = outfitComputer()) {
  // An object and not two functions, because tests replace wait or poseOf after the page is open;
  // recognise reads both fields anew at each call.
  const recognition = { wait: async (): Promise<unknown> => undefined, poseOf: (_name: string) => pose };
  const recognise = async ({ name }: File) => {
    // Holds recognition up for as long as a test likes. This is the gap between a press and its
    // orders, in which requests made earlier can still arrive or fail.
    await recognition.wait();
    return recognition.poseOf(name);
  };
  const workspace = createOutfitWorkspace(computer.setup(), recognise);
  workspace.start();
  // Passing no time still lets what start() has begun settle, such as the reading of the draft and
  // the library. Tests may read the form right after openPage.
  await computer.pass(0);
  const view = () => workspace.view.getState();
  // Requests are kept in two lists by the way they were sent. The button has to know both, or a
  // pair in work by one way would be offered again.
  const pending = () => [...view().newer.pending, ...view().older.pending];
  // The workspace is spread first, so that the members below win: view becomes a function that
  // gives the present state instead of the store, and submit becomes one that also moves the
  // clock.
  return {
    ...workspace,
    computer,
    recognition,
    view,
    message: () => view().message,
    pending,
    // Worked out anew at each call from the form, the pending requests and the fake time, so a
    // test sees the button change after passing minutes alone. own is how many pictures of the
    // next press the seller would get a second time.
    button: () => ({
      ...submitButton(view().form, pending(), workspace.clock.now()),
      own: workspace.countOwnOfPress(),
    }),
    // Counts requests that went out, also those that were refused or got lost: after loseFirst has
    // spoilt two requests, the next one makes it 3.
    charged: () => computer.sent.length + computer.sentIds.length,
    // Assets are named by place, so the first garment is 衣服0 and its material garment:衣服0. Calling
    // it again with a larger number adds just the missing pieces: after 1, a call with 3 leads to
    // three pairs and not four. Counts are set after the photos are added, so that they reach the
    // new pieces, too.
    async arrange(pieces: number, models: number, each: number, settings: Partial<OutfitSettings> = {}) {
      const assets = (name: string, count: number) =>
        Array.from({ length: count }, (_, place) => assetOf(name + place));
      // A press looks the photos up in the library. One that is missing there stops the whole
      // batch, so they are put in before they are added to the form.
      for (const asset of [...assets('衣服', pieces), ...assets('模特', models)]) computer.library.set(asset.id, asset);
      await workspace.addAssets('garment', assets('衣服', pieces));
      await workspace.addAssets('model', assets('模特', models));
      workspace.setAllQuantities(each);
      workspace.changeSettings(settings);
    },
    // A submit may wait for answers that need fake time, so the clock has to run while it is
    // awaited. With ids it orders those pairs alone.
    submit: (ids?: string[]) => computer.passWhile(workspace.submit(ids)),
    // Goes in steps of three seconds, 20 to the minute, and awaits each one. Answers can thus be
    // dealt with before the next timer is due, which one great leap wouldn't allow.
    async passMinutes(minutes: number) {
      for (let second = 0; second < minutes * 60; second += 3) await computer.pass(3_000);
    },
  };
}

test.each([
  'image_gpt_2_5',
  'image_gpt',
  'image_nanoBanana2',
  'image_nanoBanana2_1',
  'image_ombrix2_5',
  'image_ombrix3_1',
])('with %s every pair becomes one picture in the folder', async (model) => {
  const page = await openPage();
  await page.arrange(3, 4, 2, { model });
  if (model === 'image_gpt') page.changeSettings({ ratio: 'auto' });
  await page.submit();
  await page.passMinutes(2);
  const { sent, sentIds, saved, uploaded } = page.computer;
  // Three pieces at 2 each are 6 requests and 6 saved pictures. The 7 uploads are the 3 garments
  // and 4 models: a photo goes up once, however many pairs it is in.
  expect([sent.length + sentIds.length, saved.length, uploaded.length]).toEqual([6, 6, 7]);
  expect(page.view().tasks.map(({ status }) => status)).toEqual(Array(6).fill('已完成'));
  expect([page.view().older.pending, page.view().newer.pending]).toEqual([[], []]);

  await page.submit();
  expect(page.message()).toBe('请先选择新组合；已提交或已完成的组合会自动跳过');
  const [pair] = page.form().pairs;
  // A press skips what is made, but a single pair can be asked for again by its id, which makes
  // the seventh request.
  await page.computer.passWhile(page.regenerate(pair?.id ?? ''));
  await page.passMinutes(1);
  expect(sent.length + sentIds.length).toBe(7);
  if (model === 'image_gpt_2_5') expect(page.message()).toBe('已自动保存 1 张图片');
  page.removeMaterial(pair?.garmentId ?? '');
  // The pair went with its garment, so its id no longer finds anything to order, and the seller
  // gets the same message as for an empty press.
  await page.regenerate(pair?.id ?? '');
  expect(page.message()).toBe('请先选择新组合；已提交或已完成的组合会自动跳过');
});

test('what is made is ordered again only for a new allocation, however long its record is gone', async () => {
  const { computer, ...first } = await openPage();
  await first.arrange(2, 2, 1, { model: 'image_gpt' });
  await first.submit();
  await first.passMinutes(2);
  first.changeSettings({ model: 'image_gpt_2_5' });
  await first.submit();
  await first.passMinutes(2);
  const charged = () => [computer.sent.length, computer.sentIds.length];
  // With the task records gone, the notes in the draft are what is left to tell that both models
  // have made their pictures. The presses before and after the restart must add nothing to [2, 2].
  computer.tasks.writeGenerationTasks([]);
  await first.submit();
  first.stop();

  const later = await openPage(computer);
  await later.submit();
  later.changeSettings({ model: 'image_gpt' });
  await later.submit();
  expect(charged()).toEqual([2, 2]);
  // A new allocation makes the two pairs new again. The press is for image_gpt, so just the first
  // number grows, from 2 to 4.
  await later.allocatePairs();
  await later.submit();
  expect(charged()).toEqual([4, 2]);
});

test('the page knows before photos are added whether there is room for them', async () => {
  const page = await openPage();
  const add = (count: number) =>
    page.addAssets(
      'garment',
      Array.from({ length: count }, (_, place) => assetOf(`衣服${place}`)),
    );
  const refusal = '服装和模特分别最多添加 100 张，请分批整理';
  await add(99);
  expect([page.refusalOfMore('garment', 1), page.refusalOfMore('garment', 2)]).toEqual(['', refusal]);
  expect(page.refusalOfMore('model', 100)).toBe('');
  // Both photos are among the 99 already, yet they count against the room: 99 + 2 is over 100. The
  // call is refused as a whole, so not even one is taken.
  await add(2);
  expect([page.message(), page.form().garments.length]).toEqual([refusal, 99]);
});

test('a photo has the name of its file, also where the library knows it by an older one', async () => {
  const computer = outfitComputer();
  const { parts, ...setup } = computer.setup();
  // Whatever file comes in, the library answers as if it were IMG_2031.png. The titles and the
  // uploads below must still carry the names of the files that were added.
  const importAssets: typeof parts.importAssets = () =>
    parts.importAssets({ files: [{ name: 'IMG_2031.png', bytes: new Uint8Array(1) }] });
  const page = await openPage({ ...computer, setup: () => ({ ...setup, parts: { ...parts, importAssets } }) });
  await page.addFiles('garment', [new File(['x'], '红色连衣裙.png')]);
  await page.addFiles('model', [new File(['x'], '模特.png')]);
  await page.submit();
  expect(page.view().tasks.map(({ title }) => title)).toEqual(['红色连衣裙.png · 模特.png']);
  expect(computer.uploaded).toEqual(['红色连衣裙.png', '模特.png']);
});

test.each([
  ['image_gpt_2_5', '', ['已完成']],
  ['image_gpt', '', ['已完成']],
  // It may have been refused for its words.
  ['image_gpt_2_5', '室内', ['已完成', '生成失败']],
])('with %s and the wish "%s" a pair that failed before a restart is made: %j', async (model, requirements, end) => {
  const { computer, ...first } = await openPage();
  // A copy taken before the answers are replaced. Without it there would be nothing to put back
  // once the service is to work again.
  const { upload, ...answers } = { ...computer.answers };
  const refuse = () => {
    throw new ApiRequestError(402, { allowed: false, charged: false }, '点数不足');
  };
  const lookup = (id: string) => lookupAnswer(id, 'not_found');
  Object.assign(computer.answers, { submit: refuse, submitOlder: refuse, lookup });
  await first.arrange(1, 1, 1, { model });
  await first.submit();
  await first.passMinutes(1);
  first.stop();

  const later = await openPage(computer);
  const shown = () => computer.tasks.loadGenerationTasks().flatMap((task) => (isMadeGood(task) ? [] : task.status));
  const [failure] = shown();
  const uploading: unknown[] = [];
  Object.assign(computer.answers, {
    ...answers,
    // Notes which cards are on show at the moment of each upload, that is, after the press and
    // before the new request leaves.
    upload(name: string) {
      uploading.push(shown());
      return upload(name);
    },
  });
  later.changeSettings({ requirements });
  await later.submit();
  await later.passMinutes(2);
  // Two uploads, garment and model, and both times the old failure is still there: its card goes
  // when the new picture replaces it, not at the press. With the wish 室内 the new picture is
  // another order, so the failure stays beside it.
  expect([uploading, shown()]).toEqual([[[failure], [failure]], end]);
});

test.each(['image_gpt_2_5', 'image_gpt'])(
  'with %s two pictures of one piece on one model have failed: the card that is made anew leaves, and the other one stays',
  async (model) => {
    const page = await openPage();
    const { answers, tasks } = page.computer;
    const inOrder = { ...answers };
    const refuse = () => {
      // No answer comes in no time.
      void page.computer.pass(1);
      throw new ApiRequestError(402, { allowed: false, charged: false }, '点数不足');
    };
    const lookup = (id: string) => lookupAnswer(id, 'not_found');
    Object.assign(answers, { submit: refuse, submitOlder: refuse, lookup });
    await page.arrange(1, 1, 2, { model });
    await page.submit();
    await page.passMinutes(1);
    Object.assign(answers, inOrder);
    // Gives the pairs whose failure is still on show. Cards that were made good remain in the
    // records and have to be sifted out.
    const failures = () =>
      tasks
        .loadGenerationTasks()
        .filter((task) => isAt(task, 'failed') && !isMadeGood(task))
        .map(({ details }) => details?.outfitPairId);
    const [first = '', second = ''] = failures();
    // The second pair comes first on purpose. Both share garment and model, so a match by these
    // would take away the wrong card; it has to go by the id of the pair.
    for (const [id, left] of [
      [second, [first]],
      [first, []],
    ] as const) {
      await page.computer.passWhile(page.regenerate(id));
      await page.passMinutes(1);
      expect(failures()).toEqual(left);
    }
    expect(page.button().label).toBe('所选组合均已完成');
  },
);

test('before a press the seller reads how much of it he has, also being made, of another image model and after a restart', async () => {
  const { computer, ...first } = await openPage();
  const own = ({ button }: Pick<typeof first, 'button'>) => button().own;
  await first.arrange(2, 1, 1, { model: 'image_gpt' });
  expect(own(first)).toBe(0);
  await first.submit();
  // Those that are being made aren't ordered anew, and a second one of the first piece he hasn't got.
  first.setQuantity('garment:衣服0', 2);
  expect(own(first)).toBe(0);
  await first.passMinutes(2);
  // Both pictures are finished now, so the next press would make them a second time, next to the
  // third one that he hasn't got.
  expect(own(first)).toBe(2);
  await first.allocatePairs();
  computer.tasks.writeGenerationTasks([]);
  first.stop();

  const later = await openPage(computer);
  expect(own(later)).toBe(2);
  later.changeSettings({ model: 'image_gpt_2_5' });
  expect(own(later)).toBe(2);
  later.changeSettings({ requirements: '室内' });
  // The wish is part of what makes a picture the same, the image model isn't: changing the model
  // left the number at 2, while with other words he has none of them.
  expect(own(later)).toBe(0);
  later.changeSettings({ requirements: '', model: 'image_gpt' });
  await later.submit();
  // Two requests at first and three now, for the new allocation holds all three pairs: 2 + 3 = 5.
  expect([computer.sent.length, own(later)]).toEqual([5, 0]);
});

test('who adds pieces pays for all others again, whoever wears them then, and reads so before', async () => {
  const page = await openPage();
  await page.arrange(6, 6, 3, { model: 'image_gpt' });
  await page.submit();
  await page.passMinutes(2);
  const shirts = ['衬衫0', '衬衫1', '衬衫2'].map(assetOf);
  for (const shirt of shirts) page.computer.library.set(shirt.id, shirt);
  await page.addAssets('garment', shirts);
  // Six pieces at 3 are 18 finished pictures, and each new shirt starts with a count of one: 18 +
  // 3 = 21. The new pieces call for a new allocation, which makes the 18 again.
  expect(page.button()).toEqual({ count: 21, label: '开始生成（21 张）', own: 18 });
  // Pictures on a model that is gone are no longer what he orders.
  const isWith = ({ modelId }: OutfitPair) => modelId === 'model:模特0';
  // Has to be counted before the model is removed, since his pairs leave the form with him.
  const gone = page.form().pairs.filter(isWith).length;
  page.removeMaterial('model:模特0');
  expect(page.button().own).toBe(18 - gone);
});

test.each([
  ['', false],
  [' and wants no pose twice', true],
])('who raises the counts%s pays for what is missing only, and reads no number', async (_wish, avoidsPoses) => {
  const page = await openPage();
  page.setAvoidDuplicatePoses(avoidsPoses);
  await page.arrange(2, 2, 1, { model: 'image_gpt' });
  await page.submit();
  // Two pieces, so a count of 2 comes to 4 pictures and a count of 4 to 8. Going down to 3 orders
  // nothing and takes nothing back. No minutes pass in between: the earlier requests are still
  // under way when the counts rise.
  for (const [each, charged] of [
    [2, 4],
    [4, 8],
    [3, 8],
  ] as const) {
    page.setAllQuantities(each);
    expect(page.button().own).toBe(0);
    await page.submit();
    expect(page.charged()).toBe(charged);
  }
});

test('a number that is typed and taken back leaves the pictures made', async () => {
  const page = await openPage();
  await page.arrange(2, 1, 1);
  await page.submit();
  await page.passMinutes(1);
  const counts = [15, 1].map((count) => {
    page.setQuantity('garment:衣服0', count);
    return page.button().count;
  });
  // 15 and 1 make 16, all of them to be allocated anew. Back at 1 the counts are those the pairs
  // were found for, so the old pairs and their pictures hold again.
  expect([counts, page.button().label]).toEqual([[16, 0], '所选组合均已完成']);
  page.setQuantity('garment:衣服0', 2);
  page.setAvoidDuplicatePoses(true);
  page.setQuantity('garment:衣服0', 1);
  // The count is back, but the switch for poses isn't. The pairs were found without it, so they
  // don't come back, and both pictures would be made again.
  expect(page.button()).toEqual({ count: 2, label: '开始生成（2 张）', own: 2 });
});

test('what is changed and taken back after a restart leaves the pictures made', async () => {
  const { computer, ...first } = await openPage();
  first.setAvoidDuplicatePoses(true);
  await first.arrange(1, 2, 2);
  await first.submit();
  await first.passMinutes(1);
  first.stop();
  const [piece, model] = ['garment:衣服0', 'model:模特0'];
  const other = assetOf('别人');
  computer.library.set(other.id, other);
  type Act = (page: Omit<typeof first, 'computer'>) => unknown;
  // Each change has its own way back. All four run on one computer in turn, so each has to end
  // where it began or the next would start from another form.
  const changes: [there: Act, back: Act][] = [
    [(page) => page.setQuantity(piece, 12), (page) => page.setQuantity(piece, 2)],
    [(page) => page.setAvoidDuplicatePoses(false), (page) => page.setAvoidDuplicatePoses(true)],
    [(page) => page.setPoseGroup(model, '姿势 12'), (page) => page.setPoseGroup(model, '姿势 1')],
    [(page) => page.addAssets('model', [other]), (page) => page.removeMaterial('model:别人')],
  ];
  for (const [there, back] of changes) {
    // The change is made on one page and taken back on another. What the pairs were found for must
    // therefore be in the stored draft; kept in memory, it would be lost between the two.
    const page = await openPage(computer);
    expect(page.button().label).toBe('所选组合均已完成');
    await there(page);
    expect(page.button().label).toContain('开始生成');
    page.stop();
    const later = await openPage(computer);
    await back(later);
    expect(later.button().label).toBe('所选组合均已完成');
    later.stop();
  }

  // A piece that was away has no pairs any more.
  const last = await openPage(computer);
  last.setQuantity(piece, 1);
  last.removeMaterial(piece);
  await last.addAssets('garment', [assetOf('衣服0')]);
  // The count is 2 as before, but removing the piece has dropped its pairs. The same form without
  // them means a new allocation, so both pictures count as made again.
  last.setQuantity(piece, 2);
  expect(last.button()).toEqual({ count: 2, label: '开始生成（2 张）', own: 2 });
});

test('what an earlier batch is still making when the next one leaves is not offered again afterwards', async () => {
  const page = await openPage();
  await page.arrange(1, 1, 1, { model: 'image_gpt' });
  await page.submit();
  page.setQuantity('garment:衣服0', 2);
  await page.submit();
  await page.passMinutes(2);
  // The first batch was still at work when the second left. Now both are done, and this press must
  // find nothing: two requests in all, one for each picture.
  await page.submit();
  await page.passMinutes(2);
  expect([page.computer.sent.length, page.message()]).toEqual([2, '请先选择新组合；已提交或已完成的组合会自动跳过']);
});

test.each([
  ['image_gpt_2_5', 'arrives', 4],
  ['image_gpt', 'arrives', 4],
  ['image_gpt', 'arrives, and its card is closed,', 4],
  ['image_gpt_2_5', 'fails', 8],
  ['image_gpt', 'fails', 8],
])('what %s is making at the press and %s while poses are recognised: %i are paid for', async (model, end, paid) => {
  const page = await openPage();
  const { answers, reply, tasks } = page.computer;
  const { query, queryOlder } = answers;
  answers.query = (id) => taskReply(id, 'running');
  answers.queryOlder = (id) => reply(id, 'processing');
  await page.arrange(2, 2, 2, { model });
  await page.submit();
  page.setAvoidDuplicatePoses(true);
  expect(page.button().count).toBe(4);

  // Runs after the press and before its orders leave. The four requests of the first batch come to
  // their end here, so the press can't go by what was pending when it began.
  page.recognition.wait = async () => {
    const hasFailed = end === 'fails';
    answers.query = hasFailed ? (id) => taskReply(id, 'failed') : query;
    answers.queryOlder = hasFailed ? (id) => reply(id, 'failed') : queryOlder;
    await page.passMinutes(1);
    expect(page.pending()).toEqual([]);
    // A closed card leaves no task behind, so that the picture has arrived must be known without
    // the records.
    if (end.includes('closed')) tasks.writeGenerationTasks([]);
    // Put back before the new orders leave. Otherwise, in the cases that fail, the second batch
    // would fail as well.
    Object.assign(answers, { query, queryOlder });
  };
  await page.submit();
  await page.passMinutes(1);
  // Two pieces at 2 are four pictures. If they arrive, the new allocation counts them and nothing
  // is added; if they fail, four more are paid for, 8 in all.
  expect([page.charged(), page.button()]).toEqual([paid, { count: 0, label: '所选组合均已完成', own: 0 }]);
});

test('who comes depends on poses that only the press recognises: the number before it is no lower than what it makes again', async () => {
  // The models stay in their order.
  vi.spyOn(Math, 'random').mockReturnValue(0.999);
  const page = await openPage();
  // Two models share a pose, and 模特2 differs in joint 11 alone. For two pictures without a
  // repeated pose he must be taken, along with one of the others.
  page.recognition.poseOf = (name) => (name === '模特2.png' ? { ...pose, 11: { x: 99, y: 0 } } : pose);
  await page.arrange(1, 3, 0, { model: 'image_gpt' });
  page.togglePair('garment:衣服0', 'model:模特2');
  await page.submit();
  page.setAllQuantities(2);
  page.setAvoidDuplicatePoses(true);
  await page.passMinutes(1);
  // The poses aren't known yet, so it is open whether 模特2 will be among the two. He has a picture
  // already, so the button reckons with him: 1. The press then takes 模特0 and 模特2, which bears it
  // out.
  expect(page.button().own).toBe(1);
  await page.submit();
  expect(page.form().pairs.map(({ modelId }) => modelId)).toEqual(['model:模特0', 'model:模特2']);
});

test.each(['image_gpt_2_5', 'image_gpt'])(
  'with %s the seller reads what a new allocation makes again, while some of it is still being made',
  async (model) => {
    const { computer, ...first } = await openPage();
    const { answers } = computer;
    const slow = new Set<string>();
    // The first two ids that are asked about stay in work, and the others finish. The set lives
    // outside the pages, so the same two are still slow after the restart.
    const isSlow = (id: string) => {
      if (slow.size < 2) slow.add(id);
      return slow.has(id);
    };
    const { query, queryOlder } = answers;
    answers.query = (id) => (isSlow(id) ? taskReply(id, 'running') : query(id));
    answers.queryOlder = (id) => (isSlow(id) ? computer.reply(id, 'processing') : queryOlder(id));
    await first.arrange(6, 1, 1, { model });
    await first.submit();
    await first.passMinutes(1);
    expect(first.button()).toEqual({ count: 0, label: '所选组合正在处理', own: 0 });
    await first.allocatePairs();
    // Of six pairs four are finished and offered again by the new allocation; the two still being
    // made aren't ordered a second time.
    const again = { count: 4, label: '开始生成（4 张）', own: 4 };
    expect(first.button()).toEqual(again);
    first.stop();

    const later = await openPage(computer);
    expect(later.button()).toEqual(again);
    // One picture from its card makes the others no less new.
    const [made] = pairStates(later.form(), later.pending(), later.clock.now()).newPairs;
    await computer.passWhile(later.regenerate(made?.id ?? ''));
    await later.passMinutes(1);
    expect(later.button()).toEqual({ count: 3, label: '开始生成（3 张）', own: 3 });
    await later.submit();
    // Six at first, one from its card and the three that were left: 6 + 1 + 3 = 10.
    expect(later.charged()).toBe(10);
  },
);

test.each(['image_gpt_2_5', 'image_gpt'])(
  'with %s the next press orders what never left, alone and without a warning, also once the switch for poses was tried',
  async (model) => {
    const { computer, ...first } = await openPage();
    const { submit, submitOlder } = computer.answers;
    await first.arrange(6, 1, 1, { model });
    // Stops the program in the middle of the first requests, while the service still takes them.
    // The others of the batch stay behind, noted but never sent.
    const dyingWith = (reply: (id: string) => unknown) => (id: string) => {
      first.stop();
      return reply(id);
    };
    Object.assign(computer.answers, { submit: dyingWith(submit), submitOlder: dyingWith(submitOlder) });
    await first.submit();
    Object.assign(computer.answers, { submit, submitOlder });
    computer.signInAgain();
    // How many requests get out before the stop isn't laid down here, so the rest is worked out
    // from what was sent.
    const count = 6 - first.charged();

    const later = await openPage(computer);
    await later.passMinutes(2);
    const rest = { count, label: `开始生成（${count} 张）`, own: 0 };
    expect(later.button()).toEqual(rest);
    later.setAvoidDuplicatePoses(true);
    // With the switch on the allocation is another one, so all six pairs are offered. Turning it
    // off must bring back the pairs of before, with just the unsent ones open.
    expect(later.button().count).toBe(6);
    // Groups count for nothing once the switch is off.
    later.setPoseGroup('model:模特0', '站姿');
    later.setAvoidDuplicatePoses(false);
    expect(later.button()).toEqual(rest);
    await later.submit();
    await later.passMinutes(2);
    expect(later.charged()).toBe(6);
    expect(later.view().tasks.map(({ status }) => status)).toEqual(Array(6).fill('已完成'));
  },
);

/** The first request is cut off on its way, and the service refuses the second. Gives what lets the first arrive. */
function loseFirst({ answers }: ReturnType<typeof outfitComputer>): () => void {
  // Taken before they are replaced: the failing ones pass later requests on to them, and letting
  // the first request arrive means putting these look-ups back.
  const { submit, submitOlder, lookup, lookUpOlder } = answers;
  const sent: string[] = [];
  const failing = (reply: typeof submit) => (id: string) => {
    sent.push(id);
    if (sent.length === 1) throw transportError('network_error');
    if (sent.length === 2) throw new ApiRequestError(402, { allowed: false, charged: false }, '点数不足');
    return reply(id);
  };
  // Ids at places 0 and 1 are the lost and the refused one, so the third request is the first that
  // the service knows. An id that was never sent gives -1 and is unknown, too.
  const isCharged = (id: string) => sent.indexOf(id) > 1;
  Object.assign(answers, {
    submit: failing(submit),
    submitOlder: failing(submitOlder),
    lookup: (id: string) => (isCharged(id) ? lookup(id) : lookupAnswer(id, 'not_found')),
    lookUpOlder: (id: string) => (isCharged(id) ? lookUpOlder(id) : unknownRequest),
  });
  return () => Object.assign(answers, { lookup, lookUpOlder });
}

/**
 * own is 1 although no picture has come: the lost request may still arrive, and then the seller
 * would have this picture twice.
 */
const lostAgain = { count: 1, label: '开始生成（1 张）', own: 1 };

test.each(['image_gpt_2_5', 'image_gpt'])(
  'a request of %s that never reached the service holds its pair for twenty minutes, and may arrive all the same',
  async (model) => {
    const { computer, ...first } = await openPage();
    const letArrive = loseFirst(computer);
    await first.arrange(2, 1, 1, { model });
    await first.submit();
    await first.passMinutes(15);
    const rest = { count: 1, label: '开始生成（1 张）', own: 0 };
    // Fifteen minutes in, the refused pair is on offer and the lost one is still held. The refused
    // one certainly wasn't charged, hence own 0.
    expect(first.button()).toEqual(rest);
    first.stop();

    const later = await openPage(computer);
    await later.passMinutes(6);
    // What has failed is ordered alone.
    expect(later.button()).toEqual(rest);
    await later.submit();
    await later.passMinutes(1);
    // Lost, refused and now the refused pair once more: three requests. With that out of the way,
    // the lost pair is offered by itself, with its warning.
    expect([later.charged(), later.button()]).toEqual([3, lostAgain]);
    await later.submit();
    await later.passMinutes(1);
    expect([later.charged(), later.button()]).toEqual([4, { count: 0, label: '所选组合均已完成', own: 0 }]);
    expect(later.form().pairs.filter(({ id }) => later.isLost(id))).toHaveLength(1);

    letArrive();
    await later.passMinutes(6);
    // The first request turns up after its pair was made anew. Three pictures for two pairs are
    // saved and no request is added: the late one is taken in, not thrown away.
    expect([later.pending(), computer.saved.length, later.charged()]).toEqual([[], 3, 4]);
  },
);

test.each(['image_gpt_2_5', 'image_gpt'])(
  'a request of %s that is found while its pair is being ordered once more isn’t paid for again',
  async (model) => {
    const page = await openPage();
    const letArrive = loseFirst(page.computer);
    await page.arrange(1, 1, 1, { model });
    await page.submit();
    await page.passMinutes(21);
    expect(page.button()).toEqual(lostAgain);
    page.computer.answers.query = (id) => taskReply(id, 'running');
    page.computer.answers.queryOlder = (id) => page.computer.reply(id, 'processing');
    // The upload is the last wait before a request leaves. The lost one is found during it, so the
    // order has to look again at what is pending after uploading, or the pair would be paid for
    // twice.
    page.computer.answers.upload = async () => {
      letArrive();
      await page.passMinutes(6);
    };
    await page.submit();
    expect([page.charged(), page.button().label]).toEqual([1, '所选组合正在处理']);
  },
);

test.each(['image_gpt_2_5', 'image_gpt'])(
  'a pair whose request to %s got lost once is made in each new batch all the same: after the others, alone',
  async (model) => {
    const page = await openPage();
    loseFirst(page.computer);
    await page.arrange(1, 1, 1, { model });
    await page.submit();
    await page.passMinutes(21);
    expect(page.button()).toEqual(lostAgain);
    // One press and a minute for its answers. Gives the requests so far, and what the button
    // offers next.
    const order = async () => {
      await page.submit();
      await page.passMinutes(1);
      return [page.charged(), page.button()];
    };
    const allMade = { count: 0, label: '所选组合均已完成', own: 0 };
    // The service refuses the second.
    await order();
    expect(await order()).toEqual([3, allMade]);
    await page.allocatePairs();
    expect([page.message(), page.button()]).toEqual(['已分配1张，点击开始生成即可提交。', lostAgain]);
    expect(await order()).toEqual([4, allMade]);

    await page.arrange(3, 1, 1);
    // The two awaits run one after the other. The first press orders the two new pieces, 4 + 2 =
    // 6, and leaves the pair that was lost once; the second orders that one alone.
    expect([await order(), await order()]).toEqual([
      [6, lostAgain],
      [7, allMade],
    ]);
  },
);

test.each([
  ['image_gpt_2_5', 'failed', '开始生成（1 张）'],
  ['image_gpt', 'failed', '开始生成（1 张）'],
  ['image_gpt_2_5', 'completed', '所选组合均已完成'],
  ['image_gpt', 'completed', '所选组合均已完成'],
])(
  'a picture is being made once more by %s when the next batch leaves, and then %s: the button says %s',
  async (model, end, label) => {
    const page = await openPage();
    const { answers, reply, sent, sentIds } = page.computer;
    const { query, queryOlder } = answers;
    await page.arrange(2, 1, 1, { model });
    await page.submit();
    await page.passMinutes(1);
    answers.query = (id) => taskReply(id, 'running');
    answers.queryOlder = (id) => reply(id, 'processing');
    await page.computer.passWhile(page.regenerate(page.form().pairs[0]?.id ?? ''));
    await page.allocatePairs();
    // Of the two pairs in the new allocation, one is being made once more at this moment, so just
    // the other is offered.
    expect(page.button().count).toBe(1);
    await page.submit();
    // The third request is the one from the card. It is in one of the two lists, depending on the
    // model, and is empty in the other.
    const again = sentIds[2] ?? sent[2]?.client_request_id;
    answers.query = (id) => (id === again && end === 'failed' ? taskReply(id, end) : query(id));
    answers.queryOlder = (id) => (id === again && end === 'failed' ? reply(id, end) : queryOlder(id));
    await page.passMinutes(1);
    // Two, one from the card and one from the next batch: 4. If the one from the card fails, its
    // pair has nothing for this allocation and is offered; if it arrives, it counts for it.
    expect([page.charged(), page.button().label]).toEqual([4, label]);
  },
);

test('a picture that only has to be saved isn’t said to be in work', async () => {
  const page = await openPage();
  page.computer.answers.save = () => noFolder;
  await page.arrange(2, 1, 1);
  await page.submit();
  await page.passMinutes(1);
  expect(page.button()).toEqual({ count: 0, label: '图片已生成，请重新保存', own: 0 });
  await page.allocatePairs();
  // The pictures exist and lack nothing but a folder, so even a new allocation doesn't offer them.
  // The message therefore leaves out the call to press that it has when something can be ordered.
  expect([page.button().count, page.view().message]).toEqual([0, '已分配2张。']);
});

test('why pictures can’t be saved is read until the next press, also when another model is chosen', async () => {
  const page = await openPage();
  page.computer.answers.save = () => noFolder;
  await page.arrange(1, 1, 1, { model: 'image_gpt_2_5' });
  await page.submit();
  await page.passMinutes(1);
  page.changeSettings({ model: 'image_gpt' });
  // Choosing a model must not wipe the reason. The press below does, and it orders a picture of
  // its own for the new model.
  expect([page.message(), page.view().hasFailed]).toEqual(['无法创建保存目录，请重新选择目录', true]);
  await page.submit();
  await page.passMinutes(1);
  expect([page.charged(), page.message()]).toEqual([2, '']);
});

test('a piece that was removed and comes back was made all the same', async () => {
  const page = await openPage();
  await page.arrange(1, 1, 1);
  await page.submit();
  await page.passMinutes(1);
  page.removeMaterial('garment:衣服0');
  page.computer.tasks.writeGenerationTasks([]);
  await page.arrange(1, 1, 1);
  // The pair is offered again, since its piece was away, but own is 1: the note of the picture
  // outlived both the removal and the task records.
  expect(page.button()).toEqual({ count: 1, label: '开始生成（1 张）', own: 1 });
});

test.each([
  ['', {}],
  [', nor with an early draft', { allocationBatchId: undefined }],
])('a picture that the history has saved while the page was closed is not paid for again%s', async (_what, changes) => {
  const { computer, ...page } = await openPage();
  computer.answers.query = (id) => taskReply(id, 'running');
  await page.arrange(1, 1, 1);
  await page.submit();
  page.stop();

  const { tasks, storage } = computer;
  const draft = JSON.parse(storage.texts.get(draftKey) ?? '');
  // JSON.stringify leaves out a key that is undefined, so the second case stores a draft that has
  // no allocationBatchId at all.
  storage.texts.set(draftKey, JSON.stringify({ ...draft, ...changes }));
  const { account, parts } = computer.setup();
  const workflow = { page: 'outfit_batch', workspace: 'poster' };
  // Has to listen before the task is written below. While no page is open, it is what carries a
  // finished picture over into the stored draft.
  const stopFollowing = followMadePairs(storage, tasks);
  const [request] = parts.ledger.readImageRecoveryLedger('domestic', account, workflow);
  const saved: PendingImageRequest = { ...(request as PendingImageRequest), status: '已完成' };
  parts.ledger.mergeImageRecoveryRecords('domestic', [saved], account, workflow);
  tasks.upsertGenerationTask(saved);
  parts.ledger.removeImageRecoveryRecords('domestic', [saved.id], 'terminal-recorded', account, workflow);
  // The journal entry is gone and now the task, too. The page that opens next can know of the
  // picture from the draft alone.
  tasks.writeGenerationTasks([]);
  stopFollowing();

  const later = await openPage(computer);
  await later.submit();
  expect([later.message(), computer.sentIds.length]).toEqual(['请先选择新组合；已提交或已完成的组合会自动跳过', 1]);
});

test('a picture that arrives neither stops the next order nor locks the form when the draft finds no place', async () => {
  const page = await openPage();
  const { answers, storage, sent } = page.computer;
  await page.arrange(2, 2, 1, { model: 'image_gpt' });
  await page.allocatePairs();
  const [one, other] = page.form().pairs.map(({ id }) => id) as [string, string];
  await page.submit([one]);
  // Bound before the spy takes its place. Calling storage.setItem inside the mock would call the
  // mock itself without end.
  const setItem = storage.setItem.bind(storage);
  vi.spyOn(storage, 'setItem').mockImplementation((key, text) => {
    if (key.startsWith('plrn.outfit.workspace')) throw new Error('full');
    setItem(key, text);
  });
  // The first picture arrives while the second order uploads its photos, so the draft has to be
  // noted just then, and writing it fails. The order must still go out.
  answers.upload = () => page.passMinutes(1);
  await page.submit([other]);
  expect([sent.length, page.view().isBlocked]).toEqual([2, false]);
});

test('a pair that one model is working on can be made by another', async () => {
  const page = await openPage();
  await page.arrange(1, 1, 1, { model: 'image_gpt' });
  page.computer.answers.queryOlder = (id) => page.computer.reply(id, 'processing');
  await page.submit();
  await page.submit();
  expect(page.message()).toBe('请先选择新组合；已提交或已完成的组合会自动跳过');
  page.changeSettings({ model: 'image_nanoBanana2' });
  await page.submit();
  expect(page.computer.sent.map(({ model }) => model)).toEqual(['image_gpt', 'image_nanoBanana2']);
});

test('what one model has made for an earlier allocation stays made while another is still at work', async () => {
  const page = await openPage();
  const { answers, reply, sent } = page.computer;
  const { queryOlder } = answers;
  const [one, other] = ['image_gpt', 'image_nanoBanana2'] as [string, string];
  const order = async (model: string) => {
    page.changeSettings({ model });
    await page.submit();
  };
  answers.queryOlder = (id) => reply(id, 'processing');
  await page.arrange(1, 1, 1);
  for (const model of [one, other]) {
    await page.allocatePairs();
    await order(model);
  }
  await page.allocatePairs();
  // Sends nothing: the first request for this model is still at work on the same pair, although
  // two allocations have followed. The count of 2 at the end shows it.
  await order(one);
  const [first] = sent;
  answers.queryOlder = (id) => (id === first?.client_request_id ? queryOlder(id) : reply(id, 'processing'));
  await page.passMinutes(1);
  await order(other);
  page.changeSettings({ model: one });
  expect([sent.length, page.button().label]).toEqual([2, '所选组合均已完成']);
});

test('a photo that keeps the others back is named', async () => {
  const page = await openPage();
  const files = ['好图.png', '坏图.jpg'].map((name) => new File(name.startsWith('好') ? ['x'] : [], name));
  await page.addFiles('garment', files);
  // The file before it is a good one, but one bad file keeps the whole choice out, so the form
  // stays empty.
  expect([page.message(), page.form().garments]).toEqual(['请选择有效的图片文件：坏图.jpg', []]);
  await page.addFiles('garment', [movedFile('连衣裙.jpg')]);
  expect(page.message()).toBe('文件已被移动或修改，请重新选择：连衣裙.jpg');

  await page.arrange(2, 2, 1);
  page.computer.library.delete('衣服1');
  await page.submit();
  expect([page.message(), page.computer.sentIds]).toEqual(['资产不存在：衣服1.png', []]);
});

test('nothing leaves when a photo can’t be uploaded or the batch is given up meanwhile', async () => {
  const page = await openPage();
  await page.arrange(2, 2, 1, { model: 'image_gpt' });
  // Gives the batch up during the upload, when no request has left yet. Neither a request nor a
  // pending entry may remain.
  page.computer.answers.upload = async () => page.cancelUnsubmitted();
  await page.submit();
  await page.computer.pass(0);
  expect([page.computer.sent, page.view().older.pending]).toEqual([[], []]);
  expect(page.message()).toBe('已取消未提交的换装请求');
});

test('what is arranged survives the program, and a library that can’t be read loses none of it', async () => {
  const page = await openPage();
  await page.arrange(2, 2, 3, { model: 'image_gpt', requirements: '保留纽扣' });
  await page.allocatePairs();
  page.stop();
  const { answers } = page.computer;
  const { listAssets } = answers;
  answers.listAssets = async () => {
    throw new Error('locked');
  };
  const later = await openPage(page.computer);
  // The form is blocked here, so this change must not get into the draft. After the reload the
  // counts are 3 again, as on the first page.
  later.setAllQuantities(1);
  expect(later.view()).toMatchObject({ isBlocked: true, message: '工作区草稿无法读取，请保留本地数据并联系支持' });
  answers.listAssets = listAssets;
  await later.reload();
  expect(later.view()).toMatchObject({ isBlocked: false, message: '' });
  // All of the form comes back but the warnings, which are empty after a restart.
  expect(later.form()).toEqual({ ...page.form(), allocationWarnings: [] });
});

test('a photo that was deleted from the library is missed, and said so', async () => {
  const page = await openPage();
  await page.arrange(2, 2, 1);
  page.stop();
  page.computer.library.delete('衣服0');
  // The library can be read this time and simply lacks the photo. The piece is dropped, the rest
  // is kept, and the form isn't blocked.
  const later = await openPage(page.computer);
  expect([later.form().garments.map(({ name }) => name), later.message()]).toEqual([
    ['衣服1.png'],
    '部分素材已从资产库移除，请重新添加；已有任务仍可恢复',
  ]);
});

test('what an earlier version has noted as made counts on', async () => {
  const { computer, ...first } = await openPage();
  const { texts } = computer.storage;
  await first.arrange(2, 1, 1);
  await first.allocatePairs();
  first.stop();
  const { made: _, pairs, ...draft } = JSON.parse(texts.get(draftKey) ?? '');
  const madeBy = ['image_gpt_2_5'];
  // A draft without the list of notes, in which the pair itself names the models that have made
  // it. Its picture has to count as made all the same.
  texts.set(draftKey, JSON.stringify({ ...draft, pairs: [{ ...pairs[0], madeBy }, pairs[1]] }));

  const later = await openPage(computer);
  expect(later.button()).toEqual({ count: 1, label: '开始生成（1 张）', own: 0 });
  await later.allocatePairs();
  expect(later.button().count).toBe(2);
});

test.each<[end: string, label: string, runningBatchId: (id: string) => unknown]>([
  ['completed', '所选组合均已完成', (id) => [id]],
  ['completed', '所选组合均已完成', (id) => id],
  ['failed', '开始生成（1 张）', (id) => [id]],
])('what an earlier version has left out, since a batch was making it, is %s now: %s', async (end, label, nameOf) => {
  const { computer, ...first } = await openPage();
  const { answers, reply, storage } = computer;
  const { queryOlder } = answers;
  answers.queryOlder = (id) => reply(id, 'processing');
  await first.arrange(1, 1, 1, { model: 'image_gpt' });
  await first.submit();
  first.setAllQuantities(2);
  await first.submit();
  first.stop();
  const [running, later] = first.readPending() as [PendingImageRequest, PendingImageRequest];
  const of = { garmentId: 'garment:衣服0', modelId: 'model:模特0' };
  // The first pair of a garment and model has no number in its id, the second has a 2 and the
  // matching variant. The first names the batch that was making it, as a list or as plain text,
  // depending on the case.
  const pairs = [
    { id: '["garment:衣服0","model:模特0"]', ...of, runningBatchId: nameOf(running.generationBatchId) },
    { id: '["garment:衣服0","model:模特0",2]', ...of, variant: 2, runningBatchId: [] },
  ];
  const draft = JSON.parse(storage.texts.get(draftKey) ?? '');
  // Makes sure that the draft belongs to the second batch. The first pair can then be known as in
  // work by its runningBatchId, not by the batch of the draft.
  expect(draft.allocationBatchId).toBe(later.generationBatchId);
  storage.texts.set(draftKey, JSON.stringify({ ...draft, pairs }));

  const page = await openPage(computer);
  expect(page.button().label).toBe('所选组合正在处理');
  answers.queryOlder = (id) => (id === running.id && end === 'failed' ? reply(id, end) : queryOlder(id));
  await page.passMinutes(1);
  expect(page.button().label).toBe(label);
});

test.each<[what: string, draft: Record<string, unknown>, expected: object]>([
  ['without counts, with pairs', { pairs: true }, { quantities: { 'garment:a': 1 }, allocationDirty: false }],
  ['without counts and pairs', {}, { quantities: { 'garment:a': 1 }, allocationDirty: true }],
  ['with a size that is gone', { settings: { resolution: '2K', ratio: '3:4' } }, { settings: { resolution: '1K' } }],
  ['with a size and ratio that never were', { settings: { resolution: '2K', ratio: '16:9' } }, { garments: [] }],
  ['with a material that isn’t itself', { materials: [{ id: 'garment:b' }] }, { garments: [] }],
])('an early draft %s', async (_what, { pairs, settings, ...draft }, expected) => {
  const computer = outfitComputer();
  for (const name of ['a', 'm']) computer.library.set(name, assetOf(name));
  const materials = [
    { id: 'garment:a', assetId: 'a', name: 'a', kind: 'garment' },
    { id: 'model:m', assetId: 'm', name: 'm', kind: 'model' },
  ];
  const old = { model: 'image_gpt', resolution: '1K', ratio: '3:4', requirements: '' };
  // Later spreads win: what a case gives for settings is laid over good ones field by field, while
  // its materials replace the whole list.
  const stored = {
    ...{ version: 1, materials, pairs: pairs ? [outfitPair('garment:a', 'model:m')] : [] },
    ...{ settings: { ...old, ...(settings as object) }, ...draft },
  };
  computer.storage.texts.set(draftKey, JSON.stringify(stored));
  const page = await openPage(computer);
  expect(page.form()).toMatchObject(expected);
  // A row that expects no garments is a draft that can't be read, and that one must block the
  // form. The others are mended: missing counts are filled with 1, and the size that is gone
  // becomes 1K.
  expect(page.view().isBlocked).toBe('garments' in expected);
});

test('a model that was closed when the page opened can be used once it is open', async () => {
  const computer = outfitComputer();
  const { apiClient } = computer.setup();
  // Fails once and then answers as usual, so the second look, within thirty seconds, finds the
  // model open.
  vi.spyOn(apiClient, 'getGenerationV2Capabilities').mockRejectedValueOnce(new Refusal('服务维护中'));
  const page = await openPage(computer);
  expect(page.capabilityOf('image_gpt_2_5')).toMatchObject({ available: false, message: '服务维护中' });
  await computer.pass(30_000);
  expect(page.capabilityOf('image_gpt_2_5').available).toBe(true);
});

test('a damaged journal bars new pictures and says so', async () => {
  const page = await openPage();
  await page.arrange(1, 1, 1, { model: 'image_gpt' });
  // Valid JSON, but its entry is no request. Taking it for an empty journal could pay twice for a
  // picture, so the press is refused.
  page.computer.storage.texts.set('plrn.outfit.legacy.pending.v1:domestic:account:actor-7', '[{}]');
  await page.submit();
  expect(page.message()).toBe('批量换装原请求无法读取，请保留本地数据并联系支持；为避免重复扣点暂不新建任务');
  expect(page.computer.sent).toEqual([]);
});

test.each(['image_gpt_2_5', 'image_gpt'])(
  'pictures of %s whose folder is gone come into the one that is chosen then',
  async (model) => {
    const page = await openPage();
    const { answers, saved } = page.computer;
    answers.save = (folder) => (folder === 'D:\\out' ? noFolder : '');
    await page.arrange(2, 2, 1, { model });
    await page.submit();
    await page.passMinutes(1);
    expect(page.view().tasks.map(({ status }) => status)).toEqual(['保存失败', '保存失败']);
    // Choosing a folder is enough to save both pictures, without a press on their cards, and their
    // tasks take over the new folder.
    page.chooseOutputDir('D:\\换装');
    await page.computer.pass(0);
    expect(page.view().tasks).toMatchObject(Array(2).fill({ status: '已完成', outputDir: 'D:\\换装' }));
    expect(saved.filter(({ outputDir }) => outputDir === 'D:\\换装')).toHaveLength(2);
  },
);

test.each(['image_gpt_2_5', 'image_gpt'])(
  'a picture of %s goes into the folder that is chosen while it is being tried once more',
  async (model) => {
    const page = await openPage();
    const { answers } = page.computer;
    let tries = 0;
    answers.save = (folder) => {
      if (folder !== 'D:\\out') return '';
      tries += 1;
      // The folder changes while the second try in the old one is still running, and that try
      // fails. The next has to go to the new folder, so tries stays at 2.
      if (tries === 2) page.chooseOutputDir('D:\\换装');
      return noFolder;
    };
    await page.arrange(1, 1, 1, { model });
    await page.submit();
    await page.passMinutes(3);
    expect([page.view().tasks, tries]).toMatchObject([[{ status: '已完成', outputDir: 'D:\\换装' }], 2]);
  },
);

test.each(['image_gpt_2_5', 'image_gpt'])(
  'with %s a press on a second card brings its picture, too, while the first is still being saved',
  async (model) => {
    const page = await openPage();
    const { answers, saved } = page.computer;
    answers.save = (folder) => (folder === 'D:\\out' ? '没有写入权限' : '');
    await page.arrange(2, 1, 1, { model });
    await page.submit();
    await page.passMinutes(1);
    saved.length = 0;
    // Both saves are begun before any time passes, so the second has to wait for the first instead
    // of being dropped.
    const presses = page.view().tasks.map((task) => page.saveTask(task, 'E:\\new'));
    await page.computer.passWhile(Promise.all(presses));
    expect(saved.filter(({ outputDir }) => outputDir === 'E:\\new')).toHaveLength(2);
  },
);

test.each(['image_gpt_2_5', 'image_gpt'])(
  'with %s a press that had to wait makes no copy of what the program has saved meanwhile',
  async (model) => {
    const page = await openPage();
    const { answers, saved } = page.computer;
    answers.save = () => '没有写入权限';
    await page.arrange(1, 1, 1, { model });
    await page.submit();
    await page.passMinutes(1);
    // Kept as it was when saving had failed. By the time of the presses below it is out of date,
    // like a card pressed just before the program has saved the picture itself.
    const [pressed] = page.view().tasks;
    answers.save = () => '';
    saved.length = 0;
    await page.passMinutes(10);
    expect(page.view().tasks).toMatchObject([{ status: '已完成' }]);
    if (pressed) await page.computer.passWhile(page.saveTask(pressed, pressed.outputDir));
    expect(saved).toHaveLength(1);
    // Another folder is a wish for another copy, so this press does save: 2.
    if (pressed) await page.computer.passWhile(page.saveTask(pressed, 'E:\\new'));
    expect(saved).toHaveLength(2);
  },
);

test('a missing folder is no longer told once one is chosen', async () => {
  const page = await openPage();
  await page.arrange(1, 1, 1);
  page.computer.page.outputDir = '';
  await page.submit();
  expect(page.message()).toBe('请先选择保存目录');
  page.chooseOutputDir('D:\\换装');
  expect(page.message()).toBe('');
});
