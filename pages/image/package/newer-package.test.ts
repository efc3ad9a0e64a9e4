/*
 * Runs whole packages through a faked page and checks what leaves, what rows and reports show, and
 * which message the seller reads. A test opens a page, may swap single answers of the service or
 * the disk, submits an order and lets faked time pass before it looks. Submitting sends the
 * requests, passing time brings in results, and packages of the newer model get their reports
 * through writeReports. Answers can be swapped between two presses to play a failure and its
 * recovery. The stored tasks belong to the page, so a second work opened on it stands for a
 * restart.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { lookupAnswer } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { noFolder } from '../../core/tasks/saving/saving-host.fixture.ts';
import { countOwn } from '../../core/tasks/store/own-things.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import type { PackageOrder } from './package-options.ts';
import { packageOrder, packagePage, taskReply } from './package-work.fixture.ts';
import { pendingRequests } from './package-work-base.ts';
import { restoredPackageRows, storedPackageTasks, withUnlisted } from './stored-package.ts';

const tiles = (count: number) => Array.from({ length: count }, (_, index) => `plrn-local://tile/${index}.png`);
/**
 * The newer model, which the orders here name unless they are about the older ones.
 */
const model = 'image_gpt_2_5';

// Cutting is done by the desktop host. This one hands back as many addresses as tiles were asked
// for, or one where no number is given, and the file counts expected below rest on that.
beforeEach(() => {
  const sliceGeneratedImage = async ({ displayOutputCount = 1 }) => ({
    ok: true,
    previewUrls: tiles(displayOutputCount),
  });
  vi.stubGlobal('window', { pelorin: { sliceGeneratedImage } });
});
afterEach(() => vi.unstubAllGlobals());

/**
 * The helpers read stored tasks and view at each call, so a test can use them again after every
 * step and sees how things stand then.
 */
async function openPage() {
  const page = packagePage();
  const work = page.open();
  await page.pass(0);
  // Sorted by id, so that expectations do not hang on the order in which the store keeps its
  // tasks.
  const stored = () => page.tasks.loadGenerationTasks().toSorted((one, other) => one.id.localeCompare(other.id));
  // Stored tasks alone do not make the rows: requests that the work still holds as pending are
  // added first, or a step that was never sent would drop out of the table.
  const rows = () => {
    const tasks = withUnlisted(stored(), pendingRequests(work.view.getState()));
    return restoredPackageRows(storedPackageTasks(tasks, 'domestic'));
  };
  /** How much the seller has of what the next press makes. */
  const countHad = (order: PackageOrder, { thingsOfPress } = work) =>
    countOwn(page.tasks.ownThings(), thingsOfPress(order));
  return { ...page, work, stored, rows, countHad, message: () => work.view.getState().message };
}

test('a package leaves whole, and its reports say what was made of it', async () => {
  const page = await openPage();
  const order = packageOrder(['墨绿保温杯', '红帆布鞋'], {
    model,
    steps: ['main_images', 'sku_images'],
    skuSizes: [1, 2],
  });
  await page.work.submit(order);
  // Past its first 37 characters an id names the place of the product in the order, the step and,
  // for packs, the size. Two products with one main request and two sizes each make 2 × 3 = 6
  // requests.
  expect(page.sentIds.map((id) => id.slice(37)).sort()).toEqual([
    '1-main_images',
    '1-sku_images-1',
    '1-sku_images-2',
    '2-main_images',
    '2-sku_images-1',
    '2-sku_images-2',
  ]);
  await page.pass(5_000);
  await page.pass(5_000);
  expect(page.rows()).toMatchObject([
    { name: '墨绿保温杯', statuses: { main_images: '已完成', white_bg: '未启用', sku_images: '已完成' } },
    { name: '红帆布鞋', statuses: { main_images: '已完成' } },
  ]);
  const { workflows, message } = page.work.view.getState();
  // Eight main pictures are four for each product, and four pack pictures are one for each size
  // and product. That is why the report of one product below has 4 + 2 = 6 files.
  const told = [message, workflows.main_images.message, workflows.sku_images.message];
  expect(told).toEqual(['', '已自动保存 8 张图片', '已自动保存 4 张图片']);
  await page.work.writeReports();
  expect(page.message()).toBe('已按 2 个商品的实际任务和保存结果更新报告');
  // The packs step sums up its two requests, 3 points against 1.5 for the main step with its
  // single one.
  expect(page.reports().墨绿保温杯).toMatchObject({
    steps: [{ points_actual: 1.5 }, { points_actual: 3 }],
    summary: { status: 'success', total_files: 6 },
  });
});

test.each(['legacy', model] as const)(
  'where its folder is gone, a product of %s has its report beside its pictures',
  async (chosen) => {
    const page = await openPage();
    // Saving on D: is refused for want of the folder, while an empty answer counts as saved. So
    // the pictures have to end up below the folder remembered in the next line.
    page.answers.save = (_image, _index, folder) => (folder.startsWith('D:') ? noFolder : '');
    rememberOutputDir('product_package', 'domestic', 'E:\\新');
    await page.work.submit(packageOrder(['杯子'], { model: chosen, steps: ['white_bg'] }));
    await page.pass(5_000);
    // A package of the older models writes its report in the course of the run and has its rows in
    // the view. For the newer model the report is asked for, and the rows come from the stored
    // tasks.
    if (chosen === model) await page.work.writeReports();
    const [row] = chosen === model ? page.rows() : page.work.view.getState().rows;
    expect(row).toMatchObject({
      outputDir: expect.stringContaining('E:\\新\\杯子_'),
      statuses: { white_bg: '已完成' },
    });
    expect(page.reports().杯子).toMatchObject({ output_dir: row?.outputDir, summary: { total_files: 1 } });
  },
);

test('the same package waits for the first one; another word makes another package', async () => {
  const page = await openPage();
  // Replies stay at running, so the first package is still under way when the same order is
  // pressed again.
  page.answers.query = (id) => taskReply(id, 'running');
  const order = packageOrder(['杯子'], { model });
  await page.work.submit(order);
  await page.work.submit(order);
  expect([page.sentIds.length, page.message()]).toEqual([1, '这批商品正在处理，结果会自动更新']);
  // One changed word makes another package, which is sent although the first still runs.
  await page.work.submit({ ...order, options: { ...order.options, mainSellingPoints: '保温' } });
  expect(page.sentIds).toHaveLength(2);
  // Repeats the first order while it runs. Once the replies turn to completed, nothing of the
  // waiting may be left in the message.
  await page.work.submit(order);
  page.answers.query = (id) => taskReply(id, 'completed');
  await page.pass(5_000);
  await page.pass(5_000);
  expect(page.message()).toBe('');
});

test('a step that has waited for days to be sent still does so in the table', async () => {
  const page = await openPage();
  page.answers.query = (id) => taskReply(id, 'running');
  const { submit } = page.answers;
  page.answers.submit = (id) => {
    // The changed price stops this request at the door while its sister step goes through, so one
    // package is partly sent.
    if (id.endsWith('white_bg')) throw new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, '');
    return submit(id);
  };
  await page.work.submit(packageOrder(['杯子'], { model, steps: ['main_images', 'white_bg'] }));
  // Three days in milliseconds. The unsent step has no stored task by then, yet its row still says
  // that it is being prepared, because rows also take in the pending requests.
  await page.pass(3 * 86_400_000);
  expect(page.stored().map(({ id }) => id.slice(37))).toEqual(['1-main_images']);
  expect(page.rows()).toMatchObject([
    { statuses: { main_images: '生成中', white_bg: '准备生成', sku_images: '未启用' } },
  ]);
});

test('a package whose pictures could not be saved says what it waits for', async () => {
  const page = await openPage();
  // The text is what the failed save answers. The picture exists but is not on disk, and the
  // second press must not pay for it again: one id stays sent, and the message asks for the saving
  // first.
  page.answers.save = () => '无法创建保存目录，请重新选择目录';
  const order = packageOrder(['杯子'], { model });
  await page.work.submit(order);
  await page.pass(5_000);
  await page.work.submit(order);
  expect([page.sentIds.length, page.message()]).toEqual([1, '保存图片后可再次生成']);
});

test('a change before the confirmation holds all of it back, one after it nothing', async () => {
  const page = await openPage();
  const names = Array.from({ length: 10 }, (_, index) => `商品${index}`);
  // Uploads come before the confirmation, so a form that changes during one must keep all ten
  // products from leaving.
  page.answers.upload = async () => page.work.formChanged();
  const order = packageOrder(names, { model });
  await page.work.submit(order);
  // Whoever goes on with the form must not miss it.
  for (const outputRoot of ['D:\\素材', 'E:\\素材']) page.work.notice.follow({ ...order, outputRoot });
  expect([page.sentIds.length, page.message()]).toEqual([0, '账号、页面或参数已变化，尚未提交生成']);

  page.answers.upload = async () => undefined;
  // Now the form changes with every request that leaves. The order is confirmed by then, so all
  // ten still go.
  page.answers.submit = (id) => {
    page.work.formChanged();
    return taskReply(id, 'running');
  };
  await page.work.submit(packageOrder(names, { model }));
  expect(page.sentIds).toHaveLength(10);
});

// Both refusals come before the upload, as the empty list of uploaded pictures shows, and the
// message begins with the step it is about.
test.each([
  ['a ratio that the tier lacks', { ratios: { main_images: '7:3' } }, '主图：当前档位不支持 7:3，请重新选择比例'],
  ['a tier that is closed', { resolutions: { main_images: '8K' } }, '主图：所选分辨率尚未开放'],
])('%s is refused before anything is made', async (_, changes, refusal) => {
  const page = await openPage();
  await page.work.submit(packageOrder(['杯子'], { model, ...(changes as object) }));
  expect([page.uploaded, page.message()]).toEqual([[], refusal]);
});

test('a folder that can not be made holds the whole package back', async () => {
  const page = await openPage();
  // The raw error of the disk must not reach the seller, who reads a plain message instead. The
  // folder is made before the upload, so nothing has been uploaded either.
  page.answers.prepare = () => Promise.reject(new Error("EACCES: permission denied, mkdir 'D:/素材'"));
  await page.work.submit(packageOrder(['杯子'], { model }));
  expect([page.uploaded, page.message()]).toEqual([[], '商品保存目录准备失败，尚未提交生成']);
});

test('a package for which the list of tasks has no room is refused', async () => {
  const page = await openPage();
  // With one step for each product, 121 products would be 121 tasks in a single press.
  const names = Array.from({ length: 121 }, (_, index) => `商品${index}`);
  await page.work.submit(packageOrder(names, { model }));
  expect([page.uploaded, page.message()]).toEqual([[], '一次提交的任务过多，请减少商品或步骤']);
});

test('products that can not be reported yet are passed over, refused requests have ended', async () => {
  const page = await openPage();
  // The three products end differently: the first completes, the second is refused for want of
  // points, the third stays running.
  page.answers.query = (id) => taskReply(id, id.includes('-3-') ? 'running' : 'completed');
  page.answers.submit = (id) => {
    if (id.includes('-2-')) throw new ApiRequestError(402, { detail: '点数不足' }, '点数不足');
    return taskReply(id, 'running');
  };
  // The lookup confirms that the service knows nothing of the refused request, which lets it count
  // as ended and not as still open.
  page.answers.lookup = (id) => ({
    lookup_contract_version: 1,
    client_request_id: id,
    can_resubmit: false,
    found: false,
    recovery_state: 'not_found',
  });
  const order = packageOrder(['杯子', '鞋子', '台灯'], { model });
  await page.work.submit(order);
  await page.pass(5_000);
  await page.pass(5_000);
  await page.work.writeReports();
  // The refused product has a report as well, since a failure is an end too; only the running one
  // is passed over.
  expect(Object.keys(page.reports()).sort()).toEqual(['杯子', '鞋子']);
  expect(page.reports().鞋子?.steps).toMatchObject([{ status: 'failed', error: '点数不足' }]);
  // Of three products two count as had: the finished and the running one, not the refused one.
  expect(page.countHad(order)).toBe(2);
  expect(page.message()).toBe('已按 2 个商品的实际任务和保存结果更新报告；部分子任务仍在处理中，报告稍后更新');
});

test('reports have all that was made of a product, also what the list has dropped since', async () => {
  const page = await openPage();
  page.answers.query = (id) => taskReply(id, id.endsWith('-2-white_bg') ? 'running' : 'completed');
  const order = packageOrder(['杯子', '鞋子'], { model, steps: ['main_images', 'white_bg'] });
  await page.work.submit(order);
  await page.pass(5_000);
  // One second ahead of the page's clock, so that the 120 other tasks are newer than those of the
  // package and push its finished ones out of the list.
  const updatedAt = new Date(page.now() + 1_000).toISOString();
  const others = Array.from({ length: 120 }, (_, place) => storedTask({ id: `${place}`, status: '已完成', updatedAt }));
  page.tasks.upsertGenerationTasks(others);
  page.answers.query = (id) => taskReply(id, 'completed');
  await page.pass(5_000);
  // Only the request that was still running when the others came in has kept its place in the
  // list.
  const made = page.stored().filter(({ page }) => page === 'product_package');
  expect(made.map(({ id }) => id.slice(37))).toEqual(['2-white_bg']);

  // Without products the call goes by the list, which knows just the second one by now. Given the
  // products of the order it reports both, with all their files: four main pictures and one on
  // white make 5.
  await page.work.writeReports();
  expect(page.message()).toBe('已按 1 个商品的实际任务和保存结果更新报告');
  await page.work.writeReports(order.products);
  expect(page.message()).toBe('已按 2 个商品的实际任务和保存结果更新报告');
  const whole = { summary: { status: 'success', total_files: 5, success_steps: 2 } };
  expect(page.reports()).toMatchObject({ 杯子: whole, 鞋子: whole });
});

test('a step that was made alone since it failed shows how that stands, and a product that was made anew shows once', async () => {
  const page = await openPage();
  const { submit } = page.answers;
  // Of four requests only the main pictures of the first product get through; the other three are
  // refused without charge.
  page.answers.submit = (id) => {
    if (id.endsWith('-1-main_images')) return submit(id);
    throw new ApiRequestError(402, { allowed: false, charged: false }, '点数不足');
  };
  page.answers.lookup = (id) => lookupAnswer(id, 'not_found');
  const order = packageOrder(['杯子', '鞋子'], { model, steps: ['main_images', 'white_bg'] });
  // The same order cut into one for each product, so that a later press can repeat a single
  // product with the same options.
  const [cup, shoe] = order.products.map((product) => ({ ...order, products: [product] }));
  await page.work.submit(order);
  await page.pass(5_000);
  page.answers.submit = submit;
  page.answers.query = (id) => taskReply(id, 'running');
  const states = () =>
    page.rows().map(({ name, statuses: { main_images, white_bg } }) => [name, main_images, white_bg].join());

  // Only the white step is made again. The new package has its own row with the main step not
  // enabled, while the old row keeps its finished main pictures and shows the state of the later
  // request in place of the failure.
  const enabled = { ...order.options.enabled, main_images: false };
  if (cup) await page.work.submit({ ...cup, options: { ...cup.options, enabled } });
  expect(states().toSorted()).toEqual(['杯子,已完成,生成中', '杯子,未启用,生成中', '鞋子,失败,失败']);
  page.answers.query = (id) => taskReply(id, 'completed');
  // Here the whole product is made anew. Its failed row is fully replaced by the later one, so it
  // shows once.
  if (shoe) await page.work.submit(shoe);
  await page.pass(5_000);
  expect(states().toSorted()).toEqual(['杯子,已完成,已完成', '杯子,未启用,已完成', '鞋子,已完成,已完成']);

  // The seller closes the card of the later one.
  const tasks = page.tasks.loadGenerationTasks();
  // A failed task points with madeGoodBy at the task that took its place. With that one removed,
  // the old row can only say that the step was submitted again, and the row of the later package
  // is gone.
  const failed = tasks.find((task) => task.madeGoodBy && task.details?.packageProductName === '杯子');
  page.tasks.writeGenerationTasks(tasks.filter(({ id }) => id !== failed?.madeGoodBy));
  expect(states().toSorted()).toEqual(['杯子,已完成,已重新提交', '鞋子,已完成,已完成']);
});

test('a package of which one step can not be checked any more leaves not at all', async () => {
  const page = await openPage();
  const { getGenerationV2Capabilities } = page.api;
  // Two steps make four checks: 1 and 2 for the quotes, 3 and 4 before leaving. When the fourth
  // fails, the step that passed the third must not leave either, so none of the six requests is
  // sent.
  let checks = 0;
  page.api.getGenerationV2Capabilities = () => {
    checks += 1;
    // Each step is checked when it is quoted, and once more before it leaves.
    return checks === 4 ? Promise.reject(new ApiRequestError(502, {}, '')) : getGenerationV2Capabilities();
  };
  const order = packageOrder(['杯子', '鞋子', '台灯'], { model, steps: ['main_images', 'white_bg'] });
  await page.work.submit(order);
  expect(page.sentIds).toEqual([]);
  await page.work.submit(order);
  expect([page.message(), page.work.sendsRest(order)]).toEqual(['部分任务尚未提交；可取消未提交的请求。', false]);
});

// In both cases the request surely did not get through, so it may be sent again without a risk of
// paying twice.
test.each([
  ['a new price', new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, '')],
  ['want of a connection', transportError('network_error', { neverLeft: true })],
])('what stays behind for %s is all that the next press sends', async (_, error) => {
  const page = await openPage();
  const { submit } = page.answers;
  page.answers.submit = (id) => {
    // Five of the six requests leave; only the white picture of the second product stays behind.
    if (!id.endsWith('-2-white_bg')) return submit(id);
    throw error;
  };
  const order = packageOrder(['杯子', '鞋子', '台灯'], { model, steps: ['main_images', 'white_bg'] });
  await page.work.submit(order);
  await page.pass(5_000);
  // He has had a look at another mode meanwhile, and typed a word there.
  order.options.mainCombinedPrompt = '晨光';
  // The next press makes the rest alone, and of that the seller has nothing yet, hence 0 although
  // five requests are done.
  expect([page.work.sendsRest(order), page.countHad(order)]).toEqual([true, 0]);
  // Other products are another package, and the older models know nothing of the rest.
  const older = { ...order, options: { ...order.options, model: 'legacy' } as const };
  expect([page.work.sendsRest(packageOrder(['花瓶'], { model })), page.work.sendsRest(older)]).toEqual([false, false]);
  page.answers.submit = submit;
  // Days later, or once their cards are closed, nothing tells of the others any more.
  page.tasks.writeGenerationTasks(page.tasks.loadGenerationTasks().filter(({ taskId }) => !taskId));
  await page.work.submit(order);
  // The refused attempt was noted in sentIds too, so the first press fills six places and what
  // follows belongs to the second press.
  expect(page.sentIds.map((id) => id.slice(37)).slice(6)).toEqual(['2-white_bg']);
  expect(page.work.sendsRest(order)).toBe(false);
});

test('before the rest of a package is sent, the seller reads when some of it has been made since, also after a restart', async () => {
  const page = await openPage();
  const { submit } = page.answers;
  page.answers.submit = (id) => {
    if (!id.endsWith('-2-main_images')) return submit(id);
    throw transportError('network_error', { neverLeft: true });
  };
  const order = packageOrder(['杯子', '鞋子'], { model });
  await page.work.submit(order);
  page.answers.submit = submit;
  // An order of the second product alone is another package, so it is sent and does not count as
  // the rest of the first.
  await page.work.submit({ ...order, products: order.products.slice(1) });
  await page.pass(5_000);
  // Two attempts of the first press, one of them without a connection, and one of the second.
  expect(page.sentIds).toHaveLength(3);
  // The rest is the one request for the second product, which the seller has by now through the
  // other package. A work opened afresh on the same page must come to the same count.
  expect([page.countHad(order), page.countHad(order, page.open())]).toEqual([1, 1]);
});

test.each([
  ['while another step is still being checked', 2],
  ['just before the first request leaves', 4],
])('a card that is closed %s stays behind alone', async (_, moment) => {
  const page = await openPage();
  const { getGenerationV2Capabilities: read } = page.api;
  let checks = 0;
  page.api.getGenerationV2Capabilities = async () => {
    checks += 1;
    // With two steps the second check falls in the quoting and the fourth just before the sending,
    // and the card disappears within that very check.
    if (checks === moment) {
      await page.pass(0);
      const tasks = page.tasks.loadGenerationTasks();
      page.tasks.writeGenerationTasks(tasks.filter(({ id }) => !id.endsWith('-2-main_images')));
    }
    return read();
  };
  const order = packageOrder(['杯子', '鞋子', '台灯'], { model, steps: ['main_images', 'white_bg'] });
  await page.work.submit(order);
  await page.pass(5_000);
  // Three products with two steps are six requests, and the closed one alone is taken out. The
  // other step of the same product still leaves.
  const left = page.sentIds.map((id) => id.slice(37)).toSorted();
  expect(left).toEqual(['1-main_images', '1-white_bg', '2-white_bg', '3-main_images', '3-white_bg']);
  // A closed card is given up and not left behind: five tasks remain, and no rest is offered for
  // the next press.
  expect([page.tasks.loadGenerationTasks().length, page.work.sendsRest(order)]).toEqual([5, false]);
  expect(page.countHad(order)).toBe(5);
});

test('what was prepared and not sent can be given up, and the package starts again', async () => {
  const page = await openPage();
  const { getGenerationV2Capabilities } = page.api;
  // The price check fails, so the requests are prepared but none of them leaves.
  page.api.getGenerationV2Capabilities = () => Promise.reject(new ApiRequestError(0, {}, '网络连接失败'));
  const order = packageOrder(['杯子'], { model });
  await page.work.submit(order);
  expect(page.message()).toBe('整包费用核算未全部通过，尚未提交生成');
  page.api.getGenerationV2Capabilities = getGenerationV2Capabilities;
  // The check works again, yet this press sends nothing, as the single id at the end shows. It
  // tells the seller that the unsent request can be cancelled.
  await page.work.submit(order);
  expect(page.message()).toBe('部分任务尚未提交；可取消未提交的请求。');
  await page.work.cancelUnsent('main_images');
  expect(page.message()).toBe('');
  expect(page.rows()).toMatchObject([{ statuses: { main_images: '已取消生成' } }]);
  // A cancelled request never left, so there is nothing to report.
  await page.work.writeReports();
  expect(page.message()).toBe('已取消的请求未提交生成，无需写入素材包报告');
  await page.work.submit(order);
  expect(page.sentIds).toHaveLength(1);
});
