/*
 * Runs packages of the older models on a fixture page whose `answers` decide how uploads, folders,
 * submissions, queries, saves and reports turn out, then compares the table, log, message, task
 * list and reports. Answers are set before `submit`, which resolves once the run has ended, so its
 * outcome can be read straight after. What happens later goes through the task list: a test
 * patches or restores a stored task, and the watcher that the run leaves behind carries the change
 * on to the table and reports. Products run side by side, so some tests sort their results before
 * comparing.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import { restoreCompletedStoredTask } from '../../core/tasks/older-requests/restore-task.ts';
import { countOwn } from '../../core/tasks/store/own-things.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { packageOrder, packagePage } from './package-work.fixture.ts';

/**
 * The number in an address counts from 0, so the fourth tile of a picture ends in `/3.png`.
 */
const tiles = (count: number) => Array.from({ length: count }, (_, index) => `plrn-local://tile/${index}.png`);

beforeEach(() => {
  // Gives as many tiles as the caller wants to show, or one. That is how a single request for main
  // images ends as four files, and one for detail images as nine.
  const sliceGeneratedImage = async ({ displayOutputCount = 1 }) => ({
    ok: true,
    previewUrls: tiles(displayOutputCount),
  });
  vi.stubGlobal('window', { pelorin: { sliceGeneratedImage } });
});
afterEach(() => vi.unstubAllGlobals());

test('every product gets its folder, its pictures and its report, and each photo is uploaded once', async () => {
  const page = packagePage();
  const work = page.open();
  const steps = ['main_images', 'white_bg', 'detail_images', 'sku_images'] as const;
  await work.submit(packageOrder(['墨绿保温杯', '红帆布鞋'], { steps: [...steps], skuSizes: [1, 2] }));

  // Five requests are made from each photo, yet it is uploaded once: the address is shared by the
  // steps of its product.
  expect(page.uploaded).toEqual(['IMG_1.jpg', 'IMG_2.jpg']);
  // Each product needs one request for main images, one for the white background, one for the
  // detail images and one for each of two SKU sizes: 5, so 10 for both.
  expect(page.sent).toHaveLength(10);
  expect(new Set(page.sent.map((body) => body.client_request_id)).size).toBe(10);
  // The folder of a product ends in a stamp of date and time, which is cut off here because it
  // depends on the clock.
  const folders = page.saved.map(({ outputDir, images }) => [outputDir.replace(/_\d{8}_\d{6}/, ''), images.length]);
  expect(folders).toEqual(
    expect.arrayContaining([
      ['D:\\素材\\墨绿保温杯/主图', 4],
      ['D:\\素材\\墨绿保温杯/白底图', 1],
      ['D:\\素材\\红帆布鞋/详情页', 9],
      ['D:\\素材\\红帆布鞋/SKU图片', 1],
    ]),
  );
  const { 墨绿保温杯: report } = page.reports();
  // The 16 files are 4 main images, 1 on white, 9 detail images and 2 SKU pictures.
  expect(report?.summary).toMatchObject({ status: 'success', total_files: 16, success_steps: 4 });
  // Two packs at 2 points each make the 4 points of this step.
  expect(report?.steps.at(-1)).toMatchObject({ sku_quantities: [1, 2], points_actual: 4, size_tier: '1K' });
  expect(work.view.getState()).toMatchObject({ message: '一键商品素材包已完成', isRunning: false });
  const { rows, log } = work.view.getState();
  expect(rows[0]).toMatchObject({ statuses: { main_images: '已完成', sku_images: '已完成' } });
  for (const line of [
    '商品 1 主图：正在提交主图任务',
    '商品 2 详情页：正在提交详情页任务',
    '商品 2 SKU 图片：正在保存 SKU 图片',
  ]) {
    expect(log.join('\n')).toContain(line);
  }
});

test('what is written for one detail page is ordered for that page', async () => {
  const page = packagePage();
  // The place in the list is the number of the page: index 1 is page 2 and index 8 is page 9. The
  // entry that is only a space must be dropped like the unfilled ones, while the line break within
  // a text has to survive.
  const detailPrompts = ['', '轻到\n忘记', ' ', '', '', '', '', '', '「保温12時間」'];
  await page
    .open()
    .submit(packageOrder(['杯子'], { steps: ['detail_images'], detailPromptMode: 'manual', detailPrompts }));
  const [{ prompt, params } = {}] = page.sent;
  // The closing `$` makes sure that nothing follows the words for page 9, so no heading is left
  // for a page without words.
  expect(prompt).toMatch(/用户补充要求：\n详情页方案2：轻到\n忘记\n\n详情页方案9：「保温12時間」$/);
  expect(params).toMatchObject({ 详情页方案2提示词: '轻到\n忘记', 详情页方案9提示词: '「保温12時間」' });
});

test('while the pictures of a step are cut and saved, its state says so', async () => {
  const page = packagePage();
  const work = page.open();
  const states = new Set<string | undefined>();
  // Runs in the middle of saving, the one moment at which this state can be seen: after `submit`
  // the row has already moved on. The set keeps each different state once, however often a save is
  // asked for.
  page.answers.save = () => {
    states.add(work.view.getState().rows[0]?.statuses.detail_images);
    return '';
  };
  await work.submit(packageOrder(['杯子'], { steps: ['detail_images'] }));
  expect([...states]).toEqual(['保存中']);
});

test('one failure stops nothing else, and is told with its reason', async () => {
  const page = packagePage();
  // Each product fails in another place: the first at one of its requests, the second at its
  // upload, the third at its folder. `IMG_2.jpg` is the photo of the second product.
  page.answers.upload = async (name) => {
    if (name === 'IMG_2.jpg') throw new ApiRequestError(413, {}, '素材超过服务器直传上限');
  };
  page.answers.submitOlder = (body) => {
    if (body.workspace === 'white') throw new ApiRequestError(402, {}, '点数不足');
    return { task_id: `old_${body.client_request_id}`, status: 'processing' };
  };
  page.answers.prepare = async (folder) => {
    if (folder.includes('台灯')) throw new Error('EACCES: permission denied');
    return folder;
  };
  const work = page.open();
  await work.submit(packageOrder(['杯子', '鞋子', '台灯'], { steps: ['main_images', 'white_bg'] }));

  const { 杯子: cup, 鞋子: shoes, 台灯: lamp } = page.reports();
  expect(cup?.steps).toMatchObject([{ status: 'success' }, { status: 'failed', error: '点数不足' }]);
  // Without a photo neither step can be sent, so both carry the reason of the upload.
  expect(shoes?.steps).toMatchObject([{ error: '素材超过服务器直传上限' }, { error: '素材超过服务器直传上限' }]);
  // The folder of this product could not be made, so there is no place for a report.
  expect(lamp).toBeUndefined();
  const { rows, message, log } = work.view.getState();
  expect(rows.map(({ statuses }) => [statuses.main_images, statuses.white_bg])).toEqual([
    ['已完成', '失败'],
    ['失败', '失败'],
    ['失败', '失败'],
  ]);
  // Steps are counted, not products: 1 of the first, 2 of the second and 2 of the third make 5.
  expect(message).toBe('素材包有 5 个任务失败，其余任务已继续执行');
  expect(log.join('\n')).toContain('商品 2 上传商品图失败：素材超过服务器直传上限');
  // The log tells the seller what to do, and not the system's own EACCES text.
  expect(log.join('\n')).toContain('商品 3 准备输出目录失败：无法创建商品文件夹，请重新选择输出目录');
});

test('a product that breaks off counts as failed, and the others go on', async () => {
  const page = packagePage();
  const { loadGenerationTasks } = page.tasks;
  const work = page.open();
  // Breaks only the next read of the list; later reads reach the real method again. The run reads
  // the list to see whether there is room, so one product breaks off before it has a task and the
  // other is left with the single one expected below.
  vi.spyOn(page.tasks, 'loadGenerationTasks').mockImplementationOnce(() => {
    throw new Error('disk I/O error');
  });
  await work.submit(packageOrder(['杯子', '鞋子']));
  expect(loadGenerationTasks()).toHaveLength(1);
  const { log, message } = work.view.getState();
  expect(log.join('\n')).toContain('商品素材包任务异常：操作失败，请稍后重试');
  expect(message).toBe('素材包有 1 个任务失败，其余任务已继续执行');
});

test('where all have failed, the end counts them', async () => {
  const page = packagePage();
  page.answers.submitOlder = () => {
    throw new ApiRequestError(402, {}, '点数不足');
  };
  const work = page.open();
  await work.submit(packageOrder(['杯子', '鞋子']));
  expect(work.view.getState().message).toBe('素材包有 2 个任务失败，其余任务已继续执行');
});

test('a lost reply is no failure: the package is not called complete', async () => {
  const page = packagePage();
  // After a 502 nobody knows whether the server took the order. The request must therefore be kept
  // with the payload that was sent, and neither be repeated nor be counted as failed.
  page.answers.submitOlder = () => {
    throw new ApiRequestError(502, {}, '');
  };
  const work = page.open();
  await work.submit(packageOrder(['杯子']));
  expect(page.sent).toHaveLength(1);
  expect(page.tasks.loadGenerationTasks()).toMatchObject([
    { status: '等待恢复', generationSubmissionState: 'unknown', regenerateRequest: { payload: page.sent[0] } },
  ]);
  expect(page.reports().杯子).toMatchObject({ steps: [{ status: 'running' }], summary: { status: 'partial_failed' } });
  expect(page.reportTexts().at(-1)).toContain('[未完成] 主图生成');
  expect(work.view.getState().message).toBe('任务处理中，结果会自动更新');
  const [lost] = page.tasks.loadGenerationTasks();
  const reply = { status: 'completed', result_urls: ['https://media.example/1.png'] };
  if (lost) await restoreCompletedStoredTask(lost, reply, {}, page.saver);
  // The message was tied to the running tasks, so it goes away once the lost one has been
  // restored.
  expect(work.view.getState().message).toBe('');
});

test('a picture that comes late, or is saved again, reaches table and reports, too', async () => {
  const page = packagePage();
  // The body is already in `page.sent` when this is called, so the length is the number of the
  // present request: the first loses its reply, the second is refused and the third is made but
  // can't be saved.
  page.answers.submitOlder = (body) => {
    if (page.sent.length === 1) throw new ApiRequestError(502, {}, '');
    if (page.sent.length === 2) throw new ApiRequestError(402, {}, '点数不足');
    return { task_id: `old_${body.client_request_id}`, status: 'processing' };
  };
  page.answers.save = () => '磁盘空间不足';
  const work = page.open();
  const order = packageOrder(['杯子', '鞋子', '台灯'], { steps: ['white_bg'] });
  await work.submit(order);
  const states = () => Object.values(page.reports()).map(({ steps: [step] }) => [step?.status, step?.files.length]);
  // Which product meets which answer depends on the order in which they get to submit, so the
  // states are sorted and not matched to names. The lost request still counts as running.
  expect(states().toSorted()).toEqual([
    ['failed', 0],
    ['failed', 0],
    ['running', 0],
  ]);
  const statuses = () => work.view.getState().rows.map((row) => row.statuses.white_bg);
  // Sorted by character code, not by progress.
  expect(statuses().toSorted()).toEqual(['保存失败', '失败', '生成中']);
  expect(countOwn(page.tasks.ownThings(), work.thingsOfPress(order))).toBe(2);

  page.answers.save = () => '';
  // The refused request has no picture to come and is left out; the lost one and the unsaved one
  // both get theirs.
  for (const task of page.tasks.loadGenerationTasks().filter(({ status }) => status !== '提交失败')) {
    const reply = { status: 'completed', result_urls: ['https://media.example/1.png'] };
    await restoreCompletedStoredTask(task, reply, {}, page.saver);
  }
  await page.pass(0);
  expect(states().toSorted()).toEqual([
    ['failed', 0],
    ['success', 1],
    ['success', 1],
  ]);
  expect(statuses().toSorted()).toEqual(['失败', '已完成', '已完成']);
});

// The columns are the title, what is refused (a workspace or a photo) and the message at the end.
// In the last row two steps were never sent. `tellEnd` then ties its message to no tasks, so the
// first count, 2 unsent steps and 2 unsaved ones, still stands after the other pictures are saved.
test.each([
  ['all of them come in the end', [], ''],
  ['one was refused', ['white'], '素材包有 3 个任务失败，其余任务已继续执行'],
  ['a photo was never uploaded', ['IMG_1.jpg'], '素材包有 4 个任务失败，其余任务已继续执行'],
])('that pictures could not be saved is said until they are there: %s', async (_, failing, said) => {
  const page = packagePage();
  // Serves uploads and submissions alike, as names of photos and workspaces don't overlap. `some`
  // can compare with an unknown value, where `includes` would demand a string.
  const failIf = (name: unknown) => {
    if (failing.some((one) => one === name)) throw new ApiRequestError(402, {}, '点数不足');
  };
  page.answers.upload = async (name) => failIf(name);
  page.answers.submitOlder = (body) => {
    failIf(body.workspace);
    return { task_id: `old_${body.client_request_id}`, status: 'processing' };
  };
  page.answers.save = () => '资源下载失败，可重新保存';
  const work = page.open();
  const products = failing.length > 0 ? ['杯子', '鞋子'] : ['杯子'];
  await work.submit(packageOrder(products, { steps: ['white_bg', 'sku_images'], skuSizes: [1, 2] }));
  expect(work.view.getState().message).toContain('个任务失败');
  // From here on no report can be written, which must not keep the message from following the
  // pictures.
  page.answers.report = () => Promise.reject(new Error('EBUSY: resource busy or locked'));
  // Tasks are saved one by one with a pause between, so the run also sees a step of which only one
  // pack is there. Refused tasks have another status and stay as they are.
  for (const { id, status } of page.tasks.loadGenerationTasks()) {
    const details = { 已保存路径: `D:\\${id}.png` };
    if (status === '保存失败') page.tasks.patchGenerationTask(id, { status: '已完成', details });
    await page.pass(0);
  }
  expect(work.view.getState().message).toBe(said);
});

test('a picture that is saved from its card while others are still made counts at the end', async () => {
  const page = packagePage();
  // The picture being saved is already counted, so just the first save fails.
  page.answers.save = () => (page.saved.length === 1 ? '磁盘空间不足' : '');
  const { queryOlder } = page.answers;
  let first = '';
  // Holds back the second picture until the first has failed to save, then marks the first as
  // saved, as its card would. The run is still waiting at that moment, so its end has to read the
  // task list again instead of trusting what it noted earlier.
  page.answers.queryOlder = (taskId) => {
    first ||= taskId;
    const unsaved = page.tasks.loadGenerationTasks().find(({ status }) => status === '保存失败');
    if (taskId !== first && !unsaved) return { task_id: taskId, status: 'processing' };
    if (unsaved) page.tasks.patchGenerationTask(unsaved.id, { status: '已完成' });
    return queryOlder(taskId);
  };
  const work = page.open();
  await work.submit(packageOrder(['杯子', '鞋子'], { steps: ['white_bg'] }));
  expect(work.view.getState().message).toBe('一键商品素材包已完成');
  expect(work.view.getState().rows.map(({ statuses }) => statuses.white_bg)).toEqual(['已完成', '已完成']);
});

test('packs of which the list has dropped one are whole once the other is saved, and so is their report', async () => {
  const page = packagePage();
  page.answers.save = () => (page.saved.length === 1 ? '磁盘空间不足' : '');
  const work = page.open();
  await work.submit(packageOrder(['杯子'], { steps: ['sku_images'], skuSizes: [1, 2] }));
  // One second later than the packs, so that the 120 finished tasks are the newer ones and push
  // the finished pack off the list. The unsaved pack stays.
  const updatedAt = new Date(page.now() + 1_000).toISOString();
  const others = Array.from({ length: 120 }, (_, place) => storedTask({ id: `${place}`, status: '已完成', updatedAt }));
  page.tasks.upsertGenerationTasks(others);
  // This `page` is the field of the task and hides the fixture page within the filter.
  const packs = page.tasks.loadGenerationTasks().filter(({ page }) => page === 'product_package');
  expect(packs.map(({ status }) => status)).toEqual(['保存失败']);
  page.tasks.patchGenerationTask(packs[0]?.id ?? '', { status: '已完成', details: { 已保存路径: 'D:\\2.png' } });
  await page.pass(0);
  expect(work.view.getState().rows[0]?.statuses.sku_images).toBe('已完成');
  // Two files, although the list knows only one of the packs by now: what the run has noted of the
  // dropped one must still count.
  expect(page.reports().杯子).toMatchObject({ summary: { status: 'success', total_files: 2 } });
});

test('a picture that the seller saves elsewhere is there, also when the folder with the report has gone', async () => {
  const page = packagePage();
  page.answers.save = () => '无法创建保存目录';
  page.answers.report = () => Promise.reject(new Error('ENOENT: no such file or directory'));
  const work = page.open();
  await work.submit(packageOrder(['杯子'], { steps: ['white_bg'] }));
  const { log } = work.view.getState();
  for (const { id } of page.tasks.loadGenerationTasks()) {
    // The new path lies outside the folder of the package; the step counts as done all the same.
    const details = { 已保存路径: 'E:\\上架\\1.png' };
    page.tasks.patchGenerationTask(id, { status: '已完成', outputDir: 'E:\\上架', details });
  }
  await page.pass(0);
  const { rows, log: later } = work.view.getState();
  expect(rows[0]).toMatchObject({ statuses: { white_bg: '已完成' }, details: { white_bg: '已保存 1 个文件' } });
  // The report can't be written this time either, but the log must not grow by another line about
  // it.
  expect(later).toEqual(log);
});

test('pictures that are in the folder count, also while a preview holds their report', async () => {
  const page = packagePage();
  let writes = 0;
  const held = Object.assign(new Error('EBUSY: resource busy or locked'), { code: 'EBUSY' });
  // The first write goes through and later ones fail, as when a preview opens the report during
  // the run.
  page.answers.report = async () => {
    writes += 1;
    if (writes > 1) throw held;
  };
  const work = page.open();
  await work.submit(packageOrder(['杯子'], { steps: ['main_images', 'white_bg'] }));
  const toldOfReport = () => work.view.getState().log.filter((line) => line.includes('报告保存未完成'));
  const writesAtEnd = writes;
  // Wakes the watcher without changing a picture. It should neither try the report again nor tell
  // of it a second time, hence the 1 and the 0 below.
  for (const { id } of page.tasks.loadGenerationTasks()) page.tasks.patchGenerationTask(id, { progress: 100 });
  await page.pass(0);
  expect(work.view.getState()).toMatchObject({
    message: '一键商品素材包已完成',
    rows: [{ statuses: { main_images: '已完成', white_bg: '已完成' } }],
  });
  expect([toldOfReport().length, writes - writesAtEnd]).toEqual([1, 0]);
});

test('pictures that were not all saved, and packs of which one failed, keep what is there', async () => {
  const page = packagePage();
  // Only the fourth of the four main images fails.
  page.answers.save = (image) => (image.endsWith('/3.png') ? '磁盘空间不足' : '');
  page.answers.submitOlder = (body) => {
    if (body.sku_quantity === 2) throw new ApiRequestError(402, {}, '点数不足');
    return { task_id: `old_${body.client_request_id}`, status: 'processing' };
  };
  await page.open().submit(packageOrder(['杯子'], { steps: ['main_images', 'sku_images'], skuSizes: [1, 2, 3] }));
  const [main, packs] = page.reports().杯子?.steps ?? [];
  expect(main).toMatchObject({ status: 'failed', error: '磁盘空间不足', points_actual: 2 });
  // Three of the four tiles are kept, and the one request behind them is still paid with its 2
  // points.
  expect([main?.files.length, main?.task_ids.length]).toEqual([3, 1]);
  // Of three packs the one with two pieces was refused; the other two keep their files and cost 2
  // points each.
  expect(packs).toMatchObject({ status: 'failed', error: '点数不足', points_actual: 4 });
  expect([packs?.files.length, packs?.task_ids.length]).toEqual([2, 2]);
});

test('after a change of account nothing leaves, and the run ends', async () => {
  const page = packagePage();
  // The account changes while the photo is on its way, so its address arrives when the run is no
  // longer wanted.
  page.answers.upload = async () => {
    beginAccountScope({ actor_user_id: 8 });
  };
  const work = page.open();
  await work.submit(packageOrder(['杯子', '鞋子']));
  expect([page.sent, page.tasks.loadGenerationTasks()]).toEqual([[], []]);
  expect(work.view.getState().isRunning).toBe(false);
});

test('no more products run at once than the list of tasks has room for', async () => {
  const page = packagePage();
  let open = 0;
  let most = 0;
  // A request counts as open from its submission until its task is asked about. `most` keeps the
  // highest number reached.
  page.answers.submitOlder = (body) => {
    open += 1;
    most = Math.max(most, open);
    return { task_id: `old_${body.client_request_id}`, status: 'processing' };
  };
  const { queryOlder } = page.answers;
  page.answers.queryOlder = (taskId) => {
    open -= 1;
    return queryOlder(taskId);
  };
  const names = Array.from({ length: 125 }, (_, index) => `商品${index}`);
  await page.open().submit(packageOrder(names, { steps: ['white_bg'] }));
  expect(page.sent).toHaveLength(125);
  // With 125 products and 120 places the last ones have to wait. The lower bound shows that the
  // limit of four uploads at once doesn't hold back the requests that follow them.
  expect(most).toBeGreaterThan(80);
  expect(most).toBeLessThanOrEqual(120);
  expect(Object.values(page.reports()).filter(({ summary }) => summary.status === 'success')).toHaveLength(125);
});
