/*
 * Checks what saveShowAgain returns and what it leaves in the stored record, with storage in
 * memory and a stubbed window in place of the desktop host. Each test stores a task, saves its two
 * pictures and reads the record back. The host looks at a shared refusal text at every save, so a
 * test sets that text before it saves. The last table tries maySaveShow alone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { noFolder, savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { loadGenerationTasks, upsertGenerationTask } from '../../core/tasks/store/task-store.ts';
import { maySaveShow, saveShowAgain } from './save-show-again.ts';

const images = ['https://media.example/1.png', 'https://media.example/2.png'];
/**
 * The colon and slash of this id turn into underscores in the expected name,
 * buyer_history_old_1_2.
 */
const older = storedTask({ id: 'old:1/2', page: 'buyer_show' });
const payload = { workspace: 'buyer_show' };
const newer = {
  ...older,
  generationRoute: 'v2',
  regenerateRequest: { submitMethod: 'generation-v2', payload },
} as const;

let refusal = '';
/**
 * Index 1 is the second picture: a refusal there leaves the first one saved, which gives the
 * expected 1/2. The folder X:\stick fails for both.
 */
const host = savingHost((_, index, folder) => (folder === 'X:\\stick' ? noFolder : index === 1 ? refusal : ''));
const selectDirectory = vi.fn(async () => 'E:\\new');

beforeEach(() => {
  // The last row of the first table leaves a full disk behind; without this reset the folder test
  // couldn't save both pictures.
  refusal = '';
  host.saveGeneratedImages.mockClear();
  beginAccountScope({ access_token: 't', actor_user_id: 7 });
  vi.stubGlobal('localStorage', memoryStorage());
  vi.stubGlobal('sessionStorage', memoryStorage());
  vi.stubGlobal('window', { pelorin: { ...host, selectDirectory }, dispatchEvent: () => true });
});
afterEach(() => vi.unstubAllGlobals());

const notOriginal = async () => {
  // saveShowAgain catches this and returns it as a sentence, so a wrong turn shows up as
  // unexpected text, not as a thrown error.
  throw new Error('An older show was handed to the workflow.');
};
const queryTask = () => Promise.reject(new Error('The service can not be asked.'));
const page = { apiClient: { queryTask }, saveOriginal: notOriginal, isWanted: () => true };

test.each([
  ['已完成', '', '已完成', '已自动保存 2 个结果'],
  ['已完成', '磁盘已满', '保存失败', '本地保存部分失败：已保存 1/2'],
  ['生成中', '磁盘已满', '生成中', '本地保存部分失败：已保存 1/2'],
] as const)('an older show that was %s is saved (%s): its record says %s', async (status, reason, later, message) => {
  refusal = reason;
  const task = { ...older, status };
  upsertGenerationTask(task);
  expect(await saveShowAgain(task, images, page)).toContain(message);
  // What its record doesn't have yet is no copy.
  const baseName = status === '已完成' ? 'buyer_history_old_1_2' : older.id;
  expect(host.saveGeneratedImages.mock.lastCall?.[0].baseName).toBe(baseName);
  // The third row keeps 生成中 although a picture failed: a save may not end a task that is still
  // being made.
  expect(loadGenerationTasks()).toMatchObject([{ status: later, message: expect.stringContaining(message) }]);
});

test('a show whose folder is gone is saved in the one that the seller chooses then', async () => {
  upsertGenerationTask({ ...older, status: '已完成', outputDir: 'X:\\stick' });
  // The default only satisfies the type, since the record was stored just before.
  const [task = older] = loadGenerationTasks();
  expect(await saveShowAgain(task, images, page)).toBe('已自动保存 2 个结果');
  expect(selectDirectory.mock.calls).toEqual([['X:\\stick']]);
  // The new folder must reach the record too, not just this one save.
  expect(loadGenerationTasks()).toMatchObject([{ status: '已完成', outputDir: 'E:\\new' }]);
});

test('what finishes after its page has gone changes no record', async () => {
  const task = { ...older, status: '已完成', message: '原来的' } as const;
  upsertGenerationTask(task);
  expect(await saveShowAgain(task, images, { ...page, isWanted: () => false })).toBe('');
  expect(loadGenerationTasks()).toMatchObject([{ message: '原来的' }]);
});

// The last two rows differ only in status: with no pictures at hand, a task with a taskId may
// still be saved unless it has failed.
test.each([
  [older, images, true],
  [older, [], false],
  [newer, [], false],
  [{ ...newer, taskId: 'v2_1', status: '等待恢复' as const }, [], true],
  [{ ...newer, taskId: 'v2_1', status: '生成失败' as const }, [], false],
])('whether there is anything to save, case %#', (task, shown, isPossible) => {
  expect(maySaveShow(task, shown)).toBe(isPossible);
});
