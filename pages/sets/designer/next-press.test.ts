/*
 * Checks who pays for what when a set of nine images loses its connection after four. Many of the
 * tests start from brokenSet and then press the main button, send the rest or make one image anew.
 * The fake service writes down each id it takes in the array charged, so its length is the number
 * of payments and its distinct ids show that none was paid twice. A restart is page.leave followed
 * by page.open on the same page object, so the stored tasks and drafts carry over while the photos
 * have to be put in again.
 */
import { expect, test, vi } from 'vitest';
import { type ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { lookupAnswer, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { countOwn } from '../../core/tasks/store/own-things.ts';
import { generationBlocker } from './button-rules.ts';
import { designerPage, fill, materialOf } from './designer.fixture.ts';
import type { DesignerWork } from './designer-work.ts';
import { nextThings } from './ordered-things.ts';
import { setDraftKey } from './set-request.ts';

type Page = ReturnType<typeof designerPage>;

/**
 * With neverLeft the image counts as unpaid and may be sent again. The same error without the flag
 * leaves that open, and the test with place 5 relies on the difference.
 */
const noConnection = transportError('network_error', { neverLeft: true });

/** A set of nine, of which four are paid for when the connection breaks. */
async function brokenSet(error: (place: number) => ApiRequestError = () => noConnection, prompt = '') {
  const page = designerPage();
  const charged: string[] = [];
  let isBroken = true;
  // A request that is looked up is unknown to the service, so a lookup cannot turn an unsent image
  // into a finished one.
  page.answers.lookup = (id) => lookupAnswer(id, 'not_found');
  page.answers.submit = (id) => {
    // The throw comes before the push, so a failed request is not counted as paid. With four ids
    // taken, further requests fail until isBroken is cleared, which leaves places 5 to 9. The
    // place is the last part of the id: one that ends in "-5" gives 5.
    if (isBroken && charged.length === 4) throw error(Number(id.split('-').at(-1)));
    charged.push(id);
    return taskReply(id, 'running');
  };
  const work = page.open();
  await page.pass(1);
  fill(work, { count: 9 });
  for (const { index } of work.view.getState().rows) if (prompt) work.updateSetItem(index, prompt);
  await Promise.all([work.startSetGeneration(), page.pass(30)]);
  // Cleared only after the first press has run out; sooner, its later requests would get through
  // and nothing would be left over.
  isBroken = false;
  return { page, work, charged };
}

test('where the connection breaks in the middle of a set, the next press pays for the rest alone', async () => {
  const { page, work, charged } = await brokenSet();
  await Promise.all([work.startSetGeneration(), page.pass(30)]);
  // Nine payments with nine different ids: four from the first press and five from the second,
  // none of them repeated.
  expect([charged.length, new Set(charged).size]).toEqual([9, 9]);
  expect(page.set().set).toMatchObject({ status: '已完成', outputCount: '9' });
});

test('after a restart the rest is sent as it was, into the folder that the page shows', async () => {
  const { page, work, charged } = await brokenSet();
  page.leave(work);
  // The folder changes while the page is closed. The four images saved before stay under the old
  // one, and the five sent later go to the new one.
  page.chooseFolder('E:\\新');
  const later = page.open();
  await page.pass(1);
  later.updateMaterials(() => [{ ...materialOf('cup', 'product'), asset_id: 'asset-anew' }]);
  await Promise.all([later.sendUnsent(), page.pass(30)]);
  // The photo has another asset_id by now, yet the five left over complete the nine.
  expect(new Set(charged).size).toBe(9);
  expect(page.saved.map(({ outputDir }) => outputDir)).toEqual([
    ...Array(4).fill('D:\\out'),
    ...Array(5).fill('E:\\新'),
  ]);
  expect(Object.keys(later.view.getState().slots)).toHaveLength(9);
});

test('once the list of tasks has forgotten a set, only what was left of it counts', async () => {
  const { page, work } = await brokenSet();
  page.leave(work);
  page.tasks.writeGenerationTasks([]);
  const later = page.open();
  await page.pass(1);
  await Promise.all([later.sendUnsent(), page.pass(30)]);
  const said = () => later.view.getState().message;
  // The four finished images went with the list, so the slots begin at 5. The set still counts as
  // complete, because nothing that is known of it is outstanding.
  expect([said(), Object.keys(later.view.getState().slots)]).toEqual(['全部生成完成', ['5', '6', '7', '8', '9']]);
  // The list has no room for all of them.
  page.tasks.writeGenerationTasks(page.tasks.loadGenerationTasks().filter(({ id }) => !/-[67]$/.test(id)));
  // Images 6 and 7 have lost their records, but the record of the set still holds five results,
  // and the message must not fall back to unfinished.
  expect([said(), page.set().set?.resultImages?.length]).toEqual(['全部生成完成', 5]);
});

test('a full store and another folder leave the rest unsent, and the page says why', async () => {
  const { page, work, charged } = await brokenSet();
  page.chooseFolder('E:\\新');
  // No room means that the rest cannot be written down for the new folder. Charged stays at 4:
  // what cannot be recorded is not sent.
  page.storage.room = 0;
  await Promise.all([work.sendUnsent(), page.pass(30)]);
  expect(charged).toHaveLength(4);
  expect(work.view.getState().perImageWorkflow.message).toBe(
    '图片原请求恢复记录无法完整保存，本次未提交；请检查本地存储并保留原请求',
  );
});

test('an image that got no connection when it was made anew is paid for once, also after a restart', async () => {
  const { page, work, charged } = await brokenSet();
  // Kept to be put back later. It still adds to the same charged array, so payments before and
  // after the swap are counted together.
  const { submit } = page.answers;
  page.answers.submit = () => {
    throw noConnection;
  };
  await Promise.all([work.regenerateSetImage(2), page.pass(30)]);
  page.answers.submit = submit;
  page.leave(work);
  const later = page.open();
  await page.pass(1);
  later.updateMaterials(photoAgain);
  await Promise.all([later.regenerateSetImage(2), page.pass(30)]);
  await Promise.all([later.sendUnsent(), page.pass(30)]);
  // Four from the broken set, one for image 2 made anew and five for the rest. The failed try
  // added nothing, and sendUnsent does not send image 2 a second time.
  expect(charged).toHaveLength(4 + 1 + 5);
});

test('an image whose reply got lost for good holds back none that never left, nor the seller', async () => {
  const { page, work, charged } = await brokenSet((place) =>
    place === 5 ? transportError('network_error') : noConnection,
  );
  await Promise.all([work.sendUnsent(), page.pass(30)]);
  // Places 6 to 9 never left and are sent: 4 + 4. Place 5 may have been paid for, so it is held
  // back.
  expect(charged).toHaveLength(8);

  const state = work.view.getState();
  // The state stays fixed while the function runs anew at each call, so the clock is all that
  // differs between the two expectations.
  const blocker = () => generationBlocker(state, setDraftKey(state, work.ownerKey));
  expect(blocker()).toBe('这份套图任务正在处理，结果会自动更新');
  vi.setSystemTime(Date.now() + 21 * 60_000);
  expect(blocker()).toBe('这份套图任务正在处理，结果会自动更新。改动任一设置可重新提交，会重新扣点');
  // Otherwise the shifted clock would reach into the tests that follow.
  vi.useRealTimers();
});

test.each(['image_gpt_2_5', 'image_gpt'])(
  'after a restart the images of %s stand beside their prompts again, not those of a newer set',
  async (model) => {
    const page = designerPage();
    const work = page.open();
    await page.pass(1);
    const finish = async () => {
      await Promise.all([work.startSetGeneration(), page.pass(30)]);
      return work.view.getState();
    };
    fill(work, { model });
    const { currentSetId, slots } = await finish();
    // Another prompt makes the second press a different order, so the page now has a newer set
    // than the one restored below.
    work.updateSetItem(1, '另一个商品');
    await finish();
    const first = page.tasks.loadGenerationTasks().find(({ id }) => id === currentSetId);
    if (first) work.restoreTaskRecord(first);
    page.leave(work);
    const later = page.open();
    // The first set must come back although the second is newer: the page goes by the set that was
    // shown last, not by age.
    expect(later.view.getState()).toMatchObject({ currentSetId, slots, status: 'all_success' });
    expect(later.remarked.getState().message).toBe('');

    // An analysis is about another set.
    await page.pass(1);
    later.updateMaterials(() => [materialOf('lamp', 'product')]);
    await Promise.all([later.startAnalysis(), page.pass(5)]);
    page.leave(later);
    // Opened once more after the analysis, the page shows no images, since the earlier ones do not
    // belong to the new prompts.
    expect(page.open().view.getState().slots).toEqual({});
  },
);

/** How much of what the main button makes the seller has already. */
function countOwnOf({ tasks }: Page, { view, businessMode, ownerKey }: DesignerWork): number {
  const state = view.getState();
  return countOwn(tasks.ownThings(), nextThings(businessMode, state, setDraftKey(state, ownerKey)));
}
/** The same photo has another id by then. */
const photoAgain = () => [{ ...materialOf('cup', 'product'), asset_id: 'asset-anew' }];

test('what was left of a set is not sent beside new requests for the same images', async () => {
  const { page, work, charged } = await brokenSet();
  work.updateSetItem(1, '杯子在窗边');
  // Images 1 to 4 are there, but row 1 now asks for something else, which leaves 2, 3 and 4.
  expect(countOwnOf(page, work)).toBe(3);
  await Promise.all([work.startSetGeneration(), page.pass(30)]);
  await Promise.all([work.sendUnsent(), page.pass(30)]);
  // The new press pays for nine and takes the place of the five left over, so sendUnsent finds
  // nothing to add.
  expect([charged.length, work.view.getState().perImageWorkflow.pending]).toEqual([4 + 9, []]);
});

test('where rows have the same prompt, each that is made anew replaces only what was left of itself', async () => {
  const { page, work, charged } = await brokenSet(undefined, '杯子在窗边');
  // Row 1 was already paid for and row 9 was left over, which covers both cases while the prompts
  // are alike.
  for (const row of [1, 9]) await Promise.all([work.regenerateSetImage(row), page.pass(30)]);
  await Promise.all([work.sendUnsent(), page.pass(30)]);
  // Four at first, two made anew, then rows 5 to 8. If the rest were matched by prompt alone, row
  // 9 could not be told from these.
  expect(charged).toHaveLength(4 + 2 + 4);
});

test('an image that an analysis has written is known again after a restart, which the analysis does not outlive', async () => {
  const photos = () => [materialOf('cup', 'product'), materialOf('lid', 'product')];
  const page = designerPage();
  page.answers.queryAnalysis = () => {
    const items = [1, 2, 3, 4].map((index) => ({ index, prompt: `@图片1 在第 ${index} 屏`, references: ['@图片1'] }));
    return { status: 'completed', data: { analysis_id: 'a1', items } };
  };
  const { queryOlder } = page.answers;
  // The second image fails, so three of the four can be counted as the seller's own.
  page.answers.queryOlder = (id) => (id.endsWith('-2') ? { status: 'failed' } : queryOlder(id));
  const work = page.open();
  await page.pass(1);
  work.updateMaterials(photos);
  await Promise.all([work.startAnalysis(), page.pass(5)]);
  await Promise.all([work.startSetGeneration(), page.pass(30)]);
  // The rows name the cup alone, so the lid is not sent, although it is a product photo too.
  expect(page.sentOlder).toMatchObject([1, 2, 3, 4].map(() => ({ urls: ['https://up.example/cup.png'] })));
  expect(countOwnOf(page, work)).toBe(3);

  page.leave(work);
  const later = page.open();
  later.updateMaterials(photos);
  // Without the analysis a row refers to both products. The count holds because thingOfRow leaves
  // the analysis out in either case.
  expect(countOwnOf(page, later)).toBe(3);
});

test.each([
  ['image_gpt', '1K', '1K'],
  ['image_gpt_2_5', '1K', '1K'],
  ['image_nanoBanana2', '4K', '2K'],
  ['image_nanoBanana2_1', '4K', '2K'],
  ['image_ombrix2_5', '4K', '2K'],
])(
  'after a crash an image of %s is made anew in the shape that was chosen last, whatever its set had',
  async (model, first, last) => {
    const page = designerPage();
    const work = page.open();
    await page.pass(1);
    fill(work, { model });
    work.changeChoice({ ratio: '1:1', resolution: first });
    await Promise.all([work.startSetGeneration(), page.pass(30)]);
    const chosen = { ratio: '3:4', resolution: last, format: 'png' };
    work.changeChoice(chosen);
    // Changes reach the draft after a short pause. Time has to pass here, since the page is opened
    // again below without leaving the old one, as after a crash.
    await page.pass(1);

    const later = page.open();
    await page.pass(1);
    expect(later.view.getState()).toMatchObject(chosen);
    later.updateMaterials(photoAgain);
    await Promise.all([later.regenerateSetImage(2), page.pass(30)]);
    const [image] = page.set().images;
    expect(image?.regenerateRequest?.payload).toMatchObject({ aspect_ratio: '3:4' });
    // The new image follows the draft and not its set: for the last three models 2K, where the set
    // was made in 4K.
    expect(image?.details).toMatchObject({ 比例: '3:4', 分辨率: last });
  },
);
