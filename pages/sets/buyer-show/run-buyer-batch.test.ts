/*
 * Runs buyer-show batches against a scripted service and checks the row states, the message of the
 * page, and what was sent and saved. A test replaces single answers for upload, submit, lookup,
 * query or save, brings photos, presses, and lets the page's clock run. Sent, saved and unfinished
 * requests belong to the page and outlive a batch, so ending one batch and opening another plays a
 * restart of the program. A run that takes time is awaited through the page, which moves the clock
 * meanwhile.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { lookupAnswer, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { unsentOfDraft } from '../../core/tasks/image-requests/pending-request.ts';
import { noFolder } from '../../core/tasks/saving/saving-host.fixture.ts';
import { batchPage } from './buyer-batch.fixture.ts';

afterEach(() => vi.unstubAllGlobals());

const allDone = '本批已处理完成；失败行可单独重试';

test('each row is paid once and saved into a folder of its own, named in UTC', async () => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('杯/子.jpg', '鞋.jpg');
  await page.passWhile(batch.start());
  expect([batch.states(), batch.says()]).toEqual([['已完成', '已完成'], allDone]);
  // The first eight digits of the ISO time are the day: 2031-02-03T04:05 gives 20310203. Six more
  // digits and eight hex digits follow in the folder name. In the row's own folder the slash of
  // the product name has become an underscore.
  const time = new Date(page.clock.now()).toISOString().replace(/\D/g, '').slice(0, 8);
  const folder = new RegExp(`^D:\\\\素材\\\\buyer_show_batch_${time}\\d{6}_[0-9a-f]{8}\\\\(.+)$`);
  expect(page.saved.map(({ outputDir, images }) => [folder.exec(outputDir)?.[1], images.length])).toEqual([
    ['01_杯_子', 4],
    ['02_鞋', 4],
  ]);

  // Nothing that is done is sent again.
  await batch.start();
  // The refusal replaces the message of the finished run, and the count of sent requests stays at
  // two.
  expect(batch.says()).toBe('请先导入商品图，已完成任务不会重复提交');
  expect(page.sent).toHaveLength(2);
});

test('a broken upload fails its own row alone, and a retry sends that row alone', async () => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('杯.jpg', '坏.jpg', '鞋.jpg');
  // Uploads of the other names resolve at once, so the failure in the middle shows that the row
  // after it still runs.
  page.answers.upload = async (name) => {
    if (name === '坏.jpg') throw new ApiRequestError(413, {}, '素材超过服务器直传上限');
  };
  await page.passWhile(batch.start());
  expect([batch.states(), batch.messages()[1]]).toEqual([['已完成', '失败', '已完成'], '素材超过服务器直传上限']);
  page.answers.upload = async () => undefined;
  await page.passWhile(batch.retry());
  // Two requests come from the first run and one from the retry; a fourth would mean that a
  // finished row was paid for again.
  expect([batch.states(), page.sent.length]).toEqual([['已完成', '已完成', '已完成'], 3]);
});

test('a stop during the uploads sends nothing, and no row has failed by it', async () => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('杯.jpg', '鞋.jpg', '灯.jpg', '壶.jpg', '碗.jpg');
  // Each upload takes five seconds and the stop comes after one, with four uploads under way and
  // the fifth row still waiting its turn.
  page.answers.upload = () => page.clock.pause(5_000);
  const run = batch.start();
  await page.pass(1_000);
  expect(batch.states()).toEqual(['上传中', '上传中', '上传中', '上传中', '待生成']);
  batch.stop();
  await page.passWhile(run);
  expect(new Set(batch.states())).toEqual(new Set(['待生成']));
  expect([batch.messages()[0], batch.says()]).toEqual(['尚未提交', '已停止后续任务，未提交的行可继续生成']);
  // Nothing may stay behind as unfinished either, or a later start would find requests for rows
  // that are free again.
  expect([page.sent, page.unfinished()]).toEqual([[], []]);
});

test('a stop while requests leave keeps the rest at home; what has left goes on, and the rest can follow', async () => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('1.jpg', '2.jpg', '3.jpg', '4.jpg', '5.jpg', '6.jpg');
  // The slow answer keeps four requests on their way when the stop comes.
  page.answers.submit = async (id) => {
    await page.clock.pause(5_000);
    return taskReply(id, 'running');
  };
  const run = batch.start();
  // The limit of 99 rounds ends the wait if the requests never leave, so the test fails at its
  // checks and doesn't hang.
  for (let times = 0; page.sent.length < 4 && times < 99; times += 1) await page.pass(100);
  batch.stop();
  await page.passWhile(run);
  expect(batch.states()).toEqual(['已完成', '已完成', '已完成', '已完成', '待生成', '待生成']);
  expect(batch.says()).toBe('已停止后续任务，未提交的行可继续生成');
  await page.passWhile(batch.start());
  // Six different ids in six sends: the four of the first run were not repeated, and the two rows
  // held back have followed.
  expect([new Set(batch.states()), new Set(page.sent).size, page.sent.length]).toEqual([new Set(['已完成']), 6, 6]);
});

test('a lost reply holds its row, which is never sent again and finishes by itself', async () => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('杯.jpg', '鞋.jpg');
  // The first request is counted as sent although its reply is lost, while the second is accepted.
  page.answers.submit = (id) => {
    if (page.sent.length === 1) throw transportError('request_timeout');
    return taskReply(id, 'running');
  };
  const { lookup } = page.answers;
  // With the lookup failing too, the page can't learn whether the first request arrived, and has
  // to treat it as possibly paid.
  page.answers.lookup = () => {
    throw transportError('request_timeout');
  };
  await page.passWhile(batch.start());
  expect([batch.states()[0], batch.says()]).toEqual(['等待恢复', '任务处理中，结果会自动更新']);
  // Neither a new start nor a retry may touch the waiting row; the count of two sends at the end
  // proves it for both.
  await batch.start();
  await batch.retry();
  page.answers.lookup = lookup;
  for (let times = 0; times < 5; times += 1) await page.pass(60_000);
  expect([batch.states(), page.sent.length, page.saved.length]).toEqual([['已完成', '已完成'], 2, 2]);
});

test('a request that never arrived holds its row for good, which says in the end how its photos can be had', async () => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('杯.jpg');
  const { submit, upload } = page.answers;
  // On a slow line, before the request leaves.
  page.answers.upload = () => page.clock.pause(25 * 60_000);
  page.answers.submit = () => {
    throw transportError('request_timeout');
  };
  // The service doesn't know the request, which alone is no proof that it won't turn up yet: the
  // row goes on asking for a while.
  page.answers.lookup = (id) => lookupAnswer(id, 'not_found');
  await page.passWhile(batch.start());
  await page.pass(19 * 60_000);
  // The 25 minutes of uploading don't use up the waiting time: 19 minutes after the run the row is
  // still asking, and after 6 more it has given up.
  expect(batch.messages()).toEqual(['暂未查到原请求，稍后自动查询；不会重复提交']);
  await page.pass(6 * 60_000);
  expect([batch.states(), batch.messages()]).toEqual([['等待恢复'], ['重新上传这张商品图可再次提交，会重新扣点']]);

  Object.assign(page.answers, { submit, upload });
  batch.bring('杯.jpg');
  await page.passWhile(batch.start());
  // The same photo brought again makes a second row with a request of its own. The old row keeps
  // waiting and is not sent.
  expect([batch.states(), page.sent.length]).toEqual([['等待恢复', '已完成'], 2]);
});

test('a request that the service has refused fails its row with the reason, and can be tried again', async () => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('杯.jpg');
  const { submit, lookup } = page.answers;
  page.answers.submit = () => {
    throw new ApiRequestError(402, {}, '点数不足，请充值后再试');
  };
  // The lookup agrees with the refusal: the request is known, was rejected and has no task. The
  // row can therefore fail for certain and be retried, unlike one whose reply was lost.
  page.answers.lookup = (id) => ({
    ...(lookup(id) as object),
    found: true,
    recovery_state: 'rejected',
    task_id: null,
    query_path: null,
  });
  await page.passWhile(batch.start());
  expect([batch.states(), batch.messages(), batch.says()]).toEqual([['失败'], ['点数不足，请充值后再试'], allDone]);
  Object.assign(page.answers, { submit, lookup });
  await page.passWhile(batch.retry());
  expect(batch.states()).toEqual(['已完成']);
});

test('unsent requests of an earlier start go first, and the rows of the page follow with the next press', async () => {
  const page = batchPage();
  const first = await page.open();
  first.bring('杯.jpg');
  // A changed quote leaves the request unsent and not failed, so it can still be sent by a later
  // press.
  page.answers.submit = () => {
    throw new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, '报价已变化');
  };
  await page.passWhile(first.start());
  expect([first.states(), first.says()]).toEqual([['等待继续生成'], '部分任务尚未提交，可继续生成']);
  first.end();

  page.answers.submit = (id) => taskReply(id, 'running');
  const later = await page.open();
  later.bring('鞋.jpg');
  await page.passWhile(later.start());
  // The one saved show is that of the earlier start. The new row is still untouched, and needs the
  // second press.
  expect([later.states(), later.says(), page.saved.length]).toEqual([['待生成'], allDone, 1]);
  await page.passWhile(later.start());
  expect([later.states(), page.saved.length]).toEqual([['已完成'], 2]);
});

/** Of ten products that he has ordered, four have left when he closes the program. Gives the page after its next start. */
async function closedHalfway() {
  const page = batchPage();
  const first = await page.open();
  first.bring(...Array.from({ length: 10 }, (_, place) => `${place}.jpg`));
  const { submit } = page.answers;
  page.answers.submit = async (id) => {
    await page.clock.pause(5_000);
    return submit(id);
  };
  // Not awaited, since the batch is ended in the middle of this run.
  void first.start();
  for (let times = 0; page.sent.length < 4 && times < 99; times += 1) await page.pass(100);
  first.end();
  // Gives the four slow submits time to be answered after the batch has ended, before the page
  // opens again.
  await page.pass(5_000);
  page.answers.leave = () => page.clock.pause(1);
  return { ...page, batch: await page.open() };
}
const canGoOn = '已停止后续任务，未提交的行可继续生成';

test.each([0, 2, 5, 10, 20, 60])(
  'whoever stops what an earlier start has left, %i steps after the press, goes on with it later and pays once for each',
  async (steps) => {
    const { batch, tasks, unfinished, sent, saved, passWhile, pass } = await closedHalfway();
    const run = batch.start();
    // Each round lets one turn of pending promises run without moving the clock, so the stop hits
    // different points in the preparation of the press.
    for (let step = 0; step < steps; step += 1) await Promise.resolve();
    batch.stop();
    await passWhile(run);
    // Still the four from before the restart: the stopped press has sent nothing, however late the
    // stop came.
    expect([sent.length, batch.says()]).toEqual([4, canGoOn]);
    expect(batch.workflow()).toMatchObject({ busy: false, hasFailed: false });
    const left = unsentOfDraft(unfinished()).map(({ id }) => id);
    const cards = tasks.loadGenerationTasks().filter(({ id }) => left.includes(id));
    // The six cards in the task list must offer to go on as well, not just the message of the
    // page.
    expect(cards.map(({ status }) => status)).toEqual(Array(6).fill('等待继续生成'));
    await passWhile(batch.start());
    await pass(60_000);
    // Ten sends with ten different ids, ten saved shows and nothing left over: each product was
    // paid for once.
    expect([sent.length, new Set(sent).size, saved.length, unfinished().length]).toEqual([10, 10, 10, 0]);
  },
);

test('whoever gives up what he has stopped no longer reads that it can go on', async () => {
  const { batch, unfinished, sent, pass, passWhile } = await closedHalfway();
  const run = batch.start();
  // Four were sent before the restart and four more leave now, so two of the ten are left to give
  // up.
  for (let times = 0; sent.length < 8 && times < 99; times += 1) await pass(100);
  batch.stop();
  await passWhile(run);
  expect([sent.length, batch.says(), unsentOfDraft(unfinished()).length]).toEqual([8, canGoOn, 2]);
  await batch.cancelUnsent();
  expect([batch.says(), unsentOfDraft(unfinished())]).toEqual(['', []]);
});

test('once the last photos are saved, nothing is said to be under way beside a failure', async () => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('杯.jpg', '鞋.jpg');
  // The request sent first fails and the other is completed, but its photos have no folder to go
  // to yet.
  page.answers.query = (id) => taskReply(id, id === page.sent[0] ? 'failed' : 'completed');
  page.answers.save = () => noFolder;
  await page.passWhile(batch.start());
  expect([batch.states(), batch.says()]).toEqual([['失败', '等待恢复'], '任务处理中，结果会自动更新']);
  page.answers.save = () => '';
  await page.pass(300_000);
  // The message about work under way has to go with the last save, although the failed row
  // remains.
  expect([batch.states(), batch.says()]).toEqual([['失败', '已完成'], '']);
});

test('unsent requests that are given up set their rows free', async () => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('杯.jpg');
  page.answers.submit = () => {
    throw new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, '报价已变化');
  };
  await page.passWhile(batch.start());
  await batch.cancelUnsent();
  // Giving up returns the row to its initial state with a note and removes the request, so the
  // product can be ordered afresh.
  expect([batch.states(), batch.messages(), page.unfinished()]).toEqual([['待生成'], ['已取消未提交请求'], []]);
  expect(batch.says()).toBe('');
});

test('rows follow their requests when another page has saved one of them and seen the other fail', async () => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('杯.jpg', '鞋.jpg');
  // The service keeps answering that both are running, so the rows can end only through what the
  // other page has recorded.
  page.answers.query = (id) => taskReply(id, 'running');
  const run = batch.start();
  for (let times = 0; page.sent.length < 2 && times < 99; times += 1) await page.pass(100);
  await page.pass(10_000);
  expect(batch.states()).toEqual(['生成中', '生成中']);
  const [cup = '', shoe = ''] = page.sent;
  page.endElsewhere(cup, '已完成');
  page.endElsewhere(shoe, '生成失败', '图片未通过审核');
  await page.passWhile(run);
  expect([batch.states(), batch.messages(), batch.says()]).toEqual([
    ['已完成', '失败'],
    ['', '图片未通过审核'],
    allDone,
  ]);

  page.answers.query = (id) => taskReply(id, 'completed');
  await page.passWhile(batch.retry());
  // Three sends in all: the retry orders the failed shoe again and leaves the saved cup alone.
  expect([batch.states(), page.sent.length]).toEqual([['已完成', '已完成'], 3]);
});

test('photos that get ready while the seller presses for them are saved by that press', async () => {
  const page = batchPage();
  const first = await page.open();
  page.answers.query = (id) => taskReply(id, 'running');
  first.bring('杯.jpg');
  void first.start();
  await page.pass(1_000);
  first.end();
  const { workflow } = await page.open();
  const [request] = workflow().pending;
  if (!request) throw new Error('The request has gone');
  let questions = 0;
  // The first question finds the photos still running and the second finds them done. Both belong
  // to the same press, so the seller needn't press again.
  page.answers.query = (id) => taskReply(id, ++questions === 1 ? 'running' : 'completed');
  workflow().selectTask(request);
  void workflow().saveSelected();
  await page.pass(0);
  expect([questions, page.saved.length]).toEqual([2, 1]);
  expect(workflow()).toMatchObject({ busy: false, pending: [] });
});

test('photos that could not be saved hold their row until they are', async () => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('杯.jpg');
  // A text from the save answer is the reason for a failure; an empty one means that the photos
  // are saved.
  page.answers.save = () => '磁盘空间不足';
  await page.passWhile(batch.start());
  expect(batch.states()).toEqual(['等待恢复']);
  page.answers.save = () => '';
  await page.pass(300_000);
  // Saving is tried again by itself as time passes, without a second request to the service.
  expect([batch.states(), page.sent.length]).toEqual([['已完成'], 1]);
});

test.each([
  [{ session: null }, '请先登录账号后再提交任务'],
  [{ outputDir: ' ' }, '请先选择保存目录'],
])('a start without what it needs says so and uploads nothing: %o', async (changes, reason) => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('杯.jpg');
  await batch.start(changes);
  expect([batch.says(), batch.states()]).toEqual([reason, ['待生成']]);
});

test('every row needs a type, which can be filled in for all that have none', async () => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('杯.jpg', '鞋.jpg');
  const [cup] = batch.rows.getState();
  // A type of blanks counts as missing, so this one row holds up the whole start.
  batch.change(cup?.id ?? '', { category: ' ' });
  await batch.start();
  expect(batch.says()).toBe('请填写每行商品类型，也可批量填入空白项');
  batch.fillTypes(' 马克杯 ');
  // The filled-in type is trimmed and goes to the blank row alone; the shoe keeps the type that it
  // already had.
  expect(batch.rows.getState().map(({ category }) => category)).toEqual(['马克杯', '家居']);
});

test('with another photo a row has the name of that one, unless the seller has typed his own', async () => {
  const page = batchPage();
  const batch = await page.open();
  batch.bring('蓝裤.jpg', 'IMG_2031.jpg', '鞋.jpg');
  const replace = (place: number, name: string) =>
    batch.change(batch.rows.getState()[place]?.id ?? '', { productFile: new File([name], name) });
  // The typed name has to outlast the later change of photo in the same row.
  batch.change(batch.rows.getState()[1]?.id ?? '', { productName: '手工台灯' });
  replace(0, '红裙.jpg');
  // A second replacement shows that a name taken from a photo still follows the photo, and isn't
  // mistaken for a typed one.
  replace(0, '白衬衫.jpg');
  replace(1, 'IMG_2032.jpg');
  await page.passWhile(batch.start());
  const folders = page.saved.map(({ outputDir }) => outputDir.split('\\').at(-1));
  expect(folders).toEqual(['01_白衬衫', '02_手工台灯', '03_鞋']);
});
