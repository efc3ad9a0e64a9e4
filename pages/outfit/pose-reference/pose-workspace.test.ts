/*
 * Plays the whole pose page against a simulated computer: arranging a batch, pressing the button,
 * cutting the program off, starting it again and reading what the button then offers. The computer
 * holds storage, library, tasks and the service's answers, so a second page opened on it finds
 * what the first one left. Time moves only when a test passes it. Many tests run for two models
 * because requests leave by two roads, counted in `sentIds` and `sent`. What they guard above all
 * is that no picture is paid for twice or lost.
 */
import { expect, test, vi } from 'vitest';
import { Refusal } from '../../core/base/refusal.ts';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { installationKeys } from '../../core/base/storage-keys.ts';
import { isAt } from '../../core/base/task-states.ts';
import { lookupAnswer, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { createTaskStore } from '../../core/tasks/store/task-store.ts';
import { outfitComputer } from '../outfit-page.fixture.ts';
import { sharedValues } from '../workspace/view-values.ts';
import type { PoseMode } from './draw-poses.ts';
import type { PoseGenerationSettings } from './pose-form.ts';
import { createPoseWorkspace } from './pose-workspace.ts';
import { submitButton } from './submit-button.ts';

const photo = (name: string) => new File(['x'], `${name}.png`, { type: 'image/png' });
/**
 * Four poses whose name equals their id, so a test can tell from a name which pose was taken.
 */
const poses = ['a', 'b', 'c', 'd'].map((templateId) => ({ templateId, name: templateId }));
/**
 * The key contains the mode and the actor: this is the draft of user 7, the one that the last test
 * overwrites by hand.
 */
const draftKey = 'plrn.pose_generation.workspace.v1:domestic:account:actor-7';

/**
 * Given the computer of an earlier page, this is the program started again. The turn of the clock
 * after start() lets the page read what is stored before a test touches it.
 */
async function openPage(computer = outfitComputer()) {
  const workspace = createPoseWorkspace(computer.setup(), async ({ name }) => photo(`姿势${name}`));
  workspace.start();
  await computer.pass(0);
  const view = () => workspace.view.getState();
  return {
    ...workspace,
    computer,
    view,
    message: () => view().message,
    // Each count adds a piece 衣服0, 衣服1 and so on, whose id is its name without the ending. A count
    // of 0 leaves the piece in the form with nothing ordered. The settings come last and override
    // the usual prompt.
    async arrange(counts: number[], settings: Partial<PoseGenerationSettings> = {}) {
      await workspace.setModelFile([photo('模特')]);
      await workspace.addGarmentFiles(counts.map((_, place) => photo(`衣服${place}`)));
      for (const [place, count] of counts.entries()) workspace.setGarmentCount(`衣服${place}`, count);
      workspace.setPosePool(poses);
      workspace.changeSettings({ prompt: '自然光', ...settings });
    },
    // Time runs on while the press is under way, as it may wait for the clock.
    generate: () => computer.passWhile(workspace.generate()),
    /** The program ends while a press leaves. */
    stopWithNextRequest(): void {
      const { submit, submitOlder } = computer.answers;
      // The page stops first and the answer follows. So this one request has reached the service,
      // while those behind it never leave: exactly one is charged at the moment of the cut.
      const endingWith = (answer: typeof submit) => (id: string) => {
        workspace.stop();
        return answer(id);
      };
      Object.assign(computer.answers, { submit: endingWith(submit), submitOlder: endingWith(submitOlder) });
    },
    async passMinutes(minutes: number) {
      // Moves in steps of three seconds, 20 to the minute, so that work which sets itself a new
      // timer gets its turn within the time.
      for (let second = 0; second < minutes * 60; second += 3) await computer.pass(3_000);
    },
  };
}

type Page = Awaited<ReturnType<typeof openPage>>;

/** What the main button says, and how many of the same pictures the seller has. */
function buttonOf({ form, readPending, tasks }: Pick<Page, 'form' | 'readPending' | 'tasks'>) {
  // The count of pictures that he has already is kept apart as `own`, which lets the tests compare
  // the rest of the button whole.
  const { ownCount: own, ...button } = submitButton(form(), readPending(), 'domestic', tasks.ownThings());
  return { ...button, own };
}

test.each(['image_gpt_2_5', 'image_gpt', 'image_ombrix3_1'])(
  'with %s each picture takes a pose, and is named after its piece',
  async (model) => {
    // Each piece starts the sequence anew: a, b for the first and a, b, c for the second. Five
    // pictures thus need three poses, and the piece with count 0 isn't even uploaded.
    const page = await openPage();
    // Older models don't get the sentence about the market. That is no reason to hold the order back.
    await page.arrange([2, 3, 0], { model, mode: 'sequence', prompt: '自然光\n面向跨境电商，文案语言：English。' });
    await page.generate();
    await page.passMinutes(2);
    const { saved, sent, sentIds, uploaded } = page.computer;
    // Each model uses one of the two roads, so the two lists of requests are added up. Nothing may
    // be left pending on either.
    expect([sent.length + sentIds.length, page.view().older.pending, page.view().newer.pending]).toEqual([5, [], []]);
    expect(saved.flatMap(({ imageBaseNames = [] }) => imageBaseNames).sort()).toEqual([
      '衣服0_01',
      '衣服0_02',
      '衣服1_01',
      '衣服1_02',
      '衣服1_03',
    ]);
    // One model, two pieces, and the three poses that were drawn.
    expect(uploaded).toHaveLength(6);
    // The newer road names the references by asset, the older one by address. Either way there
    // must be three.
    const references = page.view().tasks.map(({ regenerateRequest }) => {
      const { image_refs: named, urls } = regenerateRequest?.payload ?? {};
      return model === 'image_gpt_2_5' ? (named as object[]).length : (urls as string[]).length;
    });
    expect(references).toEqual(Array(5).fill(3));
  },
);

test('pieces whose photos have the same name share none on the disk: in one batch, in later ones, and after the cards are closed', async () => {
  const { computer, ...first } = await openPage();
  const { tasks, saved } = computer;
  // The text inside differs with `what`, so photos with the same file name are still different
  // pieces.
  const named = (name: string, what: string) => new File([`x${what}`], name, { type: 'image/png' });
  // Starts from an empty form and an empty list of saved files, so the answer holds the names of
  // this press alone, sorted because pictures may finish in any order.
  const order = async (page: Omit<Awaited<ReturnType<typeof openPage>>, 'computer'>, ...photos: File[]) => {
    for (const { id } of page.form().garments) page.removeGarment(id);
    await page.addGarmentFiles(photos);
    saved.length = 0;
    await page.generate();
    await page.passMinutes(1);
    return saved.flatMap(({ imageBaseNames = [] }) => imageBaseNames).sort();
  };
  await first.arrange([], { model: 'image_gpt' });
  // As the version before this one has left it: the name was that of the photo alone.
  const details = { poseGarmentAssetId: '1旧款', poseGarmentName: '1.png' };
  const made = storedTask({ id: 'earlier', page: 'pose_generation', outputDir: 'D:\\out\\', details });
  tasks.writeGenerationTasks([made]);

  const [red, blue, other] = ['红裙', '蓝裤', '白衣'].map((what) => named('1.png', what)) as [File, File, File];
  const bottle = named('1.5L.png', '');
  // The earlier task holds 1. The photo that is really called 1-2 keeps its name, so the red piece
  // moves on to 1-3 and the blue one to 1-4. Only the ending is cut off, which leaves 1.5L whole.
  expect(await order(first, red, blue, named('1-2.PNG', ''), bottle)).toEqual([
    '1-2_01',
    '1-3_01',
    '1-4_01',
    '1.5L_01',
  ]);
  expect(tasks.loadGenerationTasks().map(({ title }) => title?.split(' · ')[1])).toContain('1-3.png');

  // With the tasks gone, the names can only come from what was written down apart from them.
  tasks.writeGenerationTasks([]);
  first.stop();
  const later = await openPage(computer);
  // The blue piece gets 1-4 again, the new one takes the next free name, 1-5, and the piece of the
  // earlier task is given back its plain 1.
  expect(await order(later, other, blue, named('1.png', '旧款'))).toEqual(['1-4_01', '1-5_01', '1_01']);
  // Names are taken per folder. In a new one counting starts over, also for a piece that has a
  // name elsewhere.
  later.chooseOutputDir('D:\\新');
  expect(await order(later, blue, other)).toEqual(['1-2_01', '1_01']);
});

test.each(['image_gpt_2_5', 'image_gpt'])(
  'with %s two accounts that order the same garment share no name; one that an earlier version has written down stays',
  async (model) => {
    const computer = outfitComputer();
    const { saved, storage } = computer;
    // Maps a path to the piece that holds it: 衣服0 belongs to something else here, and 衣服0-2 to the
    // piece 衣服0, which must therefore get it again.
    const earlier = { 'd:\\out\\衣服0': '别的', 'd:\\out\\衣服0-2': '衣服0' };
    storage.setItem(`${installationKeys.photoNames}:pose_generation`, JSON.stringify(earlier));
    const order = async (actor_user_id: number) => {
      // The account changes before the page is opened, because the page reads the draft of whoever
      // is signed in.
      computer.signInAgain({ access_token: 't', actor_user_id, actor_user_name: '店员' });
      saved.length = 0;
      const page = await openPage(computer);
      // On its second visit account 7 finds its old pieces in the draft. They go first, or the
      // order would not be the same as before.
      for (const { id } of page.form().garments) page.removeGarment(id);
      await page.arrange([1, 1], { model });
      await page.generate();
      await page.passMinutes(1);
      page.stop();
      return saved.flatMap(({ imageBaseNames = [] }) => imageBaseNames).toSorted();
    };
    expect(await order(7)).toEqual(['衣服0-2_01', '衣服1_01']);
    // The same photos ordered by the other account are other pieces: the names of the first
    // account are passed over, which gives 衣服0-3 and 衣服1-2.
    expect(await order(8)).toEqual(['衣服0-3_01', '衣服1-2_01']);
    // Back in the first account the names are those of its first visit, not new ones.
    expect(await order(7)).toEqual(['衣服0-2_01', '衣服1_01']);
  },
);

test('pictures whose folder is gone take no other piece’s name in the one that is chosen then', async () => {
  const page = await openPage();
  const { answers, saved, tasks } = page.computer;
  // Another piece already holds the name 衣服0 in the folder that will be chosen later.
  const details = { poseGarmentAssetId: '别的', poseGarmentName: '衣服0.png' };
  tasks.writeGenerationTasks([storedTask({ page: 'pose_generation', outputDir: 'D:\\常用', details })]);
  await page.arrange([2]);
  // Only the first folder refuses to save, so the pictures are made and paid for but wait for a
  // place.
  answers.save = (folder) => (folder === 'D:\\out' ? '保存目录不存在' : '');
  await page.generate();
  await page.passMinutes(1);
  saved.length = 0;
  page.chooseOutputDir('D:\\常用');
  await page.passMinutes(1);
  // The name was free in the old folder and isn't in the new one. It is settled anew, and both
  // pictures move to 衣服0-2 together.
  expect(saved.flatMap(({ imageBaseNames = [] }) => imageBaseNames).sort()).toEqual(['衣服0-2_01', '衣服0-2_02']);
});

// Nothing ordered, 60 + 41 = 101 pictures against a limit of 100, and a prompt of blanks. Each is
// refused before anything is uploaded.
test.each<[message: string, counts: number[], settings: Partial<PoseGenerationSettings>]>([
  ['请添加服装图片，并为至少一套服装填写生成数量', [0, 0], {}],
  ['每批最多生成 100 张图片，请减少数量或分批生成', [60, 41], {}],
  ['请填写提示词', [1], { prompt: ' ' }],
])('%s', async (message, counts, settings) => {
  const page = await openPage();
  await page.arrange(counts, settings);
  await page.generate();
  expect([page.message(), page.computer.uploaded]).toEqual([message, []]);
});

test.each(['image_gpt_2_5', 'image_gpt'])('a refusal by the service of %s is shown as a failure', async (model) => {
  const page = await openPage();
  // The refusal states that nothing was charged, and the lookup below doesn't know the request
  // either. Both roads can thus be sure that no picture is under way.
  const refuse = (): never => {
    const payload = { allowed: false, charged: false, message: '点数不足' };
    throw new ApiRequestError(402, payload, '点数不足');
  };
  const { answers } = page.computer;
  Object.assign(answers, {
    submit: refuse,
    submitOlder: refuse,
    lookup: (id: string) => lookupAnswer(id, 'not_found'),
  });
  await page.arrange([1], { model });
  await page.generate();
  const { message, hasFailed } = page.view();
  // The newer road passes on the words of the service, the older one shows a general sentence of
  // its own. Both must be marked as failed.
  expect([message, hasFailed]).toEqual([
    model === 'image_gpt' ? '提交被拒绝，请检查模型、素材或余额' : '点数不足',
    true,
  ]);
});

// The first press writes its request down and fails before sending it. A second press with another
// prompt does send one. Asking about the first afterwards may only report that it wasn't
// submitted.
test('what never left isn’t sent by asking about it: its picture may have been made meanwhile', async () => {
  const page = await openPage();
  await page.arrange([1]);
  const { apiClient } = page;
  const ask = apiClient.getGenerationV2Capabilities;
  let asked = 0;
  // Calls are counted from here on. The third one fails and the others go through to the real
  // function.
  vi.spyOn(apiClient, 'getGenerationV2Capabilities').mockImplementation(() => {
    asked += 1;
    // The request is written down by then, and about to leave.
    return asked === 3 ? Promise.reject(new Refusal('网络连接失败')) : ask();
  });
  await page.generate();
  expect([page.message(), page.view().newer.pending.length]).toEqual(['网络连接失败', 1]);
  page.changeSettings({ prompt: '影棚' });
  await page.generate();
  await page.passMinutes(2);
  await page.computer.passWhile(page.recover());
  // One request in all, that of the second press: asking has sent nothing.
  expect([page.message(), page.computer.sentIds.length]).toEqual(['任务尚未提交，请确认后再生成', 1]);
});

type Act = (page: Page) => unknown;

/**
 * Pairs of a change and its undoing, one for each part of the form that makes an order what it is.
 * Photos that are taken again come back as the same piece, since the same file gives the same id.
 * An added piece may also stay in the form, as long as its count is 0.
 */
const takenBack = (model: string): [there: Act, back: Act][] => [
  [(page) => page.changeSettings({ prompt: '自然光a' }), (page) => page.changeSettings({ prompt: '自然光' })],
  [(page) => page.changeSettings({ model: 'image_ombrix3_1' }), (page) => page.changeSettings({ model })],
  [(page) => page.changeSettings({ ratio: '1:1' }), (page) => page.changeSettings({ ratio: '3:4' })],
  [(page) => page.changeSettings({ mode: 'sequence' }), (page) => page.changeSettings({ mode: 'random' })],
  [(page) => page.setPosePool(poses.slice(1)), (page) => page.setPosePool(poses)],
  [(page) => page.setModelFile([photo('别人')]), (page) => page.setModelFile([photo('模特')])],
  [(page) => page.addGarmentFiles([photo('衣服1')]), (page) => page.setGarmentCount('衣服1', 0)],
  [
    (page) => page.removeGarment('衣服0'),
    async (page) => {
      // A piece that is added again doesn't bring back its count, so the 10 is set by hand.
      await page.addGarmentFiles([photo('衣服0')]);
      page.setGarmentCount('衣服0', 10);
    },
  ],
];

test.each(['image_gpt_2_5', 'image_gpt'])(
  'the rest of a batch of %s that was cut off is sent alone, into the folder of then, whatever was changed and taken back',
  async (model) => {
    const { computer, ...first } = await openPage();
    const { answers, sent, sentIds, saved } = computer;
    // Counts what has reached the service on either road. Compared with 10, it shows both a
    // picture paid for twice and one never sent.
    const charges = () => sent.length + sentIds.length;
    const { submit, submitOlder } = answers;
    first.stopWithNextRequest();
    await first.arrange([10], { model });
    await first.generate();
    const before = charges();
    expect(before).toBeLessThan(5);

    // The service answers normally again, without the stop that was wrapped around it.
    Object.assign(answers, { submit, submitOlder });
    // There another piece has this name.
    const details = { poseGarmentAssetId: '别的', poseGarmentName: '衣服0.png' };
    computer.tasks.upsertGenerationTasks([storedTask({ page: 'pose_generation', outputDir: 'D:\\新', details })]);
    let later = await openPage(computer);
    const label = () => buttonOf(later).label;
    const rest = `继续生成 · ${10 - before} 张`;
    for (const [there, back] of takenBack(model)) {
      // While the form differs, the button must not offer the rest: a press would send pictures of
      // the old order. The page is then started again, so the way back also has to work from the
      // stored draft.
      await there(later);
      expect(label()).not.toBe(rest);
      later.stop();
      later = await openPage(computer);
      await back(later);
      expect(label()).toBe(rest);
    }
    later.chooseOutputDir('D:\\新');
    await later.generate();
    await later.passMinutes(2);
    // If 3 pictures had left before the cut, 7 go to the new folder and the 3 stay with the old
    // one. The new ones are named 衣服0-2, as 衣服0 is taken there.
    const moved = saved.filter(({ outputDir }) => outputDir === 'D:\\新');
    expect([charges(), saved.length, moved.length]).toEqual([10, 10, 10 - before]);
    expect(moved.every(({ imageBaseNames: [name] = [] }) => name?.startsWith('衣服0-2_'))).toBe(true);
    expect([computer.journal(), later.view().newer.pending]).toEqual([[], []]);

    // With the rest sent, the same form is a new order of 10: 10 + 10 = 20.
    await later.generate();
    expect(charges()).toBe(20);
  },
);

test.each(['image_gpt_2_5', 'image_gpt'])(
  'what a press of %s has left is to be had alone again after another press',
  async (model) => {
    const { computer, ...first } = await openPage();
    const { answers, sent, sentIds } = computer;
    const { submit, submitOlder } = answers;
    first.stopWithNextRequest();
    await first.arrange([10, 1], { model });
    await first.generate();
    // Of the 11 pictures, what the service got before the cut is taken off. The remainder is what
    // the button must offer later.
    const rest = 11 - sent.length - sentIds.length;

    // An error marked as never having left keeps the request for another try and charges nothing.
    const refuse = () => {
      throw transportError('network_error', { neverLeft: true });
    };
    Object.assign(answers, { submit: refuse, submitOlder: refuse });
    const later = await openPage(computer);
    await later.passMinutes(1);
    // A press with another prompt leaves pictures of its own behind. Going back to the first
    // prompt must offer only the rest of the first press, not both together.
    later.changeSettings({ prompt: '影棚' });
    await later.generate();
    later.changeSettings({ prompt: '自然光' });
    expect(buttonOf(later)).toMatchObject({ count: rest, label: `继续生成 · ${rest} 张` });

    Object.assign(answers, { submit, submitOlder });
    await later.generate();
    // The rest is sent, so the button counts the full form again and tells that all 11 are there
    // already.
    expect(buttonOf(later)).toMatchObject({ count: 11, own: 11 });
  },
);

test('a line break behind the words makes no other order, also after one that an earlier version has written down', async () => {
  const { computer, ...first } = await openPage();
  const { answers, sentIds, storage } = computer;
  const { submit } = answers;
  // The picture that got through stays under way, so it counts as his while the other two wait.
  answers.query = (id) => taskReply(id, 'running');
  answers.submit = (id) => {
    // The list already includes the request being answered: the first goes through, the second and
    // third never leave.
    if (sentIds.length > 1) throw transportError('network_error', { neverLeft: true });
    return submit(id);
  };
  await first.arrange([3], { prompt: '自然光\n' });
  await first.generate();
  const rest = { count: 2, label: '继续生成 · 2 张' };
  expect(buttonOf(first)).toMatchObject(rest);
  for (const prompt of ['自然光', ' 自然光\n\n']) {
    first.changeSettings({ prompt });
    expect(buttonOf(first)).toMatchObject(rest);
    // With nothing pending the button offers all three and says that he has one. The words must
    // therefore also be compared without the line breaks when finished and running pictures are
    // counted.
    expect(buttonOf({ ...first, readPending: () => [] })).toMatchObject({ count: 3, own: 1 });
  }

  first.changeSettings({ prompt: '自然光\n' });
  first.stop();
  // In each stored text the order is replaced by another value before the page opens again. The
  // two pictures must still be offered as the rest.
  const order = first.readPending()[0]?.details?.poseOrder ?? '';
  for (const [key, text] of storage.texts) storage.texts.set(key, text.replaceAll(order, '4f216f2a2fff8ef2'));
  expect(buttonOf(await openPage(computer))).toMatchObject(rest);
});

test('before the seller sends what was left he reads how many of these he has ordered since', async () => {
  const page = await openPage();
  const { answers } = page.computer;
  const { submit } = answers;
  answers.submit = () => {
    throw transportError('network_error', { neverLeft: true });
  };
  await page.arrange([1]);
  // With a single pose bound, each picture of this form takes the same pose, which makes the count
  // at the end exact.
  page.setPosePool(poses.slice(0, 1));
  await page.generate();
  const rest = { count: 1, label: '继续生成 · 1 张' };
  expect(buttonOf(page)).toEqual({ ...rest, own: 0 });
  answers.submit = submit;
  // Another mode is another order, so these three presses don't touch the one that waits.
  page.changeSettings({ mode: 'sequence' });
  for (let press = 0; press < 3; press += 1) await page.generate();
  page.setPosePool(poses.slice(1));
  await page.generate();
  page.setPosePool(poses.slice(0, 1));
  page.changeSettings({ mode: 'random' });
  // The three made with pose a count, although they were taken in turn and this form draws. The
  // one made with another pose doesn't.
  expect(buttonOf(page)).toEqual({ ...rest, own: 3 });
});

test('what is left of a piece that has gone from the library is not sent in place of the others', async () => {
  const { computer, ...first } = await openPage();
  await first.arrange([2, 1]);
  computer.answers.submit = () => {
    throw transportError('network_error', { neverLeft: true });
  };
  await first.generate();
  first.stop();
  expect(buttonOf(await openPage(computer)).label).toBe('继续生成 · 3 张');
  computer.library.delete('衣服0');
  // Two of the three waiting pictures belong to the missing piece. The button starts afresh with
  // the one that the form still has, and doesn't speak of going on.
  expect(buttonOf(await openPage(computer)).label).toBe('开始生成 · 1 张');
});

test.each([
  ['a connection that breaks off', () => transportError('network_error', { neverLeft: true })],
  ['a new price', () => new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, '')],
])('what %s keeps back is sent by the next press alone', async (_what, refusal) => {
  const page = await openPage();
  const { answers, sentIds } = page.computer;
  const { submit, query } = answers;
  answers.query = (id) => taskReply(id, 'running');
  // Holds what the service has accepted. sentIds also holds attempts that it turned away, so the
  // two differ at the end.
  const charged = new Set<string>();
  answers.submit = (id) => {
    // Requests 7 to 10 are turned away, which leaves 6 accepted and 4 that never counted.
    if (sentIds.length > 6 && sentIds.length <= 10) throw refusal();
    charged.add(id);
    return submit(id);
  };
  const counts = () => {
    // Reads whether a press is running, how many requests are open, and how many of these never
    // reached the service.
    const { pending, isSending } = sharedValues(page.view());
    return [isSending, pending.length, pending.filter(isUnsent).length];
  };
  await page.arrange([10]);
  await page.generate();
  expect([charged.size, counts()]).toEqual([6, [false, 10, 4]]);
  answers.query = query;
  await page.passMinutes(1);
  const left = [false, 4, 4];
  // The six have finished, and only the four remain. Reloading the page must not change that,
  // neither at once nor afterwards.
  expect(counts()).toEqual(left);
  const reading = page.reload();
  expect(counts()).toEqual(left);
  await reading;
  await page.generate();
  await page.passMinutes(2);
  // 10 attempts and 4 more make 14, but only 10 were accepted and there are 10 cards: the second
  // press has reused the waiting requests.
  expect([charged.size, sentIds.length, page.view().tasks.length]).toEqual([10, 14, 10]);
});

test.each(['image_gpt_2_5', 'image_gpt'])(
  'with %s there were points for one picture of two: whoever then orders one more has both',
  async (model) => {
    const page = await openPage();
    const { answers, tasks } = page.computer;
    const charged: string[] = [];
    let points = 1;
    // Wraps the answer of either road: it is charged if there are points and refused if not.
    const paying = (answer: typeof answers.submit) => (id: string) => {
      // No answer comes in no time.
      void page.computer.pass(1);
      if (charged.length === points) throw new ApiRequestError(402, { allowed: false, charged: false }, '点数不足');
      charged.push(id);
      return answer(id);
    };
    Object.assign(answers, {
      submit: paying(answers.submit),
      submitOlder: paying(answers.submitOlder),
      // Agrees with what was charged. The page can rely on it to tell a refused picture from one
      // whose answer was lost.
      lookup: (id: string) => lookupAnswer(id, charged.includes(id) ? 'accepted' : 'not_found'),
    });
    // A failure that a later picture has made good is no longer shown, and is left out here too.
    const shown = () => tasks.loadGenerationTasks().filter((task) => !isMadeGood(task));
    await page.arrange([2], { model });
    await page.generate();
    await page.passMinutes(1);
    expect(shown().filter((task) => isAt(task, 'failed'))).toHaveLength(1);
    points = 9;
    page.setGarmentCount('衣服0', 1);
    await page.generate();
    await page.passMinutes(1);
    // The single new picture takes the place of the failed one: two charged, two finished, and no
    // failure left beside them.
    expect([charged.length, shown().map(({ status }) => status)]).toEqual([2, ['已完成', '已完成']]);
  },
);

/** The program as it is after a start: its list of tasks no longer knows what it has dropped before. */
function startProgram(computer: ReturnType<typeof outfitComputer>) {
  // The storage stays the same and the store on top of it is new, so it knows only what was
  // written down. setup() hands this store to the page in place of the old one.
  computer.signInAgain();
  const { clock } = computer.setup().parts;
  const tasks = createTaskStore({ storage: computer.storage, now: clock.now, announce: () => undefined });
  return {
    ...computer,
    tasks,
    setup() {
      const setup = computer.setup();
      return { ...setup, parts: { ...setup.parts, tasks } };
    },
  };
}

/**
 * Milliseconds of a day. Three of them stand for the long weekend in the tests below.
 */
const day = 86_400_000;

/** What becomes of each picture in its turn: it is made (m), still being made (r), fails (f), or is refused for want of points (x). */
type PressedFor = [bound: string, pictures: string, mode: PoseMode];

// `own` is how many of the next press's pictures he has already. After 'ab' with 'rf' one pose is
// under way and one has failed. An order of one takes the failed pose, so he has none of it. An
// order of two takes both, so he has one. Of the last press only the number of letters matters, as
// it isn't sent.
test.each<[what: string, presses: PressedFor[], next: PressedFor, own: number]>([
  ['none of its poses', [['a', 'rr', 'sequence']], ['b', 'mm', 'sequence'], 0],
  ['none of the poses that it may draw', [['a', 'rr', 'random']], ['bc', 'mm', 'random'], 0],
  ['all that is made or under way, where poses are drawn', [['ab', 'mr', 'random']], ['ba', 'm', 'random'], 2],
  ['the first poses, where they are taken in turn', [['abc', 'mmm', 'sequence']], ['abc', 'mm', 'sequence'], 2],
  ['not the failed pose, which it takes', [['ab', 'rf', 'random']], ['ba', 'm', 'random'], 0],
  [
    'no pose that he has, where one has failed and another one is free',
    [
      ['a', 'm', 'random'],
      ['a', 'f', 'random'],
    ],
    ['ab', 'm', 'random'],
    0,
  ],
  ['the other pose, where more is ordered than has failed', [['ab', 'rf', 'random']], ['ba', 'mm', 'random'], 1],
  ['the other pose, where the failed one is no longer bound', [['ab', 'rf', 'sequence']], ['a', 'm', 'sequence'], 1],
  [
    'the pose that has failed, where it was made before',
    [
      ['a', 'r', 'random'],
      ['a', 'xx', 'random'],
    ],
    ['a', 'm', 'random'],
    1,
  ],
])('of what a press makes the seller has %s', async (_, presses, next, own) => {
  const page = await openPage();
  const { answers, sentIds } = page.computer;
  const { submit } = answers;
  let pictures = '';
  // The letters of the presses are strung together, and the nth request of the whole test reads
  // the nth letter.
  const isOf = (id: string, letter: string) => pictures[sentIds.indexOf(id)] === letter;
  answers.submit = (id) => {
    if (isOf(id, 'x')) throw new ApiRequestError(402, { allowed: false, charged: false }, '点数不足');
    return submit(id);
  };
  // For a picture without points the lookup must confirm that nothing arrived, or it would stay
  // open and not fail.
  answers.lookup = (id) => lookupAnswer(id, isOf(id, 'x') ? 'not_found' : 'accepted');
  answers.query = (id) => taskReply(id, isOf(id, 'm') ? 'completed' : isOf(id, 'f') ? 'failed' : 'running');
  // The length of the letters is the count for the piece: 'rr' orders two.
  const arrange = ([bound, { length }, mode]: PressedFor) => {
    page.setPosePool(poses.filter(({ templateId }) => bound.includes(templateId)));
    page.setGarmentCount('衣服0', length);
    page.changeSettings({ mode });
  };
  await page.arrange([1]);
  for (const press of presses) {
    arrange(press);
    // Added before the press, because the answers read their letter while it runs.
    pictures += press[1];
    await page.generate();
    await page.passMinutes(1);
  }
  arrange(next);
  expect(buttonOf(page).own).toBe(own);
});

test.each<[mode: PoseMode, others: 'completed' | 'running']>([
  ['random', 'completed'],
  ['random', 'running'],
  ['sequence', 'completed'],
  ['sequence', 'running'],
])('whoever orders anew what has failed gets those poses: %s, the others are %s', async (mode, others) => {
  const page = await openPage();
  const { answers } = page.computer;
  // Kept across the presses. What has failed once goes on failing, while later requests have ids
  // of their own.
  const failing = new Set<string>();
  answers.query = (id) => taskReply(id, failing.has(id) ? 'failed' : others);
  /** The poses of a press, piece by piece. */
  const order = async (each: number, failingPlace?: number) => {
    for (const place of [0, 1]) page.setGarmentCount(`衣服${place}`, each);
    // Read before the press, since the press itself changes what he has.
    const { own } = buttonOf(page);
    const sent: [place: number, pose: string][] = [];
    answers.submit = (id) => {
      // The answer is given only an id. Piece, number and pose are read from the request, which is
      // written down before it leaves.
      const { details } = page.readPending().find((request) => request.id === id) ?? {};
      const number = Number(details?.poseGarmentOutputNumber);
      // Puts the pictures in one row. With five to a piece, number 2 of the second piece is 1 × 5
      // + 2 = 7, which is index 6 after sorting.
      sent.push([Number(details?.poseGarmentAssetId?.slice(-1)) * each + number, details?.poseTemplateName ?? '']);
      if (number === failingPlace) failing.add(id);
      return taskReply(id, 'running');
    };
    await page.generate();
    await page.passMinutes(1);
    return { own, poses: sent.toSorted(([one], [other]) => one - other).map(([, pose]) => pose) };
  };
  await page.arrange([5, 5], { mode });
  page.setPosePool([...poses, { templateId: 'e', name: 'e' }]);
  // Also when he has had them all before.
  for (const had of [0, 2]) {
    // The second picture of each piece fails, so the order of one each must bring back the poses
    // at index 1 and 6. In the first round he has neither of them. In the second he has both from
    // the round before, and is told of 2.
    const { poses: ordered } = await order(5, 2);
    expect(await order(1)).toEqual({ own: had, poses: [ordered[1], ordered[6]] });
  }
});

test.each(['image_gpt_2_5', 'image_gpt'])(
  'with %s whoever has poses drawn gets past one that the service refuses each time, and reads no warning',
  async (model) => {
    const page = await openPage();
    const { answers } = page.computer;
    const poseOf = (id: string) => page.readPending().find((request) => request.id === id)?.details?.poseTemplateName;
    const refusing = (answer: typeof answers.submit) => (id: string) => {
      // Pose a is refused on each try, unlike the others, which go through.
      if (poseOf(id) === 'a') throw new ApiRequestError(422, { allowed: false, charged: false }, '姿势不支持');
      return answer(id);
    };
    Object.assign(answers, {
      submit: refusing(answers.submit),
      submitOlder: refusing(answers.submitOlder),
      lookup: (id: string) => lookupAnswer(id, 'not_found'),
    });
    const press = async () => {
      // A refused picture is nothing that he has, so no press may start with a warning.
      expect(buttonOf(page).own).toBe(0);
      await page.generate();
      await page.passMinutes(1);
    };
    const made = () => page.view().tasks.filter((task) => isAt(task, 'saved'));
    await page.arrange([1], { model });
    // Pose a alone at first, so that its failure is certain before the others are bound as well.
    page.setPosePool(poses.slice(0, 1));
    await press();
    page.setPosePool(poses);
    // It may be drawn again, but not for ever.
    for (let presses = 0; presses < 30 && made().length === 0; presses += 1) await press();
    // The loop ends with the first picture that is made. Its 30 presses only bound the test,
    // should the draw keep coming back to the refused pose.
    expect(made()).toHaveLength(1);
  },
);

test('of failures that are ordered anew one is left when the program ends: it is sent alone', async () => {
  const { computer, ...first } = await openPage();
  const { answers } = computer;
  const { submit, query } = answers;
  await first.arrange([4], { mode: 'sequence' });
  const [, second, third] = poses;
  // Taken in turn, the four pictures get a to d, and b and c fail.
  const failing = [second?.name, third?.name];
  const poseOf = (id: string) => first.readPending().find((request) => request.id === id)?.details?.poseTemplateName;
  answers.query = (id) => (failing.includes(poseOf(id)) ? taskReply(id, 'failed') : query(id));
  await first.generate();
  await first.passMinutes(1);
  // An order of two takes the two failed poses. The program ends as the first of them leaves, so
  // one remains.
  first.setGarmentCount('衣服0', 2);
  first.stopWithNextRequest();
  await first.generate();

  Object.assign(answers, { submit, query });
  const later = await openPage(computer);
  // He has neither of the failed poses from before, hence no warning beside the rest.
  expect(buttonOf(later)).toEqual({ count: 1, label: '继续生成 · 1 张', own: 0 });
});

test.each(['image_gpt_2_5', 'image_gpt'])(
  'what %s has left is sent alone after a long weekend, and a refusal is told',
  async (model) => {
    const computer = outfitComputer();
    const { answers, sent, sentIds, pass } = computer;
    // The page gets its own task store over the shared storage, so that the later start has to
    // live on what was written down.
    const program = startProgram(computer);
    const first = await openPage(program);
    first.stopWithNextRequest();
    await first.arrange([10], { model });
    await first.generate();
    // What the service hasn't seen by the time of the cut. The same number must come up in the
    // label and among the failures.
    const left = 10 - sent.length - sentIds.length;

    const refuse = () => {
      throw new ApiRequestError(402, { allowed: false, charged: false }, '点数不足');
    };
    Object.assign(answers, {
      submit: refuse,
      submitOlder: refuse,
      lookup: (id: string) => lookupAnswer(id, 'not_found'),
    });
    // The clock jumps while no page is open. The waiting requests may not expire on account of
    // their age.
    await pass(3 * day);
    const later = await openPage(startProgram(computer));
    await later.passMinutes(1);
    expect(buttonOf(later).label).toBe(`继续生成 · ${left} 张`);
    await later.generate();
    await later.passMinutes(1);
    // Each picture of the rest has been tried and shows its refusal. None vanishes without a word.
    expect(later.view().tasks.filter((task) => isAt(task, 'failed'))).toHaveLength(left);
  },
);

test('a photo that was deleted from the library is named', async () => {
  const page = await openPage();
  await page.arrange([1, 1], { model: 'image_gpt' });
  // The piece stays in the form, and only its photo is gone. The message names it, and the other
  // piece isn't sent alone.
  page.computer.library.delete('衣服1');
  await page.generate();
  expect([page.message(), page.computer.sent]).toEqual(['资产不存在：衣服1.png', []]);
});

test('nothing leaves once the page is gone', async () => {
  const page = await openPage();
  await page.arrange([1], { model: 'image_gpt' });
  // The page ends in the middle of an upload. The press then has to stop before it writes a
  // request down, which is why the journal must be empty as well.
  page.computer.answers.upload = async () => page.stop();
  await page.generate();
  expect([page.computer.sent, page.computer.journal()]).toEqual([[], []]);
});

test('a failed pose is ordered anew also when its card was closed before a long weekend, and all that is there counts', async () => {
  const computer = outfitComputer();
  const program = startProgram(computer);
  const first = await openPage(program);
  const { answers, sentIds } = computer;
  const { query } = answers;
  // The second request carries pose b, as the poses are taken in turn.
  answers.query = (id) => (sentIds.indexOf(id) === 1 ? taskReply(id, 'failed') : query(id));
  await first.arrange([3], { mode: 'sequence' });
  await first.generate();
  await first.passMinutes(1);
  // Closing the card must not make the failure forgotten: what is to be ordered anew doesn't
  // depend on what is shown.
  program.tasks.closeGenerationTask(sentIds[1] ?? '');
  first.stop();
  await computer.pass(3 * day);

  const later = await openPage(startProgram(computer));
  // Of a, b and c he has the first and the third.
  expect(buttonOf(later).own).toBe(2);
  later.setGarmentCount('衣服0', 1);
  // An order of one goes to the failed pose b and not to a, so he has none of it.
  expect(buttonOf(later).own).toBe(0);
  await later.generate();
  expect(later.view().tasks.map(({ details }) => details?.poseTemplateName)).toEqual(['b']);
});

test('drafts of earlier versions give their first person as the model', async () => {
  const computer = outfitComputer();
  const first = await openPage(computer);
  // Both photos go through the form once, so the library has them and the drafts below can refer
  // to them by id.
  await first.setModelFile([photo('一')]);
  await first.setModelFile([photo('二')]);
  first.stop();
  const { settings } = first.form();
  const people = ['二', '一'].map((assetId) => ({ assetId, name: assetId, count: 2 }));
  const open = async (draft: object) => {
    // Replaces the stored draft with one of another version and opens the page on it. The settings
    // are those of a real form, so only the fields under test differ.
    computer.storage.texts.set(draftKey, JSON.stringify({ settings, pool: [], ...draft }));
    return openPage(computer);
  };
  const material = { assetId: '一', name: '一' };
  const orders = { a: [{ requests: { earlier: 'made' }, wishes: '' }] };
  const last = await open({ version: 3, model: material, garments: [{ ...material, count: 2 }], orders });
  // Any change writes the draft anew. The count is kept under the id of the piece, and the old
  // list of orders isn't carried along.
  last.setGarmentCount('一', 3);
  expect([last.form().quantities, computer.storage.texts.get(draftKey)?.includes('orders')]).toEqual([
    { 一: 3 },
    false,
  ]);

  const later = await open({ version: 2, people });
  // The order in the draft decides: 二 comes first and becomes the model, and the second person
  // isn't turned into a garment.
  expect([later.form().model?.name, later.form().garments]).toEqual(['二', []]);
  expect(later.message()).toContain('旧草稿首张图片已保留为模特');

  // A version that this page doesn't know blocks it. Even clearing the model leaves the stored
  // text as it was, so the draft isn't overwritten.
  const unknown = await open({ version: 4 });
  unknown.clearModel();
  expect([unknown.view().isBlocked, computer.storage.texts.get(draftKey)]).toEqual([
    true,
    expect.stringContaining('"version":4'),
  ]);
});
