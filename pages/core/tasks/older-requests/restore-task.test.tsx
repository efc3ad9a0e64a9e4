/*
 * Checks what restoreCompletedStoredTask saves, returns and writes for a given reply of the
 * service. A test stubs the pelorin host, writes one record into the task store, passes that
 * record on with a reply, and reads the outcome back through stored. The result is true after a
 * full save, and false where a save broke off or there was nothing to save for this account. A
 * task that hasn't ended, or a sheet that can't be fetched, makes the call reject instead.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { beginAccountScope } from '../../base/account-scope.ts';
import { savingHost } from '../saving/saving-host.fixture.ts';
import { type StoredChanges, storedTask } from '../store/stored-task.fixture.ts';
import { loadGenerationTasks, writeGenerationTasks } from '../store/task-store.ts';
import { restoreCompletedStoredTask } from './restore-task.ts';

const results = ['https://img.example/1.png', 'https://img.example/2.png', 'https://img.example/3.png'];

const task = (changes: StoredChanges) => storedTask({ taskId: 't1', status: '等待恢复', ...changes });

const stored = () => loadGenerationTasks()[0];

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  beginAccountScope({ actor_user_id: 7 });
});

/** The host, with room for so many files. */
function stubHost(room = 99) {
  // The index counts from 0: with room for one file, the first is taken and the second gets the
  // message, which therefore names result 2.
  const host = savingHost((_, index) => (index < room ? '' : '第 2 个结果：磁盘空间不足'));
  vi.stubGlobal('pelorin', { saveGeneratedImages: host.saveGeneratedImages });
  return host.saveGeneratedImages;
}

// In the first row resultIndex counts from 0, so 2 picks the third picture, and its share is 4.5 /
// 3 = 1.5 points. The second names no outputCount and gets one picture of the three. The third
// asks for three and gets them, yet keeps its failed status, and the note on the save is added to
// its message.
test.each<[what: string, changes: StoredChanges, reply: object, saved: string[], after: object]>([
  [
    'one of several images, with its share of the charge',
    { resultIndex: 2 },
    { status: 2, result_urls: results, charged_points: 4.5 },
    results.slice(2),
    { status: '已完成', chargedPoints: '1.5', message: '已自动保存 1 张图片' },
  ],
  [
    'results without a status',
    { status: '查询失败' },
    { result_urls: results },
    results.slice(0, 1),
    { status: '已完成' },
  ],
  [
    'what a failed generation has left',
    { status: '生成失败', message: '超出限制', outputCount: '3' },
    { result_urls: results },
    results,
    { status: '生成失败', message: '超出限制；已自动保存 3 个结果' },
  ],
])('%s is saved', async (_, changes, reply, saved, after) => {
  const save = stubHost();
  const record = task(changes);
  writeGenerationTasks([record]);
  expect(await restoreCompletedStoredTask(record, reply)).toBe(true);
  expect(save).toHaveBeenCalledWith(
    expect.objectContaining({ images: saved, outputDir: 'D:\\out', baseName: 'r', onlyOnce: true }),
  );
  // Progress is 100 even where the status stays 生成失败.
  expect(stored()).toMatchObject({ progress: 100, ...after });
});

test('a save that breaks off keeps all results in the record', async () => {
  stubHost(1);
  // Three pictures are wanted and one fits. The record must still list all three addresses, or the
  // two unsaved ones couldn't be found from it again.
  const record = task({ outputCount: '3' });
  writeGenerationTasks([record]);
  expect(await restoreCompletedStoredTask(record, { status: 2, result_urls: results })).toBe(false);
  expect(stored()).toMatchObject({ status: '保存部分失败', resultImages: results });
});

test('nothing is saved while the service works, without results, or for another account', async () => {
  const save = stubHost();
  const record = task({});
  writeGenerationTasks([record]);
  const restore = (reply: object) => restoreCompletedStoredTask(record, reply);
  await expect(restore({ status: 'processing' })).rejects.toThrow('服务端任务尚未结束');
  // A reply with neither status nor results counts as unfinished, while status 2 without results
  // ends the task as failed.
  await expect(restore({})).rejects.toThrow('服务端任务尚未结束');
  expect(await restore({ status: 2 })).toBe(false);
  expect(stored()).toMatchObject({ status: '生成失败', message: '服务端已完成，但未返回结果链接' });
  // The record belongs to actor 8 while actor 7 is signed in, so even a full set of results is
  // left alone.
  const foreign = { ...record, storageAccountScope: 'actor-8' };
  expect(await restoreCompletedStoredTask(foreign, { status: 2, result_urls: results })).toBe(false);
  expect(save).not.toHaveBeenCalled();
});

// A failed fetch moves a record from 保存中 to 保存失败, but must not take back an 已完成 that was reached
// before.
test.each([
  ['保存中', '保存失败'],
  ['已完成', '已完成'],
] as const)('where a sheet can not be fetched for cutting, a record that said %s says %s', async (status, after) => {
  // Both ways to the pieces fail here: the host's own slicing, and the download of the sheet with
  // a 502.
  vi.stubGlobal('pelorin', {
    sliceGeneratedImage: async () => ({ ok: false }),
    downloadBinary: async () => ({ ok: false, status: 502 }),
  });
  const record = task({ status, page: 'product', workspace: '四图生成' });
  writeGenerationTasks([record]);
  await expect(restoreCompletedStoredTask(record, { status: 2, result_urls: results })).rejects.toThrow('结果下载失败');
  expect(stored()?.status).toBe(after);
});
