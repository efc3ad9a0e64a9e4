/*
 * Runs the designer's work from the press of a button to the saved files, against a page whose
 * service and disk answer as `page.answers` says. `order` opens a page and fills in a set; a press
 * is then started, mostly without waiting for it, and `page.pass` lets the work go on. Swapping an
 * answer between two passes makes a failure, a delay or a recovery. What came of it is read from
 * the view, from the task records, and from the lists of what was sent and saved. Most cases run
 * on both roads, since older and newer models send and recover differently.
 */
import { expect, test, vi } from 'vitest';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { lookupAnswer, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { noDownload, noFolder, sellerWhoChooses, takeAllTurns } from '../../core/tasks/saving/saving-host.fixture.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { analysisBlocker, generationBlocker, regenerationBlocker } from './button-rules.ts';
import { designerPage, fill, materialOf } from './designer.fixture.ts';
import { isBusy } from './designer-state.ts';
import type { DesignerWork } from './designer-work.ts';
import { resultsOf } from './image-results.ts';
import { setDraftKey } from './set-request.ts';
import { setStatusLabel, workflowMessage } from './shown-words.ts';

/**
 * Slots are keyed by the number of the image, and whole-number keys come out in rising order, so
 * entry 0 is image 1.
 */
const slotsOf = (work: DesignerWork) => Object.values(work.view.getState().slots).map(({ status }) => status);
/**
 * Makes the draft key from the state of this moment. After a changed prompt or model it therefore
 * asks about the new set, and no longer about the one that was ordered.
 */
const blockerOf = (work: DesignerWork) => {
  const state = work.view.getState();
  return generationBlocker(state, setDraftKey(state, work.ownerKey));
};

async function order(model: string, count = 4) {
  const page = designerPage();
  const work = page.open();
  await page.pass(1);
  fill(work, { model, count });
  return { page, work };
}

// Covers both roads. Five requests and five files show that nothing was sent twice, and the prompt
// typed after the press must neither stop the running set nor add to it.
test.each(['image_gpt_2_5', 'image_gpt', 'image_nanoBanana2_1'])(
  'a set with %s: one request and one file for each image, whatever is typed meanwhile',
  async (model) => {
    const { page, work } = await order(model, 5);
    void work.startSetGeneration();
    await page.pass(1);
    work.updateSetItem(1, '这是下一套的');
    await page.pass(60);
    const { set, images } = page.set();
    expect(set).toMatchObject({ status: '已完成', message: '全部生成完成', outputCount: '5' });
    expect(images.map(({ status }) => status)).toEqual(Array(5).fill('已完成'));
    // A model sends on one road only, so the sum of both lists is the number of requests whichever
    // model runs.
    expect([page.sentNewer.length + page.sentOlder.length, page.saved.length]).toEqual([5, 5]);
    const places = page.saved.map(({ subDirs, imageNumbers }) => [subDirs, imageNumbers]);
    // All files share one folder named after the set's record, and each is saved on its own under
    // the number of its image.
    expect(places).toEqual([1, 2, 3, 4, 5].map((number) => [[`商品套图_${set?.id}`], [number]]));
    const { status, slots } = work.view.getState();
    expect(status).toBe('all_success');
    // Once saved, the slots show the local files and no longer the addresses of the service.
    expect(Object.values(slots).every(({ url }) => url?.startsWith('plrn-local:'))).toBe(true);
  },
);

test.each([
  ['image_gpt_2_5', '@图片2', '@图片3'],
  ['image_nanoBanana2_1', '@图片2', '@图片3'],
  ['image_ombrix2_5', '@图片2', '@图片3'],
  // These get every photo with its name.
  ['image_gpt', '@图片3', '@图片2'],
  ['image_nanoBanana2', '@图片3', '@图片2'],
])(
  '%s is told of each photo by the name that it knows, also once another one was replaced',
  async (model, room, table) => {
    const { page, work } = await order(model, 1);
    work.updateMaterials((photos) => [...photos, materialOf('bench'), materialOf('room')]);
    work.updateSetItem(1, '背景用@图片3，桌面用@图片2');
    work.removeMaterial('bench');
    expect(blockerOf(work)).toBe('提示词引用了未上传的图片，请先上传对应素材或删除该引用');
    work.updateMaterials((photos) => [...photos, materialOf('table')]);
    await Promise.all([work.startSetGeneration(), page.pass(30)]);
    await Promise.all([work.regenerateSetImage(1), page.pass(30)]);
    // Records without a request are skipped. The photos lie in `urls` or in `image_refs`,
    // depending on the road, so both are searched as text, and the Set drops repeated mentions of
    // the same photo.
    const asked = page.tasks.loadGenerationTasks().flatMap(({ regenerateRequest }) => {
      if (!regenerateRequest) return [];
      const { prompt, urls, image_refs: refs } = regenerateRequest.payload;
      return { prompt, photos: [...new Set(JSON.stringify(urls ?? refs).match(/cup|table|room/g))] };
    });
    const wanted = { prompt: `背景用${room}，桌面用${table}`, photos: ['cup', 'room', 'table'] };
    // Two equal entries: the order and the image made anew must translate the names alike.
    expect(asked).toEqual([wanted, wanted]);
    // The translation touches what is sent and not what the seller has typed.
    expect(work.view.getState().rows[0]?.prompt).toBe('背景用@图片3，桌面用@图片2');
  },
);

test('an open request is known by its prompt, also where that was sent as it was typed', async () => {
  const { page, work } = await order('image_gpt_2_5', 1);
  page.answers.query = (id) => taskReply(id, 'running');
  work.updateMaterials((photos) => [...photos, materialOf('table'), materialOf('room')]);
  work.updateSetItem(1, '放在@图片3 旁边');
  await Promise.all([work.regenerateSetImage(1), page.pass(5)]);
  const state = work.view.getState();
  const [request] = state.perImageWorkflow.pending;
  // Puts another prompt into the open request and leaves the page as it is. Both the translated
  // and the typed wording must then be found to be the same image, while a different text must not
  // be.
  const blockerWith = (prompt: string) => {
    const payload = { ...request?.regenerateRequest.payload, prompt };
    const pending = [{ ...request, regenerateRequest: { ...request?.regenerateRequest, payload } }];
    return generationBlocker(
      { ...state, perImageWorkflow: { ...state.perImageWorkflow, pending: pending as never } },
      '',
    );
  };
  const sameSet = '这份套图任务正在处理，结果会自动更新';
  expect(['放在@图片2 旁边', '放在@图片3 旁边', '放在窗边'].map(blockerWith)).toEqual([sameSet, sameSet, '']);
});

// The draft key may depend only on choices that the model takes. Otherwise switching to another
// model, choosing png there and switching back would look like a new set, and the open one could
// be ordered twice.
test.each(['image_gpt_2_5', 'image_nanoBanana2_1', 'image_ombrix2_5'])(
  'a format that %s doesn’t take makes no other set',
  async (model) => {
    const { page, work } = await order(model, 1);
    // Keeps the set open on whichever road the model uses: the newer request goes on running, and
    // the older one fails on the network, so nobody knows whether it arrived.
    page.answers.query = (id) => taskReply(id, 'running');
    page.answers.submitOlder = () => Promise.reject(transportError('network_error'));
    void work.startSetGeneration();
    await page.pass(60);
    work.changeSetModel('image_nanoBanana2');
    work.changeChoice({ format: 'png' });
    // Another model makes another set, so the open one doesn't hold it back.
    expect(blockerOf(work)).toBe('');
    work.changeSetModel(model);
    expect(blockerOf(work)).toBe('这份套图任务正在处理，结果会自动更新');
  },
);

// Guards the difference between the two buttons: an analysis that is refused for its count must
// not bar drawing from typed prompts.
test('only the analysis knows no sets of five pictures', async () => {
  const { work } = await order('image_gpt', 5);
  expect(blockerOf(work)).toBe('');
  expect(analysisBlocker(work.view.getState())).toBe('当前数量暂不支持自动分析，可填写提示词直接生成');
});

// '/media/cup.png' is no http address, but the photo keeps its asset id. That id is enough to draw
// on the newer road; the older road and the analysis on both need the address.
test.each([
  ['image_gpt_2_5', ''],
  ['image_gpt', '参考图片尚未上传完成，请稍后再生成'],
])('a photo without an address that %s would leave out: "%s"', async (model, reason) => {
  const { work } = await order(model);
  work.updateMaterials((photos) => photos.map((photo) => ({ ...photo, url: '/media/cup.png' })));
  expect(blockerOf(work)).toBe(reason);
  expect(analysisBlocker(work.view.getState())).toBe('素材缺少有效上传凭证，请重新上传后分析');
});

test('a failed image leaves the others alone, and is made anew in its place', async () => {
  const { page, work } = await order('image_gpt');
  const answer = page.answers.queryOlder;
  // Ids on the older road end with the number of the image, so '-2' makes the second one fail and
  // passes the others on to the usual answer.
  page.answers.queryOlder = (id) => (id.endsWith('-2') ? { status: 'failed', message: '图片违规' } : answer(id));
  const head = () => setStatusLabel(work.view.getState()).label;
  const whileSaving: string[] = [];
  // Reads the heading at the moment of each save. The last reading must still say that work is
  // going on, because the set may call itself finished only after its last file is written.
  page.answers.save = () => {
    whileSaving.push(head());
    return '';
  };
  void work.startSetGeneration();
  await page.pass(30);
  expect([whileSaving.at(-1), head()]).toEqual(['生成中 3/4', '部分成功 3/4']);
  expect(page.set().set).toMatchObject({ status: '部分成功', message: '1 张失败，已保留成功图片' });
  expect(slotsOf(work)).toEqual(['succeeded', 'failed', 'succeeded', 'succeeded']);

  page.answers.queryOlder = answer;
  // The image made anew takes the choices as they are now, so the ratio changed after the order
  // has to turn up in its request.
  work.changeChoice({ ratio: '1:1' });
  void work.regenerateSetImage(2);
  await page.pass(0);
  // The slot turns to running at once, before the service has finished, and the finished
  // neighbours keep their state.
  expect(slotsOf(work)).toEqual(['succeeded', 'running', 'succeeded', 'succeeded']);
  await page.pass(30);
  expect(slotsOf(work)).toEqual(Array(4).fill('succeeded'));
  expect(page.sentOlder.at(-1)).toMatchObject({ aspect_ratio: '1:1' });
  // On its own the image is a set of one, hence number 1, yet its file goes into the folder of the
  // set it belongs to.
  expect(page.saved.at(-1)).toMatchObject({ imageNumbers: [1], subDirs: [`商品套图_${page.set().set?.id}`] });
});

// Images 1, 2 and 3 fail at first and are then made anew one by one. The words must count over the
// whole shown set: 1/4 done while the first is remade, two failures left after it, one after the
// second.
test('the page speaks of the whole set while one of its missing images is made anew, and after', async () => {
  const { page, work } = await order('image_gpt');
  const answer = page.answers.queryOlder;
  page.answers.queryOlder = (id) => (/-[123]$/.test(id) ? { status: 'failed', message: '图片违规' } : answer(id));
  void work.startSetGeneration();
  await page.pass(30);
  const says = () => [work.view.getState().status, work.view.getState().message];
  // Holds the service at 'processing' so that the words in between can be read, then gives the
  // usual answer back and reads them again. Returns both readings, first the one taken meanwhile.
  const remake = async (index: number) => {
    page.answers.queryOlder = () => ({ status: 'processing' });
    void work.regenerateSetImage(index);
    await page.pass(5);
    const meanwhile = says();
    page.answers.queryOlder = answer;
    await page.pass(30);
    return [meanwhile, says()];
  };
  expect(await remake(1)).toEqual([
    ['generating', '生成中，已完成 1/4 张'],
    ['partial_success', '2 张失败，已保留成功图片'],
  ]);
  await remake(2);
  // Opens the set again from its first record. The words are then worked out from the records, and
  // must agree with those the page showed live.
  const showFirst = () => {
    const first = page.tasks.loadGenerationTasks().find(({ id }) => id === work.view.getState().shownGroup);
    if (first) work.restoreTaskRecord(first);
    return [setStatusLabel(work.view.getState()).label, work.view.getState().message];
  };
  expect(showFirst()).toEqual(['部分成功 3/4', '1 张失败，已保留成功图片']);
  page.answers.save = () => '目录没有写入权限，请重新选择目录';
  // Entry 1 is the reading after the remake: the image itself was made, but its file could not be
  // written, and that outweighs the count of finished images.
  expect((await remake(3))[1]).toEqual(['save_failed', expect.stringContaining('目录没有写入权限')]);
  expect(showFirst()).toEqual(['保存失败', expect.stringContaining('目录没有写入权限')]);
  page.answers.save = () => '';
  await Promise.all([work.resaveShownSet(), page.pass(10)]);
  expect(showFirst()).toEqual(['成功', '全部生成完成']);
});

// A remake that fails must cost nothing that was there: the slot reports the failure but goes on
// showing the old picture.
test.each(['image_gpt_2_5', 'image_gpt'])('an image that can’t be made anew with %s stays', async (model) => {
  const { page, work } = await order(model);
  void work.startSetGeneration();
  await page.pass(30);
  const before = work.view.getState().slots[3]?.url;
  page.answers.query = (id) => taskReply(id, 'failed');
  page.answers.queryOlder = () => ({ status: 'failed' });
  void work.regenerateSetImage(3);
  // The second press comes while the first is under way and has to be ignored: four images and one
  // remake make five requests, not six.
  void work.regenerateSetImage(3);
  await page.pass(30);
  expect(work.view.getState().slots[3]).toMatchObject({ status: 'failed', url: before, error: expect.any(String) });
  expect(page.sentNewer.length + page.sentOlder.length).toBe(5);
  // The line above the main button says what has failed.
  expect([setStatusLabel(work.view.getState()).label, work.view.getState().message]).toEqual(['成功', '生成失败']);
});

// Addresses from the service run out. The images are finished while the turns for saving are
// taken, and the service's answer changes during the wait, so the expected address can only come
// from asking again right before saving.
test('images that wait long for their turn to be saved are fetched from addresses that still hold', async () => {
  const { page, work } = await order('image_gpt');
  const end = takeAllTurns();
  void work.startSetGeneration();
  await page.pass(30);
  page.answers.queryOlder = () => ({ status: 'completed', result_urls: ['https://media.example/signed-anew.png'] });
  await page.pass(300);
  end();
  await page.pass(1);
  expect(page.saved.map(({ images }) => images)).toEqual(Array(4).fill(['https://media.example/signed-anew.png']));
});

test('a set that is refused before its requests are written down leaves the page as it was', async () => {
  const { page, work } = await order('image_gpt_2_5');
  const before = work.view.getState();
  page.answers.canSave = () => false;
  // Not awaited yet, because the state has to be read in between: the page says that it is
  // submitting as soon as the button is pressed.
  const press = work.startSetGeneration();
  expect(work.view.getState()).toMatchObject({ status: 'submitting', message: '逐张校验费用并提交' });
  await press;
  const { status, message, perImageWorkflow } = work.view.getState();
  // Status and message return to what they were. The reason is told in the message of the
  // per-image workflow, and no record of a set is left behind.
  expect([status, message]).toEqual([before.status, before.message]);
  expect([perImageWorkflow.message, page.set().set]).toEqual(['输出目录尚未就绪，本次未提交生成', undefined]);
});

// The refusal is kept in the workflow of the newer road. The second and third cases go on with an
// older model, so a press there has to clear it as well.
test.each([
  ['makes it', 'image_gpt_2_5', 1],
  ['makes it with another model', 'image_gpt', 1],
  ['orders a set of another model', 'image_gpt', 4],
])('why an image could not be made anew is no longer read once the next press %s', async (_, model, images) => {
  const { page, work } = await order('image_gpt_2_5');
  void work.startSetGeneration();
  await page.pass(30);
  const says = () => workflowMessage(work.view.getState().perImageWorkflow);
  page.answers.canSave = () => false;
  await Promise.all([work.regenerateSetImage(1), page.pass(5)]);
  expect(says()).toBe('输出目录尚未就绪，本次未提交生成');
  page.answers.canSave = () => true;
  work.changeSetModel(model);
  await Promise.all([images > 1 ? work.startSetGeneration() : work.regenerateSetImage(1), page.pass(30)]);
  // Four files come from the first set, and one or four more from the next press.
  expect([page.saved.length, says()]).toEqual([4 + images, '']);
});

test('an image whose request was never sent is ordered anew with its new prompt', async () => {
  const { page, work } = await order('image_gpt_2_5');
  void work.startSetGeneration();
  await page.pass(30);
  const submit = page.answers.submit;
  // The service turns the request down with 409, so it is known not to have been accepted, unlike
  // after a network error, where that stays open.
  page.answers.submit = () => Promise.reject(new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, ''));
  await Promise.all([work.regenerateSetImage(1), page.pass(5)]);
  const [row] = work.view.getState().rows;
  // The refused request waits unsent and must not lock its image.
  expect(row && regenerationBlocker(work.view.getState(), row)).toBe('');
  page.answers.submit = submit;
  work.updateSetItem(1, '换一个角度');
  await Promise.all([work.regenerateSetImage(1), page.pass(30)]);
  expect(work.view.getState().slots[1]).toMatchObject({ status: 'succeeded' });
  // The old request is gone from the list and not kept beside the new one, or the image could
  // later be ordered once more with the old prompt.
  expect(work.view.getState().perImageWorkflow.pending).toEqual([]);
  expect(page.set().images[0]?.regenerateRequest?.payload.prompt).toBe('换一个角度');
});

// The fourth request gets no answer, so it may or may not have arrived. Ordering the same set
// again might pay twice and is barred; a changed prompt makes it another set, which is free.
test('an older image without an answer holds back only the same set', async () => {
  const { page, work } = await order('image_gpt');
  const answer = page.answers.submitOlder;
  page.answers.submitOlder = (body) =>
    String(body.client_request_id).endsWith('-4') ? Promise.reject(transportError('network_error')) : answer(body);
  void work.startSetGeneration();
  await page.pass(60);
  expect(page.set().images[3]).toMatchObject({ status: '等待恢复', generationSubmissionState: 'unknown' });
  expect(page.set().set).toMatchObject({ status: '生成中', message: '生成中，已完成 3/4 张' });
  // The slot goes on as running but is marked as lost, and the page isn't busy, so the choices for
  // the next set stay open.
  expect(work.view.getState().slots[4]).toMatchObject({ status: 'running', isLost: true });
  expect(isBusy(work.view.getState())).toBe(false);
  expect(blockerOf(work)).toBe('这份套图任务正在处理，结果会自动更新');
  work.updateSetItem(1, '另一套');
  expect(blockerOf(work)).toBe('');
});

test('after a change of price the rest of a set goes on, or is given up', async () => {
  const { page, work } = await order('image_gpt_2_5');
  const submit = page.answers.submit;
  // Every request is refused because its price has changed. They stay unsent until the seller
  // presses again or gives them up.
  page.answers.submit = () => Promise.reject(new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, ''));
  await Promise.all([work.startSetGeneration(), page.pass(5)]);
  expect(page.set().set).toMatchObject({ status: '等待继续生成' });
  // Nothing has been accepted, so the slots stay empty until the leftovers are given up and turn
  // into failures.
  expect(slotsOf(work)).toEqual([]);
  await work.cancelUnsent();
  await page.pass(1);
  expect(page.set().set).toMatchObject({ status: '已取消生成' });
  expect(slotsOf(work)).toEqual(Array(4).fill('failed'));

  await Promise.all([work.startSetGeneration(), page.pass(5)]);
  page.answers.submit = submit;
  // The submit answer works again, and this press sends the leftovers of the last one in place of
  // ordering a third set.
  await Promise.all([work.startSetGeneration(), page.pass(30)]);
  expect(page.set().set).toMatchObject({ status: '已完成' });
  // Counted without repeats, two sets of four give 8. A third set would have made it 12.
  expect(new Set(page.sentNewer).size).toBe(8);
});

test('a set stays done when the list of tasks has no place for its images any longer', async () => {
  const { page, work } = await order('image_gpt', 3);
  void work.startSetGeneration();
  await page.pass(30);
  const { set, images } = page.set();
  // Writes back the set with only its second image, as if the list had dropped the others. The
  // set's own record must then be enough for its status and its pictures.
  page.tasks.writeGenerationTasks([set, images[1]].flatMap((task) => task ?? []));
  expect(page.set().set).toMatchObject({ status: '已完成', resultImages: set?.resultImages });
});

test('no row stays locked by images whose records have gone', async () => {
  const { page, work } = await order('image_gpt', 3);
  void work.startSetGeneration();
  await page.pass(30);
  // Leaves both remakes unfinished, so their slots are running when the records are written anew.
  page.answers.queryOlder = () => ({ status: 'processing' });
  void work.regenerateSetImage(1);
  await page.pass(5);
  void work.regenerateSetImage(2);
  await page.pass(5);
  expect(slotsOf(work)).toEqual(['running', 'running', 'succeeded']);
  const { set, images } = page.set();
  // Writes back just the set and its images. The first slot can no longer wait for a record that
  // has gone, and shows its finished picture again.
  page.tasks.writeGenerationTasks([set, ...images].flatMap((task) => task ?? []));
  expect(slotsOf(work)).toEqual(['succeeded', 'running', 'succeeded']);
});

test.each(['image_gpt_2_5', 'image_gpt'])(
  'images of %s that could not be saved are saved again, and only those, before they can be ordered again',
  async (model) => {
    const { page, work } = await order(model);
    // Only the second file can't be written. The set counts as unsaved for that one image, and
    // must not be ordered again while it waits, since its images are made already.
    page.answers.save = (image) => (image.includes('-2.png') ? '目录没有写入权限，请重新选择目录' : '');
    void work.startSetGeneration();
    await page.pass(5);
    expect(page.set().set).toMatchObject({ status: '保存失败' });
    expect(work.view.getState().status).toBe('save_failed');
    expect(blockerOf(work)).toBe('图片已生成，重新保存到本地后可再次生成');
    page.answers.save = () => '';
    const before = page.saved.length;
    await Promise.all([work.resaveShownSet(), page.pass(10)]);
    // One save, with number 2: the three files that are already there aren't written once more.
    expect(page.saved.slice(before).map(({ imageNumbers }) => imageNumbers)).toEqual([[2]]);
    expect(page.set().set).toMatchObject({ status: '已完成' });
    expect(work.view.getState().perImageWorkflow.pending).toEqual([]);
    expect(blockerOf(work)).toBe('');
  },
);

// Some failures bring their own advice to save again, and the page adds that advice too.
// '资源下载失败，可重新保存' is therefore cut to '资源下载失败', while the call to choose another folder says
// something else and stays whole.
test.each([
  ['资源下载失败，可重新保存', '资源下载失败'],
  ['保存下载超时，可重新保存，无需重新生成', '保存下载超时'],
  ['目录没有写入权限，请重新选择目录', '目录没有写入权限，请重新选择目录'],
])('what could not be saved gives its advice once: "%s"', async (failure, reason) => {
  const { page, work } = await order('image_gpt');
  page.answers.save = () => failure;
  void work.startSetGeneration();
  await page.pass(5);
  expect(work.view.getState().message).toBe(`图片已生成，${reason}；预览已保留，可重新保存`);
  await Promise.all([work.saveChosenSlots(resultsOf(work.view.getState().slots)), page.pass(5)]);
  expect(work.view.getState().saved?.message).toBe(`${reason}；预览已保留，可再次保存`);
});

// The folder is fixed when the set is ordered. The page moves on to E:\next before the second try,
// but the missing image has to join the others in D:\out.
test.each(['image_gpt_2_5', 'image_gpt'])(
  'images of %s that could not be downloaded are saved with the others of their set, whichever folder the page shows then',
  async (model) => {
    const { page, work } = await order(model);
    page.answers.save = (image) => (image.includes('-2.png') ? noDownload : '');
    void work.startSetGeneration();
    await page.pass(5);
    page.answers.save = () => '';
    page.outputDir = 'E:\\next';
    await Promise.all([work.resaveShownSet(), page.pass(10)]);
    expect(page.set().images).toMatchObject(Array(4).fill({ status: '已完成', outputDir: 'D:\\out' }));
  },
);

test('where the folder of a set is gone, one press asks for another one, once, and until then the page says why', async () => {
  const { page, work } = await order('image_gpt');
  // Only the old folder refuses, so saving works as soon as the images are sent to another one.
  page.answers.save = (_, folder) => (folder === 'D:\\out' ? noFolder : '');
  void work.startSetGeneration();
  await page.pass(5);
  expect(work.view.getState()).toMatchObject({ status: 'save_failed', message: expect.stringContaining(noFolder) });
  const selectDirectory = sellerWhoChooses('E:\\new');
  await Promise.all([work.resaveShownSet(), page.pass(10)]);
  vi.unstubAllGlobals();
  // Four images lack a folder, but the seller is asked once for all of them.
  expect(selectDirectory).toHaveBeenCalledTimes(1);
  expect(page.set().set).toMatchObject({ status: '已完成', outputDir: 'E:\\new' });
  // The new folder is written into each image's record, also into the details, so that a later
  // save doesn't go back to the one that is gone.
  expect(page.set().images).toMatchObject(Array(4).fill({ outputDir: 'E:\\new', details: { 保存目录: 'E:\\new' } }));
});

test('unsaved images can be saved also when the list of tasks has let go of their set', async () => {
  const { page, work } = await order('image_gpt');
  page.answers.save = () => '目录没有写入权限，请重新选择目录';
  void work.startSetGeneration();
  await page.pass(5);
  // 86,400,000 ms are one day. Dated three days back, the set's record drops out of the list while
  // its four unsaved images stay.
  const createdAt = new Date(Date.now() - 3 * 86_400_000).toISOString();
  page.tasks.writeGenerationTasks(page.tasks.loadGenerationTasks().map((task) => ({ ...task, createdAt })));
  const [image, ...others] = page.tasks.loadGenerationTasks();
  expect([others.length, page.set().set]).toEqual([3, undefined]);
  page.answers.save = () => '';
  // With the set's record gone, the page has to find the shown group from one of the images.
  if (image) work.restoreTaskRecord(image);
  await Promise.all([work.resaveShownSet(), page.pass(3)]);
  expect(page.tasks.loadGenerationTasks().map(({ status }) => status)).toEqual(Array(4).fill('已完成'));
});

// After the remake the page shows images of two origins. Saving again must still find the second
// image of the first order, under its own number and in the set's folder.
test('files that are missing of a set are saved also once an image of it was made anew', async () => {
  const { page, work } = await order('image_gpt');
  page.answers.save = (image) => (image.includes('-2.png') ? '目录没有写入权限，请重新选择目录' : '');
  void work.startSetGeneration();
  await page.pass(30);
  const { set } = page.set();
  await Promise.all([work.regenerateSetImage(1), page.pass(30)]);
  page.answers.save = () => '';
  const before = page.saved.length;
  await Promise.all([work.resaveShownSet(), page.pass(10)]);
  expect(page.saved.slice(before)).toMatchObject([{ imageNumbers: [2], subDirs: [`商品套图_${set?.id}`] }]);
});

// Saved as part of the shown set, an image goes by the number of its own order: the remade second
// one is number 1 of a set of one, hence 1, 1, 3, 4. If the remake fails, the old second image
// stays and keeps its 2.
test.each([
  ['was made anew', [1, 1, 3, 4]],
  ['could not be made anew', [1, 2, 3, 4]],
])(
  'once an image %s, the set can be saved again as it is shown, and its folder has the numbers of the set',
  async (what, numbers) => {
    const { page, work } = await order('image_gpt');
    void work.startSetGeneration();
    await page.pass(30);
    const { set } = page.set();
    if (what !== 'was made anew') page.answers.queryOlder = () => ({ status: 'failed' });
    await Promise.all([work.regenerateSetImage(2), page.pass(30)]);
    page.saved.length = 0;
    await Promise.all([work.resaveShownSet(), page.pass(10)]);
    expect(page.saved.flatMap(({ imageNumbers }) => imageNumbers)).toEqual(numbers);
    // Chosen images are numbered by their place in the shown set instead, so the remade one gets 2
    // here.
    await work.saveChosenSlots(resultsOf(work.view.getState().slots));
    expect(page.saved.at(-1)).toMatchObject({ imageNumbers: [1, 2, 3, 4], subDirs: [`商品套图_${set?.id}`] });
  },
);

test('chosen images are saved under their numbers, from the service where the file has gone', async () => {
  const { page, work } = await order('image_gpt');
  void work.startSetGeneration();
  await page.pass(30);
  // Local files can't be read any more, so the first try with the preview fails and the second
  // takes the image's source. The last two saves show that order, both under number 3.
  page.answers.save = (image) => (image.startsWith('plrn-local:') ? '资源读取失败或格式不支持' : '');
  const { url = '', source = '' } = work.view.getState().slots[3] ?? {};
  await work.saveChosenSlots([{ index: 3, url, source }]);
  expect(page.saved.slice(-2).map(({ images, imageNumbers }) => [images, imageNumbers])).toEqual([
    [[url], [3]],
    [[source], [3]],
  ]);
  expect(work.view.getState().saved).toMatchObject({ message: '已保存 1 张图片到保存路径', hasFailed: false });
});

// A record points to its file by name. If that file was moved away and a later save gets the same
// name, the old record would show the new picture; it then has to let go of the name, unless both
// are the same image.
test('a chosen image may get the name of a file that was moved away, and no other image turns into it', async () => {
  const { page, work } = await order('image_gpt');
  void work.startSetGeneration();
  await page.pass(30);
  const { set, images } = page.set();
  await Promise.all([work.regenerateSetImage(2), page.pass(30)]);
  const { 2: remade, 3: third } = work.view.getState().slots;
  const shownBy = (id = '') => page.tasks.loadGenerationTasks().find((task) => task.id === id)?.resultImages;
  const name = 'D:\\out\\ecommerce_set_0.png';
  vi.stubGlobal('sessionStorage', memoryStorage());
  // Image 2 was remade, so the saved picture differs from the one in the first record, which must
  // fall back to its original address. Image 3 is the very same picture, so its record may keep
  // the name.
  for (const [index, chosen, kept] of [
    [2, remade, images[1]?.generationOriginalResultImages?.[0]],
    // Of the same image, the file is there again.
    [3, third, name],
  ] as const) {
    // Makes the record believe that its file has just the name that the next save will give.
    page.tasks.patchGenerationTask(images[index - 1]?.id ?? '', { resultImages: [name] });
    expect(shownBy(set?.id)?.[index - 1]).toBe(name);
    await work.saveChosenSlots([{ index, url: chosen?.url ?? '', source: chosen?.source ?? '' }]);
    expect([shownBy(images[index - 1]?.id), shownBy(set?.id)?.[index - 1]]).toEqual([[kept], kept]);
  }
  vi.unstubAllGlobals();
});

test('chosen images whose files are gone and whose addresses have run out come from the service', async () => {
  const { page, work } = await order('image_gpt');
  void work.startSetGeneration();
  await page.pass(30);
  page.answers.queryOlder = (taskId) => ({
    status: 'completed',
    result_urls: [`https://media.example/${taskId}.png?anew`],
  });
  // Neither the local files nor the stored addresses can be read; only an address that the service
  // gives anew ends with '?anew' and works.
  page.answers.save = (image) => (image.endsWith('?anew') ? '' : '资源读取失败或格式不支持');
  const chosen = resultsOf(work.view.getState().slots).slice(1, 3);
  await work.saveChosenSlots(chosen);
  // Both images are fetched with one fresh address each and saved together, under their places in
  // the set.
  expect(page.saved.at(-1)).toMatchObject({
    images: chosen.map(({ source }) => `${source}?anew`),
    imageNumbers: [2, 3],
  });
  expect(work.view.getState().saved).toMatchObject({ message: '已保存 2 张图片到保存路径', hasFailed: false });
});

test('an image that is being made anew is shown after a restart, and says what it waits for', async () => {
  const { page, work } = await order('image_gpt');
  void work.startSetGeneration();
  await page.pass(30);
  const answer = page.answers.queryOlder;
  page.answers.queryOlder = () => ({ status: 'processing' });
  void work.regenerateSetImage(2);
  await page.pass(5);
  page.leave(work);
  // The new page knows only what lies in the records. The slot runs and the message speaks of
  // syncing before any time has passed.
  const later = page.open();
  expect([slotsOf(later)[1], later.view.getState().message]).toEqual(['running', '正在同步任务结果']);
  // The remake belongs to the set that is shown, so its own slot tells of it and this sign stays
  // off.
  expect(later.view.getState().isRemaking).toBe(false);
  page.answers.queryOlder = answer;
  await page.pass(5);
  // The page does so every 30 seconds.
  later.resumeOlderRouteRegenerations();
  await page.pass(5);
  expect([slotsOf(later)[1], later.view.getState().message]).toEqual(['succeeded', '全部生成完成']);
});

// The send fails on the network and the service says that it is still accepting, so the requests
// may well be under way. After a restart the page may ask about them, but sending them again could
// pay twice.
test('a request on the newer road whose fate is open is shown as running after a restart, and is never sent again', async () => {
  const { page, work } = await order('image_gpt_2_5');
  page.answers.submit = () => Promise.reject(transportError('network_error'));
  page.answers.lookup = (id) => lookupAnswer(id, 'accepting');
  void work.startSetGeneration();
  await page.pass(5);
  page.leave(work);
  const later = page.open();
  await page.pass(5);
  expect(slotsOf(later)).toEqual(Array(4).fill('running'));
  page.answers.lookup = (id) => lookupAnswer(id, 'accepted');
  await page.pass(400);
  expect(slotsOf(later)).toEqual(Array(4).fill('succeeded'));
  // Four sends in all, from before the restart: the new page has found the results by asking, and
  // saved each of them once.
  expect([page.sentNewer.length, page.saved.length]).toEqual([4, 4]);
});
