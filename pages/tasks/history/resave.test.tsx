/*
 * Tests saving from the history through its two entrances: resaveHistoryTask for a record of this
 * computer and resaveHistoryRecord for an entry of the service's list. The service, the cutting
 * and the folder dialog are mocks, while the task store and the request ledger are the real
 * modules. A set of paths plays the disk: saving adds to it, a test clears it to delete files, and
 * a picture can be read only if its path is in it or its address hasn't expired. Each test starts
 * with empty storage and account 7.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { SaveImagesRequest } from '../../../bridge/images.ts';
import { beginAccountScope, currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { buildGenerationV2Body } from '../../core/contracts/generation-v2/request/canonical-body.ts';
import { taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { mergeImageRecoveryRecords, readImageRecoveryLedger } from '../../core/tasks/image-requests/ledger.ts';
import { posterRequests } from '../../core/tasks/image-requests/poster-requests.fixture.ts';
import { rememberDefaultOutputRoot } from '../../core/tasks/output-folders.ts';
import { pressedSave } from '../../core/tasks/saving/save-press.ts';
import { noFolder, previewOf, savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { legacySliceSpec } from '../../core/tasks/slicing/slice-spec.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import {
  closeGenerationTask,
  loadGenerationTasks,
  upsertGenerationTask,
  watchGenerationTasks,
} from '../../core/tasks/store/task-store.ts';
import type { HistoryWork } from './history-work.ts';
import { resaveHistoryRecord } from './resave-record.ts';
import { resaveHistoryTask } from './resave-task.ts';

/** Files that lie on the seller's disk. */
let disk: Set<string>;
/**
 * Addresses put in here fail on reading, as a link does whose time is over.
 */
let expiredAddresses: Set<string>;
/**
 * A web address is there until a test lets it expire. Anything else is a path, perhaps with the
 * preview prefix, which is taken off before the disk is asked.
 */
const isThere = (image: string) =>
  image.startsWith('https:') ? !expiredAddresses.has(image) : disk.has(image.replace(previewOf(''), ''));
/**
 * Saving into this folder is answered as if the folder didn't exist, whatever the pictures are.
 */
const goneFolder = 'X:\\stick';
/**
 * The answer is given for each picture: an empty text lets it be saved, and any other text is the
 * reason why it fails.
 */
const { saveGeneratedImages, fileUrls } = savingHost((image, _, folder) => {
  if (folder === goneFolder) return noFolder;
  return isThere(image) ? '' : '资源读取失败或格式不支持';
});
/**
 * These have no behaviour of their own. A test that needs an answer sets it, and the others can
 * check that nobody called.
 */
const selectDirectory = vi.fn();
const sliceGeneratedImage = vi.fn();
const queryTask = vi.fn();

// Storage is emptied before the account scope begins, so that no record or request of the test
// before shows up in it. The two sets are replaced, not emptied; the helpers read the variables at
// each call and so see the new ones.
beforeEach(() => {
  vi.resetAllMocks();
  localStorage.clear();
  sessionStorage.clear();
  beginAccountScope({ actor_user_id: 7 });
  disk = new Set();
  expiredAddresses = new Set();
  vi.stubGlobal('pelorin', {
    // Puts what was saved on the disk, so that a later read of the same path succeeds. A picture
    // that failed has no path and is left out.
    async saveGeneratedImages(request: SaveImagesRequest) {
      const reply = await saveGeneratedImages(request);
      for (const path of reply.savedPaths) if (path) disk.add(path);
      return reply;
    },
    sliceGeneratedImage,
    selectDirectory,
    fileUrls,
  });
});

/**
 * The account is taken when this is called and compared later, so a test that begins another scope
 * in between makes isCurrent false. There is no press here: whoever wants to be asked for a folder
 * adds one.
 */
function historyWork(): HistoryWork {
  const account = currentAccountScope();
  const isCurrent = () => isAccountScopeCurrent(account);
  return { apiClient: { queryTask }, businessMode: 'domestic', account, userName: '演示店铺', isCurrent };
}

/**
 * Reads the store anew at each call, so it shows the latest write, and gives undefined if there is
 * no such record.
 */
const stored = (id: string) => loadGenerationTasks().find((task) => task.id === id);

const workflow = { page: 'poster', workspace: 'poster' };

/** A paid request of the newer road that the service has taken, also in its ledger. */
function acceptedRequest(): StoredGenerationTask & { taskId: string } {
  // The request enters the ledger twice, first as it was ordered and then with the task id and
  // query path. The same accepted record goes into the task store, so both places agree at the
  // start.
  const [request] = posterRequests(1, 'D:\\out');
  if (!request) throw new Error('no request');
  const accepted = {
    ...request,
    taskId: `v2_${request.id}`,
    generationQueryPath: `/client/generation-v2/tasks/v2_${request.id}`,
    generationSubmissionState: 'unknown' as const,
    status: '生成中' as const,
  };
  const ledger = currentAccountScope();
  mergeImageRecoveryRecords('domestic', [request], ledger, workflow);
  mergeImageRecoveryRecords('domestic', [accepted], ledger, workflow);
  upsertGenerationTask(accepted);
  return accepted;
}

/**
 * An empty list means that no paid request is waiting any more.
 */
const openRequests = () => readImageRecoveryLedger('domestic', currentAccountScope(), workflow);

test('a finished request is saved, leaves its ledger, and comes back after its file was deleted', async () => {
  const task = acceptedRequest();
  queryTask.mockResolvedValue(taskReply(task.id, 'completed'));
  /** As the page of the request knows it, which follows the list. */
  let shownOpen = openRequests();
  // Reading the ledger whenever the task list changes shows whether a page that follows the list
  // learns that the request is closed. If the ledger were emptied after the last change of the
  // list, shownOpen would still hold the request.
  const stopWatching = watchGenerationTasks(() => {
    shownOpen = openRequests();
  });
  expect(await resaveHistoryTask(historyWork(), task)).toBe('已自动保存 1 个结果');
  stopWatching();
  expect([openRequests(), shownOpen]).toEqual([[], []]);
  // The second run must start from the stored record, since the task from above has neither the
  // receipt nor the saved state.
  const saved = stored(task.id);
  expect(saved).toMatchObject({ status: '已完成', chargedPoints: 1.5, generationResultIndexes: [0] });
  expect(disk.size).toBe(1);

  // Deletes the file but leaves the record as it is, as when the seller tidies up a folder.
  disk.clear();
  if (saved) expect(await resaveHistoryTask(historyWork(), saved)).toBe('已自动保存 1 个结果');
  expect(disk.size).toBe(1);
  // Its receipt says all that is needed.
  expect(queryTask).toHaveBeenCalledTimes(1);
});

test('a picture that was deleted comes from a new address once the stored one has expired', async () => {
  const task = acceptedRequest();
  queryTask.mockResolvedValue(taskReply(task.id, 'completed'));
  await resaveHistoryTask(historyWork(), task);
  disk.clear();
  const saved = stored(task.id);
  const [expired = ''] = saved?.generationOriginalResultImages ?? [];
  // Now both the file and its stored address fail, so only a new receipt can bring the picture
  // back.
  expiredAddresses.add(expired);
  const { data, ...reply } = taskReply(task.id, 'completed');
  // The service gives the same picture under a changed address. The record must take this one
  // over, or the next run would start with the expired one again.
  queryTask.mockResolvedValue({ ...reply, data: { ...data, result_urls: [`${expired}?new`] } });
  if (saved) expect(await resaveHistoryTask(historyWork(), saved)).toBe('已自动保存 1 个结果');
  expect(disk.size).toBe(1);
  expect(stored(task.id)).toMatchObject({ status: '已完成', generationOriginalResultImages: [`${expired}?new`] });
});

test('an open request is saved under the names of its page, which may have saved it before the program died', async () => {
  const task = acceptedRequest();
  queryTask.mockResolvedValue(taskReply(task.id, 'completed'));
  await resaveHistoryTask(historyWork(), task);
  // The base name is the request's own id and not a history name. With onlyOnce, a file that the
  // page has already saved under that name isn't meant to be written twice.
  expect(saveGeneratedImages).toHaveBeenCalledWith(expect.objectContaining({ baseName: task.id, onlyOnce: true }));
});

test('a press fails no picture that the service hasn’t named yet, also when it repeats the seller’s photo', async () => {
  // The same address stands in the order as input and in the reply as result, so the reply doesn't
  // yet name a picture that was made.
  const urls = ['https://img.example/photo.png'];
  upsertGenerationTask(
    storedTask({
      taskId: 't1',
      status: '等待恢复',
      regenerateRequest: { submitMethod: 'generation', payload: { urls } },
    }),
  );
  queryTask.mockResolvedValue({ status: 2, result_urls: urls });
  // The run is refused, but the record keeps waiting: a failed save would be the wrong state for a
  // picture that hasn't come yet.
  await expect(resaveHistoryTask(historyWork(), stored('r') ?? storedTask())).rejects.toThrow('暂时无法获取生成结果');
  expect(stored('r')?.status).toBe('等待恢复');
});

test('what others save while the service is asked for it does not come a second time', async () => {
  const task = acceptedRequest();
  // The first query runs a whole second save before it answers, so the outer run goes on with a
  // task that has meanwhile been saved and closed. The inner run gets the plain reply, because the
  // once-only answer is used up by then.
  queryTask.mockResolvedValue(taskReply(task.id, 'completed')).mockImplementationOnce(async () => {
    await resaveHistoryTask(historyWork(), task);
    return taskReply(task.id, 'completed');
  });
  await resaveHistoryTask(historyWork(), task);
  expect(openRequests()).toEqual([]);
  // The disk is a set of paths: a second copy under another name would make this 2.
  expect(disk.size).toBe(1);
});

test.each(['here', 'on another computer'])(
  'a finished picture that was made %s keeps its state and its file while a drive that hangs is waited for',
  async (where) => {
    // In the first case the order is in the store and the ledger. In the second there is only the
    // listing, so the record is the one that saving from the list has made.
    const { id } = where === 'here' ? acceptedRequest() : { id: 'r1' };
    queryTask.mockResolvedValue(taskReply(id, 'completed'));
    await resaveHistoryRecord(historyWork(), listed(id));
    const saved = stored(id);
    if (!saved) throw new Error('no record');
    // This promise never settles, as with a drive that doesn't answer. The run is therefore not
    // awaited, and the test waits for the second save call instead; the first one came from the
    // save above.
    saveGeneratedImages.mockReturnValue(new Promise(() => {}));
    void resaveHistoryTask(historyWork(), saved);
    await expect.poll(() => saveGeneratedImages.mock.calls.length).toBe(2);
    // The whole record is compared, not just its status, so a step written before the files are
    // done would show up here.
    expect(stored(id)).toEqual({ ...saved, status: '已完成' });
  },
);

test('a request that failed is closed as such', async () => {
  const task = acceptedRequest();
  queryTask.mockResolvedValue(taskReply(task.id, 'failed'));
  // A failure is an answer and not an error: the call resolves, the record says so, and the
  // request leaves the ledger because there is nothing left to fetch.
  expect(await resaveHistoryTask(historyWork(), task)).toBe('生成失败，请稍后重试');
  expect(stored(task.id)?.status).toBe('生成失败');
  expect(openRequests()).toEqual([]);
  expect(saveGeneratedImages).not.toHaveBeenCalled();
});

test('what could not be saved stays in the ledger', async () => {
  const task = acceptedRequest();
  queryTask.mockResolvedValue(taskReply(task.id, 'completed'));
  // Here the host itself rejects. The run still resolves with a message that carries the reason,
  // while the record says that saving failed and the request stays open.
  saveGeneratedImages.mockRejectedValue(new Error('磁盘空间不足'));
  expect(await resaveHistoryTask(historyWork(), task)).toContain('磁盘空间不足');
  expect(stored(task.id)?.status).toBe('保存失败');
  expect(openRequests()).toHaveLength(1);
});

test('nothing is written for another account', async () => {
  const task = acceptedRequest();
  queryTask.mockImplementation(async () => {
    // The account changes while the service is being asked, so the check right after the query has
    // to stop the run before a file or a record is written.
    beginAccountScope({ actor_user_id: 8 });
    return taskReply(task.id, 'completed');
  });
  await expect(resaveHistoryTask(historyWork(), task)).rejects.toThrow('账号或页面已切换');
  expect(saveGeneratedImages).not.toHaveBeenCalled();
});

/** Four product pictures in one. */
function collageTask(): StoredGenerationTask {
  const id = 'collage';
  // One picture is ordered, but four are shown: output_count is 1, display_output_count is 4 and
  // the grid is two by two. The run has to count the tiles, not the addresses.
  const payload = buildGenerationV2Body(
    {
      model: 'image_gpt_2_5',
      business_mode: 'domestic',
      workspace: 'product_main',
      client_request_id: id,
      prompt: '红帆布鞋',
      output_count: 1,
      aspect_ratio: '3:4',
      params: {
        client_result_flow: 'collage_then_client_slice',
        display_output_count: 4,
        slice_rows: 2,
        slice_cols: 2,
        tile_ratio: '3:4',
      },
    },
    'quote',
  );
  // The record is finished and names four prepared tiles, so the run has a full list to try before
  // it cuts anything. Which of them exist is up to each test.
  return {
    id,
    taskId: `v2_${id}`,
    storageAccountScope: 'actor-7',
    businessMode: 'domestic',
    workspace: '四图生成',
    page: 'product',
    outputDir: 'D:\\out',
    status: '已完成',
    generationRoute: 'v2',
    selectedClientModel: 'image_gpt_2_5',
    regenerateRequest: { submitMethod: 'generation-v2', payload },
    generationPreparedResultImages: ['D:\\old\\1.png', 'D:\\old\\2.png', 'D:\\old\\3.png', 'D:\\old\\4.png'],
  };
}

/**
 * The tiles reach the disk only when cutting is called, so saving them without a cut would fail.
 * The source of 1536 by 2048 gives cells of 768 by 1024, which is the ordered ratio of 3:4.
 */
function cutIntoFour(): string[] {
  const tiles = [1, 2, 3, 4].map((number) => previewOf(`tile-${number}`));
  sliceGeneratedImage.mockImplementation(async () => {
    for (const tile of tiles) disk.add(tile.replace(previewOf(''), ''));
    return { ok: true, previewUrls: tiles, sourceSize: { width: 1536, height: 2048 } };
  });
  return tiles;
}

test('a collage is cut again when one of its tiles was deleted', async () => {
  const task = collageTask();
  upsertGenerationTask(task);
  queryTask.mockResolvedValue(taskReply(task.id, 'completed'));
  // Three of the four old tiles are there and the fourth is missing. The set is not filled up with
  // one new tile; the sheet is cut again as a whole.
  for (const tile of ['D:\\old\\1.png', 'D:\\old\\2.png', 'D:\\old\\3.png']) disk.add(tile);
  const tiles = cutIntoFour();
  expect(await resaveHistoryTask(historyWork(), task)).toBe('已自动保存 4 个结果');
  expect(sliceGeneratedImage).toHaveBeenCalledWith(expect.objectContaining({ rows: 2, cols: 2, tileRatio: '3:4' }));
  expect(stored(task.id)).toMatchObject({ status: '已完成', outputCount: '4' });

  // The cut now gives three tiles where four are expected. That must end in a refusal, not in a
  // finished record with three files, and the message tells the seller that no new generation is
  // needed.
  sliceGeneratedImage.mockResolvedValue({ ok: true, previewUrls: tiles.slice(1) });
  disk.clear();
  await expect(resaveHistoryTask(historyWork(), task)).rejects.toThrow('应保存 4 张');
  expect(stored(task.id)?.message).toContain('不必重新生成');
});

/**
 * An entry as the service lists it, matching what acceptedRequest stores for the same id. Tests
 * above may use it as well, because their bodies run only after the whole module has been
 * evaluated.
 */
const listed = (id: string, changes: object = {}) => ({
  task_id: `v2_${id}`,
  client_request_id: id,
  model_id: 'image_gpt_2_5',
  workspace: 'poster',
  business_mode: 'domestic',
  output_count: 1,
  output_dir: 'D:\\out',
  query_path: `/client/generation-v2/tasks/v2_${id}`,
  ...changes,
});

test('a task that only the service knows gets a record of its own, and its files the folder of this computer', async () => {
  // The listing names D:\out, perhaps a folder of another computer. The expected folder is built
  // from this root, the market and the page instead.
  rememberDefaultOutputRoot('E:\\Pelorin');
  queryTask.mockResolvedValue(taskReply('r1', 'completed'));
  expect(await resaveHistoryRecord(historyWork(), listed('r1'))).toBe('已自动保存 1 个结果');
  expect(stored('r1')).toMatchObject({ status: '已完成', page: 'poster', operator: '演示店铺', outputCount: '1' });
  const outputDir = 'E:\\Pelorin\\domestic\\poster';
  expect(saveGeneratedImages).toHaveBeenCalledWith(expect.objectContaining({ outputDir }));
});

test('a buyer show that only the service knows is cut into its four photos, also the second time', async () => {
  cutIntoFour();
  queryTask.mockResolvedValue(taskReply('r1', 'completed'));
  // The listing says one picture and the record must say four, since the fixed grid of two by two
  // is what ends up on the disk.
  expect(await resaveHistoryRecord(historyWork(), listed('r1', { workspace: 'buyer_show' }))).toBe(
    '已自动保存 4 个结果',
  );
  const grid = { rows: 2, cols: 2, baseName: 'buyer_show_source', outputFormat: 'jpeg' };
  expect(sliceGeneratedImage).toHaveBeenCalledWith(expect.objectContaining(grid));
  const saved = stored('r1');
  expect(saved).toMatchObject({ status: '已完成', page: 'buyer_show', outputCount: '4' });
  // With the tiles gone, the second run goes through the stored record. It can cut again only
  // because the grid was kept in that record the first time.
  disk.clear();
  if (saved) expect(await resaveHistoryTask(historyWork(), saved)).toBe('已自动保存 4 个结果');
});

test.each<[what: string, changes: object, reason: string]>([
  ['a collage without its grid', { workspace: 'product_main' }, '缺少原网格请求'],
  ['another market', { business_mode: 'cross' }, '其他业务工作区'],
  ['no request', { client_request_id: '' }, '缺少完整模型或原请求身份'],
  ['two models', { model: 'image_gpt' }, '缺少完整模型或原请求身份'],
  ['another number of images', { output_count: 2 }, '图片数量不一致'],
])('an entry with %s is refused', async (_, changes, reason) => {
  // The reply is a good one in every case, so the refusal must come from the entry. A count of 2
  // can be noticed only by comparing it with this reply.
  queryTask.mockResolvedValue(taskReply('r1', 'completed'));
  await expect(resaveHistoryRecord(historyWork(), listed('r1', changes))).rejects.toThrow(reason);
  // A refused entry must not leave a half-made record behind in the history.
  expect(loadGenerationTasks()).toEqual([]);
});

test('an entry that contradicts this computer’s record is refused', async () => {
  const { id } = acceptedRequest();
  // The request id is the same but the task id and the query path are not, so the entry and the
  // stored record can't both be right.
  const entry = listed(id, { task_id: 'v2_other', query_path: '/client/generation-v2/tasks/v2_other' });
  await expect(resaveHistoryRecord(historyWork(), entry)).rejects.toThrow('任务记录信息不一致');
});

const olderTask = (changes: Partial<StoredGenerationTask>) =>
  storedTask({ taskId: 't1', workspace: '四图生成', page: 'product', status: '已完成', ...changes });

test('on the older road, what is gone from the disk is fetched and cut again', async () => {
  // The old file is named in the record but isn't put on the disk, so the first attempt fails and
  // the service has to be asked.
  const task = olderTask({ resultImages: [previewOf('D:\\old\\1.png')] });
  upsertGenerationTask(task);
  queryTask.mockResolvedValue({ status: 2, result_urls: ['https://img.example/collage.png'] });
  sliceGeneratedImage.mockResolvedValue({ ok: true, previewUrls: [previewOf('tile')] });
  // Only the tile can be read. Saving therefore succeeds with the picture that was cut anew, and
  // not with the old file.
  disk.add('tile');
  expect(await resaveHistoryTask(historyWork(), task)).toBe('已重新保存历史结果');
  expect(queryTask).toHaveBeenCalledWith('t1', undefined, undefined);
  // Under the names of the first try, which may have saved some of them.
  expect(saveGeneratedImages.mock.calls.map(([{ baseName, onlyOnce }]) => [baseName, onlyOnce])).toEqual(
    Array(2).fill(['domestic_product_history_t1', true]),
  );
});

test('an entry of the service whose task is known here is saved where the page has put it', async () => {
  // The record asks for three by three cells and a subfolder, while the entry names another
  // folder. Grid, folder and subfolder must come from the record; only the base name is the one of
  // the history.
  const saveAs = { baseName: 'sheet', subDirs: ['风衣'], slice: legacySliceSpec('detail', {}) };
  upsertGenerationTask(olderTask({ page: 'batch', saveAs }));
  queryTask.mockResolvedValue({ status: 2, result_urls: ['https://img.example/collage.png'] });
  sliceGeneratedImage.mockResolvedValue({ ok: true, previewUrls: [previewOf('tile')] });
  disk.add('tile');
  await resaveHistoryRecord(historyWork(), { task_id: 't1', workspace: 'detail', output_dir: 'X:\\other' });
  expect(sliceGeneratedImage).toHaveBeenCalledWith(expect.objectContaining({ rows: 3, cols: 3 }));
  const files = { outputDir: 'D:\\out', subDirs: ['风衣'], baseName: 'domestic_batch_history_t1' };
  expect(saveGeneratedImages).toHaveBeenCalledWith(expect.objectContaining(files));
});

const [picture, film] = ['https://img.example/1.png', 'https://img.example/1.mp4'];

test('what an entry of the service brings back shows in the records of the task, each its own', async () => {
  const pictures = [1, 2, 3].map((number) => `https://img.example/${number}.png`);
  // This file isn't on the disk, so both records point to something that can no longer be read.
  const moved = [previewOf('D:\\moved.png')];
  // The record of the third picture is gone.
  for (const resultIndex of [1, 0]) {
    // The second picture is stored before the first. Results have to be matched by resultIndex, as
    // the order in the store would swap them.
    upsertGenerationTask(olderTask({ id: `r${resultIndex}`, page: 'multi_image', resultIndex, resultImages: moved }));
  }
  const shown = () => ['r0', 'r1'].map((id) => stored(id)?.resultImages?.[0]);
  queryTask.mockResolvedValue({ status: 2, result_urls: pictures });
  expect(await resaveHistoryRecord(historyWork(), { task_id: 't1', workspace: 'image' })).toBe('已重新保存历史结果');
  // Three separate calls with one picture each. The third is saved too, although no record is left
  // for it.
  expect(saveGeneratedImages.mock.calls.map(([{ images }]) => images)).toEqual(pictures.map((image) => [image]));
  const [file = ''] = disk;
  expect(shown()).toEqual([previewOf(file), previewOf(file)]);

  // Its list names one of them only.
  queryTask.mockResolvedValue({ status: 2 });
  // The reply names no address now, so only the one in the entry remains, and that is the first
  // picture. The second can't be brought, which makes the answer a partial failure, but its record
  // must keep the good state and file.
  const listed = { task_id: 't1', workspace: 'image', result_url: picture };
  expect(await resaveHistoryRecord(historyWork(), listed)).toContain('部分失败');
  expect(stored('r1')).toMatchObject({ status: '已完成', resultImages: [previewOf(file)] });
});

test.each<[what: string, workspace: string, known: Partial<StoredGenerationTask> | undefined, reply: object, string]>([
  ['a white background', 'white_bg', undefined, { result_urls: [picture] }, picture],
  ['a picture of the canvas', 'canvas', undefined, { result_urls: [picture] }, picture],
  ['a film with a presenter', 'digital_human', undefined, { video_urls: [film] }, film],
  [
    'a film of a batch that is known here',
    'video',
    { page: 'batch', workspace: '批量视频' },
    { video_urls: [film], image_urls: [picture] },
    film,
  ],
])('%s is saved as the service has made it', async (_, workspace, known, reply, result) => {
  if (known) upsertGenerationTask(olderTask(known));
  // In the last case the reply holds both a film and a picture. The known page is a batch, which
  // could be either, and the film is what has to be saved.
  queryTask.mockResolvedValue({ status: 2, ...reply });
  expect(await resaveHistoryRecord(historyWork(), { task_id: 't1', workspace })).toBe('已重新保存历史结果');
  expect(saveGeneratedImages).toHaveBeenCalledWith(expect.objectContaining({ images: [result] }));
  expect(sliceGeneratedImage).not.toHaveBeenCalled();
});

/** Everything that is no sheet. */
test.each([
  'image',
  'sku_image',
  'poster',
  'multi_image',
  'product_main_fast',
  'ecommerce_set',
  'batch',
  'outfit_batch',
  'pose_studio',
  'xiaohongshu_note',
  'a name that nobody knows yet',
  undefined,
])('pictures of the workspace %s that only the service knows arrive as they were made', async (workspace) => {
  // Both pictures must go out in one call, in the order of the reply and without a cut. An unknown
  // or missing workspace counts as no sheet, too: cutting a single picture by mistake would ruin
  // it.
  const pictures = [picture, 'https://img.example/2.png'];
  queryTask.mockResolvedValue({ status: 2, result_urls: pictures });
  await resaveHistoryRecord(historyWork(), { task_id: 't1', workspace, output_count: 2 });
  expect(saveGeneratedImages.mock.calls.map(([{ images }]) => images)).toEqual([pictures]);
  expect(sliceGeneratedImage).not.toHaveBeenCalled();
});

test.each([
  ['product_main', { baseName: 'product_source', rows: 2, cols: 2 }],
  ['四图生成', { baseName: 'product_source', rows: 2, cols: 2 }],
  ['detail', { baseName: 'detail_source', rows: 3, cols: 3 }],
])('a sheet of %s that only the service knows is cut into whole cells', async (workspace, grid) => {
  // The mock gives four tiles whatever it is asked for, so the grid of three by three is checked
  // in the request and not by the number of files. The empty ratio goes with the standard grids,
  // as no order is known.
  const tiles = cutIntoFour();
  queryTask.mockResolvedValue({ status: 2, result_urls: [picture] });
  await resaveHistoryRecord(historyWork(), { task_id: 't1', workspace });
  expect(sliceGeneratedImage).toHaveBeenCalledWith(expect.objectContaining({ ...grid, tileRatio: '' }));
  expect(saveGeneratedImages).toHaveBeenCalledWith(expect.objectContaining({ images: tiles }));
});

test.each(['older', 'newer'])(
  'where the folder of a task of the %s route is gone, a press asks for another',
  async (route) => {
    // Both roads start from a record whose folder can't be found, once with an open request and
    // once without.
    const task = { ...(route === 'newer' ? acceptedRequest() : olderTask({ page: 'poster' })), outputDir: goneFolder };
    upsertGenerationTask({ ...task, resultImages: [picture] });
    queryTask.mockResolvedValue(taskReply(task.id, 'completed'));
    // By itself the history asks nobody.
    const listed = () => stored(task.id) ?? task;
    // Whether this run rejects or resolves isn't the point, so both are let through. What counts
    // is that no dialog opened without a press.
    await resaveHistoryTask(historyWork(), listed()).catch(() => undefined);
    expect(selectDirectory).not.toHaveBeenCalled();

    selectDirectory.mockResolvedValue('E:\\new');
    expect(await resaveHistoryTask({ ...historyWork(), press: pressedSave({ queryTask }) }, listed())).toContain(
      '已自动保存',
    );
    // Asked once, with the missing folder as the starting point. The record must then carry the
    // new folder, or the next save would fail in the old one again.
    expect(selectDirectory.mock.calls).toEqual([[goneFolder]]);
    expect(listed()).toMatchObject({ status: '已完成', outputDir: 'E:\\new' });
  },
);

test.each([
  ['a file of this computer', [previewOf('D:\\out\\1.png')]],
  ['the service', []],
])('one of three pictures of four still says that one is missing once %s has brought it', async (_, resultImages) => {
  // This record stands for one picture, but its details say that three of four were made. Saving
  // this one can't make the order whole, so the state has to be partly done and the message has to
  // keep the 3 of 4.
  const order = { page: 'multi_image', resultIndex: 0, details: { 成功张数: '3/4' } };
  const task = olderTask({ ...order, status: '保存失败', resultImages });
  upsertGenerationTask(task);
  // The file is there in both cases. In the second the record has no picture, so the run has to
  // ask the service.
  disk.add('D:\\out\\1.png');
  queryTask.mockResolvedValue({ status: 2, result_urls: [picture] });
  await resaveHistoryTask(historyWork(), task);
  expect(stored(task.id)).toMatchObject({ status: '部分完成', message: '部分成功：成功 3/4 张，已自动保存' });
});

test.each([
  ['was only found again', '待保存结果'],
  ['could not be fetched for cutting', '等待恢复'],
  ['has just been made', '生成中'],
] as const)('a collage that %s is not saved uncut', async (_what, status) => {
  const collage = 'https://img.example/collage.png';
  // The stored result is the uncut sheet itself, under the same address as the original. The
  // address alone could be saved without an error, which is why the grid has to be applied
  // whatever the state is.
  const task = olderTask({ status, resultImages: [collage], generationOriginalResultImages: [collage] });
  upsertGenerationTask(task);
  queryTask.mockResolvedValue({ status: 2, result_urls: [collage] });
  sliceGeneratedImage.mockResolvedValue({ ok: true, previewUrls: [previewOf('tile')] });
  disk.add('tile');
  await resaveHistoryTask(historyWork(), task);
  // A single call means that the sheet wasn't saved first and the tile afterwards.
  expect(saveGeneratedImages).toHaveBeenCalledTimes(1);
  // Under its own name: its page may be fetching it, too.
  const file = { images: [previewOf('tile')], baseName: 'r', onlyOnce: true };
  expect(saveGeneratedImages).toHaveBeenCalledWith(expect.objectContaining(file));
});

test('an older entry of the service is saved by its own address when the task no longer has one', async () => {
  // The reply says that the task is done but gives no address, so the result_url of the entry is
  // used in its place.
  queryTask.mockResolvedValue({ status: 2 });
  const item = { task_id: 't1', workspace: 'poster', status: 'completed', result_url: 'https://img.example/1.png' };
  expect(await resaveHistoryRecord(historyWork(), item)).toBe('已重新保存历史结果');
  // The entry still says completed and has an address, but the service says that it is working.
  // The service's word counts, so the address isn't used.
  queryTask.mockResolvedValue({ status: 'processing' });
  await expect(resaveHistoryRecord(historyWork(), item)).rejects.toThrow('任务仍在处理中');
  // Neither the save that succeeded nor the refused one has made a record: on the older road an
  // unknown task is saved without one.
  expect(loadGenerationTasks()).toEqual([]);
});

/**
 * The two ways in which the record of one picture points to its whole: by a batch id, or by the
 * parent request in its details.
 */
const wholes: [what: string, part: Partial<StoredGenerationTask>][] = [
  ['a set', { page: 'ecommerce_set_designer', generationBatchId: 'whole' }],
  ['several clones', { page: 'hot_clone', details: { parentRequestId: 'whole' } }],
];

test.each(wholes)(
  'whoever saves %s again has saved each of the pictures, in the one folder that he was asked for',
  async (_, part) => {
    // The whole and its parts all failed in the same missing folder, so each of them would have
    // reason to ask for another.
    const unsaved = { status: '保存失败', outputDir: goneFolder };
    const pictures = ['https://img.example/1.png', 'https://img.example/2.png'];
    const whole = storedTask({ ...unsaved, page: part.page, id: 'whole', resultImages: pictures });
    const parts = pictures.map((image, place) =>
      storedTask({ ...unsaved, ...part, id: `p${place}`, taskId: `t${place}`, resultImages: [image] }),
    );
    for (const task of [whole, ...parts]) upsertGenerationTask(task);
    selectDirectory.mockResolvedValue('E:\\new');
    const work = historyWork();
    // One press is handed to the whole run. The folder chosen for the first picture has to serve
    // the second as well, hence the single dialog expected below.
    const press = pressedSave(work.apiClient);
    expect(await resaveHistoryTask({ ...work, press }, whole)).toBe('已重新保存历史结果');
    expect(selectDirectory).toHaveBeenCalledTimes(1);
    expect(disk.size).toBe(2);
    const saved = { status: '已完成', outputDir: 'E:\\new' };
    // Saving through the whole must also mend the records of its parts; otherwise they would go on
    // showing a failure in the old folder.
    expect(['whole', 'p0', 'p1'].map(stored)).toMatchObject([saved, saved, saved]);
  },
);

test.each(wholes)(
  'the files that he has moved away of %s come back, and its own record shows them',
  async (_, part) => {
    // These paths are in the records but never on the disk, which is how moved files look from
    // here.
    const moved = ['D:\\out\\1.png', 'D:\\out\\2.png'].map(previewOf);
    const saved = { status: '已完成', page: part.page, createdAt: new Date().toISOString() } as const;
    upsertGenerationTask(storedTask({ ...saved, id: 'whole', resultImages: moved }));
    for (const [place, file] of moved.entries()) {
      upsertGenerationTask(
        storedTask({ ...saved, ...part, id: `p${place}`, taskId: `t${place}`, resultImages: [file] }),
      );
    }
    // The address is made from the task id, so each part gets a picture of its own and a mix-up
    // would show.
    queryTask.mockImplementation(async (id) => ({ status: 2, result_urls: [`https://img.example/${id}.png`] }));
    const resave = (id = 'whole') => resaveHistoryTask(historyWork(), stored(id) ?? storedTask());
    // He has pressed in the row of this picture before.
    await resave('p0');
    // One part has been saved already when the whole is saved. The disk must then hold just the
    // files that the parts name, with no second copy of the first.
    expect(await resave()).toBe('已重新保存历史结果');
    const files = ['p0', 'p1'].flatMap((id) => stored(id)?.resultImages ?? []);
    expect([...disk].map(previewOf).toSorted()).toEqual(files.toSorted());
    expect(stored('whole')).toMatchObject({ status: '已完成', resultImages: files });

    disk.clear();
    // One rejection is queued for each file, so both queries of the next run fail. After that the
    // mock answers as before.
    for (const _ of files) queryTask.mockRejectedValueOnce(new Error('offline'));
    expect(await resave()).toContain('部分失败');

    // Of a picture whose own record is gone it goes on speaking itself.
    closeGenerationTask('p0');
    // The part's record was closed, so nothing but the whole's own record can name that picture
    // now. It has to keep both files and not shrink to the one part that is left.
    expect(await resave()).toBe('已重新保存历史结果');
    expect(stored('whole')).toMatchObject({ resultImages: files });
  },
);
