/*
 * Drives useImageOrders through two small pages in a browser and checks what the seller would
 * notice: the label of the main button, the notice, the records and the folder a picture is saved
 * to. The tests steer it by variables that are set anew before each of them. On the older road
 * these are pictures, submit and isDrawn, and an upload there ends only when a test calls its
 * function in uploads. On the newer road they are readPhotos, draft and the answers of newer. The
 * variables are read at the time of a press or a query, so a test can change them midway.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { beginAccountScope, currentAccountScope } from '../core/base/account-scope.ts';
import type { Fields } from '../core/base/read-first.ts';
import { Refusal } from '../core/base/refusal.ts';
import { ApiRequestError, transportError } from '../core/base/request-errors.ts';
import { pageClock } from '../core/tasks/clock.ts';
import { imageService, lookupAnswer, taskReply } from '../core/tasks/image-requests/image-service.fixture.ts';
import { pageLedger } from '../core/tasks/image-requests/ledger.ts';
import type { PendingImageRequest } from '../core/tasks/image-requests/pending-request.ts';
import { posterRequests } from '../core/tasks/image-requests/poster-requests.fixture.ts';
import { formChanged } from '../core/tasks/notice.ts';
import { newOlderTask } from '../core/tasks/older-requests/older-task.ts';
import { rememberOutputDir } from '../core/tasks/output-folders.ts';
import { noDownload, noFolder, savingHost } from '../core/tasks/saving/saving-host.fixture.ts';
import {
  closeGenerationTask,
  loadGenerationTasks,
  patchGenerationTask,
  writeGenerationTasks,
} from '../core/tasks/store/task-store.ts';
import { render } from '../ui/render.fixture.ts';
import { OrderDock } from './order-parts.tsx';
import { useImageOrders } from './use-image-orders.ts';
import { whiteOrderWords } from './white/white-words.ts';

const session = { access_token: 't', actor_user_id: 7 };
const poster = { page: 'poster', workspace: 'poster' } as const;
/**
 * The folder the records start with; some tests choose another to see where the pictures go.
 */
const folder = 'D:\\图片';

/**
 * A test that assigns another host must stub the global again, because the global holds the object
 * and not this variable.
 */
let host: ReturnType<typeof savingHost>;
/**
 * One function for each older body asked for so far, in that order. Calling it ends that upload.
 */
let uploads: (() => void)[];
let pictures: number;
/**
 * While this is false, a query on the older road answers that the picture is still being made.
 */
let isDrawn: boolean;
/**
 * The answer of the older road to a body. Tests let it throw or reject to lose a reply or to
 * refuse an order.
 */
let submit: (body: Fields) => unknown;
let readPhotos: () => Promise<PendingImageRequest[]>;
let draft: string;
/**
 * Its answers can be replaced one by one, and sent lists the ids submitted to it, failed tries
 * included.
 */
let newer: ReturnType<typeof imageService>;

beforeEach(() => {
  beginAccountScope(session);
  rememberOutputDir(poster.page, 'domestic', folder);
  host = savingHost();
  vi.stubGlobal('pelorin', host);
  uploads = [];
  pictures = 1;
  isDrawn = false;
  submit = ({ id }) => ({ task_id: id });
  readPhotos = async () => [];
  draft = 'draft';
  newer = imageService();
  // Vitest runs the returned function after the test, so a stubbed host or a shortened pause
  // doesn't reach the next one.
  return () => {
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  };
});

/** Its first button orders pictures, one unless the test wants more. The test says when their photos are uploaded. */
function OrderPage({ apiClient }: { apiClient: ApiClient }) {
  const base = { apiClient, session, businessMode: 'domestic' } as const;
  const things = Array.from({ length: pictures }, (_, index) => `photo-${index + 1}`);
  const posters = { ...poster, capabilityWorkflowId: 'poster', task: '任务' };
  const orders = useImageOrders(base, posters, {}, { things });
  const order = () => {
    const requests = Array.from({ length: pictures }, (_, index) => {
      // The count goes on from the uploads so far, so the second press of a single picture makes
      // order-2.
      const id = `order-${uploads.length + index + 1}`;
      const task = newOlderTask({ id, businessMode: 'domestic', ...poster, outputDir: folder });
      // The body stays open until the test calls the pushed function. It carries only the id,
      // which submit then gives back as the task id.
      return { task, body: () => new Promise<Fields>((go) => uploads.push(() => go({ id }))) };
    });
    return orders.sendOlder({ requests, words: whiteOrderWords(pictures) });
  };
  return (
    <>
      <button type="button" onClick={order}>
        {orders.isBusy ? '正在提交' : '开始生成'}
      </button>
      <button type="button" onClick={() => orders.chooseFolder('E:\\新图片')}>
        选择
      </button>
      <button type="button" onClick={() => orders.sendNewer(readPhotos, draft)}>
        继续生成
      </button>
      <p role="status">{orders.notice.message}</p>
    </>
  );
}

function show() {
  const { api } = newer;
  const apiClient = {
    ...api,
    async submitGeneration(body: Fields, onBody?: (body: Fields) => void) {
      // Awaited first, so whatever is done with the body is finished before the service answers.
      await onBody?.(body);
      // Inside an async method a submit that throws and one that returns a rejected promise come
      // to the same.
      return submit(body);
    },
    async queryTask(taskId: string, route?: 'v2') {
      // The route is all that tells the two roads apart here; without it isDrawn decides the
      // answer.
      if (route === 'v2') return api.queryTask(taskId, route);
      return isDrawn ? { status: 'completed', result_urls: ['https://media.example/1.png'] } : { status: 'processing' };
    },
  };
  render(<OrderPage apiClient={apiClient as unknown as ApiClient} />);
  // The button is found by its place, because its label changes while a press is leaving.
  return page.getByRole('button').first();
}

/**
 * Gives undefined if no record has this id, so a poll can start before the record exists.
 */
const statusOf = (id: string) => loadGenerationTasks().find((task) => task.id === id)?.status;

test('while a press leaves, the pictures of the one before it don’t free the button', async () => {
  const button = show();
  await button.click();
  await expect.element(button).toHaveTextContent('正在提交');
  uploads[0]?.();
  await expect.element(button).toHaveTextContent('开始生成');

  await button.click();
  await expect.element(button).toHaveTextContent('正在提交');
  // From here order-1 can be finished, while the upload of order-2 is still open.
  isDrawn = true;
  await expect.poll(() => statusOf('order-1')).toBe('已完成');
  // The check that matters: order-1 is saved, but the second press has not left yet.
  await expect.element(button).toHaveTextContent('正在提交');
  uploads[1]?.();
  await expect.element(button).toHaveTextContent('开始生成');
});

test('what was said of a lost reply goes once the picture is there', async () => {
  // The error doesn't say that the request never left, so the service may have it. The picture
  // therefore counts as in progress and not as failed.
  submit = () => Promise.reject(transportError('network_error'));
  await show().click();
  await expect.poll(() => uploads.length).toBe(1);
  uploads[0]?.();
  const message = page.getByRole('status');
  await expect.element(message).toHaveTextContent('1 张处理中，结果会自动更新');
  // The record is set by hand, so the test needs no look-up to find the picture.
  patchGenerationTask('order-1', { status: '已完成' });
  await expect.element(message).toBeEmptyDOMElement();
});

test('once the lost picture is there, only the failure beside it is still told, until its card is closed', async () => {
  pictures = 2;
  // Only order-2 surely never left, so it counts as failed, while order-1 may have arrived and
  // counts as in progress.
  submit = ({ id }) => Promise.reject(transportError('network_error', { neverLeft: id === 'order-2' }));
  await show().click();
  await expect.poll(() => uploads.length).toBe(2);
  for (const go of uploads) go();
  const message = page.getByRole('status');
  await expect.element(message).toHaveTextContent('1 张处理中，结果会自动更新，失败 1 张：服务器连接失败');
  // A picture that is being made still counts as in progress, so the notice keeps that part.
  patchGenerationTask('order-1', { status: '生成中' });
  await expect.element(message).toHaveTextContent('1 张处理中');
  patchGenerationTask('order-1', { status: '已完成' });
  await expect.element(message).toHaveTextContent(/^已自动保存 1 张，失败 1 张：服务器连接失败/);
  // Taking the record out of the store closes the card, and with it goes the last thing left to
  // tell.
  writeGenerationTasks(loadGenerationTasks().filter(({ id }) => id !== 'order-2'));
  await expect.element(message).toBeEmptyDOMElement();
});

test('pictures whose cards were closed once they were there still count as saved', async () => {
  pictures = 4;
  isDrawn = true;
  submit = ({ id }) => {
    // The four pictures end in three ways: order-1 loses its reply, order-2 never leaves, and the
    // other two are saved. That makes 2 saved, 1 in progress and 1 failed.
    if (id === 'order-1' || id === 'order-2') throw transportError('network_error', { neverLeft: id === 'order-2' });
    return { task_id: id };
  };
  await show().click();
  await expect.poll(() => uploads.length).toBe(4);
  for (const go of uploads) go();
  const message = page.getByRole('status');
  await expect.element(message).toHaveTextContent('已自动保存 2 张，1 张处理中，结果会自动更新，失败 1 张');
  // The records of both saved pictures are closed here, yet they must still count: with order-1
  // the sum is 3, not 1.
  for (const id of ['order-3', 'order-4']) closeGenerationTask(id);
  patchGenerationTask('order-1', { status: '已完成' });
  await expect.element(message).toHaveTextContent('已自动保存 3 张，失败 1 张');
});

test('what is found after it was given up is no longer said to be a failure that can be ordered anew', async () => {
  pictures = 2;
  submit = () => Promise.reject(transportError('network_error'));
  await show().click();
  await expect.poll(() => uploads.length).toBe(2);
  for (const go of uploads) go();
  const message = page.getByRole('status');
  await expect.element(message).toHaveTextContent('2 张处理中');
  // Both records are given up with the same words, and the notice then shows these words alone,
  // without a count.
  for (const id of ['order-1', 'order-2'])
    patchGenerationTask(id, { status: '提交失败', message: '服务端没有收到，可重新生成' });
  await expect.element(message).toHaveTextContent(/^服务端没有收到，可重新生成$/);
  // With a task id the picture is known to the service after all, so it moves from the failures to
  // those in progress.
  patchGenerationTask('order-1', { status: '正在恢复连接', taskId: 't1' });
  await expect.element(message).toHaveTextContent('1 张处理中，结果会自动更新，失败 1 张：服务端没有收到');
  patchGenerationTask('order-2', { status: '正在恢复连接', taskId: 't2' });
  // The pattern is closed at its end, so no remainder about a failure may follow.
  await expect.element(message).toHaveTextContent(/^2 张处理中，结果会自动更新$/);
  for (const id of ['order-1', 'order-2']) patchGenerationTask(id, { status: '已完成' });
  await expect.element(message).toBeEmptyDOMElement();
});

test('a press with an older model ends what was said of the newer road before', async () => {
  // The press is refused while the photos are read, so nothing of the newer road is sent.
  readPhotos = () => Promise.reject(new Refusal('生成参数已变化，尚未提交；请重新点击生成', { code: formChanged }));
  submit = () => Promise.reject(transportError('network_error'));
  const button = show();
  const message = page.getByRole('status');
  await page.getByRole('button', { name: '继续生成' }).click();
  await expect.element(message).toHaveTextContent('尚未提交；请重新点击生成');
  await button.click();
  await expect.poll(() => uploads.length).toBe(1);
  uploads[0]?.();
  await expect.element(message).toHaveTextContent('1 张处理中，结果会自动更新');
  patchGenerationTask('order-1', { status: '已完成' });
  // An empty notice shows that the earlier refusal does not come back once order-1 is done.
  await expect.element(message).toBeEmptyDOMElement();
});

test('what is said of the newer road after a press with an older model is heard', async () => {
  let fail = () => {};
  // The query stays open until the test calls fail, which is filled only once a query has come in.
  // Until then the picture of the newer road is still being made.
  newer.answers.query = (id) => new Promise((answer) => (fail = () => answer(taskReply(id, 'failed'))));
  readPhotos = async () => posterRequests(1, folder);
  isDrawn = true;
  const button = show();
  const message = page.getByRole('status');
  await page.getByRole('button', { name: '继续生成' }).click();
  await expect.poll(() => newer.sent.length).toBe(1);
  // The button is free again as soon as the request is sent, though its picture is not there yet.
  await expect.element(button).toHaveTextContent('开始生成');
  await button.click();
  await expect.poll(() => uploads.length).toBe(1);
  uploads[0]?.();
  await expect.element(message).toHaveTextContent('白底图已自动保存到输出目录');
  // The failure comes after the older picture was saved, so it is news and must replace that
  // notice.
  fail();
  await expect.element(message).toHaveTextContent('生成失败');
});

test('why the last press has failed is read, also when a picture of the newer road has failed meanwhile', async () => {
  let fail = () => {};
  newer.answers.query = (id) => new Promise((answer) => (fail = () => answer(taskReply(id, 'failed'))));
  readPhotos = async () => posterRequests(1, folder);
  // The service refuses this order outright, so unlike a lost reply it counts as failed at once.
  submit = () => Promise.reject(new ApiRequestError(402, {}, '点数不足'));
  const button = show();
  await page.getByRole('button', { name: '继续生成' }).click();
  await expect.poll(() => newer.sent.length).toBe(1);
  await expect.element(button).toHaveTextContent('开始生成');
  await button.click();
  await expect.poll(() => uploads.length).toBe(1);
  // The newer picture fails while the photo of the last press is still uploading. The poll below
  // waits for its record, so that the two failures come in a fixed order.
  fail();
  await expect.poll(() => loadGenerationTasks().map(({ status }) => status)).toContain('生成失败');
  uploads[0]?.();
  await expect.element(page.getByRole('status')).toHaveTextContent('点数不足');
});

test.each([
  ['nobody knows of', '暂未查到原请求'],
  ['can’t be fetched', noDownload],
])('what is said again and again of an older picture that %s is no news after a press', async (_, text) => {
  // The pauses before it is tried again are short here.
  vi.spyOn(pageClock, 'pause').mockImplementation((ms) => new Promise((go) => setTimeout(go, Math.min(ms, 20))));
  // Only an image ending in /1.png can be saved, as that of the older road does here; for the
  // others the host answers that they can't be fetched.
  host = savingHost((image) => (image.endsWith('/1.png') ? '' : noDownload));
  vi.stubGlobal('pelorin', host);
  // The records look like requests whose outcome was never learnt, so the page looks them up by
  // itself, without a press.
  const left = { generationSubmissionState: 'unknown', status: '等待恢复' } as const;
  const requests = posterRequests(2, folder).map((request) => ({ ...request, ...left }));
  pageLedger.mergeImageRecoveryRecords('domestic', requests, currentAccountScope(), poster);
  // One spy counts look-ups and queries together, because a request that was found is queried from
  // then on.
  const tried = vi.fn((id: string) => lookupAnswer(id, text === noDownload ? 'accepted' : 'not_found'));
  newer.answers.lookup = tried;
  newer.answers.query = (id) => {
    tried(id);
    return taskReply(id, 'completed');
  };
  // Clears the count and waits for at least ten more tries, so that the notice is read after the
  // same thing has been said repeatedly.
  const triedAgain = async () => {
    tried.mockClear();
    await expect.poll(() => tried.mock.calls.length).toBeGreaterThan(9);
  };
  isDrawn = true;
  const button = show();
  const message = page.getByRole('status');
  await triedAgain();
  await expect.element(message).toHaveTextContent(text);
  await button.click();
  await expect.poll(() => uploads.length).toBe(1);
  uploads[0]?.();
  await expect.element(message).toHaveTextContent('白底图已自动保存到输出目录');
  // The old pictures are tried ten more times after the press, and the notice of the saved picture
  // must outlast them.
  await triedAgain();
  await expect.element(message).toHaveTextContent('白底图已自动保存到输出目录');
});

test('what was left unsent is saved where the page saves by then', async () => {
  // readPhotos gives nothing in this test, so the picture that is saved can only be this one from
  // the ledger. It was made for the first folder and must come into the chosen one.
  const left = posterRequests(1, folder);
  pageLedger.mergeImageRecoveryRecords('domestic', left, currentAccountScope(), poster);
  show();
  await page.getByRole('button', { name: '选择' }).click();
  await page.getByRole('button', { name: '继续生成' }).click();
  await expect.poll(() => host.saveGeneratedImages.mock.calls).toMatchObject([[{ outputDir: 'E:\\新图片' }]]);
});

test.each(['an older model', 'one on the newer road'])(
  'pictures of %s whose folder was gone come into the one that is chosen then',
  async (model) => {
    // The host knows every folder but the first, so saving fails until another is chosen.
    host = savingHost((_image, _index, outputDir) => (outputDir === folder ? noFolder : ''));
    vi.stubGlobal('pelorin', host);
    pictures = 2;
    isDrawn = true;
    // Both roads are prepared, but each case presses only the button of its own.
    readPhotos = async () => posterRequests(2, folder);
    const button = show();
    if (model === 'an older model') {
      await button.click();
      await expect.poll(() => uploads.length).toBe(2);
      for (const go of uploads) go();
    } else await page.getByRole('button', { name: '继续生成' }).click();
    await expect.poll(() => loadGenerationTasks().map(({ status }) => status)).toEqual(['保存失败', '保存失败']);
    // Choosing the folder is enough: no further press follows, and both pictures must be saved
    // again on their own.
    await page.getByRole('button', { name: '选择' }).click();
    const saved = { status: '已完成', outputDir: 'E:\\新图片' };
    await expect.poll(loadGenerationTasks).toMatchObject([saved, saved]);
  },
);

test('where the connection breaks off in the middle of a press, the next one sends the rest alone', async () => {
  const requests = posterRequests(2, folder);
  const [first, second] = requests.map(({ id }) => id) as [string, string];
  readPhotos = async () => requests;
  newer.answers.submit = (id) => {
    // The second request surely never left, so it can be sent again without being made twice.
    if (id === second) throw transportError('network_error', { neverLeft: true });
    return taskReply(id, 'running');
  };
  show();
  const press = page.getByRole('button', { name: '继续生成' });
  await press.click();
  await expect.poll(() => statusOf(first)).toBe('已完成');
  newer.answers.submit = (id) => taskReply(id, 'running');
  // readPhotos still offers both requests, so it is the page that must leave out the one already
  // done.
  await press.click();
  await expect.poll(() => statusOf(second)).toBe('已完成');
  // The first id stands here once. The second stands twice, for the try that failed and for the
  // one that arrived.
  expect(newer.sent).toEqual([first, second, second]);
});

test('pictures of one press are counted together, though their page says nothing of it', async () => {
  // Each request gets a batch id of its own, so the ids can't join them. The count of 3 must come
  // from their being sent in one press.
  readPhotos = async () => posterRequests(3, folder).map((request) => ({ ...request, generationBatchId: request.id }));
  show();
  await page.getByRole('button', { name: '继续生成' }).click();
  await expect.element(page.getByRole('status')).toHaveTextContent('已自动保存 3 张图片');
});

test('why a press has failed is read until the next one, also when the pictures of an earlier press are saved', async () => {
  let draw = () => {};
  // The picture of the first press stays open until draw is called, so it can be saved after the
  // second press has failed.
  newer.answers.query = (id) => new Promise((answer) => (draw = () => answer(taskReply(id, 'completed'))));
  readPhotos = async () => posterRequests(1, folder);
  const button = show();
  const press = page.getByRole('button', { name: '继续生成' });
  const message = page.getByRole('status');
  await press.click();
  await expect.poll(() => newer.sent.length).toBe(1);
  await expect.element(button).toHaveTextContent('开始生成');
  readPhotos = () => Promise.reject(new Refusal('图片上传失败'));
  // The second press comes with another draft key than the first, whose picture is still open.
  draft = 'other photos';
  await press.click();
  await expect.element(message).toHaveTextContent('图片上传失败');
  draw();
  await expect.poll(() => loadGenerationTasks().map(({ status }) => status)).toEqual(['已完成']);
  // The first picture is recorded as done by now, yet the reason of the later press must still be
  // there.
  await expect.element(message).toHaveTextContent('图片上传失败');
  // The third press brings requests made for the new draft key, and the query now answers at once.
  readPhotos = async () => posterRequests(1, folder, draft);
  newer.answers.query = (id) => taskReply(id, 'completed');
  await press.click();
  await expect.element(message).toHaveTextContent('已自动保存 1 张图片');
});

test('what was said of a photo goes with the next change of the form', async () => {
  readPhotos = () => Promise.reject(new Refusal('图片无法读取：坏图.jpg'));
  show();
  await page.getByRole('button', { name: '继续生成' }).click();
  await expect.element(page.getByRole('status')).toHaveTextContent('图片无法读取：坏图.jpg');
  // Choosing a folder counts as a change of the form, and no new press is needed to clear the
  // notice.
  await page.getByRole('button', { name: '选择' }).click();
  await expect.element(page.getByRole('status')).toBeEmptyDOMElement();
});

/** What stands above the main button while it shows the form of a request that the ledger holds. */
function DockPage() {
  const base = { apiClient: newer.api as unknown as ApiClient, session, businessMode: 'domestic' } as const;
  const posters = { ...poster, capabilityWorkflowId: 'poster', task: '任务' };
  // Shows a photo and the draft key and tier of a newer request, so that the dock has a form to
  // speak about.
  const shown = { things: ['photo'], newer: { draftKey: 'draft', tier: '1K' } };
  const orders = useImageOrders(base, posters, {}, shown);
  return (
    <>
      <button type="button" onClick={() => orders.refuse('请先上传商品图')}>
        开始生成
      </button>
      <button type="button" onClick={() => void orders.workflow.cancelPending()}>
        取消
      </button>
      <output>{orders.workflow.message}</output>
      <OrderDock orders={orders} />
    </>
  );
}

// Both cases get the same answer from the look-up, so the words can differ only by the age of the
// request.
test.each([
  [21, '这份任务正在处理，结果会自动更新。改动任一设置可重新提交，会重新扣点'],
  [5, '暂未查到原请求，稍后自动查询；不会重复提交'],
])('%i minutes after a request got lost, the seller reads beside its look-up: %s', async (minutes, text) => {
  // Counted back from the real clock, so the request is 21 or 5 minutes old when the page is
  // shown.
  const leftAt = new Date(Date.now() - minutes * 60_000).toISOString();
  const lost = { generationSubmissionState: 'unknown', status: '等待恢复', leftAt } as const;
  const requests = posterRequests(1, folder).map((request) => ({ ...request, ...lost }));
  pageLedger.mergeImageRecoveryRecords('domestic', requests, currentAccountScope(), poster);
  newer.answers.lookup = (id) => lookupAnswer(id, 'not_found');
  render(<DockPage />);
  const said = page.getByRole('status');
  await expect.element(said.first()).toHaveTextContent('暂未查到原请求');
  // An output element has the role of a status too. The first one is therefore the page's own
  // message, and the last is what the dock says.
  await expect.element(said.last()).toHaveTextContent(text);
  // What speaks of something else is heard.
  await page.getByRole('button', { name: '取消' }).click();
  // The answer to the press on cancel appears as a third status, as nth counts from zero, beside
  // the two that were there.
  await expect.element(said.nth(2)).toHaveTextContent('已发出的任务不能放弃，系统会继续查询结果');
  // A failure comes first.
  await page.getByRole('button', { name: '开始生成' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('请先上传商品图');
  // With the refusal shown as an alert, the words about the waiting request must be gone and not
  // merely pushed down.
  expect(said.getByText('这份任务').elements()).toEqual([]);
});
