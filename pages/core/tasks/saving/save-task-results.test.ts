/*
 * Checks how saves of several tasks get along: which wait for a turn, when the seller is asked for
 * another folder, and which outcome stays in the record. A fake host stands for the disk and can
 * report a folder as gone. The tests hold back turns or replies with promises, then count the
 * host's calls to see who went first.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { beginAccountScope } from '../../base/account-scope.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { memoryStorage } from '../store/memory-storage.fixture.ts';
import { storedTask } from '../store/stored-task.fixture.ts';
import { loadGenerationTasks, upsertGenerationTasks } from '../store/task-store.ts';
import { pressedSave } from './save-press.ts';
import { saveTaskResults } from './save-task-results.ts';
import { noFolder, savingHost, takeAllTurns } from './saving-host.fixture.ts';

const selectDirectory = vi.fn(async (_start: string) => 'E:\\new');

beforeEach(() => {
  selectDirectory.mockClear();
  // A task whose account scope differs from the current one is given up before saving, so an
  // account has to be begun first.
  beginAccountScope({ access_token: 't', actor_user_id: 7 });
  vi.stubGlobal('localStorage', memoryStorage());
  vi.stubGlobal('sessionStorage', memoryStorage());
  vi.stubGlobal('window', { pelorin: { selectDirectory }, dispatchEvent: () => true });
});
afterEach(() => vi.unstubAllGlobals());

// The turns of that drive stay taken until both rounds are over, so a press that queued for one
// would hang here.
test('a press whose folder is gone asks for another one once, for all its pictures, and waits for no turn', async () => {
  const host = savingHost((_image, _index, folder) => (folder === 'X:\\stick' ? noFolder : ''));
  const endTurns = takeAllTurns('X:\\stick');
  const press = pressedSave({ queryTask: vi.fn() });
  const tasks = ['a', 'b', 'c'].map((id) => storedTask({ id, outputDir: 'X:\\stick' }));
  upsertGenerationTasks(tasks);
  const save = (task: (typeof tasks)[number]) =>
    saveTaskResults(task, undefined, { images: ['https://media.example/1.png'], press, save: host.save });
  await Promise.all(tasks.slice(1).map(save));
  await Promise.all(tasks.slice(0, 1).map(save));
  endTurns();
  expect(selectDirectory.mock.calls).toEqual([['X:\\stick']]);
  expect(loadGenerationTasks()).toMatchObject(tasks.map(() => ({ status: '已完成', outputDir: 'E:\\new' })));
  // Whoever comes after the answer isn't saved in the old folder first.
  expect(host.saveGeneratedImages).toHaveBeenCalledTimes(5);
});

test('saves that their drive does not answer hold up none on another drive', async () => {
  const host = savingHost();
  const save = (outputDir: string) =>
    saveTaskResults(storedTask({ id: outputDir, outputDir }), undefined, {
      images: ['https://media.example/1.png'],
      save: host.save,
    });
  const answer = takeAllTurns('Z:\\out');
  // The turn was taken for Z:\out, yet this save waits too: the drive counts, not the folder, the
  // case of its letter or the kind of slash.
  const held = save('z:/photos');
  await save('D:\\out');
  expect(host.saveGeneratedImages.mock.calls).toMatchObject([[{ outputDir: 'D:\\out' }]]);
  answer();
  await held;
  expect(host.saveGeneratedImages).toHaveBeenCalledTimes(2);
});

// Each film's save stops until the test lets it arrive. The picture goes to the same folder and
// still reaches the host while the first film is held.
test('films come one after the other, and pictures wait for none of them', async () => {
  const host = savingHost();
  const arrivals: (() => void)[] = [];
  const save = (task: Partial<StoredGenerationTask>) =>
    saveTaskResults(storedTask({ outputDir: 'D:\\out', ...task }), undefined, {
      images: ['https://media.example/result'],
      save: async (files) => {
        if (task.page === 'video') await new Promise<void>((arrive) => arrivals.push(arrive));
        return host.save(files);
      },
    });
  const films = ['a', 'b', 'c'].map((id) => save({ id, page: 'video' }));
  const picture = save({ id: 'picture', page: 'white' });
  await expect.poll(() => host.saveGeneratedImages.mock.calls).toHaveLength(1);
  await picture;
  for (const film of films) {
    // Exactly one film may be waiting here. Had they started together, three arrivals would be in
    // the list and the poll would fail.
    await expect.poll(() => arrivals).toHaveLength(1);
    arrivals.pop()?.();
    await film;
  }
  expect(host.saveGeneratedImages).toHaveBeenCalledTimes(4);
});

test.each([
  ['the program, which was trying the same by itself,', false],
  ['an earlier press', true],
])('what is saved stays so when %s fails late, and nobody is asked for its folder', async (_who, isPressed) => {
  // The promise runs its callback at once, so this placeholder is replaced before the first save
  // can wait on it.
  let endFirst = () => {};
  const isOver = new Promise<void>((resolve) => {
    endFirst = resolve;
  });
  const task = storedTask({ status: '保存中', outputDir: 'X:\\stick' });
  upsertGenerationTasks([task]);
  const images = ['https://media.example/1.png'];
  const host = savingHost((_image, _index, folder) => (folder === 'X:\\stick' ? noFolder : ''));
  const first = saveTaskResults(task, undefined, {
    images,
    press: isPressed ? pressedSave({ queryTask: vi.fn() }) : undefined,
    save: async (files) => {
      await isOver;
      return host.save(files);
    },
  });
  const press = pressedSave({ queryTask: vi.fn() });
  // The same record is saved into another folder while the first save is still held. Being
  // complete, this one becomes the last that brought the files, so the first is no longer current.
  await saveTaskResults({ ...task, outputDir: 'D:\\out' }, undefined, { images, press, save: host.save });
  endFirst();
  // The late failure no longer counts as a lacking folder, so it leads to no question and no note
  // in the record.
  expect(await first).toBeUndefined();
  expect(loadGenerationTasks()).toMatchObject([{ status: '已完成', outputDir: 'D:\\out' }]);
  expect(host.saveGeneratedImages).toHaveBeenCalledTimes(2);
  expect(selectDirectory).not.toHaveBeenCalled();
});
