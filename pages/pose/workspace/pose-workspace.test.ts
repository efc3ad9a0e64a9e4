/*
 * Works the pose workspace as a seller would, on a simulated page, and checks what is shown, sent
 * and saved. Each test gets a fresh `page`; `open` starts a workspace on it, and opening another
 * one on the same `page` plays a restart, since `page.storage` outlives the first. Tests steer the
 * service through `page.answers` or by replacing functions of `page.api`, and let things happen
 * with `later` and `settled`. Whatever `open` has started is ended in `afterEach`, before the real
 * timers return.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { quotaChangedEventName } from '../../core/api/transport/quota-event.ts';
import { movedFile } from '../../core/api/uploads/moved-file.fixture.ts';
import { noFolder, sellerWhoChooses } from '../../core/tasks/saving/saving-host.fixture.ts';
import { countOwn } from '../../core/tasks/store/own-things.ts';
import type { PoseFolderBatch } from '../folder/folder-batch.ts';
import { shownChoice } from './model-choices.ts';
import { broken, folder, lostReply, photo, posePage, refusal, settled } from './pose-page.fixture.ts';
import { taskItemsByBatch } from './task-items.ts';

let page: ReturnType<typeof posePage>;
const ends: (() => void)[] = [];
beforeEach(() => {
  // Only intervals and the date are faked. `setTimeout` stays real, which `recover` near the end
  // of these tests relies on for its wait.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  page = posePage();
});
afterEach(() => {
  // `splice(0)` empties the list as it hands out its content, so no workspace is ended a second
  // time after the next test.
  for (const end of ends.splice(0)) end();
  vi.useRealTimers();
});

/**
 * With `false` the workspace starts while another page shows.
 */
async function open(active = true) {
  const work = await page.open(active);
  ends.push(work.end);
  return work;
}
type Work = Awaited<ReturnType<typeof open>>;

/** The page asks every five seconds. */
async function later(ms = 10_000) {
  // The default of ten seconds covers two such rounds. Advancing the clock only starts the
  // questions; their replies arrive through promises, which `settled` waits for.
  vi.advanceTimersByTime(ms);
  await settled();
}
/**
 * Opens the library, picks the system poses with these ids and closes it with `true`, which
 * confirms the draft. Called without ids it confirms once more what is chosen already.
 */
async function choose(work: Work, ...ids: string[]) {
  work.openPoseLibrary();
  await settled();
  for (const id of ids) work.togglePoseSelection(`template:${id}`);
  work.closePoseLibrary(true);
}
/** All that an order by words needs. */
async function writeWords(work: Work) {
  work.selectMode('text');
  work.loadMode();
  await settled();
  work.changeCustomerImages([photo()]);
  work.changeTextPrompt('叉腰');
}
const cards = (work: Work) => taskItemsByBatch(work.shown().taskItems);
const statuses = (work: Work) => cards(work).map(({ status }) => status);
/** What stands above the button: how much of the next press is there. */
function ownCount(work: Work): number {
  const { things, own } = work.pictures();
  return countOwn(own, things, work.shown().mode !== 'image');
}
/**
 * Starts the automatic saving and returns the names from all save requests that this `page` has
 * seen so far. Earlier calls and failed ones are among them, so a restart that saves nothing still
 * yields the old names, and an unchanged length proves that nothing was saved twice.
 */
async function savedNames(work: Work) {
  work.saveFinishedTasks();
  await settled();
  return page.host.saveGeneratedImages.mock.calls.map(([{ baseName }]) => baseName);
}

describe('a run', () => {
  it('ends with any change, but what has left is followed and saved', async () => {
    const work = await open();
    work.changeCustomerImages([photo()]);
    await choose(work, 't1', 't2');
    const replies: (() => void)[] = [];
    // Holds every reply back, so that the form can change when both requests have left and neither
    // is answered.
    page.answers.reply = () => new Promise((go) => replies.push(go));
    const run = work.submitPoseChange();
    await expect.poll(() => replies).toHaveLength(2);
    work.changeTextPrompt('双手');
    for (const reply of replies) reply();
    await run;
    await settled();
    // The change ended the run, yet both requests had left before it and count as taken.
    expect(statuses(work)).toEqual(['accepted', 'accepted']);
    expect(work.shown().busy).toBe(false);
    expect(await savedNames(work)).toEqual(['pose_studio_v2_1', 'pose_studio_v2_2']);
  });

  it('orders what the fields say at the press, also while the models are read anew', async () => {
    const work = await open();
    work.changeCustomerImages([photo()]);
    await choose(work, 't1');
    // Option 1 is the 4K size and option 0 the 1K one, hence the `3:4 4K` expected below.
    work.changeOption(1);
    work.changeRatio('3:4');
    const { uploadPoseAsset } = page.api;
    // Reads the models again between the press and the order. The order has to go by the fields as
    // they were at the press, whatever this reading does to them.
    page.api.uploadPoseAsset = async (...picture) => {
      work.loadMode();
      await settled();
      return uploadPoseAsset(...picture);
    };
    await work.submitPoseChange();
    expect(page.sent.sizes).toEqual(['3:4 4K']);
  });

  it('orders what was chosen while the models were read once more', async () => {
    const work = await open();
    await writeWords(work);
    // This reading is still under way while size, ratio and count are chosen, and its end must not
    // set them back.
    work.loadMode();
    work.changeOption(1);
    work.changeRatio('3:4');
    work.changeCount(2);
    await settled();
    await work.submitPoseChange();
    expect(page.sent.sizes).toEqual(['3:4 4K', '3:4 4K']);
  });

  type Sizes = Awaited<ReturnType<typeof page.api.getPoseCapabilities>>['models'][number]['options'];
  // The two possible outcomes: the choice is kept and goes out three times, once for each picture
  // of the count 3, or it starts afresh with a single picture of the first size in 1:1.
  const [asChosen, anew] = [Array(3).fill('3:4 4K'), ['1:1 1K']];
  // Each row names what the service does, the orders expected, how its list of sizes changes, and
  // what happens between leaving the page and coming back, if anything. The reversed list shows
  // that a choice is kept by what the size is and not by its place in the list.
  it.each<[string, string[], (sizes: Sizes) => Sizes, ((work: Work) => Promise<void>)?]>([
    ['has the same', asChosen, (sizes) => sizes],
    ['lists the sizes in another order', asChosen, (sizes) => sizes.toReversed()],
    ['has the size without the ratio', anew, (sizes) => sizes.map((size) => ({ ...size, aspectRatios: ['1:1'] }))],
    ['no longer has the size', anew, (sizes) => sizes.slice(0, 1)],
    [
      'is out of reach for a while',
      asChosen,
      (sizes) => sizes,
      async (work) => {
        // While the reading fails nothing can be ordered, but the choice has to outlive the
        // failure: after the next successful `show` the same three orders go out.
        const reading = vi.spyOn(page.api, 'getPoseCapabilities').mockRejectedValue(lostReply());
        await work.show();
        expect(work.canSubmit()).toBe(false);
        // Leaves the page again, so that the `show` in the test itself is a return that reads the
        // models anew.
        work.hide();
        reading.mockRestore();
      },
    ],
    [
      'has the same for another mode',
      anew,
      (sizes) => sizes,
      async (work) => {
        await work.show();
        // Goes through another mode and back to `text`. The sizes are the same there, but the
        // choice isn't carried over, so one picture in 1:1 1K is ordered.
        for (const mode of ['smart', 'text'] as const) {
          work.selectMode(mode);
          work.loadMode();
          await settled();
        }
      },
    ],
  ])('after a look at another page, when the service %s, orders %j', async (_what, ordered, sizesNow, meanwhile) => {
    const work = await open();
    await writeWords(work);
    work.changeOption(1);
    work.changeRatio('3:4');
    work.changeCount(3);
    work.hide();
    // Kept before it is replaced, so that the new function can pass the real answer on with
    // changed sizes.
    const { getPoseCapabilities } = page.api;
    page.api.getPoseCapabilities = async (mode) => {
      const { models, ...rest } = await getPoseCapabilities(mode);
      return { ...rest, models: models.map((model) => ({ ...model, options: sizesNow(model.options) })) };
    };
    await meanwhile?.(work);
    await work.show();
    await work.submitPoseChange();
    expect(page.sent.sizes).toEqual(ordered);
  });

  it('by words counts as there from the press on, also after a restart', async () => {
    const work = await open();
    await writeWords(work);
    expect(ownCount(work)).toBe(0);
    // The task stays unfinished, so the count can only come from the order itself and not from a
    // finished picture.
    page.answers.status = 'processing';
    await work.submitPoseChange();
    // A line break behind them can't be seen.
    for (const words of ['叉腰', '叉腰\n']) {
      work.changeTextPrompt(words);
      expect(ownCount(work)).toBe(1);
    }
    page.answers.status = 'completed';
    await later();
    work.changeCount(2);
    await work.submitPoseChange();
    // One picture from the first press and two from the second: orders by the same words for the
    // same photo add up.
    expect(ownCount(work)).toBe(3);
    const again = await open();
    await writeWords(again);
    // The new workspace knows the three from the store as soon as the photo and the words are
    // entered again.
    expect(ownCount(again)).toBe(3);
    again.changeTextPrompt('回眸');
    expect(ownCount(again)).toBe(0);
  });

  it.each(['image', 'text'] as const)('by %s is followed at once after the clock was put back', async (mode) => {
    const work = await open();
    if (mode === 'text') {
      work.selectMode('text');
      work.loadMode();
      await settled();
      work.changeTextPrompt('叉腰');
    } else await choose(work, 't1');
    work.changeCustomerImages([photo()]);
    page.answers.status = 'processing';
    await work.submitPoseChange();
    const { queryPoseTask } = page.api;
    // The questions fail first, so that the program has a failure behind it when the clock
    // changes.
    page.api.queryPoseTask = () => Promise.reject(lostReply());
    await later();
    page.api.queryPoseTask = queryPoseTask;
    page.answers.status = 'completed';
    // One hour back. A wait reckoned from the earlier time would now last more than an hour, but
    // the task has to be asked about within the ten seconds that follow.
    vi.setSystemTime(Date.now() - 3_600_000);
    await later();
    // A single picture by words shows as the current task, one by a pose has a card, so whichever
    // is there is read.
    expect((work.shown().currentTask ?? cards(work)[0]?.task)?.status).toBe('completed');
  });

  it('that ends while its photo is uploaded says so, also on return', async () => {
    const work = await open();
    work.changeCustomerImages([photo()]);
    await choose(work, 't1');
    const { uploadPoseAsset } = page.api;
    // Slips the interruption in right before the upload, which puts it between the press and the
    // order.
    const during = (interrupt: () => void) => {
      page.api.uploadPoseAsset = async (...picture) => {
        interrupt();
        return uploadPoseAsset(...picture);
      };
    };
    during(() => work.changeRatio('3:4'));
    await work.submitPoseChange();
    expect(work.shown().notice?.text).toBe('页面或参数已变化，尚未提交生成');
    // The notice speaks of the settings at the press, so the next change to them takes it away.
    work.changeRatio('1:1');
    expect(work.shown().notice).toBeUndefined();

    // This time the page goes out of sight instead of changing. Nobody could read the notice then,
    // so it has to be there after the return, even when the models are loaded anew.
    during(() => (page.page.active = false));
    await work.submitPoseChange();
    page.page.active = true;
    work.loadMode();
    await settled();
    expect(work.shown().notice?.text).toBe('页面或参数已变化，尚未提交生成');
    // Neither of the two presses got as far as an order.
    expect(page.sent.poses).toEqual([]);
  });

  it('is refused while the service may be at work on the same, which is looked up and not sent again', async () => {
    const work = await open();
    work.changeCustomerImages([photo()]);
    await choose(work, 't1');
    // The order arrives, as the count of sent poses below shows, and only its reply is lost. The
    // program can't tell whether the service has taken it.
    page.answers.reply = () => Promise.reject(lostReply());
    await work.submitPoseChange();
    expect(statuses(work)).toEqual(['submit_unknown']);
    expect(work.blockingMessage()).toBe('所选任务正在处理中，可继续选择其他图片或姿势');
    await later();
    expect(statuses(work)).toEqual(['accepted']);
    // The card became `accepted` through a look-up; a second entry here would mean that the
    // picture was ordered twice.
    expect(page.sent.poses).toHaveLength(1);
  });

  it('by words is refused then also with a line break behind them', async () => {
    const work = await open();
    await writeWords(work);
    page.answers.reply = () => Promise.reject(lostReply());
    await work.submitPoseChange();
    // Words that differ only in a line break at the end are the same order. Otherwise the seller
    // could pay for the picture a second time while the first order is still unknown.
    work.changeTextPrompt('叉腰\n');
    expect(work.blockingMessage()).toBe('所选任务正在处理中，可继续选择其他图片或姿势');
  });

  it('of one picture is followed also when another task shows, and after a restart', async () => {
    const work = await open();
    await writeWords(work);
    page.answers.status = 'processing';
    // The second order takes the place of the first as the current task while the first is still
    // being made.
    for (const words of ['叉腰', '回眸']) {
      work.changeTextPrompt(words);
      await work.submitPoseChange();
    }
    expect(work.shown().currentTask?.mainTaskId).toBe('v2_2');
    // There are no cards for runs of one picture, so the first task now shows nowhere and must be
    // followed all the same.
    expect(cards(work)).toEqual([]);
    work.hide();
    page.answers.status = 'completed';
    const again = await open();
    await later();
    expect(await savedNames(again)).toEqual(['pose_studio_v2_2', 'pose_studio_v2_1']);
    // A third start finds both marked as saved, so the list keeps its two names.
    expect(await savedNames(await open())).toHaveLength(2);
  });

  it.each([
    ['reply', '正在恢复连接', () => (page.answers.reply = () => Promise.reject(lostReply()))],
    ['task', undefined, () => (page.api.queryPoseTask = () => Promise.reject(lostReply()))],
  ])('of one picture has not failed when the question for its %s does', async (_what, said, fail) => {
    const work = await open();
    await writeWords(work);
    fail();
    await work.submitPoseChange();
    // A lost reply to the order is announced as a connection being restored, since the order may
    // not have arrived. A failed question about a task that was taken isn't worth a notice.
    expect(work.shown().notice?.text).toBe(said);
    await later();
    // In the second row the question still fails at this point; the task shows by its id alone.
    expect([work.shown().notice, work.shown().currentTask?.mainTaskId]).toEqual([undefined, 'v2_1']);
  });

  it('of one picture that can not be saved says so also when another task shows', async () => {
    const work = await open();
    await writeWords(work);
    page.answers.status = 'processing';
    for (const words of ['叉腰', '回眸']) {
      work.changeTextPrompt(words);
      await work.submitPoseChange();
    }
    const { queryPoseTask } = page.api;
    page.api.queryPoseTask = (taskId, route) => {
      // Only the first task finishes, the one that has lost its place to the second. Its failed
      // save can therefore not be shown beside it and has to come as a notice.
      page.answers.status = taskId === 'v2_1' ? 'completed' : 'processing';
      return queryPoseTask(taskId, route);
    };
    page.host.saveGeneratedImages.mockRejectedValue(new Error('目录没有写入权限'));
    await later();
    await savedNames(work);
    expect(work.shown().notice?.text).toMatch('目录没有写入权限');
  });

  it.each([
    ['comes', () => Promise.resolve()],
    ['is lost', () => Promise.reject(lostReply())],
  ])('of one picture that is not saved says so until the seller saves it, where its reply %s', async (_what, reply) => {
    const work = await open();
    await writeWords(work);
    page.answers.reply = reply;
    // Only the first attempt to save fails, so the press further down succeeds.
    page.host.saveGeneratedImages.mockRejectedValueOnce(new Error('目录没有写入权限'));
    await work.submitPoseChange();
    await work.show();
    await savedNames(work);
    // Coming back to the page must not wipe the notice, for the picture is still unsaved.
    await work.show();
    expect(work.shown().notice?.text).toMatch('目录没有写入权限');
    await work.saveCurrentTaskResults();
    expect(work.shown().notice?.text).toBe('已保存 1 张图片');
  });

  it('doesn’t count where it has failed or was refused', async () => {
    const work = await open();
    await writeWords(work);
    const statuses = ['processing', 'failed'];
    // Answers the orders in turn: the first becomes a task in progress, the second a task that has
    // failed, and from the third on each is refused with 402.
    page.answers.refuse = () => {
      if (statuses.length === 0) throw refusal(402);
      return statuses.shift();
    };
    work.changeCount(2);
    await work.submitPoseChange();
    await work.submitPoseChange();
    // Of all that both presses ordered, only the task in progress counts as there.
    expect(ownCount(work)).toBe(1);
  });

  it('says nothing of a failure when it was changed and may have left', async () => {
    const work = await open();
    work.changeCustomerImages([photo()]);
    await choose(work, 't1');
    page.answers.reply = async () => {
      // The change comes when the order has left but before its reply is lost. The card then tells
      // of the unknown outcome, and a notice would speak of settings that no longer stand.
      work.changeTextPrompt('双手');
      throw lostReply();
    };
    await work.submitPoseChange();
    expect([statuses(work), work.shown().notice]).toEqual([['submit_unknown'], undefined]);
  });

  it('of poses that the program draws sends a different one with each picture', async () => {
    const work = await open();
    work.selectMode('smart');
    work.loadMode();
    await settled();
    work.changeCustomerImages([photo()]);
    work.changeCount(3);
    await work.submitPoseChange();
    const drawn = cards(work).map(({ receiptId }) => receiptId);
    // Sorted, because the order in which poses are drawn isn't fixed. Three pictures use up the
    // three system poses, each once.
    expect(drawn.toSorted()).toEqual(['template:t1', 'template:t2', 'template:t3']);
    // One more than there are poses. The run is refused as a whole instead of repeating a pose.
    work.changeCount(4);
    await work.submitPoseChange();
    expect(work.shown().notice?.text).toMatch('系统姿势可用素材只有 3 张，不足 4 张');

    const { templates } = page.answers;
    // Changes the count while the poses are read for the draw. That ends the run before anything
    // is sent, so the number of sent poses stays at the three of the first press.
    page.answers.templates = () => {
      work.changeCount(1);
      return templates();
    };
    await work.submitPoseChange();
    expect([work.shown().notice?.text, page.sent.poses.length]).toEqual(['页面或参数已变化，尚未提交生成', 3]);
  });

  it.each([
    [402, '服务拒绝了请求', 'failed'],
    [422, '服务拒绝了请求', 'failed'],
  ])('that the service refuses with %i says why, and can be ordered again', async (status, error, shown) => {
    const work = await open();
    work.changeCustomerImages([photo()]);
    await choose(work, 't1');
    page.answers.refuse = () => {
      throw refusal(status);
    };
    await work.submitPoseChange();
    expect(cards(work)).toMatchObject([{ status: shown, error }]);
    // An empty message means that the button is free: a refused order doesn't block the same one
    // from being sent again.
    expect(work.blockingMessage()).toBe('');
  });
});

it.each(['text', 'image'] as const)(
  'a run by %s that is refused while another page shows says so afterwards',
  async (mode) => {
    const work = await open();
    work.selectMode(mode);
    work.loadMode();
    await settled();
    work.changeCustomerImages([photo()]);
    if (mode === 'text') work.changeTextPrompt('叉腰');
    else await choose(work, 't1');
    page.answers.refuse = () => {
      // The page is left at the very moment of the refusal, so the reason can't be shown until
      // `show`.
      work.hide();
      throw refusal(402);
    };
    await work.submitPoseChange();
    await work.show();
    expect([cards(work), work.shown().notice?.text]).toEqual([[], '服务拒绝了请求']);
  },
);

describe('while another page shows', () => {
  // Each entry holds a name, the number of pictures and the way to order them. The folder gives
  // four: two photos, each with two poses.
  const orders: [name: string, pictures: number, order: (work: Work) => Promise<void>][] = [
    ['one picture by words', 1, (work) => orderByWords(work)],
    ['two pictures by words', 2, (work) => orderByWords(work, 2)],
    ['two poses', 2, (work) => orderPoses(work)],
    ['a folder', 4, (work) => orderFolder(work)],
  ];
  async function orderByWords(work: Work, count = 1) {
    await writeWords(work);
    work.changeCount(count);
    await work.submitPoseChange();
  }
  async function orderPoses(work: Work) {
    work.changeCustomerImages([photo()]);
    await choose(work, 't1', 't2');
    await work.submitPoseChange();
  }
  async function orderFolder(work: Work) {
    work.setFolderMode(true);
    await work.readModelFolder(folder('模特', 'a.png', 'b.png'));
    await choose(work, 't1', 't2');
    await work.submitPoseChange();
  }

  // Runs every order both ways, once in the same workspace and once after a restart, which makes
  // eight cases. `when` comes first only to fit the order of the test's parameters.
  const cases = orders.flatMap((order) => ['saved', 'saved after a restart'].map((when) => [when, ...order] as const));
  it.each(cases)('what has left is %s: %s', async (when, _, pictures, order) => {
    const work = await open();
    page.answers.status = 'processing';
    const replies: (() => void)[] = [];
    page.answers.reply = () => new Promise((go) => replies.push(go));
    const run = order(work);
    // All requests of the run are out by now, and none has a reply.
    await expect.poll(() => replies).toHaveLength(pictures);
    // The page is left before the replies come, so the run ends unseen.
    work.hide();
    for (const reply of replies) reply();
    await run;
    await later();
    // The tasks were taken but are still in progress, so there is nothing to save yet.
    expect(await savedNames(work)).toEqual([]);

    // Watched from here on, to show that a hidden page follows its tasks without reading the
    // models.
    const asked = vi.spyOn(page.api, 'getPoseCapabilities');
    // After a restart the workspace starts hidden and has only the stored records to go by.
    const hidden = when === 'saved' ? work : await open(false);
    page.answers.status = 'completed';
    await later();
    expect(await savedNames(hidden)).toHaveLength(pictures);
    // Nothing was ordered a second time on the way.
    expect([page.sent.poses.length, asked.mock.calls]).toEqual([pictures, []]);

    // Now there is nothing left to ask about.
    const questions = vi.spyOn(page.api, 'queryPoseTask');
    await open(false);
    await later();
    expect(questions).not.toHaveBeenCalled();
  });

  it('no picture of the seller is confirmed as a pose, which costs points', async () => {
    const work = await open();
    const { preparePoseMannequin } = page.api;
    page.api.preparePoseMannequin = (body) => {
      // The page is left before the preparation is even asked for, so the picture gets ready while
      // another page shows.
      work.hide();
      return preparePoseMannequin(body);
    };
    await work.uploadPoseReferences([new File(['pose'], 'walk.png', { type: 'image/png' })]);
    expect([page.sent.confirmations, work.shown().notice]).toEqual([[], undefined]);
    await work.show();
    // Called directly instead of waiting for its next round. Back on the page, the confirmation
    // held back before goes out once and the pose joins the ready ones.
    await work.recoverPosePreparations();
    expect(page.sent.confirmations).toHaveLength(1);
    expect(work.shown().readyPoses).toMatchObject([{ receiptId: 'pm_asset-walk.png' }]);
  });

  it('points that the service gives back for a picture that failed show at once', async () => {
    const announced = vi.fn();
    // There is no browser window here, so one is put in place that only notes the type of each
    // event sent to it.
    vi.stubGlobal('window', { dispatchEvent: ({ type }: Event) => announced(type) });
    const work = await open();
    page.answers.status = 'processing';
    await orderPoses(work);
    work.hide();
    page.answers.status = 'timeout_refunded';
    expect(announced).not.toHaveBeenCalled();
    await later();
    // A second round after the refund. Two pictures make two events, and asking again must not add
    // to them.
    await later();
    expect(announced.mock.calls).toEqual([[quotaChangedEventName], [quotaChangedEventName]]);
    // A new start meets the same finished tasks and must not announce their points again.
    await open(false);
    expect(announced).toHaveBeenCalledTimes(2);
    vi.unstubAllGlobals();
  });
});

// Each row gives the reason why the file can't be read, the notice expected and the number of
// orders after two presses.
it.each([
  ['moved is ordered again', 'NotFoundError', undefined, 2],
  ['changed is not', 'NotReadableError', '文件已被移动或修改，请重新选择：a.png', 1],
])('a photo that the service has and that was %s', async (_what, reason, said, orders) => {
  const work = await open();
  const model = photo();
  work.changeCustomerImages([model]);
  await choose(work, 't1');
  await work.submitPoseChange();
  await settled();
  // Changes the same file object that was uploaded before, so the program meets a photo it knows
  // whose content can no longer be read.
  Object.assign(model.file, movedFile(model.file.name, '', reason));
  await work.submitPoseChange();
  // A photo that only moved is ordered from the copy uploaded earlier. One whose content may have
  // changed is refused, since that copy might not match it. Either way `a.png` is uploaded once.
  expect([work.shown().notice?.text, page.sent.poses.length, page.sent.photos]).toEqual([said, orders, ['a.png']]);
});

it('a picture that can not be opened is named, and nothing is uploaded or paid for it', async () => {
  const work = await open();
  work.changeCustomerImages([photo(broken)]);
  await choose(work, 't1');
  await work.submitPoseChange();
  expect(work.shown().notice?.text).toBe('图片无法读取：坏图.jpg');
  // As a pose the same picture is named together with its place among the files brought.
  await work.uploadPoseReferences([photo(broken).file]);
  expect(work.shown().notice?.text).toBe('第 1 张处理失败：图片无法读取：坏图.jpg');
  expect([page.sent.photos, page.sent.poses, page.sent.confirmations]).toEqual([[], [], []]);

  work.setFolderMode(true);
  await work.readModelFolder(folder('模特', 'a.png', broken));
  await work.submitPoseChange();
  // In a folder the unreadable photo fails alone, and the other one is still uploaded and ordered.
  expect(cards(work)).toMatchObject([{ status: 'accepted' }, { status: 'failed', error: '图片无法读取：坏图.jpg' }]);
  expect([page.sent.photos, page.sent.poses.length]).toEqual([['a.png'], 1]);
});

describe('a finished task', () => {
  async function order() {
    const work = await open();
    work.changeCustomerImages([photo()]);
    await choose(work, 't1');
    await work.submitPoseChange();
    await settled();
    return work;
  }

  it('that was saved by hand is not saved again at the next start', async () => {
    const work = await order();
    // Makes the automatic saving fail once, so that a press by the seller is needed.
    page.host.saveGeneratedImages.mockRejectedValueOnce(new Error('目录没有写入权限'));
    await savedNames(work);
    const [card] = cards(work);
    expect(card?.saved).toMatchObject({ tone: 'danger' });
    await work.saveTaskItemResults(card?.clientRequestId ?? '');
    expect(cards(work)[0]?.saved).toEqual({ text: '已保存 1 张图片', tone: 'info' });
    const again = await open();
    expect(cards(again)).toMatchObject([{ task: { status: 'completed' } }]);
    // The two calls are the failed one and the press. A third would mean that the restart saved
    // the picture again.
    expect(await savedNames(again)).toHaveLength(2);
  });

  it('is saved into another folder at a press when its own has gone', async () => {
    const work = await order();
    // Plays a seller who picks this folder when asked, and hides the helper of the same name that
    // picks poses.
    const choose = sellerWhoChooses('E:\\new');
    const save = page.host.saveGeneratedImages.getMockImplementation();
    // Only the new folder can be written. Elsewhere the host doesn't throw but reports a result
    // that failed at the stage `directory`, which tells a missing folder from other faults.
    page.host.saveGeneratedImages.mockImplementation(async (request) => {
      if (request.outputDir === 'E:\\new' && save) return save(request);
      const results = [{ index: 0, ok: false, path: '', error: noFolder, stage: 'directory' as const }];
      return { savedPaths: [''], results, failures: [noFolder], savedCount: 0, expectedCount: 1 };
    });
    await savedNames(work);
    // The automatic saving must not open a dialog by itself; only the press below may do so.
    expect(choose).not.toHaveBeenCalled();
    await work.saveTaskItemResults(cards(work)[0]?.clientRequestId ?? '');
    expect(choose).toHaveBeenCalledOnce();
    expect(cards(work)[0]?.saved).toEqual({ text: '已保存 1 张图片', tone: 'info' });
    vi.unstubAllGlobals();
  });

  /** Until then nothing can be written below D:. */
  function withoutDrive(): () => void {
    // Kept for the requests that are let through: those outside D:, and all of them once the drive
    // is back.
    const write = page.host.saveGeneratedImages.getMockImplementation();
    let isBack = false;
    page.host.saveGeneratedImages.mockImplementation(async (request) => {
      if (!write || (!isBack && request.outputDir?.startsWith('D:'))) throw new Error('目录没有写入权限');
      return write(request);
    });
    // The caller brings the drive back with this. A test that moves to another folder instead has
    // no need to call it.
    return () => {
      isBack = true;
    };
  }

  it('that could not be saved says so only until it has come, also while another page shows', async () => {
    withoutDrive();
    const work = await open();
    await writeWords(work);
    await work.submitPoseChange();
    await savedNames(work);
    expect(work.shown().notice?.text).toMatch('目录没有写入权限');
    work.hide();
    // The new folder isn't on D:, so the saving goes through although the page is hidden, and the
    // notice has lost its cause.
    page.page.outputDir = 'E:\\新';
    await savedNames(work);
    expect(work.shown().notice).toBeUndefined();
  });

  it('is not saved by itself while the seller does so, nor shown as unsaved afterwards wherever it is open', async () => {
    const bringBack = withoutDrive();
    const work = await order();
    const [card] = cards(work);
    // Opens the same task from the history as well. It now stands in two places, its card and the
    // current task, and both have to agree in the end.
    await work.selectHistoryTask(card?.mainTaskId ?? '');
    await savedNames(work);
    expect(work.shown().notice?.text).toMatch('目录没有写入权限');

    bringBack();
    // Forgets the failed attempts, so that only the writes from here on are counted.
    page.host.saveGeneratedImages.mockClear();
    // Not awaited: the automatic saving below starts while this press is still at work, and finds
    // a folder that it could write to.
    const press = work.saveTaskItemResults(card?.clientRequestId ?? '');
    page.page.outputDir = 'E:\\新';
    work.saveFinishedTasks();
    await press;
    await settled();
    expect(page.host.saveGeneratedImages).toHaveBeenCalledOnce();
    const saved = { text: '已保存 1 张图片', tone: 'info' };
    // The card and the notice of the current task tell the same, with no trace of the earlier
    // failure.
    expect([cards(work)[0]?.saved, work.shown().notice]).toEqual([saved, saved]);
  });

  it.each([
    ['sooner', false],
    ['later', true],
  ])('that the seller saves while the program does so, and %s, becomes one file', async (_when, isSlow) => {
    const work = await order();
    const press = () => work.saveTaskItemResults(cards(work)[0]?.clientRequestId ?? '');
    const { saveGeneratedImages } = page.host;
    const write = saveGeneratedImages.getMockImplementation();
    let pressed: Promise<void> | undefined;
    // The seller presses from within the program's own write, which makes the two overlap for
    // certain.
    saveGeneratedImages.mockImplementationOnce(async (request) => {
      const { queryPoseTask } = page.api;
      page.api.queryPoseTask = async (...task) => {
        // Delays the question that the press asks about its task, so that the program's write
        // comes first.
        if (isSlow) await settled();
        return queryPoseTask(...task);
      };
      pressed = press();
      // In the other case the press runs to its end before the program's write goes on.
      if (!isSlow) await pressed;
      return (write ?? saveGeneratedImages)(request);
    });
    await savedNames(work);
    await pressed;
    // Now he wants a copy.
    await press();
    // The two overlapping requests carry `onlyOnce`, which tells the host that they mean one and
    // the same file. The press made after both have ended lacks it and so yields a copy.
    const files = saveGeneratedImages.mock.calls.map(([{ baseName, onlyOnce }]) => [baseName, onlyOnce]);
    const name = 'pose_studio_v2_1';
    expect(files).toEqual([
      [name, true],
      [name, true],
      [name, undefined],
    ]);
  });

  it('keeps its mark for as long as it shows, however many others there are', async () => {
    await savedNames(await order());
    const mark = (taskId: string) => `pose:auto-saved:actor-7:${taskId}`;
    // Far more marks than a limit on their number would keep, all of tasks that no longer show.
    for (let number = 0; number < 5000; number += 1) page.storage.texts.set(mark(`old-${number}`), '1');
    const records = page.storage.getItem('pose:pending:actor-7') ?? '';
    // Cuts off the first character, which leaves the records unreadable.
    page.storage.texts.set('pose:pending:actor-7', records.slice(1));
    await open();
    // Without readable records the program can't know which tasks still show, so it throws no mark
    // away. Losing one that is needed would save its picture again.
    expect(page.storage.getItem(mark('old-1'))).toBe('1');

    page.storage.texts.set('pose:pending:actor-7', records);
    // The one name is that of the first save, so the mark has held through both starts.
    expect(await savedNames(await open())).toHaveLength(1);
    // With the records readable again, only the mark of the task that still shows remains.
    expect([...page.storage.texts.keys()].filter((key) => key.startsWith(mark('')))).toEqual([mark('v2_1')]);
  });
});

it('one press for more of the history reads on until something comes', async () => {
  // Of all pages only those at the cursors 0 and 3 hold an item; every page names the next cursor,
  // so the list never ends.
  page.api.listPoseTasks = async (cursor = '0') => ({
    items: ['0', '3'].includes(cursor) ? [{ mainTaskId: cursor }] : [],
    nextCursor: String(Number(cursor) + 1),
  });
  const work = await open();
  await work.loadMoreHistory();
  // Opening brought the item of page 0. The press reads the empty pages 1 and 2, gets an item from
  // page 3 and stops there with the cursor 4.
  expect([work.shown().historyItems.length, work.shown().historyCursor]).toEqual([2, '4']);
  await work.loadMoreHistory();
  // Nothing more comes, so this press gives up after ten empty pages, 4 to 13, and leaves the
  // cursor at 14 for the next one.
  expect([work.shown().historyItems.length, work.shown().historyCursor]).toEqual([2, '14']);
});

describe('the library', () => {
  it('keeps what is chosen while its poses load anew, also when they fail to', async () => {
    const work = await open();
    work.changeCustomerImages([photo()]);
    await choose(work, 't1');
    page.answers.templates = () => Promise.reject(lostReply());
    work.loadMode();
    await settled();
    expect(work.blockingMessage()).toBe('');
    work.openPoseLibrary();
    // Closes without confirming, which must leave the earlier choice as it was even though the
    // poses couldn't be read.
    work.closePoseLibrary(false);
    expect(work.blockingMessage()).toBe('');
  });

  it('refuses a pose that is no longer there', async () => {
    const work = await open();
    await choose(work, 't1', 't2');
    const rest = (await page.answers.templates()).items.slice(1);
    page.answers.templates = async () => ({ items: rest });
    // Picks nothing new but confirms `t1` once more, which the service no longer lists.
    await choose(work);
    expect(work.shown().notice?.text).toBe('所选姿势已下线，请从姿势库重新选择');
    // The library stays open, so that the seller can choose another pose at once.
    expect(work.shown().libraryOpen).toBe(true);
  });

  it('has no room for an eleventh pose', async () => {
    const [one] = (await page.answers.templates()).items;
    const many = Array.from({ length: 11 }, (_, index) => ({ ...one, templateId: `t${index}` }));
    page.answers.templates = async () => ({ items: many });
    const work = await open();
    await choose(work, ...many.map(({ templateId }) => templateId));
    expect(work.shown().confirmedSelection).toHaveLength(10);
  });
});

describe('a folder', () => {
  const photos = folder('模特', 'a.png', 'b.png');
  const more = folder('模特', 'a.png', 'b.png', 'c.png', 'd.png');
  async function begin(work: Work, files = photos) {
    work.setFolderMode(true);
    await work.readModelFolder(files);
    // Poses are chosen only while none is selected and nothing has been sent. So a test can call
    // `begin` again to go on with a batch or to start the next one with the same poses.
    if (work.shown().confirmedSelection.length + page.sent.poses.length === 0) await choose(work, 't1', 't2');
    await work.submitPoseChange();
    await settled();
  }
  // Reads the batch straight from the page store, past the workspace. It is null when no batch is
  // stored.
  const stored = () => JSON.parse(page.storage.getItem('pose:folder-batch:actor-7') ?? 'null') as PoseFolderBatch;

  it('goes on where it was cut short, and uploads each photo once', async () => {
    const work = await open();
    page.answers.refuse = () => {
      // Puts the page out of sight as soon as the second order has arrived, which cuts the batch
      // short.
      if (page.sent.poses.length === 2) page.page.active = false;
    };
    await begin(work, more);
    page.answers.refuse = () => undefined;
    page.page.active = true;
    expect(page.sent.poses).toHaveLength(2);

    const again = await open();
    // As many photos as before, but `e.png` in the place of `d.png`: the names have to match, not
    // just their number.
    await again.readModelFolder(folder('模特', 'a.png', 'b.png', 'c.png', 'e.png'));
    expect(again.shown().notice?.text).toBe('文件夹内容与上次批次不一致，请选择原始文件夹');
    await again.readModelFolder(more);
    // Four photos with two poses make eight jobs; two of them have left, so six are still to be
    // ordered.
    expect(again.pictures().things).toHaveLength(6);
    await begin(again, more);
    // The set shows that the eight orders all differ, and the length below that none was sent
    // twice.
    expect(new Set(page.sent.poses).size).toBe(8);
    expect(page.sent.poses).toHaveLength(8);
    expect(page.sent.photos.toSorted()).toEqual(['a.png', 'b.png', 'c.png', 'd.png']);
    expect(again.shown().notice?.text).toBe('文件夹任务已提交。');
    await later();
    expect(await savedNames(again)).toHaveLength(8);
  });

  it('says which of its pictures it leaves out, and nothing of its other files', async () => {
    const work = await open();
    // The path and the size are set by hand, so a photo of 43 MiB needs no such content.
    const found = (path: string, type: string, size = 1) =>
      Object.defineProperties(new File(['x'], path.replace(/.*\//, ''), { type }), {
        webkitRelativePath: { value: `模特/${path}` },
        size: { value: size },
      });
    await work.readModelFolder([
      ...photos,
      found('网图.jfif', ''),
      found('详情.webp', 'image/webp'),
      found('手机.HEIC', ''),
      found('原片.png', 'image/png', 43 * 1024 ** 2),
      found('空.png', 'image/png', 0),
      found('Thumbs.db', ''),
      found('已修/详情.webp', 'image/webp'),
    ]);
    const { folderPhotos, folderLeftOut, notice } = work.shown();
    // The `.jfif` file came without a type and gets `image/jpeg` by its name.
    expect(folderPhotos.map(({ name, type }) => `${name} ${type}`)).toEqual([
      'a.png image/png',
      'b.png image/png',
      '网图.jfif image/jpeg',
    ]);
    expect(folderLeftOut).toBe(
      '格式不支持，已略过 2 个文件；文件为空，已略过 1 个文件；单张超过 20 MiB，已略过 1 个文件',
    );
    // What was left out stands beside the folder and doesn't need a notice as well.
    expect(notice).toBeUndefined();
  });

  it('names a photo that was moved while the others were read', async () => {
    const work = await open();
    const moved = Object.assign(movedFile('b.png', 'image/png'), { webkitRelativePath: '模特/b.png' });
    await work.readModelFolder([...photos.slice(0, 1), moved]);
    expect(work.shown().notice?.text).toBe('文件已被移动或修改，请重新选择：b.png');
  });

  it('keeps its settings until the next one has begun, and those of a single photo stay beside them', async () => {
    const work = await open();
    work.changeOption(1);
    await begin(work);
    const sizes: string[] = [];
    // Switches between the folder and the single photo, and notes the size that shows there.
    const look = (folderMode: boolean) => {
      work.setFolderMode(folderMode);
      sizes.push(shownChoice(work.shown()).sizeTier);
    };
    look(false);
    work.changeOption(0);
    look(true);
    look(false);
    look(true);
    await work.startNewFolderBatch();
    look(true);
    // The single photo begins with 4K; after it changes to 1K the folder still shows 4K, the photo
    // 1K, and the folder 4K again. A new batch takes over the 4K of the last one.
    expect(sizes).toEqual(['4K', '4K', '1K', '4K', '4K']);
  });

  it('of a size that the service no longer has says so, and the next one begins with what there is', async () => {
    const work = await open();
    work.changeOption(1);
    // Every job is refused, so the batch stays unfinished and holds on to its 4K.
    page.answers.refuse = () => {
      throw refusal(403);
    };
    await begin(work);
    const { getPoseCapabilities } = page.api;
    page.api.getPoseCapabilities = async (mode) => {
      const { models, ...rest } = await getPoseCapabilities(mode);
      // Leaves only the first size, 1K, which the stored batch can't use.
      return { ...rest, models: models.map((model) => ({ ...model, options: model.options.slice(0, 1) })) };
    };
    work.loadMode();
    await settled();
    expect(work.blockingMessage()).toBe('当前模型不支持所选参数组合');
    await work.startNewFolderBatch();
    await work.readModelFolder(photos);
    await choose(work, 't3');
    // The new batch isn't bound to the old size and falls back to the one that is left.
    expect([work.blockingMessage(), shownChoice(work.shown()).sizeTier]).toEqual(['', '1K']);
  });

  it('that was hidden while its photos were uploaded waits for the next press', async () => {
    const work = await open();
    const upload = page.api.uploadPoseAsset;
    page.api.uploadPoseAsset = async (...picture) => {
      // Lets the work around the uploads get under way before the page goes out of sight.
      await settled();
      page.page.active = false;
      return upload(...picture);
    };
    await begin(work);
    page.page.active = true;
    expect(work.shown().notice?.text).toBe('页面或参数已变化，尚未提交生成');
    // Read by a new workspace, so the jobs come from the store: all four still wait, although
    // their photos may be uploaded already.
    expect(statuses(await open())).toEqual(['queued', 'queued', 'queued', 'queued']);
    expect(page.sent.poses).toEqual([]);
  });

  it("that was given up after a new sign-in doesn't come back with the uploads of the earlier one", async () => {
    const work = await open();
    const upload = page.api.uploadPoseAsset;
    const uploads: (() => void)[] = [];
    // Each upload waits until the test lets it go, which allows it to end long after its
    // workspace.
    page.api.uploadPoseAsset = async (...picture) => {
      await new Promise<void>((go) => uploads.push(go));
      return upload(...picture);
    };
    const run = begin(work);
    await expect.poll(() => uploads).toHaveLength(2);
    // Ends the earlier workspace while both of its uploads are still on their way.
    work.end();
    page.api.uploadPoseAsset = upload;
    const again = await open();
    await again.startNewFolderBatch();
    // One late upload ends before the new batch begins, the other only after it, so each has its
    // chance to write the old batch back.
    uploads[0]?.();
    await settled();
    await begin(again, more);
    expect(page.sent.poses).toHaveLength(8);
    uploads[1]?.();
    await run;
    // The new batch has four photos with two poses, eight jobs. Had a late upload stored its own
    // batch, there would be the four jobs of the old one.
    expect(stored().jobs.map(({ status }) => status)).toEqual(Array(8).fill('accepted'));
  });

  it('is done once the job whose reply was lost is found, also after a restart', async () => {
    const work = await open();
    // Only the reply to the fourth and last order is lost.
    page.answers.reply = () => (page.sent.poses.length === 4 ? Promise.reject(lostReply()) : Promise.resolve());
    await begin(work);
    expect(work.shown().notice?.text).toBe('部分任务正在恢复连接');
    await later();
    const done = '本批已提交；如需处理其他文件夹请新建批次';
    expect([work.shown().notice, work.blockingMessage()]).toEqual([undefined, done]);
    // A new workspace reads the same from the store, so the found job was written there.
    expect((await open()).blockingMessage()).toBe(done);
  });

  it('that ended with the program right after its last job was sent is done, too', async () => {
    const work = await open();
    // The reply to the last order never comes, as if the program had ended while it waited.
    page.answers.reply = () => (page.sent.poses.length === 4 ? new Promise(() => undefined) : Promise.resolve());
    // Can't be awaited, because the run hangs on that last reply.
    void begin(work);
    await expect.poll(() => page.sent.poses).toHaveLength(4);
    work.hide();
    const again = await open();
    await later();
    expect(again.blockingMessage()).toBe('本批已提交；如需处理其他文件夹请新建批次');
  });

  it('shows a job as taken once its record says so, whatever fails then', async () => {
    const work = await open();
    await begin(work);
    const plan = stored();
    // Takes the jobs back to an unknown outcome and drops their task ids, as if the program had
    // ended before it wrote them to the batch. The records of the tasks themselves stay intact.
    const jobs = plan.jobs.map(({ mainTaskId: _, ...job }) => ({ ...job, status: 'submit_unknown' }));
    page.storage.setItem('pose:folder-batch:actor-7', JSON.stringify({ ...plan, jobs }));
    // With this look-up out of reach, only those records can tell that the jobs were taken.
    page.api.findPoseTaskByRequest = () => Promise.reject(lostReply());
    const again = await open();
    await begin(again);
    expect(stored().jobs.map(({ status }) => status)).toEqual(['accepted', 'accepted', 'accepted', 'accepted']);
    // Still the four orders of the first run, so nothing was paid for again.
    expect(page.sent.poses).toHaveLength(4);
  });

  it('is not paid for again when its list is damaged, until the seller begins anew', async () => {
    // A list that breaks off in the middle. What was ordered can't be read from it, so a press
    // must not order anything.
    page.storage.setItem('pose:folder-batch:actor-7', '{"jobs":');
    const work = await open();
    await begin(work);
    expect(work.blockingMessage()).toBe('本地任务记录读取失败，请联系客服');
    expect(page.sent.poses).toEqual([]);
    // Giving the damaged batch up is the seller's own decision, and only then may orders leave.
    await work.startNewFolderBatch();
    await begin(work);
    expect(page.sent.poses).toHaveLength(4);
  });

  it('that is too large for the page store is refused before anything leaves', async () => {
    const work = await open();
    // Too little room for this batch. It has to be stored before the first upload, or a restart
    // couldn't tell what was already paid for.
    page.storage.room = 3000;
    await begin(work);
    expect(work.shown().notice?.text).toBe('图片或姿势过多，请分批处理');
    expect([page.sent.poses, page.sent.photos]).toEqual([[], []]);
  });

  it('has its paid pictures saved also when the page store fills up on the way', async () => {
    const work = await open();
    page.answers.reply = async () => {
      await settled();
      // The batch itself could be stored, but from the first replies on nothing more fits. The
      // orders that have left must be followed without the store's help.
      page.storage.room = 0;
    };
    await begin(work);
    await later();
    expect(page.sent.poses).toHaveLength(4);
    expect(await savedNames(work)).toHaveLength(4);
  });

  it('with a lost request can be given up, and what has left is still looked up', async () => {
    const work = await open();
    page.answers.refuse = () => {
      // The first order gets no reply and the others are refused, so just one job may have become
      // a task.
      throw page.sent.poses.length === 1 ? lostReply() : refusal(422);
    };
    await begin(work);
    expect(statuses(work)).toEqual(['submit_unknown', 'failed', 'failed', 'failed']);
    await work.startNewFolderBatch();
    // The batch and its failed cards are gone. The unknown one stays, because the service may be
    // at work on it and its picture would be paid for.
    expect([statuses(work), stored()]).toEqual([['submit_unknown'], null]);
  });

  it('counts all but the picture that has failed, also after a restart', async () => {
    const work = await open();
    // Of the four tasks only the third fails.
    page.answers.statuses.set('v2_3', 'failed');
    await begin(work);
    await later();
    expect(ownCount(work)).toBe(0);
    await work.startNewFolderBatch();
    await work.readModelFolder(photos);
    // The same photos and poses in a new batch: three of the four pictures are there already.
    expect(ownCount(work)).toBe(3);
    await savedNames(work);
    const again = await open();
    again.setFolderMode(true);
    await again.readModelFolder(photos);
    await choose(again, 't1', 't2');
    expect(ownCount(again)).toBe(3);

    // The failed one alone is paid for once more.
    again.setFolderMode(false);
    // The photo of the failed job, `b.png`, now as a single one. It is the same file, so a picture
    // that exists would be recognised here as well.
    again.changeCustomerImages([Object.assign(photo('b.png'), { file: photos[1] })]);
    await choose(again, 't2');
    expect([ownCount(again), again.blockingMessage()]).toEqual([0, '']);
  });

  it('gives a job that was refused free again', async () => {
    const work = await open();
    page.answers.reply = async () => undefined;
    page.answers.refuse = () => {
      throw refusal(403);
    };
    await begin(work);
    expect(stored().jobs.map(({ status }) => status)).toEqual(['failed', 'failed', 'failed', 'failed']);
    expect(work.shown().notice?.text).toBe('部分任务未提交');
    page.answers.refuse = () => undefined;
    // Sends the same batch again, with the poses still chosen; the jobs marked as failed are free
    // to be ordered.
    await begin(work);
    expect(stored().jobs.every(({ status }) => status === 'accepted')).toBe(true);
  });
});

describe("a pose of the seller's own", () => {
  const picture = () => new File(['pose'], 'walk.png', { type: 'image/png' });
  const recover = async (work: Work) => {
    // Starts the regular look-up of preparations and returns the function that stops it.
    const stop = work.followPreparations();
    // A real wait of 600 ms, since `setTimeout` isn't faked here.
    await new Promise((done) => setTimeout(done, 600));
    stop();
    await settled();
  };

  it('is chosen as soon as it is ready', async () => {
    const work = await open();
    work.openPoseLibrary();
    await settled();
    // Some computers know no type for it.
    await work.uploadPoseReferences([new File(['pose'], 'walk.jfif')]);
    // Chosen in the draft, as the library is open. The key is the receipt's id behind `receipt:`.
    expect(work.shown().draftSelection).toEqual(['receipt:pm_asset-walk.jfif']);
    expect(work.shown().preparations).toEqual([]);
  });

  it('whose confirmation has no reply is looked up, and paid for once', async () => {
    const work = await open();
    // The confirmation arrives and only its reply is lost.
    page.answers.confirm = () => Promise.reject(lostReply());
    await work.uploadPoseReferences([picture()]);
    expect(work.shown().notice?.text).toBe('第 1 张正在恢复连接');
    const again = await open();
    await recover(again);
    expect(again.shown().readyPoses).toMatchObject([{ receiptId: 'pm_asset-walk.png' }]);
    // The restart found the receipt by looking it up. A second entry would mean that the pose was
    // paid for twice.
    expect(page.sent.confirmations).toHaveLength(1);
  });

  // Each row pairs a refusal with one of the two ways in which the seller can confirm afterwards.
  it.each([
    [402, (work: Work) => work.confirmPreparedPose()],
    [403, (work: Work) => work.resumeUploadedPose('asset-walk.png')],
  ])('whose confirmation is refused with %i waits for the seller', async (status, press) => {
    const work = await open();
    page.answers.refuseConfirmation = () => {
      throw refusal(status);
    };
    await work.uploadPoseReferences([picture()]);
    // The look-up must leave the picture alone now: its record has `autoConfirm` off, so it waits
    // for a press.
    await recover(work);
    expect(work.shown().preparations).toMatchObject([{ phase: 'prepared', autoConfirm: false }]);
    page.answers.refuseConfirmation = () => undefined;
    await press(work);
    expect(work.shown().notice?.text).toBe('姿势已经就绪');
    // The refused one and that of the press. A third would come from a look-up that had confirmed
    // by itself.
    expect(page.sent.confirmations).toHaveLength(2);
  });

  it('whose preparation was lost is begun anew at the next press', async () => {
    const work = await open();
    const { preparePoseMannequin } = page.api;
    // The request for a preparation fails, so the record is left in the phase `preparing` and
    // there is nothing to confirm yet.
    page.api.preparePoseMannequin = () => Promise.reject(lostReply());
    await work.uploadPoseReferences([picture()]);
    expect(work.shown().preparations).toMatchObject([{ phase: 'preparing' }]);
    page.api.preparePoseMannequin = preparePoseMannequin;
    // One press does it all: it prepares the picture anew and confirms it once.
    await work.resumeUploadedPose('asset-walk.png');
    expect([work.shown().notice?.text, work.shown().preparations]).toEqual(['姿势已经就绪', []]);
    expect(page.sent.confirmations).toHaveLength(1);
  });

  it('that is deleted leaves nothing to confirm', async () => {
    const work = await open();
    // The refusal leaves a prepared record behind, which the deletion has to remove together with
    // the picture.
    page.answers.refuseConfirmation = () => {
      throw refusal(402);
    };
    await work.uploadPoseReferences([picture()]);
    expect(work.shown().preparations).toHaveLength(1);
    await work.deleteUploadedPose('asset-walk.png');
    expect(work.shown().preparations).toEqual([]);
  });
});
