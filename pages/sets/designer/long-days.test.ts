/*
 * Checks that the designer keeps showing the right pictures when the stored tasks behind them
 * change, through much other work, days of rest or a restart. Each test gets a filled page from
 * order, sets patterns in trouble to make the service slow, failing or out of reach, and acts
 * through press, which lets a minute go by. The results are then read from the designer's store:
 * rows and pictures for its images, said and messagesOf for its words. The patterns are looked up
 * at each request, so changing them between two presses changes how the service answers.
 */
import { expect, test } from 'vitest';
import { transportError } from '../../core/base/request-errors.ts';
import { taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { regenerationBlocker } from './button-rules.ts';
import { designerPage, fill } from './designer.fixture.ts';
import type { DesignerWork } from './designer-work.ts';

/**
 * The request is marked as never having left. Images that end this way are the ones that
 * sendUnsent is expected to send later.
 */
const noConnection = transportError('network_error', { neverLeft: true });

/** The page with all that a set needs. */
async function order(model = 'image_gpt_2_5', count = 4) {
  // Both kinds of models are covered: each trouble is built into the answers of the newer road and
  // of the older one, and what no pattern matches goes on to the answers of the fixture.
  const page = designerPage();
  /** Images whose ids end so: the service takes long, fails, or can't be reached. */
  const trouble = { slow: /^$/, failed: /^$/, unsent: /^$/ };
  const { answers } = page;
  // Taken out before they are replaced below, since the new answers call them and would otherwise
  // call themselves.
  const { submit, submitOlder, query, queryOlder } = answers;
  const reach = (id: string) => {
    if (trouble.unsent.test(id)) throw noConnection;
  };
  answers.submit = (id) => {
    reach(id);
    return submit(id);
  };
  answers.submitOlder = (body) => {
    reach(String(body.client_request_id));
    return submitOlder(body);
  };
  // Slow is tested before failed, so an id that matches both is still running until slow is reset
  // to a pattern that fits only an empty id.
  answers.query = (id) => {
    if (trouble.slow.test(id)) return taskReply(id, 'running');
    return trouble.failed.test(id) ? taskReply(id, 'failed') : query(id);
  };
  // The older road answers in words of its own, and its failure text 图片违规 is what the row shows
  // later.
  answers.queryOlder = (id) => {
    if (trouble.slow.test(id)) return { status: 'processing' };
    return trouble.failed.test(id) ? { status: 'failed', message: '图片违规' } : queryOlder(id);
  };
  const work = page.open();
  await page.pass(1);
  fill(work, { model, count });
  return { page, work, trouble };
}

/** A press, and a minute in which the service answers. Older models wait for it. */
async function press(page: ReturnType<typeof designerPage>, go: () => Promise<void>): Promise<void> {
  // Not awaited, so that the minute passes while the work is still under way.
  void go();
  await page.pass(60);
}

const said = ({ view }: DesignerWork) => view.getState().message;
/** By row: its picture, or why there is none. */
const rows = ({ view }: DesignerWork) =>
  Object.fromEntries(
    Object.entries(view.getState().slots).map(([index, { status, url, error }]) => [index, error ?? url ?? status]),
  );
/**
 * Unlike rows, this looks past errors. A picture whose remake failed keeps its address beside the
 * error: rows then gives the error, and this gives the old picture.
 */
const pictures = ({ view }: DesignerWork) =>
  Object.fromEntries(Object.entries(view.getState().slots).map(([index, { url }]) => [index, url]));

/** All that the page says from now on. */
function messagesOf({ view }: DesignerWork): string[] {
  // Starts with the next change of the store, not with the message shown now. Changes that leave
  // the message as it is add nothing, but a message that returns after another one is listed
  // again.
  const messages: string[] = [];
  view.subscribe(({ message }) => messages.at(-1) !== message && messages.push(message));
  return messages;
}
const anyPicture = expect.stringContaining('plrn-local:');

test.each([
  ['image_gpt', false],
  ['image_gpt', true],
  ['image_gpt_2_5', false],
  ['image_gpt_2_5', true],
])(
  'on a busy day a set of %s keeps its failed row while it is still being made, and shows its last image (after another row was made anew: %s)',
  async (model, isRemade) => {
    // Row 2 fails and row 3 goes on running, so the set is unfinished while other work comes in
    // between. Nothing may change by that.
    const { page, work, trouble } = await order(model);
    Object.assign(trouble, { failed: /-2$/, slow: /-3$/ });
    await press(page, work.startSetGeneration);
    if (isRemade) await press(page, () => work.regenerateSetImage(1));
    const before = rows(work);
    await page.workElsewhere();
    expect(rows(work)).toEqual(before);
    // The rows count from 0, so the second one is row 2. An empty blocker means that it can be
    // made anew although row 3 is still running.
    const [, failed] = work.view.getState().rows;
    expect(failed && regenerationBlocker(work.view.getState(), failed)).toBe('');

    trouble.slow = /^$/;
    await page.pass(60);
    expect(rows(work)).toEqual({ ...before, 3: anyPicture });
    expect(said(work)).toContain('1 张失败');
  },
);

test.each(['image_gpt', 'image_gpt_2_5'])(
  'whatever is made anew with %s, busy days and weekends change nothing of what the page shows',
  async (model) => {
    // Every seed gives a repeatable course of 11 random steps, since did starts with the seed and
    // the loop ends at 12 entries. A step either makes one row anew, with or without success, or
    // lets other work or days go by.
    for (let seed = 1; seed <= 20; seed += 1) {
      const random = numbersOf(seed);
      const oneOf = <Value>(...values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value;
      const { page, work, trouble } = await order(model);
      await press(page, work.startSetGeneration);
      const did: unknown[] = [seed];
      while (did.length < 12) {
        const before = pictures(work);
        const what = oneOf('made', 'made', 'failed', 'unsent', 'busy', 'nearly busy', 'weekend');
        const row = oneOf(1, 2, 3, 4);
        did.push([what, row]);
        if (what === 'busy') await page.workElsewhere();
        else if (what === 'nearly busy') await page.workElsewhere(oneOf(112, 114, 116, 118));
        else if (what === 'weekend') await page.rest(3);
        else {
          // Resets both troubles and then sets the one named by what, with a pattern that fits
          // every id. For 'made' this sets a key that no answer reads, so the service simply
          // works.
          Object.assign(trouble, { failed: /^$/, unsent: /^$/, [what]: /./ });
          await press(page, () => work.regenerateSetImage(row));
        }
        const isNew = what === 'made';
        // The steps stand on both sides only so that a failed comparison prints the seed and the
        // way to it.
        expect([did, pictures(work)]).toEqual([did, isNew ? { ...before, [row]: anyPicture } : before]);
        // anyPicture would accept the old picture too, so this also asks that the address is a new
        // one after 'made' and the same after all else.
        expect([did, pictures(work)[row] !== before[row]]).toEqual([did, isNew]);
      }
    }
  },
);

test('after a busy day the answer to 重新保存 stays with a set that speaks for its images', async () => {
  const { page, work, trouble } = await order('image_gpt');
  trouble.failed = /-2$/;
  await press(page, work.startSetGeneration);
  const { set } = page.set();
  // Dated an hour ahead, the set counts as newer than the other tasks and keeps its place, while
  // the tasks of its images drop out. The rows then have to come from the set alone.
  page.tasks.amendGenerationTask(set?.id ?? '', { updatedAt: new Date(Date.now() + 3_600_000).toISOString() });
  // The list has just room for the set itself.
  await page.workElsewhere(119);
  expect(page.set()).toMatchObject({ set: { id: set?.id }, images: [] });
  expect(rows(work)).toEqual({ 1: anyPicture, 2: '图片违规', 3: anyPicture, 4: anyPicture });

  // A text stands for a failed save and an empty one for success. The first try must show the
  // reason; the second, into another folder, must move the three pictures and leave the failed row
  // 2 without one.
  page.answers.save = () => '目录没有写入权限，请重新选择目录';
  await press(page, work.resaveShownSet);
  expect(said(work)).toContain('目录没有写入权限');
  page.answers.save = () => '';
  page.chooseFolder('E:\\new');
  await press(page, work.resaveShownSet);
  const inNewFolder = expect.stringContaining('E:\\new');
  expect(pictures(work)).toEqual({ 1: inNewFolder, 2: undefined, 3: inNewFolder, 4: inNewFolder });
});

test('what was made anew and could not be saved is saved from the page after the weekend, too', async () => {
  const { page, work } = await order();
  await press(page, work.startSetGeneration);
  // Saving fails only from here on, so the set itself is saved and just the remade row 2 is left
  // to be saved.
  page.answers.save = () => '目录没有写入权限，请重新选择目录';
  await press(page, () => work.regenerateSetImage(2));
  await page.rest(3);
  page.answers.save = () => '';
  await press(page, work.resaveShownSet);
  expect([rows(work)[2], said(work)]).toEqual([anyPicture, '全部生成完成']);
  // Now the list has neither the set nor its picture.
  await page.workElsewhere();
  expect([rows(work)[2], said(work)]).toEqual([anyPicture, '全部生成完成']);
});

test.each(['the page stays open', 'the program is started anew'])(
  'a row that is made anew after a weekend shows its new picture, also when %s afterwards',
  async (then) => {
    const { page, work, trouble } = await order();
    await press(page, work.startSetGeneration);
    trouble.unsent = /./;
    await press(page, () => work.regenerateSetImage(4));
    const before = rows(work);
    // The remake never left, and this text covers the picture that the row had before. Three days
    // later the same row is made anew with the connection back.
    expect(before[4]).toBe('服务器连接失败，请稍后重试');
    trouble.unsent = /^$/;
    await page.rest(3);
    await press(page, () => work.regenerateSetImage(4));
    expect(rows(work)).toEqual({ ...before, 4: anyPicture });
    if (then === 'the page stays open') return;
    const { 4: picture } = rows(work);
    // Leaving and opening again stands for the restart. The row must show the very same address,
    // not just some picture.
    page.leave(work);
    const later = page.open();
    expect(rows(later)[4]).toBe(picture);
  },
);

test.each([
  ['known', '2/4', ['1', '2', '3', '4']],
  ['forgotten', '0/2', ['2', '4']],
  ['forgotten, and row 1 made anew since', '2/4', ['1', '2', '3', '4']],
])(
  'what was left unsent of two rows comes back into them after a restart, with their set %s',
  async (what, count, shown) => {
    const { page, work, trouble } = await order();
    await press(page, work.startSetGeneration);
    trouble.unsent = /./;
    // Rows 2 and 4 are left unsent, while rows 1 and 3 keep their pictures. With the set known,
    // the count therefore starts at 2/4; with the set forgotten, only the two unsent rows come
    // back and it starts at 0/2.
    for (const row of [2, 4]) await press(page, () => work.regenerateSetImage(row));
    trouble.unsent = /^$/;
    if (what === 'known') page.leave(work);
    await page.rest(1.5);
    // Of the 2.5 days in all, 1.5 have gone by here. The remake of row 1 is thus only one day old
    // at the end, and the whole set is expected back with it.
    if (what.includes('since')) await press(page, () => work.regenerateSetImage(1));
    await page.rest(1);
    page.tasks.loadGenerationTasks();
    if (what !== 'known') page.leave(work);
    const later = page.open();
    await page.pass(1);
    const messages = messagesOf(later);
    await press(page, later.sendUnsent);
    expect(rows(later)).toEqual(Object.fromEntries(shown.map((row) => [row, anyPicture])));
    expect(messages).toContain(`生成中，已完成 ${count} 张`);
    expect(messages.at(-1)).toBe('全部生成完成');
  },
);

test.each([0, 3])('what a deleted set had left unsent is never sent (after %s days)', async (days) => {
  const { page, work, trouble } = await order();
  trouble.unsent = /./;
  await press(page, work.startSetGeneration);
  trouble.unsent = /^$/;
  const { currentSetId } = work.view.getState();
  await page.rest(days);
  // Only requests after this point count, as the fixture keeps those of earlier steps in the same
  // list.
  const before = page.sentNewer.length;
  work.deleteSetTask(currentSetId);
  await press(page, work.sendUnsent);
  expect(page.sentNewer.slice(before)).toEqual([]);
});

test('while images of a set wait to be sent, nobody says that they have failed', async () => {
  const { page, work, trouble } = await order();
  // Rows 3 and 4 never leave. Making row 1 anew must neither report them as failed nor call the
  // set finished, hence idle with no message until they are sent.
  trouble.unsent = /-[34]$/;
  await press(page, work.startSetGeneration);
  trouble.unsent = /^$/;
  await press(page, () => work.regenerateSetImage(1));
  const { status, message } = work.view.getState();
  expect([status, message]).toEqual(['idle', '']);
  await press(page, work.sendUnsent);
  expect(said(work)).toBe('全部生成完成');
});

test.each([false, true])(
  'after a weekend what was left is counted from the beginning, and what has failed counts as ended (after a restart: %s)',
  async (isRestarted) => {
    const { page, work, trouble } = await order('image_gpt_2_5', 12);
    // The first pattern fits the endings 2 to 12, so 11 images wait and only the first is sent,
    // which then fails.
    Object.assign(trouble, { unsent: /-([2-9]|1\d)$/, failed: /-1$/ });
    await press(page, work.startSetGeneration);
    trouble.unsent = /^$/;
    await page.rest(3);
    let later = work;
    if (isRestarted) {
      page.leave(work);
      later = page.open();
      await page.pass(1);
    }
    const messages = messagesOf(later);
    const { submit } = page.answers;
    page.answers.submit = (id) => page.pause(1_000).then(() => submit(id));
    await press(page, later.sendUnsent);
    // The failed image counts as ended, so the words run from 1/12 to 11/12, and the end of the
    // twelfth brings the final message. The empty text before them is the first change that the
    // subscription sees.
    const counts = Array.from({ length: 11 }, (_, done) => `生成中，已完成 ${done + 1}/12 张`);
    expect(messages).toEqual(['', ...counts, '1 张失败，成功图片已保留']);
  },
);
