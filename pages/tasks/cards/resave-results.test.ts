/*
 * Checks what happens when the seller saves the results of a task again. A picture may come from
 * its local file, from its original address or from a new address that the service gives, and the
 * tests decide which of these still work by filling `available`. The fake host records each save,
 * so the order of the sources, the folder and the file names can be compared, while the task store
 * shows what the record says afterwards. Storage, window and account scope are set up anew for
 * each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { chooseOutputDir } from '../../core/tasks/saving/move-to-folder.ts';
import { saveTaskResults } from '../../core/tasks/saving/save-task-results.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { cloneDetails, summaryDetails } from '../../core/tasks/store/clone-summary.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { loadGenerationTasks, upsertGenerationTask } from '../../core/tasks/store/task-store.ts';
import { resaveResults } from './resave-results.ts';

const file = (number: number) => `plrn-local://preview/${number}`;
const address = (number: number) => `https://media.example/${number}.png`;
const newer = (number: number) => `https://media.example/${number}.png?signed=anew`;

const unavailable = '资源下载失败，可重新保存';
/** The sources that still have their picture. */
let available: string[];
/**
 * The callback gives '' for a picture that can be saved, else the message of the failure.
 */
const host = savingHost((image) => (available.includes(image) ? '' : unavailable));
/**
 * Answers with all four pictures under new addresses, also when the task asked about holds just
 * one of them.
 */
const queryTask = vi.fn(async (): Promise<unknown> => ({ status: 2, result_urls: [1, 2, 3, 4].map(newer) }));

beforeEach(() => {
  available = [];
  // Empties the recorded calls, which savedImages reads across the whole test; the host is shared
  // by all tests here.
  vi.clearAllMocks();
  beginAccountScope({ access_token: 't', actor_user_id: 7 });
  vi.stubGlobal('localStorage', memoryStorage());
  vi.stubGlobal('sessionStorage', memoryStorage());
  vi.stubGlobal('window', { pelorin: host, dispatchEvent: () => true });
});
afterEach(() => vi.unstubAllGlobals());

/**
 * Stores the task, reads it back as the program would, and saves it again. Gives the line for the
 * card together with the status that the first record has afterwards. The changes are spread last,
 * so they can also take away the default task id.
 */
async function press(changes: Partial<StoredGenerationTask>) {
  upsertGenerationTask(storedTask({ status: '已完成', taskId: 't1', ...changes }));
  const [task = storedTask()] = loadGenerationTasks();
  const line = await resaveResults(task, task.resultImages ?? [], { apiClient: { queryTask } });
  return { line, status: loadGenerationTasks()[0]?.status };
}
/**
 * The pictures of each call to the host, in order: one inner list for each attempt.
 */
const savedImages = () => host.saveGeneratedImages.mock.calls.map(([{ images }]) => images);

const four = {
  outputCount: '4',
  resultImages: [1, 2, 3, 4].map(file),
  generationOriginalResultImages: [1, 2, 3, 4].map(address),
};

test('pictures whose files are gone and whose addresses have run out come from the service', async () => {
  available = [1, 2, 3, 4].map(newer);
  expect(await press(four)).toEqual({ line: '已自动保存 4 个结果', status: '已完成' });
});

test('what still lies there is saved again once, and only the others come from elsewhere', async () => {
  available = [file(1), address(2), newer(3), newer(4)];
  expect(await press(four)).toEqual({ line: '已自动保存 4 个结果', status: '已完成' });
  // Each attempt asks for what the one before left over: of the four files the first is there, of
  // addresses 2 to 4 the second, and 3 and 4 come from the service.
  expect(savedImages()).toEqual([four.resultImages, [2, 3, 4].map(address), [3, 4].map(newer)]);
});

test.each([
  ['can not be asked', () => Promise.reject(new Error('network'))],
  ['has only some of them', async () => ({ status: 2, result_urls: [newer(1)] })],
])(
  'when the service %s, what was saved before stands, and the record says that some are missing',
  async (_, answer) => {
    // The first picture can be had from its file and also from the service. It must count once, so
    // the result is 1/4 and not 2/4.
    available = [file(1), newer(1)];
    queryTask.mockImplementationOnce(answer);
    expect(await press(four)).toEqual({ line: '本地保存部分失败：已保存 1/4', status: '保存失败' });
  },
);

test('one picture of several of a single request comes back, too, and no other in its place', async () => {
  // resultIndex counts from 0, so 2 stands for the third of the four addresses, although the task
  // itself has one picture.
  const third = { ...four, id: 'r-3', resultIndex: 2, outputCount: '1', resultImages: [file(3)] };
  available = [1, 2, 3, 4].map(address);
  expect(await press(third)).toEqual({ line: '已自动保存 1 个结果', status: '已完成' });
  expect(savedImages()).toEqual([[file(3)], [address(3)]]);
  // Now neither the file nor the old address works. The service answers with four pictures, and
  // the one at index 2 has to be picked.
  available = [1, 2, 3, 4].map(newer);
  await press(third);
  expect(savedImages().at(-1)).toEqual([newer(3)]);
});

test('a film that the program is fetching by itself has the same name when the seller presses for it', async () => {
  // The spread keeps the same saveGeneratedImages mock, so calls through this window are still
  // recorded on host.
  vi.stubGlobal('window', { pelorin: { ...host, selectDirectory: async () => 'D:\\out' }, dispatchEvent: () => true });
  const film = 'https://media.example/1.mp4';
  available = [film];
  const id = 'domestic-video-1766635506007-000000ff';
  const task = { id, page: 'video', status: '保存失败', resultImages: [film] } as const;
  await saveTaskResults(storedTask(task), undefined, { images: [film] });
  await press(task);
  const [byItself, pressed] = host.saveGeneratedImages.mock.calls;
  // The whole requests are compared, so a difference in folder or pictures would fail as well as
  // one in the name.
  expect(pressed).toEqual(byItself);
});

// The record lists a single picture although the details of the first row speak of 3 of 4. Saving
// that one must not turn the task into a finished one.
test.each<[what: string, changes: Partial<StoredGenerationTask>, message: string]>([
  ['could not be saved', { status: '保存失败', details: { 成功张数: '3/4' } }, '部分成功：成功 3/4 张，已自动保存'],
  ['an earlier version has saved', { status: '部分完成' }, '已自动保存 1 个结果'],
])('one of three pictures of four that %s still says that one is missing', async (_, changes, message) => {
  vi.stubGlobal('window', { pelorin: { ...host, selectDirectory: async () => 'E:\\new' }, dispatchEvent: () => true });
  available = [address(1)];
  await press({ ...changes, resultImages: [address(1)] });
  expect(loadGenerationTasks()).toMatchObject([{ status: '部分完成', message }]);
});

test('whoever saves clones again on the card that sums them up has saved each of them, and the card says so', async () => {
  const [one, other] = [0, 1].map((place) =>
    storedTask({
      id: `clone-${place}`,
      status: '保存失败',
      resultImages: [address(place + 1)],
      details: cloneDetails('whole', place),
    }),
  );
  const selectDirectory = vi.fn(async () => 'E:\\new');
  vi.stubGlobal('window', { pelorin: { ...host, selectDirectory }, dispatchEvent: () => true });
  available = [address(1), address(2)];
  for (const task of [one, other]) if (task) upsertGenerationTask(task);
  const details = summaryDetails;
  // The summary has no pictures or task id of its own here; what gets saved are the pictures of
  // the two clones.
  await press({ id: 'whole', taskId: undefined, status: '保存失败', outputCount: '2', details });
  // One question for the folder serves both clones.
  expect(selectDirectory).toHaveBeenCalledTimes(1);
  // Sorted, because the order in which the clones are saved doesn't matter.
  expect(savedImages().flat().sort()).toEqual([address(1), address(2)]);
  // Three records: the two clones and their summary, all with the same status and folder.
  expect(loadGenerationTasks()).toMatchObject(Array(3).fill({ status: '已完成', outputDir: 'E:\\new' }));
});

test.each([
  ['was not downloaded', true, 'D:\\红裙'],
  ['has a folder that may be gone', undefined, 'D:\\蓝裤'],
])('the choice of a folder for a picture that %s begins in the right one', async (_, isUnfetched, start) => {
  // No folder is chosen; what counts is the one the dialog is asked to begin in.
  const selectDirectory = vi.fn(async (_start: string) => '');
  vi.stubGlobal('window', { pelorin: { ...host, selectDirectory }, dispatchEvent: () => true });
  rememberOutputDir('white', 'domestic', 'D:\\蓝裤');
  await press({ page: 'white', outputDir: 'D:\\红裙', status: '保存失败', resultImages: [address(1)], isUnfetched });
  // Also holds that the seller is asked just once. The page's remembered folder differs from the
  // task's own, so the two rows can't pass by the same rule.
  expect(selectDirectory.mock.calls).toEqual([[start]]);
});

test('what comes into a folder that was chosen on its card doesn’t also come into one chosen for the page meanwhile', async () => {
  const images = [address(1)];
  const task = { page: 'white', outputDir: 'D:\\gone', resultImages: images, generationOriginalResultImages: images };
  let fetched = () => {};
  // Stays pending until fetched() is called, which keeps the first save under way while another
  // folder is chosen.
  const fetching = new Promise<void>((resolve) => {
    fetched = resolve;
  });
  const saveGeneratedImages: typeof host.saveGeneratedImages = vi.fn(async (request) => {
    await fetching;
    return host.saveGeneratedImages(request);
  });
  const pelorin = { ...host, saveGeneratedImages, selectDirectory: async () => 'E:\\card' };
  vi.stubGlobal('window', { pelorin, dispatchEvent: () => true });
  available = images;
  const pressed = press({ ...task, status: '保存失败' });
  // The save must have begun before the page gets its new folder; otherwise the two wouldn't
  // overlap.
  await expect.poll(() => saveGeneratedImages).toHaveBeenCalled();
  chooseOutputDir('white', 'F:\\page', { apiClient: { queryTask }, businessMode: 'domestic' });
  fetched();
  await pressed;
  // Gives work that chooseOutputDir may have started a turn to reach the host, so a second save
  // would be seen below.
  await new Promise((resolve) => setTimeout(resolve));
  expect(host.saveGeneratedImages.mock.calls.map(([{ outputDir }]) => outputDir)).toEqual(['E:\\card']);
  expect(loadGenerationTasks()).toMatchObject([{ status: '已完成', outputDir: 'E:\\card' }]);
});
