/*
 * Runs the history page in a browser, with the task store in use and the network and the saving
 * replaced. A test stores its tasks, fills `replies`, calls show, and then looks at the rows, the
 * store and the calls to save. Replies are looked up anew for each request, so a test can change
 * the service's answer between two refreshes.
 */
import type { ReactNode } from 'react';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { type ApiClient, createApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { acquireBatchPollTask, releaseBatchPollTask } from '../../core/tasks/poll-claims.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { legacySliceSpec } from '../../core/tasks/slicing/slice-spec.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { loadGenerationTasks, upsertGenerationTask } from '../../core/tasks/store/task-store.ts';
import { Layer } from '../../ui/index.ts';
import { box, render } from '../../ui/render.fixture.ts';
import { TaskMediaWaterfall } from '../cards/task-media-waterfall.tsx';
import { HistoryPage } from './history-page.tsx';

const session = { access_token: 'own', actor_user_id: 7, actor_user_name: '演示店铺' };
const { saveGeneratedImages, fileUrls } = savingHost();

/** By the end of their paths. */
let replies: Record<string, unknown>;

beforeEach(() => {
  // Call counts start at zero for each test, since several of them check how often something was
  // saved.
  vi.clearAllMocks();
  beginAccountScope(session);
  vi.stubGlobal('pelorin', { saveGeneratedImages });
  replies = {};
  box.style.cssText = 'display: flex; height: 600px';
});

/** `cards`: of the page on which the tasks were made. */
function show(cards?: (apiClient: ApiClient) => ReactNode) {
  const apiRequest = async ({ url }: { url: string }) => {
    // The first key contained in the address wins. A key may therefore be as short as a path or as
    // exact as 'limit=50&offset=0'.
    const reply = Object.entries(replies).find(([path]) => url.includes(path))?.[1];
    // What a test hasn't foreseen is answered with 404 and an empty object, so it fails like a
    // request the service refuses.
    return { ok: reply !== undefined, status: reply ? 200 : 404, statusText: '', body: JSON.stringify(reply ?? {}) };
  };
  // Anything that goes past the bridge fails as it would without a network.
  const network = { bridge: { apiRequest }, fetch: () => Promise.reject(new TypeError('Failed to fetch')) };
  const apiClient = createApiClient({ accessToken: session.access_token, network });
  const inputs = { title: '历史结果', businessMode: 'domestic', apiClient, session } as const;
  // Renders the same tree with another `active`, which lets a test hide the page and show it
  // again.
  const turn = (active: boolean) =>
    render(
      <Layer active={active}>
        <HistoryPage {...inputs} active={active} />
        {cards?.(apiClient)}
      </Layer>,
    );
  turn(true);
  return turn;
}

const store = (changes: Partial<StoredGenerationTask>) =>
  upsertGenerationTask(storedTask({ taskId: 't1', title: '红帆布鞋', ...changes }));

/** It ends with its test: whatever comes after it in this file would wait for it, too. */
function hangNextSave(): void {
  // Only the next save hangs; those after it are answered as usual.
  saveGeneratedImages.mockReturnValueOnce(
    new Promise((_, reject) => onTestFinished(() => reject(new Error('given up')))),
  );
}

const image = 'https://img.example/1.png';
const row = (text: string) => page.getByRole('row').filter({ hasText: text });

test('the results of an open task are saved while the page is there', async () => {
  store({ status: '生成中' });
  replies = { '/client/generation/tasks/t1': { status: 2, result_urls: [image], charged_points: 0.5 } };
  show();
  await expect.element(row('红帆布鞋')).toHaveTextContent('生成完成');
  expect(saveGeneratedImages).toHaveBeenCalledTimes(1);
  // The points arrive as the number 0.5 and are stored as text.
  expect(loadGenerationTasks()[0]).toMatchObject({ status: '已完成', chargedPoints: '0.5' });
});

test('a film whose address comes some time after it is done is waited for, and saved', async () => {
  store({ status: '生成中', page: 'video' });
  // Done, but without an address: the task has to stay open as '等待恢复', or no refresh would ask for
  // it again.
  replies = { '/client/generation/tasks/t1': { status: 'completed' } };
  show();
  await expect.element(row('红帆布鞋')).toHaveTextContent('结果同步中');
  expect(loadGenerationTasks()[0]?.status).toBe('等待恢复');

  replies = { '/client/generation/tasks/t1': { status: 'completed', result_urls: ['https://img.example/1.mp4'] } };
  // The press asks at once; the page's own timer would take 15 seconds.
  await page.getByRole('button', { name: '刷新状态' }).click();
  await expect.element(row('红帆布鞋')).toHaveTextContent('生成完成');
});

const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();

// In the second case the order brought one address, at index 0, while this record stands for index
// 1.
test.each<[what: string, changes: Partial<StoredGenerationTask>, reply: object]>([
  ['was not named for twenty minutes', { resultsLateSince: minutesAgo(20) }, { status: 2 }],
  ['is missing among those of its order', { resultIndex: 1 }, { status: 2, result_urls: [image] }],
])('a picture that %s has failed', async (_what, changes, reply) => {
  store({ status: '等待恢复', ...changes });
  replies = { '/client/generation/tasks/t1': reply };
  show();
  await expect.element(row('红帆布鞋')).toHaveTextContent('服务端已完成，但未返回结果链接');
});

test('a press while the page that made a result still saves it waits for that, and leaves no second file', async () => {
  store({ status: '保存中', resultImages: [image] });
  // Claims the task as the page that made it would, so the history page doesn't follow it itself.
  acquireBatchPollTask('t1');
  show();
  await row('红帆布鞋').getByRole('button', { name: '重新保存' }).click();
  await expect.element(page.getByText('正在重新保存历史结果...')).toBeVisible();

  // The new status is stored before the claim is released, because the waiting press then checks
  // whether the files have come. It finds them and saves nothing.
  store({ status: '已完成' });
  releaseBatchPollTask('t1');
  await expect.element(page.getByText(/^已重新保存历史结果：/)).toBeVisible();
  expect(saveGeneratedImages).not.toHaveBeenCalled();

  // Nothing has come since this second press, so it does the saving itself.
  await row('红帆布鞋').getByRole('button', { name: '重新保存' }).click();
  await expect.element(page.getByText(/^已自动保存 1 个结果：/)).toBeVisible();
  expect(saveGeneratedImages).toHaveBeenCalledTimes(1);
});

test('a film that is being saved by itself reads so, and a press brings the same file', async () => {
  store({ status: '生成中', page: 'video' });
  // The automatic save stays unfinished, which holds the row at '保存中' until the press.
  hangNextSave();
  replies = { '/client/generation/tasks/t1': { status: 2, result_urls: ['https://img.example/1.mp4'] } };
  show();
  await expect.element(row('红帆布鞋')).toHaveTextContent('保存中');
  expect(row('红帆布鞋').element().textContent).not.toContain('生成中');

  await row('红帆布鞋').getByRole('button', { name: '重新保存' }).click();
  await expect.element(page.getByText(/^已重新保存历史结果：/)).toBeVisible();
  // The first call is the automatic save, the second the press. Equal requests mean the same file
  // name, so no second file appears beside the first.
  const [itself, pressed] = saveGeneratedImages.mock.calls.map(([request]) => request);
  expect(pressed).toEqual(itself);
});

test('a sheet that could not be fetched for cutting is cut and saved once the seller presses on its card', async () => {
  const tiles = [1, 2, 3, 4].map((number) => `plrn-local://preview/tile-${number}`);
  // Cutting fails at first although it names tiles, and downloading fails as well. The expectation
  // below that nothing was saved shows that these tiles aren't used.
  const sliceGeneratedImage = vi.fn(async () => ({ ok: false, previewUrls: tiles }));
  const downloadBinary = async () => ({ ok: false, status: 503 });
  const selectDirectory = async (folder: string) => folder;
  vi.stubGlobal('pelorin', { saveGeneratedImages, fileUrls, sliceGeneratedImage, downloadBinary, selectDirectory });
  const slice = legacySliceSpec('product', {});
  store({ status: '生成中', page: 'product_package', saveAs: { baseName: 'domestic_package_main', slice } });
  replies = { '/client/generation/tasks/t1': { status: 2, result_urls: [image] } };
  // The cards belong to the page on which the task was made, and the press comes from there rather
  // than from the history table.
  show((apiClient) => <TaskMediaWaterfall apiClient={apiClient} businessMode="domestic" page="product_package" />);
  const card = page.getByRole('listitem').filter({ hasText: '结果下载失败，请稍后重试' });
  await expect.element(card).toBeVisible();
  expect(saveGeneratedImages).not.toHaveBeenCalled();

  sliceGeneratedImage.mockResolvedValue({ ok: true, previewUrls: tiles });
  await card.getByRole('button', { name: '重新保存' }).click();
  await expect.poll(() => loadGenerationTasks()[0]?.status).toBe('已完成');
  // One save with all four tiles, not the uncut sheet.
  expect(saveGeneratedImages.mock.calls.map(([{ images }]) => images)).toEqual([tiles]);
});

test('a press while the page still waits for the service says so at once', async () => {
  store({ status: '生成中' });
  // Someone else holds the task and the service hasn't finished it. Waiting for the claim could
  // take long, so the press is refused after one question to the service.
  acquireBatchPollTask('t1');
  replies = { '/client/generation/tasks/t1': { status: 1 } };
  show();
  await row('红帆布鞋').getByRole('button', { name: '重新保存' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('任务仍在处理中');
  // Claims are kept outside the page and would outlast this test; later ones use 't1' too, and the
  // page wouldn't follow it there.
  releaseBatchPollTask('t1');
});

test('what was made elsewhere meanwhile is listed as soon as the page shows again', async () => {
  // With setInterval faked the timed refresh never fires, so the second list can only come from
  // showing the page again. Other timers stay real, as the waiting expectations need them.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  replies = { '/account/history': { items: [{ id: '1', task_name: '白底图' }] } };
  const turn = show();
  await expect.element(row('白底图')).toBeInTheDocument();
  turn(false);
  await expect.element(page.getByText('白底图')).not.toBeVisible();
  replies = { '/account/history': { items: [{ id: '2', task_name: 'Agent 的图' }] } };
  turn(true);
  await expect.element(row('Agent 的图')).toBeInTheDocument();
  vi.useRealTimers();
});

test('a long list shows the rest when it is scrolled to, and a failure stays to be read', async () => {
  const items = Array.from({ length: 100 }, (_, index) => ({ id: String(index), task_name: `任务 ${index}.` }));
  replies = { '/account/history': { items } };
  show();
  await expect.element(row('任务 0.')).toBeInTheDocument();
  // The last row isn't drawn yet, although its entry has already been read.
  expect(row('任务 99.').length).toBe(0);
  // Scrolls again on every attempt, since one scroll may bring only the next part of the list.
  await vi.waitFor(() => {
    page.getByRole('table').element().parentElement?.scrollTo(0, 1e6);
    expect(row('任务 99.').length).toBe(1);
  }, 60_000);
  // This entry has no results to save, so the press ends in a refusal, which must remain readable.
  await row('任务 99.').getByRole('button').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('任务仍在处理中');
});

test('where the newest tasks are all of the other market, a press brings the older ones of this', async () => {
  // Fifty entries are read and all belong to the other market, so the table is empty. The total of
  // 51 says that one more exists, which keeps the button for older ones on offer.
  const items = Array.from({ length: 50 }, (_, index) => ({ id: `c${index}`, business_mode: 'cross' }));
  replies = { 'limit=50&offset=0': { items, total: 51 } };
  show();
  await expect.element(page.getByText('最近没有记录。')).toBeVisible();
  const older = page.getByRole('button', { name: '加载更早的记录' });
  // No reply is set for this request yet, so the first press fails. The button must still work
  // afterwards.
  await older.click();
  await expect.element(page.getByRole('alert')).toBeVisible();

  // Reading goes on at offset 50, after the entries already read. The new one names no market and
  // so counts as domestic; with it all 51 are read and the button goes.
  replies['limit=200&offset=50'] = { items: [{ id: '1', task_name: 'Agent 的图' }], total: 51 };
  await older.click();
  await expect.element(row('Agent 的图')).toBeVisible();
  await expect.element(page.getByText('已加载 1 条更早的记录')).toBeVisible();
  await expect.element(older).not.toBeInTheDocument();
});

test('a film that takes long to save keeps neither the list nor the pictures after it waiting', async () => {
  const film = 'https://img.example/1.mp4';
  store({ taskId: 't2', id: 'picture', title: '白帆布鞋', status: '生成中' });
  store({ taskId: 't1', id: 'film', title: '红帆布鞋', status: '生成中', page: 'video' });
  // The film's save has to be the one that hangs: if it were the picture's, that row could never
  // read '生成完成'.
  hangNextSave();
  replies = {
    '/client/generation/tasks/t1': { status: 2, result_urls: [film] },
    '/client/generation/tasks/t2': { status: 2, result_urls: [image] },
    '/account/history': { items: [{ id: '1', task_name: '白底图' }] },
  };
  show();
  await expect.element(row('白帆布鞋')).toHaveTextContent('生成完成');
  await expect.element(page.getByText(/^已刷新：/)).toBeVisible();

  // A second list shows that the first refresh has ended despite the hanging save. Were it still
  // running, the press would read nothing new.
  replies['/account/history'] = { items: [{ id: '2', task_name: '详情页' }] };
  await page.getByRole('button', { name: '刷新状态' }).click();
  await expect.element(row('详情页')).toBeInTheDocument();
  await expect.element(page.getByText(/^已刷新：/)).toBeVisible();
});
