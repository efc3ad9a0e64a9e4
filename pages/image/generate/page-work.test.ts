/*
 * Plays whole orders through the page's work, from the press to the saved picture, against a page
 * whose service, folders, storage and clock the test controls. Replacing a function in
 * `page.answers` decides what the service or the folder says next, and `page.pass` lets time go
 * by. What came of it is read from the stored tasks, the ledger, the recorded sends and saves, and
 * the view. The older road answers through `submitOlder` and `queryOlder`, and the newer one
 * (Ombrix3.5) through `submit`, `query` and `lookup`. On the newer road images come after the
 * submission has returned, so those tests pass some time before they look.
 */
import { expect, test, vi } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { lookupAnswer, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { acquireBatchPollTask, releaseBatchPollTask } from '../../core/tasks/poll-claims.ts';
import {
  fullDisk,
  noDownload,
  noFolder,
  sellerWhoChooses,
  takeAllTurns,
} from '../../core/tasks/saving/saving-host.fixture.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';
import { countOwn } from '../../core/tasks/store/own-things.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import { generatedAssetsFromTasks } from '../../forms/assets/library-asset.ts';
import { orderWords } from '../../tasks/cards/order-words.ts';
import { leftOfOtherForms } from '../left-of-other-forms.ts';
import { imagePage, submission } from './image-page.fixture.ts';
import { formSignature } from './newer-run.ts';
import { thingOf } from './task-records.ts';

/**
 * The list is far longer than an order could explain, so that a cut in it shows.
 */
const manyAddresses = Array.from({ length: 117 }, (_, index) => `https://media.example/${index}.png`);

/**
 * Takes the names first and the task second, so that it can be handed to `map`. Each task becomes
 * an array in the order of the names, also for a single name: two finished tasks read as [['已完成'],
 * ['已完成']]. A field that a task lacks comes out as undefined.
 */
const fields =
  (...names: string[]) =>
  (task: object) =>
    names.map((name) => (task as Record<string, unknown>)[name]);

/** How many pictures he has of what a press would make. */
const countHad = ({ store }: ReturnType<typeof imagePage>, ordered: ReturnType<typeof submission>) =>
  countOwn(store.ownThings(), [thingOf(ordered, 'domestic')], true);

test('several images of one request become one task each, and the page goes on with the first', async () => {
  const page = imagePage();
  const work = page.open();
  await work.submitImageRequest(submission('image_nanoBanana2', { resolution: '4K', count: 4 }, ['cup.png']));
  // This model takes the number of images within one request, so four images leave once with
  // `output_count` 4. The cards are split only when the results are there.
  expect(page.sent).toHaveLength(1);
  expect(page.sent[0]).toMatchObject({ size: '4K', output_count: 4, urls: ['https://up.example/cup.png'] });

  const tasks = page.tasks();
  expect(tasks.map(fields('status', 'chargedPoints', 'resultIndex', 'outputCount'))).toEqual([
    ['已完成', '0.5', 0, '1'],
    ['已完成', '0.5', 1, '1'],
    ['已完成', '0.5', 2, '1'],
    ['已完成', '0.5', 3, '1'],
  ]);
  // The end of the id and 结果序号 count from one, while `resultIndex` counts from zero: the fourth
  // image has '-4', '4/4' and index 3.
  expect(tasks.map(({ id, details }) => [id.slice(-2), details?.结果序号])).toContainEqual(['-4', '4/4']);
  // The way back to its picture, should the file go.
  const addresses = tasks.map((task) => task.generationOriginalResultImages?.[task.resultIndex ?? 0]);
  // Each card looks up its address under its own `resultIndex`. Together they must give the list
  // that was handed to the first save, in the same order.
  expect(addresses).toEqual(page.saved[0]?.images);
  expect(page.saved).toMatchObject([{ outputDir: 'D:\\out', baseName: 'domestic_multi_image' }]);
  const { current, message, busy } = work.view.getState();
  expect([current?.id, message, busy]).toEqual([tasks[0]?.id, '本地处理完成，已拆分为独立图片任务', false]);
});

// The ids are cut behind the eight hex digits of the submission. Where each image has its own
// card, the number of the card comes first and the place within it second, as in '-2-0'. A set
// that stays on one card has the place alone, as in '-2'.
test.each([
  ['image_nanoBanana2', ['-1-0', '-2-0', '-3-0']],
  // These stay together.
  ['image_ombrix2_5', ['-0', '-1', '-2']],
])('what is ticked of an order in 资产库 stays the same picture while it is being saved: %s', async (model, ids) => {
  const page = imagePage();
  const shownIds = () => generatedAssetsFromTasks(page.tasks()).map(({ id }) => id.replace(/^.*-[0-9a-f]{8}/, ''));
  const whileSaving = vi.fn();
  // The ids have to be read from within the save, the moment at which the cards are stored but not
  // finished. If they changed between then and the end, a tick set in the meantime would point at
  // nothing.
  page.answers.save = () => {
    whileSaving(shownIds());
    return '';
  };
  await page.open().submitImageRequest(submission(model, { count: 3, resolution: '2K' }));
  // `mock.calls[0]` is the argument list of the first call, hence the ids inside one more array.
  expect(whileSaving.mock.calls[0]).toEqual([ids]);
  expect(shownIds()).toEqual(ids);
});

test('images that wait long for their turn to be saved are fetched from addresses that still hold', async () => {
  const page = imagePage();
  // With all turns taken, the order gets as far as 保存中 and stands there until `end` is called.
  // Awaiting the submission before that would hang the test.
  const end = takeAllTurns();
  const submitting = page.open().submitImageRequest(submission('image_nanoBanana2', { count: 1 }));
  await expect.poll(() => page.tasks()[0]?.status).toBe('保存中');
  // From here on the service names another address for the same image. The save must use this one,
  // as the address that came first has waited for five minutes.
  page.answers.queryOlder = () => ({ status: 'completed', result_urls: ['https://media.example/signed-anew.png'] });
  await page.pass(300_000);
  end();
  await submitting;
  expect(page.saved).toMatchObject([{ images: ['https://media.example/signed-anew.png'] }]);
});

test('an image that the folder does not take keeps its result and can be saved again', async () => {
  const page = imagePage();
  const work = page.open();
  // Index 1 is the second image. The reason comes with its place, '第 2 个结果：', which the card
  // drops, because it holds that one image only.
  page.answers.save = (index) => (index === 1 ? '第 2 个结果：磁盘空间不足' : '');
  await work.submitImageRequest(submission('image_nanoBanana2', { count: 2 }));
  expect(page.tasks().map(fields('status', 'message'))).toEqual([
    ['已完成', '生成完成，已自动保存'],
    ['保存失败', '磁盘空间不足'],
  ]);

  page.answers.save = () => '';
  const [, failed] = page.tasks();
  // After the order the page speaks of the first image, which is finished. Restoring the second
  // makes it the current task, so that the press is about the failed one.
  if (failed) work.restore(failed, failed.resultImages ?? []);
  await work.saveCurrent();
  expect(page.tasks().map(fields('status', 'outputCount'))).toEqual([
    ['已完成', '1'],
    ['已完成', '1'],
  ]);
  // Saving again works with the result that is already there; another request would be charged
  // again.
  expect(page.sent).toHaveLength(1);
});

test.each(['image_nanoBanana2', 'image_gpt'])(
  'one press saves all images of %s that a folder did not take',
  async (model) => {
    const page = imagePage();
    const work = page.open();
    page.answers.save = () => '目录没有写入权限';
    await work.submitImageRequest(submission(model, { count: 4 }));
    page.answers.save = () => '';
    // Failed attempts are recorded as saves, too. Keeping their number lets the next check look at
    // the attempts of the press alone.
    const failed = page.saved.length;
    await work.saveCurrent();
    expect(page.tasks().map(fields('status'))).toEqual(Array(4).fill(['已完成']));
    // Four saves with one image each: every card fetches its own image, and none brings along
    // those of its neighbours.
    expect(page.saved.slice(failed).map(({ images }) => images.length)).toEqual([1, 1, 1, 1]);

    // Once all are saved, it makes a copy of the one that the page shows.
    await work.saveCurrent();
    // Four attempts belong to the first press and one to the copy, which makes five beyond the
    // failed ones.
    expect(page.saved).toHaveLength(failed + 5);
  },
);

test('only the seller changes where pictures are saved, and finished ones stay where they lie', async () => {
  const page = imagePage();
  const work = page.open();
  await work.submitImageRequest(submission('image_gpt', { count: 1 }));
  page.chooseFolder('E:\\next');
  const [finished] = page.tasks();
  expect(finished).toMatchObject({ status: '已完成', outputDir: 'D:\\out' });
  if (finished) work.restore(finished, finished.resultImages ?? []);
  page.open();
  page.answers.save = () => '磁盘空间不足';
  // This second order is made for the new folder and fails there, so the store now has one
  // finished card and one unsaved card in different folders.
  await work.submitImageRequest(submission('image_gpt', { count: 1 }));
  const folders = () => new Set(page.tasks().map(({ outputDir }) => outputDir));
  expect(folders()).toEqual(new Set(['D:\\out', 'E:\\next']));
  page.chooseFolder('F:\\other');
  // The choice moves the unsaved card from E to F. The finished one still names D, where its file
  // lies; with another folder in its record, the file could not be found from it.
  expect(folders()).toEqual(new Set(['D:\\out', 'F:\\other']));
});

test.each<[what: string, reasons: string[], folder: string]>([
  ['could not be downloaded', [noDownload], 'D:\\out'],
  ['found the disk full', [fullDisk], 'E:\\next'],
  ['could not be downloaded, and another one found the disk full', [noDownload, fullDisk], 'E:\\next'],
])(
  'one image of a card %s: where it and those that are being made go when the next folder is chosen',
  async (_, reasons, folder) => {
    const page = imagePage();
    const work = page.open();
    // A reason counts for the image at its place, and images beyond the list are saved. With one
    // reason, the first of four fails and the other three succeed.
    page.answers.save = (place) => reasons[place] ?? '';
    await work.submitImageRequest(submission('image_ombrix2_5', { count: 4, resolution: '2K' }));
    // The first card has settled by now. Whatever is ordered from here on keeps running, which
    // gives a second card that is still being made when the folder changes.
    page.answers.queryOlder = () => ({ status: 'running' });
    void work.press(submission('image_nanoBanana2', { prompt: '黄昏' }));
    await page.pass(1_000);
    page.chooseFolder('E:\\next');
    // Both cards go the same way. A failed download says nothing against the folder, so both stay
    // with D. A full disk does, and one such image among the failed is enough to move both to E.
    expect(page.tasks().map(fields('outputDir'))).toEqual([[folder], [folder]]);
    // The second order is still running, so its work has to be ended by hand.
    work.stop();
  },
);

test('images stay with the folder that they were ordered for, whichever the page shows when they come', async () => {
  const page = imagePage();
  const work = page.open();
  // The folder is changed from within the reply, after the press and before any image has come.
  // The order must already have noted D by then.
  page.answers.submitOlder = ({ client_request_id: id }) => {
    page.chooseFolder('E:\\next');
    return { task_id: `old_${id}`, status: 'processing' };
  };
  page.answers.save = () => '资源下载失败，可重新保存';
  await work.submitImageRequest(submission('image_nanoBanana2', { count: 2 }));
  page.answers.save = () => '';
  // Saving what failed still belongs to the order and goes to D, though the page shows E by now.
  await work.saveCurrent();
  expect(page.tasks().map(fields('status', 'outputDir'))).toEqual(Array(2).fill(['已完成', 'D:\\out']));
  // A copy comes where the page saves now.
  await work.saveCurrent();
  expect(page.saved.at(-1)?.outputDir).toBe('E:\\next');
});

test.each(['image_nanoBanana2', 'image_gpt', 'image_gpt_2_5'])(
  'whoever presses and chooses the next product’s folder at once finds the images of %s in the one before',
  async (model) => {
    const page = imagePage();
    // The promise is kept and not awaited, so that the folder changes while the photo is still on
    // its way up. Awaiting it here would test a change after the submission instead.
    const submitting = page.open().submitImageRequest(submission(model, { count: 2 }, ['cup.png']));
    page.chooseFolder('E:\\next');
    await submitting;
    // The older road has saved its images when the submission returns. The newer one needs this
    // time to ask for its results and save them.
    await page.pass(3_000);
    expect(page.files.map(({ folder }) => folder)).toEqual(['D:\\out', 'D:\\out']);
  },
);

test('where the folder is gone, one press asks for another one, once for all images', async () => {
  const page = imagePage();
  const work = page.open();
  // Only D is gone. The folder chosen afterwards takes the images, so a second question could only
  // come from asking once per image.
  page.answers.save = (_, folder) => (folder === 'D:\\out' ? noFolder : '');
  await work.submitImageRequest(submission('image_gpt', { count: 4 }));
  const selectDirectory = sellerWhoChooses('E:\\new');
  await work.saveCurrent();
  vi.unstubAllGlobals();
  // Four images fail for the same reason, yet the seller is asked once, and the answer holds for
  // all four cards.
  expect(selectDirectory).toHaveBeenCalledTimes(1);
  expect(page.tasks().map(fields('status', 'outputDir'))).toEqual(Array(4).fill(['已完成', 'E:\\new']));
});

test('a finished image stays where it lies when the folder for a copy is gone and no other one is chosen', async () => {
  const page = imagePage();
  const work = page.open();
  await work.submitImageRequest(submission('image_gpt', { count: 1 }));
  const [finished] = page.tasks();
  page.chooseFolder('E:\\gone');
  let meanwhile: unknown;
  // The snapshot is taken in the middle of the copy. A card that was set to 保存中 or to the new
  // folder for that time would show up here, and would stay wrong if the program ended just then.
  page.answers.save = () => {
    meanwhile = page.tasks();
    return noFolder;
  };
  const selectDirectory = sellerWhoChooses('');
  await work.saveCurrent();
  vi.unstubAllGlobals();
  expect(meanwhile).toEqual([finished]);
  expect(selectDirectory).toHaveBeenCalledTimes(1);
  // The page tells of the failed copy, while the card below remains a finished one. A copy that
  // fails must not turn the saved picture into an unsaved one.
  expect(work.view.getState()).toMatchObject({ message: `${noFolder}，请重新选择目录`, hasFailed: true });
  // Only `updatedAt` may differ. Status, folder and images are those from before the press.
  expect(page.tasks()).toEqual([{ ...finished, updatedAt: expect.anything() }]);
});

test('a press on images that others are just asking for leaves no second files', async () => {
  const page = imagePage();
  const work = page.open();
  page.answers.save = () => '资源下载失败，可重新保存';
  await work.submitImageRequest(submission('image_gpt', { count: 1 }));
  const [{ id = '', taskId = '' } = {}] = page.tasks();
  page.answers.save = () => '';
  // The claim has to be taken before the press, so that `saveCurrent` finds the task in other
  // hands and waits. Then the others finish the card and let go, in this order: if the claim went
  // first, the press could still find the card unsaved.
  const others = acquireBatchPollTask(taskId);
  const saving = work.saveCurrent();
  page.patch(id, { status: '已完成' });
  releaseBatchPollTask(taskId);
  await saving;
  // The first value shows that the claim was really held by the test. The empty list shows that
  // the press looked at the card again after its wait, and did not save from what it knew before.
  expect([others, page.files]).toEqual([true, []]);
  await work.saveCurrent();
  // Now that the card is finished, the same press means a copy, and that makes the only file.
  expect(page.files).toHaveLength(1);
});

test('a press fetches an image whose address has run out from a new one', async () => {
  const page = imagePage();
  const work = page.open();
  page.answers.save = () => '资源下载失败，可重新保存';
  await work.submitImageRequest(submission('image_gpt', { count: 1 }));
  const newer = 'https://media.example/signed-anew.png';
  page.answers.queryOlder = () => ({ status: 'completed', result_urls: [newer] });
  // An attempt succeeds only if the last recorded one used the newer address. A finished card
  // therefore proves that the service was asked again before the image was fetched.
  page.answers.save = () => (page.saved.at(-1)?.images[0] === newer ? '' : '资源下载失败，可重新保存');
  await work.saveCurrent();
  expect(page.tasks()).toMatchObject([{ status: '已完成' }]);
});

test('a service that lists far more images than one press can order fills no folder with them', async () => {
  const page = imagePage();
  page.answers.queryOlder = () => ({ status: 'completed', result_urls: manyAddresses });
  await page.open().submitImageRequest(submission('image_nanoBanana2', { count: 1 }));
  // One image was ordered and 117 are listed. The first ten go to the folder in one save, and the
  // rest are left out.
  expect(page.saved.map(({ images }) => images)).toEqual([manyAddresses.slice(0, 10)]);
});

test('the images of Ombrix2.5 stay together, also when some are missing', async () => {
  const page = imagePage();
  const work = page.open();
  const result_urls = ['a', 'b', 'c'].map((name) => `https://media.example/${name}.png`);
  // The service calls the whole task failed but lists three results. For this model they count:
  // the card says 部分完成 with 3/4 and keeps the three images, where going by the status alone would
  // lose them.
  page.answers.queryOlder = (task_id) => ({ task_id, status: 'failed', message: '部分失败', result_urls });
  await work.submitImageRequest(submission('image_ombrix2_5', { count: 4, resolution: '2K' }));
  expect(page.tasks()).toMatchObject([{ status: '部分完成', message: '部分成功：成功 3/4 张，已自动保存' }]);
  expect(page.tasks()[0]?.resultImages).toHaveLength(3);
});

const threeImages = ['a', 'b', 'c'].map((name) => `https://media.example/${name}.png`);

// The missing image gets no card of its own. Each of the three that came says 3/4 instead, so that
// the gap can be read from any of them. With 'failed' the order remains one card that carries the
// message of the service.
test.each([
  ['image_nanoBanana2', 'completed', Array(3).fill(['部分完成', '部分成功：成功 3/4 张，已自动保存'])],
  ['image_nanoBanana2_1', 'completed', Array(3).fill(['部分完成', '部分成功：成功 3/4 张，已自动保存'])],
  // What the service calls failed stays so.
  ['image_nanoBanana2', 'failed', [['生成失败', '部分失败']]],
])('of four images of %s three come, and the task has %s', async (model, status, cards) => {
  const page = imagePage();
  page.answers.queryOlder = (task_id) => ({ task_id, status, message: '部分失败', result_urls: threeImages });
  const work = page.open();
  await work.submitImageRequest(submission(model, { count: 4 }));
  expect(page.tasks().map(fields('status', 'message'))).toEqual(cards);
  // The page speaks of the order as a whole and leaves out the words about saving that the cards
  // add.
  if (status === 'completed') expect(work.view.getState().message).toBe('部分成功：成功 3/4 张');
  // A copy of one of them brings none of the others.
  const [first] = page.tasks();
  if (first) work.restore(first, first.resultImages ?? []);
  await work.saveCurrent();
  // The copy succeeds, but that does not complete the order: a card with 部分完成 must not become 已完成
  // by it, nor a failed one.
  expect(page.tasks()[0]?.status).toBe(cards[0]?.[0]);
});

test.each([
  ['image_nanoBanana2', ''],
  ['image_nanoBanana2', fullDisk],
  ['image_nanoBanana2_1', ''],
  ['image_ombrix2_5', ''],
  ['image_ombrix2_5', fullDisk],
  ['image_ombrix3_1', ''],
])('of four images of %s two come (%s), and count as two, also once the cards are closed', async (model, reason) => {
  const page = imagePage();
  const work = page.open();
  page.answers.save = () => reason;
  // Four are ordered and two listed. Counting what was ordered would give 4, while the seller has
  // 2.
  page.answers.queryOlder = (task_id) => ({ task_id, status: 'completed', result_urls: threeImages.slice(1) });
  const ordered = submission(model, { count: 4, resolution: model === 'image_ombrix2_5' ? '2K' : '1K' });
  await work.submitImageRequest(ordered);
  const before = countHad(page, ordered);
  // With the cards gone, the number has to come from what the store keeps besides them. It must
  // also be the same where the disk was full, as images that came count even though no file was
  // written.
  for (const { id } of page.tasks()) page.remove(id);
  expect([before, countHad(page, ordered)]).toEqual([2, 2]);
});

test('three of four images that come while their folder is gone say that one is missing once they are saved', async () => {
  const page = imagePage();
  const work = page.open();
  page.answers.queryOlder = (task_id) => ({ task_id, status: 'completed', result_urls: threeImages });
  page.answers.save = () => '磁盘空间不足';
  const ordered = submission('image_nanoBanana2', { count: 4 });
  await work.submitImageRequest(ordered);
  // As long as nothing is saved, the cards tell of the failed save. That the fourth image is
  // missing must not get lost meanwhile, for it is said as soon as the three are saved.
  expect(page.tasks().map(fields('status'))).toEqual(Array(3).fill(['保存失败']));
  page.answers.save = () => '';
  // The page is opened anew, so how many were ordered has to be read from the stored tasks and not
  // from the work that sent them.
  await page.open().saveCurrent();
  const said = ['部分完成', '部分成功：成功 3/4 张，已自动保存'];
  expect(page.tasks().map(fields('status', 'message'))).toEqual(Array(3).fill(said));
  // The program may have been fetching them by itself.
  expect(page.saved.slice(-3)).toMatchObject(Array(3).fill({ onlyOnce: true, stamp: expect.anything() }));
  expect(countHad(page, ordered)).toBe(3);
});

test('what is said of an image that could not be fetched ends once the program has fetched it', async () => {
  const page = imagePage();
  const work = page.open();
  page.answers.save = (index) => (index > 0 ? `第 ${index + 1} 个结果：资源下载失败，可重新保存` : '');
  await work.submitImageRequest(submission('image_nanoBanana2', { count: 3 }));
  const [, second, third] = page.tasks();
  const said = () => work.view.getState().message;
  // Two images have failed, but the page has one message, which names the first of them.
  expect(said()).toBe('第 2 个结果：资源下载失败，可重新保存');
  // The message is bound to all unsaved tasks of the submission, as `showMessageOf` in the page's
  // base does it. With the second image done the third still holds it, and only when that one is
  // done, too, does it end.
  page.patch(second?.id ?? '', { status: '已完成' });
  expect(said()).not.toBe('');
  page.patch(third?.id ?? '', { status: '已完成' });
  expect(said()).toBe('');
});

test('it ends no sooner where the images of an order come one after the other', async () => {
  const page = imagePage();
  const work = page.open();
  const { queryOlder } = page.answers;
  page.answers.save = () => '磁盘空间不足';
  // The first image comes at once, the second only after a card stands unsaved. So the message is
  // said while the first is the only one that has failed, and is bound to that one alone at first.
  page.answers.queryOlder = (task_id) =>
    task_id.endsWith('-1') || page.tasks().some(isUnsaved) ? queryOlder(task_id) : { task_id, status: 'processing' };
  await work.submitImageRequest(submission('image_gpt', { count: 2 }));
  const said = page.tasks().map(({ id }) => {
    page.patch(id, { status: '已完成' });
    return work.view.getState().message;
  });
  // The second failure has to widen what the message is bound to: `showMessageFor` says the first
  // message again, now for both. Without that, it would end with the first patch instead of the
  // second.
  expect(said).toEqual([expect.stringContaining('磁盘空间不足'), '']);
});

test('that an image has failed is said until the form changes, also once another one is saved', async () => {
  const page = imagePage();
  const work = page.open();
  const { queryOlder } = page.answers;
  const unsaved = () => page.tasks().filter(isUnsaved);
  page.answers.save = () => '磁盘空间不足';
  // Here the second image comes first and cannot be saved. That lets the service report the first
  // one as failed, so a failed save and a failed generation meet in one submission.
  page.answers.queryOlder = (task_id) =>
    task_id.endsWith('-2') ? queryOlder(task_id) : { task_id, status: unsaved().length > 0 ? 'failed' : 'processing' };
  await work.submitImageRequest(submission('image_gpt', { count: 2 }));
  for (const { id } of unsaved()) page.patch(id, { status: '已完成' });
  // The first `follow` gives the form to compare with and ends nothing. The message stands
  // although the unsaved image is done, as a failed generation is bound to the fields of the form.
  // The next `follow` with another prompt ends it.
  work.notice.follow({ prompt: '杯子' });
  expect(work.view.getState()).toMatchObject({ message: expect.stringContaining('生成失败'), hasFailed: true });
  work.notice.follow({ prompt: '红杯子' });
  expect(work.view.getState().message).toBe('');
});

test('several images of Ombrix3.0 are requests of their own, stored before the first one leaves', async () => {
  const page = imagePage();
  const work = page.open();
  const stored = () => page.tasks().map(({ id }) => id);
  const storedAtSending: unknown[] = [];
  page.answers.submitOlder = ({ client_request_id: id }) => {
    // At each sending two things are noted: which cards exist, and the state of the one that is
    // leaving. If a card were stored only when its turn came, the first list would be shorter than
    // the last.
    storedAtSending.push(stored(), page.tasks().find((task) => task.id === id)?.generationSubmissionState);
    if (String(id).endsWith('-2')) throw new ApiRequestError(402, {}, '余额不足');
    return { task_id: `old_${id}`, status: 'processing' };
  };
  await work.submitImageRequest(submission('image_gpt', { count: 3 }));
  const ids = stored();
  expect(ids.map((id) => id.slice(-2))).toEqual(['-1', '-2', '-3']);
  // The id of the card goes along as `client_request_id`, which is how a request can be found
  // again when its reply is lost.
  expect(page.sent.map(fields('client_request_id', 'output_count'))).toEqual(ids.map((id) => [id, 1]));
  expect(storedAtSending).toEqual([ids, 'unknown', ids, 'unknown', ids, 'unknown']);
  // The refusal of the second request stays with its own card. The third is still sent, and the
  // first keeps its image.
  expect(page.tasks().map(fields('status', 'message'))).toEqual([
    ['已完成', '已自动保存 1 张图片'],
    ['生成失败', '余额不足'],
    ['已完成', '已自动保存 1 张图片'],
  ]);
});

test('pictures of the same photos, words and ratio are there for each model, and for no other wishes', async () => {
  const page = imagePage();
  page.answers.submitOlder = ({ client_request_id: id }) => {
    // Of three requests one is refused, so two pictures are there to be counted.
    if (String(id).endsWith('-2')) throw new ApiRequestError(402, {}, '余额不足');
    return { task_id: `old_${id}` };
  };
  await page.open().submitImageRequest(submission('image_gpt', { count: 3 }, ['cup.png']));
  const had = (changes: object, photo = 'cup.png') => countHad(page, submission('image_gpt', changes, [photo]));
  // Number, model and resolution do not enter into it: with any of them changed, the two pictures
  // are still found. Prompt, ratio and photo do, so each of the changes in the next line gives 0.
  expect([had({ count: 1 }), had({ model: 'image_gpt_2_5', resolution: '4K' })]).toEqual([2, 2]);
  expect([had({ prompt: '夜色' }), had({ ratio: '3:4' }), had({}, 'bag.png')]).toEqual([0, 0, 0]);
});

test.each(['image_nanoBanana2', 'image_gpt'])(
  'an order of %s that fails while its photos are being uploaded keeps its prompt',
  async (model) => {
    const page = imagePage();
    page.answers.upload = async () => {
      throw transportError('network_error');
    };
    await page.open().submitImageRequest(submission(model, {}, ['cup.png']));
    // The failure comes before any request could leave, and still there is a card. It has to keep
    // both the photo's name and the prompt, as the seller would otherwise have to write the order
    // anew.
    expect(page.tasks().map(({ status }) => status)).toEqual(['提交失败']);
    expect(page.tasks().map(orderWords)).toEqual([['cup.png', '晨光中的保温杯']]);
  },
);

test('after a restart the page speaks of no failure that was made good, though the new image’s card is closed', async () => {
  const page = imagePage();
  page.answers.submitOlder = () => {
    throw new ApiRequestError(402, {}, '余额不足');
  };
  await page.open().submitImageRequest(submission('image_gpt', { count: 1 }));
  // With nothing chosen yet, a newly opened page takes up the first of its stored tasks, here the
  // failed one.
  expect(page.open().view.getState().current?.status).toBe('提交失败');
  page.patch(page.tasks()[0]?.id ?? '', { madeGoodBy: 'closed' });
  // `followTasks` leaves out what was made good before it chooses. As there is no other task, the
  // page speaks of none.
  expect(page.open().view.getState().current).toBeUndefined();
});

test.each(['image_nanoBanana2', 'image_gpt'])(
  'a lost reply of %s leaves a task that can be looked up, and nothing is sent again',
  async (model) => {
    const page = imagePage();
    const work = page.open();
    page.answers.submitOlder = () => {
      throw transportError('network_error');
    };
    // Two images of image_gpt are two requests and two cards, while four of image_nanoBanana2 are
    // one. The state below has to hold for either kind.
    await work.submitImageRequest(submission(model, { count: model === 'image_gpt' ? 2 : 4 }));
    for (const task of page.tasks()) {
      // 'unknown' says that the request may have arrived. Looking it up needs the id that it was
      // sent with, so the card's id and the one in the stored payload must be the same.
      expect(task).toMatchObject({
        status: '等待恢复',
        message: '提交状态同步中',
        generationSubmissionState: 'unknown',
        regenerateRequest: { submitMethod: 'generation', payload: { client_request_id: task.id, model } },
      });
    }
    expect(work.view.getState().busy).toBe(false);
  },
);

// The first number is how many minutes are swept between the two orders, the second how many after
// them and before the restart. With 0 and 0, the link between the orders has to be stored at the
// press, for no sweep comes to add it.
test.each([
  ['at once, just before a restart', 0, 0],
  ['at once', 0, 3],
  ['while it was still being looked for', 5, 3],
  ['after it was given up', 25, 3],
])(
  'what never reached the service and was ordered anew %s is no failure, unless it has come after all',
  async (_, minutes, minutesLeft) => {
    // Only `Date` is replaced; timers stay real. The test sets it to the page's own clock after
    // each step, so that ages reckoned from either come out the same.
    vi.useFakeTimers({ toFake: ['Date'] });
    const page = imagePage();
    let shell = await page.restart();
    const work = page.open();
    const sweepFor = async (count: number) => {
      for (let minute = 0; minute < count; minute += 1) {
        // The sweep is not awaited here: the minute that passes next gives it the time to do its
        // work.
        void shell.sweep();
        await page.pass(60_000);
        vi.setSystemTime(page.clock.now());
      }
    };
    const order = async () => {
      await work.submitImageRequest(submission('image_nanoBanana2', { count: 1 }));
      vi.setSystemTime(page.clock.now());
    };
    const takes = page.answers.submitOlder;
    page.answers.submitOlder = () => {
      throw transportError('network_error');
    };
    await order();
    await sweepFor(minutes);
    page.answers.submitOlder = takes;
    await order();
    await sweepFor(minutesLeft);
    // From now on nobody remembers what was ordered.
    shell = await page.restart();
    page.open();
    await sweepFor(25);
    const shown = () => page.tasks().flatMap((task) => (isMadeGood(task) ? [] : task.status));
    // Both tasks are stored, but the lost one is marked as made good by the second order and does
    // not show as a failure.
    expect([shown(), page.tasks().length]).toEqual([['已完成'], 2]);
    // Now the service says that the first order had arrived after all. It must then be fetched and
    // shown like any other, since it was made: two finished cards and two files.
    page.answers.lookupOlder = () => ({ kind: 'accepted', taskId: 'late' });
    await sweepFor(5);
    expect([shown(), page.files.length]).toEqual([['已完成', '已完成'], 2]);
    vi.useRealTimers();
  },
);

test('images that were saved without the page, as after a restart, get a card each', async () => {
  const page = imagePage();
  page.answers.submitOlder = () => {
    throw transportError('network_error');
  };
  await page.open().submitImageRequest(submission('image_nanoBanana2', { count: 2 }));
  const resultImages = ['D:\\out\\1.png', 'D:\\out\\2.png'];
  const id = page.tasks()[0]?.id ?? '';
  // This is written as if the program had fetched and saved the order without the page: one card
  // with both files and the points for both.
  const saved = { taskId: 't', status: '已完成', chargedPoints: '1', resultImages } as const;
  // The history reads back what it has written of a set of the newer road.
  page.patch(id, { ...saved, generationRoute: 'v2' });
  // A set of the newer road stays one card, even with two files in it.
  expect(page.tasks().map(fields('id'))).toEqual([[id]]);

  page.patch(id, { generationRoute: undefined });
  // Without that route the card is split, and its points with it: '1' over two images gives '0.5'
  // each, so that the sum stays what was charged.
  expect(page.tasks().map(fields('status', 'resultIndex', 'resultImages', 'chargedPoints'))).toEqual([
    ['已完成', 0, ['D:\\out\\1.png'], '0.5'],
    ['已完成', 1, ['D:\\out\\2.png'], '0.5'],
  ]);
});

test.each([
  ['image_nanoBanana2', 3, 3],
  ['image_nanoBanana2', 1, 1],
  // These stay together.
  ['image_ombrix2_5', 3, 1],
])('of four images of %s %i were saved without the page: the others are missed', async (model, came, cards) => {
  const page = imagePage();
  page.answers.submitOlder = () => {
    throw transportError('network_error');
  };
  await page.open().submitImageRequest(submission(model, { count: 4, resolution: '2K' }));
  const resultImages = threeImages.slice(0, came);
  // The patch calls the order finished with fewer files than were ordered. The number ordered has
  // to come from the stored request, so that 3 files of 4 become 部分完成 with 3/4, on each card or on
  // the one that keeps the set.
  page.patch(page.tasks()[0]?.id ?? '', { taskId: 't', status: '已完成', message: '已自动保存', resultImages });
  const said = ['部分完成', `部分成功：成功 ${came}/4 张，已自动保存`];
  expect(page.tasks().map(fields('status', 'message'))).toEqual(Array(cards).fill(said));
});

test('Ombrix3.5: all images leave at once, each is in the ledger as sent before, and out of it once it is saved', async () => {
  const page = imagePage();
  const work = page.open();
  // The replies are held back until the test lets them go. All nine states can then only be noted
  // if no request waits for the reply to another; sent one by one, they would stop at the first.
  const replies: (() => void)[] = [];
  const statesAtSending: unknown[] = [];
  page.answers.submit = (id) => {
    statesAtSending.push(page.ledger().find((request) => request.id === id)?.generationSubmissionState);
    return new Promise((resolve) => replies.push(() => resolve(taskReply(id, 'running'))));
  };
  const sending = work.submitImageRequest(submission('image_gpt_2_5', { count: 9 }, ['cup.png']));
  await expect.poll(() => statesAtSending).toEqual(Array(9).fill('unknown'));
  for (const reply of replies) reply();
  await sending;
  await page.pass(3_000);
  expect(page.tasks().map(fields('status', 'chargedPoints', 'taskId'))).toEqual(
    page.sentIds.map((id) => ['已完成', '1.5', `v2_${id}`]),
  );
  expect(page.saved).toHaveLength(9);
  // An image is out of the open requests only once it is saved. Were it dropped as soon as it was
  // made, a restart before the save would lose track of it.
  expect(work.view.getState().workflow.pending).toEqual([]);
});

test('Ombrix3.5: the end of every submission is told, not only that of the first', async () => {
  const page = imagePage();
  const work = page.open();
  // The second round uses another prompt, so it is an order of its own, whose end has to be told
  // as well.
  for (const prompt of ['晨光', '夜色']) {
    await work.submitImageRequest(submission('image_gpt_2_5', { count: 2, prompt }));
    await page.pass(3_000);
    expect(work.view.getState().message).toBe('本地处理完成，已自动保存到输出目录');
  }
  const message = '内容安全审核未通过，请调整素材或描述后重试';
  page.answers.query = (id) => taskReply(id, 'failed', { data: { status: 3, message } });
  await work.submitImageRequest(submission('image_gpt_2_5', { count: 1, prompt: '雨中' }));
  await page.pass(3_000);
  // The page has moved on to the newest submission. Its failure replaces the earlier success, in
  // the current task as well as in the message.
  expect(work.view.getState()).toMatchObject({ current: { status: '生成失败', message }, message, hasFailed: true });
});

test('Ombrix3.5: when all cards are closed before they leave, nothing speaks of an order any more', async () => {
  const page = imagePage();
  const work = page.open();
  // Whenever the page shows a card, it is closed again. The removal waits for the microtask queue,
  // so it runs after the change of the view has been passed on and before the requests leave.
  work.view.subscribe(({ current }) => queueMicrotask(() => current && page.remove(current.id)));
  await work.submitImageRequest(submission('image_gpt_2_5', { count: 2 }));
  expect([page.sentIds, page.tasks(), work.view.getState().message]).toEqual([[], [], '']);
});

test('Ombrix3.5: where the store fills up while images leave, nobody says that none has', async () => {
  const page = imagePage();
  const work = page.open();
  page.answers.submit = (id) => {
    // The store fills up during the first sending. That request is already stored and on its way,
    // while the other two cannot be marked as sent and therefore must not leave.
    page.storage.room = 0;
    return taskReply(id, 'running');
  };
  await work.submitImageRequest(submission('image_gpt_2_5', { count: 3 }));
  expect([page.sentIds.length, work.view.getState().message]).toEqual([1, '部分任务可能已提交，正在恢复连接']);
  page.storage.room = 5_000_000;
  await page.pass(60_000);
  // Once there is room again, the request that left is followed to its end. The two that never
  // left stay 准备提交: they are not sent without another press.
  expect(page.tasks().map(fields('status'))).toEqual([['已完成'], ['准备提交'], ['准备提交']]);
});

test('Ombrix3.5: a request whose reply was lost is looked up after a restart and never sent again', async () => {
  const page = imagePage();
  const work = page.open();
  page.answers.submit = () => {
    throw transportError('network_error');
  };
  page.answers.lookup = (id) => lookupAnswer(id, 'accepting');
  await work.submitImageRequest(submission('image_gpt_2_5', { count: 1 }));
  expect(work.view.getState()).toMatchObject({ message: '正在恢复连接', busy: false });

  // The same form while its request is still open: the press is refused, for sending it could
  // charge for the same picture twice.
  await work.submitImageRequest(submission('image_gpt_2_5', { count: 1 }));
  const refusal = '这份图片任务正在处理，结果会自动更新';
  expect(work.view.getState().message).toBe(refusal);
  await page.pass(20 * 60_000);
  await work.submitImageRequest(submission('image_gpt_2_5', { count: 1 }));
  // After twenty minutes the refusal also says how to get on: any changed setting makes it another
  // order, which is charged again.
  expect(work.view.getState().message).toBe(`${refusal}。改动任一设置可重新提交，会重新扣点`);
  // It speaks of the form as it was at the press.
  work.notice.follow({ prompt: '晨光' });
  work.notice.follow({ prompt: '黄昏' });
  expect(work.view.getState().message).toBe('');

  page.answers.lookup = (id) => lookupAnswer(id, 'accepted');
  page.open();
  await page.pass(3_000);
  // Three presses and a newly opened page later, a single request has left and a single image was
  // saved.
  expect([page.sentIds.length, page.saved.length]).toEqual([1, 1]);
  expect(page.tasks()).toMatchObject([{ status: '已完成' }]);
});

test.each([
  ['another request', { client_request_id: 'other' }],
  ['a promise that it may be sent again', { can_resubmit: true }],
])('Ombrix3.5: an answer with %s is not believed', async (_what, more) => {
  const page = imagePage();
  const work = page.open();
  page.answers.submit = () => {
    throw transportError('network_error');
  };
  // Both answers say 'accepted' and contradict that with what is added. One is about another
  // request, the other allows sending again what was taken. Neither may settle anything, so the
  // request stays 'unknown' and nothing is fetched.
  page.answers.lookup = (id) => lookupAnswer(id, 'accepted', more);
  await work.submitImageRequest(submission('image_gpt_2_5', { count: 1 }));
  await page.pass(3_000);
  expect(work.view.getState().message).toBe('正在恢复连接');
  expect(work.view.getState().workflow.pending).toMatchObject([{ generationSubmissionState: 'unknown' }]);
  expect(page.saved).toEqual([]);
});

test('Ombrix3.5: a request that the service does not know stays open and is never sent again', async () => {
  const page = imagePage();
  const work = page.open();
  page.answers.submit = () => {
    throw transportError('network_error');
  };
  page.answers.lookup = (id) => lookupAnswer(id, 'not_found');
  for (let press = 0; press < 3; press += 1) {
    await work.submitImageRequest(submission('image_gpt_2_5', { count: 1 }));
    await page.pass(3_000);
  }
  // Not being known to the service is no proof here, as the reply was lost and the request may
  // still arrive. The second and third press therefore send nothing.
  expect(page.sentIds).toHaveLength(1);
  expect(page.tasks()).toMatchObject([{ status: '等待恢复' }]);

  page.answers.lookup = (id) => lookupAnswer(id, 'accepted');
  // The look-ups go on by themselves, so a later 'accepted' still finishes the card without
  // another press.
  await page.pass(60_000);
  expect(page.tasks()).toMatchObject([{ status: '已完成' }]);
});

// Here 'not_found' does close the request, unlike after a lost reply. The service has refused it
// in so many words, and the look-up agrees that nothing was taken. The card shows the reason of
// the refusal, not that of the look-up.
test.each(['rejected', 'not_found'])(
  'Ombrix3.5: a refused request says why, once a look-up says "%s"',
  async (state) => {
    const page = imagePage();
    const work = page.open();
    page.answers.submit = () => {
      throw new ApiRequestError(402, {}, '点数不足，请充值后再试');
    };
    page.answers.lookup = (id) => lookupAnswer(id, state);
    await work.submitImageRequest(submission('image_gpt_2_5', { count: 1 }));
    await page.pass(3_000);
    expect(page.tasks()).toMatchObject([{ status: '生成失败', message: '点数不足，请充值后再试' }]);
    expect(work.view.getState().workflow.pending).toEqual([]);
  },
);

/**
 * After either of these it is certain that the request was not taken, so it may be sent again. A
 * full store has no entry, as the tests bring it about through the room in the storage.
 */
const keptBack: Record<string, Error> = {
  'a new price': new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, ''),
  'a break of the line': transportError('network_error', { neverLeft: true }),
};

test.each(['a new price', 'a full store', 'a break of the line'])(
  'Ombrix3.5: what %s has kept back is sent by the next press, alone, also where the reply to another got lost',
  async (what) => {
    const page = imagePage();
    const work = page.open();
    const { submit } = page.answers;
    page.answers.submit = () => {
      // The first request loses its reply in all three cases. The others are kept back: by the
      // error from the second sending on, or by the full store, which lets none of them leave.
      if (what === 'a full store') page.storage.room = 0;
      else if (page.sentIds.length > 1) throw keptBack[what];
      throw transportError('network_error');
    };
    page.answers.lookup = (id) => lookupAnswer(id, 'not_found');
    await work.submitImageRequest(submission('image_gpt_2_5', { count: 3 }));
    const [lost, ...others] = page.tasks().map(({ id }) => id);
    page.storage.room = 5_000_000;
    page.answers.submit = submit;
    // The list is emptied in place, so that from here on it holds only what the next press sends.
    page.sentIds.length = 0;
    await work.submitImageRequest(submission('image_gpt_2_5', { count: 3 }));
    await page.pass(3_000);
    // The press sends the two that were kept back, under their old ids. The one with the lost
    // reply is left out and remains in the ledger, as it may have been taken.
    expect([page.sentIds, page.ledger().map(({ id }) => id)]).toEqual([others, [lost]]);

    await work.submitImageRequest(submission('image_gpt_2_5', { count: 3 }));
    // Only the lost request is still open now. A third press adds nothing to the list and is told
    // that the order is being worked on.
    expect(page.sentIds).toEqual(others);
    expect(work.view.getState().message).toBe('这份图片任务正在处理，结果会自动更新');
  },
);

test('Ombrix3.5: what an earlier start has left is sent with the number of those that were made since, and says what becomes of it', async () => {
  const page = imagePage();
  const { submit } = page.answers;
  page.answers.submit = () => Promise.reject(keptBack['a new price']);
  await page.open().submitImageRequest(submission('image_gpt_2_5', { count: 2 }, ['cup.png']));
  await page.restart();
  const work = page.open();
  page.answers.submit = submit;
  // The same photo once more is another one to the form.
  const anew = submission('image_gpt_2_5', { count: 1 }, ['cup.png']);
  // The new ids give the form another signature, so the two requests from before the restart count
  // as left by another form. The photo's file is the same, so the pictures still count as pictures
  // of one thing.
  for (const image of anew.images) image.id = 'anew';
  const left = () => {
    const { pending } = work.view.getState().workflow;
    return leftOfOtherForms(pending, formSignature(anew), { things: [], drawn: '图片' }, work.sendUnsent);
  };
  // The first number is how many requests wait to be sent, the second how many pictures of the
  // same thing are there. The new order raises the second from 0 to 1 and leaves the 2 that wait
  // untouched.
  const counts = () => [left().count, countOwn(page.store.ownThings(), left().own.things, true)];
  const before = counts();
  await work.submitImageRequest(anew);
  await page.pass(3_000);
  expect([before, counts()]).toEqual([
    [2, 0],
    [2, 1],
  ]);

  const said = async () => {
    left().onSend();
    await page.pass(3_000);
    return work.view.getState().message;
  };
  page.chooseFolder('E:\\新');
  // With no room the press must send nothing and say so: a request whose record cannot be stored
  // could not be found again.
  page.storage.room = 0;
  expect(await said()).toBe('图片原请求恢复记录无法完整保存，本次未提交；请检查本地存储并保留原请求');
  page.storage.room = 5_000_000;
  page.answers.submit = () => Promise.reject(new ApiRequestError(402, {}, '点数不足'));
  // The refusal together with this look-up settles that nothing was taken, so the reason of the
  // refusal can be shown for these requests, too.
  page.answers.lookup = (id) => lookupAnswer(id, 'not_found');
  expect(await said()).toBe('点数不足');
});

test('Ombrix3.5: a press for what was left says why it sends nothing, also where the reply to another got lost', async () => {
  const page = imagePage();
  const work = page.open();
  page.answers.submit = () => {
    throw page.sentIds.length > 1 ? keptBack['a new price'] : transportError('network_error');
  };
  page.answers.lookup = (id) => lookupAnswer(id, 'not_found');
  await work.submitImageRequest(submission('image_gpt_2_5', { count: 3 }));
  const said = async () => {
    await work.submitImageRequest(submission('image_gpt_2_5', { count: 3 }));
    const { message, hasFailed } = work.view.getState();
    return [page.sentIds.length, message, hasFailed];
  };
  // Three requests left at the first press and the two kept back at the second, which makes five.
  // The new price is told as a state and not as a failure, hence false.
  expect(await said()).toEqual([5, '服务端价格已更新，本项未提交', false]);
  page.storage.room = 0;
  const full = '图片原请求恢复记录无法完整保存，本次未提交；请检查本地存储并保留原请求';
  // The number stays at five because nothing leaves with a full store, and this time it is a
  // failure.
  expect(await said()).toEqual([5, full, true]);
});

test('Ombrix3.5: a new price charges nothing, and the request can be given up', async () => {
  const page = imagePage();
  const work = page.open();
  page.answers.submit = () => {
    throw new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, '价格变化');
  };
  await work.submitImageRequest(submission('image_gpt_2_5', { count: 2 }));
  const refused = ['报价变化', '服务端价格已更新，本项未提交'];
  expect(page.tasks().map(fields('status', 'message'))).toEqual([refused, refused]);
  await work.submitImageRequest(submission('image_gpt_2_5', { count: 2 }));
  // Four sendings with two different ids: the second press sends the same requests again and makes
  // no new ones, so there are still two cards to give up.
  expect([page.sentIds.length, new Set(page.sentIds).size]).toEqual([4, 2]);
  expect(work.view.getState().message).toBe('服务端价格已更新，本项未提交');

  await work.cancelUnsubmittedRequests();
  expect(page.tasks().map(fields('status'))).toEqual([['已取消生成'], ['已取消生成']]);
  // Giving up has to clear the open requests as well as the cards. What stayed among them would be
  // sent by the next press.
  expect(work.view.getState()).toMatchObject({ workflow: { pending: [] }, message: '已取消尚未提交的请求' });
});

test('Ombrix3.5: what was saved from its card is done at once, and is not saved again', async () => {
  const page = imagePage();
  const work = page.open();
  page.answers.save = () => '目录没有写入权限';
  await work.submitImageRequest(submission('image_gpt_2_5', { count: 1 }));
  // No time passes here; this only lets what is already due run to its end.
  await page.pass(0);
  const [task] = page.tasks();
  expect(task?.status).toBe('保存失败');
  // The image was made but not saved, so its request is still open and could be saved by the page
  // or by its card.
  expect(work.view.getState()).toMatchObject({ workflow: { pending: [{}] }, hasFailed: true });

  page.patch(task?.id ?? '', { status: '已完成' });
  // No time passes between the patch and this check: the request closes and the message ends with
  // the change of the card itself.
  expect(work.view.getState()).toMatchObject({ workflow: { pending: [] }, message: '' });
  page.open();
  await page.pass(3_000);
  // The one save is the attempt that failed. The page that was opened afterwards finds nothing
  // open and does not fetch the image a second time.
  expect([page.saved.length, page.tasks()[0]?.status]).toEqual([1, '已完成']);
});

test.each(['image_nanoBanana2', 'image_gpt', 'image_gpt_2_5'])(
  'however full the store is, no request of %s leaves that could not be found again',
  async (model) => {
    const outcomes = new Set<boolean>();
    // The ledger also wants room for the results.
    const least = model === 'image_gpt_2_5' ? 250_000 : 0;
    // This tries 25 sizes, from the least up to 12,000 above it in steps of 500. A fresh page each
    // time keeps one round from using up the room of the next.
    for (let room = least; room <= least + 12_000; room += 500) {
      const page = imagePage();
      const work = page.open();
      page.storage.room = room;
      // It runs at the moment of sending, when the record must already be there. It looks among
      // the tasks and the open requests, as the two roads keep their records in different places.
      const canBeFound = (id: unknown) => {
        const requests = [...page.tasks(), ...work.view.getState().workflow.pending];
        expect(requests.some((request) => request.id === id && request.regenerateRequest)).toBe(true);
      };
      page.answers.submitOlder = ({ client_request_id: id }) => canBeFound(id);
      page.answers.submit = canBeFound;
      await work.submitImageRequest(submission(model, { count: 2 }));
      const hasLeft = page.sent.length + page.sentIds.length > 0;
      // Where nothing has left, the seller has to be told so; otherwise a press into a full store
      // would seem to do nothing.
      if (!hasLeft) expect(work.view.getState().message).toContain('本次未提交');
      outcomes.add(hasLeft);
    }
    // Both outcomes must have occurred, one with too little room and one with enough. If the
    // records grew beyond the range, all rounds would end alike and prove nothing about the border
    // between them.
    expect(outcomes.size).toBe(2);
  },
);

test('a form that changes in the last moment leaves requests that wait for the seller', async () => {
  const page = imagePage();
  const work = page.open();
  const sending = work.submitImageRequest(submission('image_gpt_2_5', { count: 2 }));
  // This yields to the microtask queue until the requests are stored and ready but have not left.
  // The form has to change in just that gap: earlier there would be no cards yet, later the
  // requests would be gone.
  while (page.ledger()[0]?.status !== '准备提交') await Promise.resolve();
  work.formChanged();
  await sending;
  expect(page.tasks().map(fields('status'))).toEqual([['等待继续生成'], ['等待继续生成']]);

  await work.submitImageRequest(submission('image_gpt_2_5', { count: 2 }));
  await page.pass(3_000);
  // The next press sends the two that were waiting. There are still two cards, so it has not
  // ordered the same images a second time.
  expect([page.sentIds.length, page.tasks().map(fields('status'))]).toEqual([2, [['已完成'], ['已完成']]]);
});

test('a form that changes while its images are uploaded is not sent, which is said until the next press', async () => {
  const page = imagePage();
  const work = page.open();
  // A changed field reaches the work in two ways: one holds back what is being sent, the other
  // ends messages about the earlier form.
  const type = (prompt: string) => {
    work.formChanged();
    work.notice.follow({ prompt });
  };
  type('晨');
  const sending = work.submitImageRequest(submission('image_gpt_2_5', {}, ['cup.png']));
  type('晨光');
  await sending;
  // The seller goes on typing after the submission was dropped. Changes of the form usually end a
  // message, but this one has to outlast them, or it would vanish before it was read.
  for (const prompt of ['晨光中', '晨光中的杯子']) type(prompt);
  expect([page.sentIds, page.tasks()]).toEqual([[], []]);
  expect(work.view.getState()).toMatchObject({ busy: false, message: '生成参数已变化，尚未提交；请重新点击生成' });
  await work.submitImageRequest(submission('image_gpt_2_5', {}, ['cup.png']));
  expect(work.view.getState().message).not.toContain('参数已变化');
});

test('after a change of account nothing is written for the old one', async () => {
  const page = imagePage();
  const work = page.open();
  page.answers.submitOlder = ({ client_request_id: id }) => {
    // The account changes while the reply is under way. The work belongs to the old one, so
    // nothing it learns from here on may be stored or saved.
    beginAccountScope({ actor_user_id: 8 });
    return { task_id: `old_${id}`, status: 'processing' };
  };
  await work.submitImageRequest(submission('image_nanoBanana2'));
  expect([page.tasks(), page.saved]).toEqual([[], []]);
});

test.each<[text: string, model: string, form: object]>([
  ['请先输入提示词或上传参考图', 'image_gpt', { prompt: ' ' }],
  ['当前模型不支持所选分辨率，请重新选择', 'image_gpt', { resolution: '2K' }],
  ['Ombrix3.1 需要填写提示词', 'image_ombrix3_1', { prompt: '' }],
])('"%s"', async (text, model, form) => {
  const page = imagePage();
  const work = page.open();
  // Only the row for Ombrix3.1 gets a photo. It shows that this model wants words even then, while
  // in the first row, where a blank prompt counts as none, both are missing.
  await work.submitImageRequest(submission(model, form, text.includes('3.1') ? ['cup.png'] : []));
  expect([work.view.getState().message, page.tasks()]).toEqual([text, []]);
});

test.each(['image_gpt_2_5', 'image_nanoBanana2'])(
  'that a press was refused is still read once the images of an earlier one with %s are saved',
  async (model) => {
    const page = imagePage();
    const work = page.open();
    // The answers are copied first, because the next lines replace functions on the same object
    // and the originals are needed again further down.
    const [{ query, queryOlder }, running] = [{ ...page.answers }, () => ({ status: 'processing' })];
    page.answers.query = (id) => taskReply(id, 'running');
    page.answers.queryOlder = running;
    // This press is not awaited, since its images stay in the making until the answers are put
    // back.
    void work.press(submission(model, { count: 1 }));
    await page.pass(1_000);
    await work.press(submission(model, { prompt: '' }));
    const refused = '请先输入提示词或上传参考图';
    expect(work.view.getState().message).toBe(refused);
    Object.assign(page.answers, { query, queryOlder });
    for (let times = 0; times < 5; times += 1) await page.pass(10_000);
    expect(page.tasks().map(fields('status'))).toEqual([['已完成']]);
    // The earlier order has finished in the meantime, but its success must not take the place of
    // the refusal, which the seller has not acted on yet.
    expect(work.view.getState()).toMatchObject({ message: refused, hasFailed: true });
    // Whoever saves a copy then reads of that.
    await work.saveCurrent();
    // Saving a copy is a press of its own, so what it has to say does replace the refusal.
    expect(work.view.getState().message).not.toBe(refused);
  },
);
