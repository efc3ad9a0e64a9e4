/*
 * Plays whole presses of the clone, SKU and white-background pages against a fake service and
 * checks the words that the first record and the page show along the way. The tests pick a page
 * builder from pages, saidDuring runs its requests through runOlderTasks with an in-memory store,
 * and the collected texts are compared in order. The service's reply, the saving refusal and the
 * moment when storage fills up are shared variables: beforeEach resets them, and the fault tests
 * change them just before the press.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { beginAccountScope } from '../core/base/account-scope.ts';
import type { Fields } from '../core/base/read-first.ts';
import { movedClock } from '../core/tasks/moved-clock.fixture.ts';
import type { OlderTask } from '../core/tasks/older-requests/older-task.ts';
import { endsOf, runOlderTasks } from '../core/tasks/older-requests/older-tasks.ts';
import { savingHost } from '../core/tasks/saving/saving-host.fixture.ts';
import { memoryStorage } from '../core/tasks/store/memory-storage.fixture.ts';
import { createTaskStore } from '../core/tasks/store/task-store.ts';
import { olderCloneOrder } from './clone/clone-orders.ts';
import { cloneOrderWords } from './clone/clone-words.ts';
import { endText, type OrderWords, progressText } from './order-words.ts';
import { olderSkuRequests } from './sku/sku-orders.ts';
import { skuOrderWords } from './sku/sku-words.ts';
import { olderWhiteRequests } from './white/white-requests.ts';
import { whiteOrderWords } from './white/white-words.ts';

const finished = { status: 'completed', result_urls: ['https://img.example/1.png'] };
let reply: Fields;
let refusal: string;
let storage: ReturnType<typeof memoryStorage>;
/** When the list of tasks can take no more. */
let isFullAt: 'upload' | 'submission' | undefined;
/**
 * Called by the fake client at both moments, but it takes the storage's room away only at the one
 * the test has chosen. With isFullAt undefined nothing fills up.
 */
const fillAt = (moment: typeof isFullAt) => {
  if (moment === isFullAt) storage.room = 0;
};

const apiClient = {
  fetchUploadConfig: async () => ({ preferred_mode: 'server_proxy' }),
  async uploadViaServer() {
    fillAt('upload');
    return { url: 'https://up.example/p.png' };
  },
  // onBody is awaited before the storage can fill, so what it writes still finds room. After that
  // the task number comes back to a store that may take no more, which is the case 'can be
  // followed any more' sets up.
  async submitGeneration(body: Fields, onBody?: (body: Fields) => void) {
    await onBody?.(body);
    fillAt('submission');
    return { task_id: 'task-123456' };
  },
  queryTask: async () => reply,
} as unknown as ApiClient;

// Runs before each test, so a fault set by one doesn't leak into the next. The function it returns
// is run by Vitest afterwards and takes the stubbed global away again.
beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
  reply = finished;
  refusal = '';
  isFullAt = undefined;
  storage = memoryStorage();
  vi.stubGlobal('createImageBitmap', async () => ({ close() {} }));
  return () => vi.unstubAllGlobals();
});

/** Everything that is said during a press, by the record of its first picture and by the page. */
async function saidDuring({ requests, words }: { requests: readonly OlderTask[]; words: OrderWords }) {
  const { clock, passWhile } = movedClock();
  // Sets keep the order of first appearance and drop repeats. A message that many store changes
  // announce is thus listed once, and one that comes back later keeps its first place. The page's
  // set begins with words.starting, since no count has arrived yet.
  const said = { record: new Set<string | undefined>(), page: new Set([words.starting]) };
  // Reads tasks and first, which are declared only below. It must not be called before both are
  // set, or the access throws.
  const announce = () => said.record.add(tasks.loadGenerationTasks().find(({ id }) => id === first?.task.id)?.message);
  const tasks = createTaskStore({ storage, now: clock.now, announce });
  const [first] = requests;
  const parts = { tasks, clock, ...savingHost(() => refusal), keepPreviews: () => undefined };
  const run = runOlderTasks(
    apiClient,
    requests,
    { onCount: (counts) => said.page.add(progressText(words, counts, requests.length)) },
    { ...parts, announceQuotaChange: () => undefined },
  );
  await passWhile(run);
  const ends = endsOf(await run);
  // The end text is added after the run, so it comes last unless the page has already said the
  // same.
  if (ends) said.page.add(endText(words, ends, 'task-123456'));
  return { record: [...said.record], page: [...said.page] };
}

const photo = new File(['x'], '杯子.png', { type: 'image/png' });
const shared = { apiClient, session: null, businessMode: 'domestic', outputDir: 'D:\\out' } as const;

const pages = {
  clones(count: number) {
    // The product photo is uploaded besides the references, so 1 clone reads 2 files and 2 clones
    // read 3, as the expected records say.
    const references = Array.from({ length: count }, () => photo);
    const wishes = { title: '爆款', ratio: '1:1', tier: '2K', requirements: '' };
    return { ...olderCloneOrder({ ...shared, ...wishes, product: photo, references }), words: cloneOrderWords(count) };
  },
  packs(count: number) {
    // Sizes count up from 1, so packs(2) orders the sizes 1 and 2 and makes two requests out of
    // one product photo.
    const sizes = Array.from({ length: count }, (_, index) => index + 1);
    const style = { referenceMode: 'auto', templateId: 'minimal_premium', aspectRatio: '1:1' };
    const form = { ...style, sizes, hasCustomSize: false, customSize: 1, model: 'image_gpt', resolution: '1K' };
    const requests = olderSkuRequests({ ...shared, ...form, product: photo, references: [photo] });
    return { requests, words: skuOrderWords(count) };
  },
  whites(count: number) {
    const photos = Array.from({ length: count }, () => photo);
    const requests = olderWhiteRequests({ ...shared, photos, requirements: '', model: 'image_gpt', tier: '1K' });
    return { requests, words: whiteOrderWords(count) };
  },
};

test.each<[count: number, page: keyof typeof pages, record: string, page: string]>([
  [
    1,
    'clones',
    '已读取 2 个文件 | 已上传 2 个文件 | 任务尾号 123456 | 生成完成，正在准备本地预览 | 已自动保存 1 张图片',
    '正在上传素材 | 正在提交生成任务 | 服务端已接收任务 | 服务端已接收，任务尾号 123456 | 正在准备本地预览 | 已自动保存到输出目录',
  ],
  [
    2,
    'clones',
    '已读取 3 个文件 | 任务尾号 123456 | 已生成，正在保存 | 已生成并保存',
    '正在上传素材 | 正在提交 2 个复刻任务 | 已提交 1/2 个复刻任务 | 已提交 2/2 个复刻任务 | 正在保存本地结果 | 已处理 1/2 张 | 已处理 2/2 张 | 已自动保存 2 张图片',
  ],
  [
    2,
    'packs',
    '正在上传素材 | 正在上传商品图 | 正在上传参考风格图 | 正在提交 SKU 图片任务 | 正在等待服务端生成 | 已收到单支装 SKU 图片，正在保存 | 已生成并保存 1 张 SKU 图片',
    '正在准备 SKU 图片任务 | 正在上传商品图 | 正在上传参考风格图 | 正在提交 SKU 图片任务 | 已提交 1/2 个 SKU 任务 | 任务已提交，可继续创建下一组 SKU 图片 | 正在保存 SKU 图片 | 已完成 1/2 个 SKU 任务 | 已完成 2/2 个 SKU 任务 | 已完成，任务尾号 123456',
  ],
  [
    1,
    'whites',
    '正在上传商品图 | 正在提交任务 | 任务尾号 123456 | 生成完成，正在准备本地预览 | 已自动保存白底图',
    '正在上传商品图 | 正在批量提交白底图任务 | 已提交 1 个白底图任务 | 已完成 1/1 张 | 白底图已自动保存到输出目录',
  ],
])('what %d %s say on their way', async (count, page, record, line) => {
  const said = await saidDuring(pages[page](count));
  expect(said.record.join(' | ')).toBe(record);
  expect(said.page.join(' | ')).toBe(line);
});

/**
 * Each fault changes a shared variable that is read only during the press. The keys complete the
 * test title 'when no picture …'.
 */
const faults = {
  'has come': () => {
    // Completed, but without result_urls: the task counts as still open, so the page promises an
    // update instead of a failure.
    reply = { status: 'completed' };
  },
  'is saved': () => {
    refusal = '磁盘空间不足';
  },
  'can be followed': () => {
    // The room goes during the upload, before anything is submitted, and the page says so. Filling
    // up at 'submission' comes after the service has accepted, so there the page gives the task
    // number to keep.
    isFullAt = 'upload';
  },
  'can be followed any more': () => {
    isFullAt = 'submission';
  },
};

test.each<[page: keyof typeof pages, fault: keyof typeof faults, record: string, page: string]>([
  ['clones', 'has come', '图片正在同步', '1 张处理中，结果会自动更新'],
  ['packs', 'has come', '服务端已完成，但未返回图片链接', '1 张处理中，结果会自动更新'],
  ['whites', 'has come', '服务端已完成，等待结果同步', '1 张处理中，结果会自动更新'],
  ['clones', 'is saved', '磁盘空间不足', '图片已生成，未能保存：磁盘空间不足'],
  ['packs', 'is saved', '磁盘空间不足', '部分 SKU 图片保存失败：磁盘空间不足'],
  ['whites', 'is saved', '磁盘空间不足', '白底图本地保存失败：磁盘空间不足'],
  ['clones', 'can be followed', '', '无法保存复刻任务恢复记录，本次未提交；请检查本地存储后重试'],
  ['clones', 'can be followed any more', '', '请保留任务编号 task-123456 并联系支持；不要重新生成'],
])('what %s say when no picture %s', async (page, fault, record, line) => {
  // Must come before saidDuring, which starts the press at once. Only the last new text of the
  // record and of the page is compared, and only as a part of it.
  faults[fault]();
  const said = await saidDuring(pages[page](1));
  expect(said.record.at(-1)).toContain(record);
  expect(said.page.at(-1)).toContain(line);
});
