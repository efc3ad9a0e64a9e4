/*
 * Tests which task answers are taken, how they merge, how the address of a result is renewed, how
 * finished tasks are saved and how files are named. The saving tests share one memory store within
 * a test, and each `start()` builds another saver over it, so what survives a restart can be told
 * from what doesn't. A simulated line with limited capacity covers many saves at once.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import type { PoseSubTask, PoseTaskView } from '../../core/api/pose/task-view.ts';
import type { ResultsToSave, SaveOutcome } from '../../core/tasks/saving/save-results.ts';
import { fullDisk, noDownload, noFolder, savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { whilePressed } from '../../core/tasks/saving/saving-turns.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { createPoseAutoSaver } from './auto-save.ts';
import { resolvePoseResultUrl, resultBaseName } from './result-address.ts';
import { isStaleTaskUpdate, mergePoseTaskView } from './task-view.ts';

const points = { chargedPoints: '1.50', refundedPoints: '' };
/**
 * The path carries the encoded id of `t/1`, the task that `view` builds, so it passes the check
 * for the result's own path.
 */
const result = (subTaskId: string, more: Partial<PoseSubTask> = {}): PoseSubTask => ({
  subTaskId,
  status: 'completed',
  ...points,
  resultAccessPath: `/client/pose/tasks/t%2F1/results/${subTaskId}/access`,
  ...more,
});
const view = (status: PoseTaskView['status'], ...subTasks: PoseSubTask[]): PoseTaskView => ({
  mainTaskId: 't/1',
  mode: 'image',
  status,
  estimatedGenerationPoints: '',
  ...points,
  subTasks,
});

// Attempts are compared first: 1 after 2 is stale although `failed` is final. A missing count is
// 0, so attempt 1 may turn `completed` back into `processing`. `needs_reconcile` isn't final and
// can't replace `completed`.
it.each([
  ['a later state', view('processing'), view('completed'), false],
  ['an earlier state', view('completed'), view('needs_reconcile'), true],
  ['a new attempt', view('completed', result('a')), view('processing', result('a', { attemptCount: 1 })), false],
  [
    'an older attempt',
    view('queued', result('a', { attemptCount: 2 })),
    view('failed', result('a', { attemptCount: 1 })),
    true,
  ],
  ['a check that goes back', view('quality_pending'), view('processing'), true],
  ['another task', view('queued'), { ...view('completed'), mainTaskId: 't2' }, true],
])('of %s an answer is taken or left', (_what, known, next, isStale) => {
  expect(isStaleTaskUpdate(known, next)).toBe(isStale);
});

it('keeps pictures that a later answer lacks, as long as the task goes on', () => {
  // `quality_pending` isn't final, so the known list stays; `failed` is, so its empty list counts.
  const known = view('quality_pending', result('a'));
  expect(mergePoseTaskView(known, view('quality_pending')).subTasks).toEqual(known.subTasks);
  expect(mergePoseTaskView(known, view('failed')).subTasks).toEqual([]);
});

describe('the address of a result', () => {
  const access = 'https://storage.example/a.png?signature=1';
  const fresh = 'https://media.example/fresh.png';
  const client = {
    queryPoseTask: async () => view('completed', { ...result('a'), genericResultUrl: fresh }),
    getPoseResultAccess: async () => ({ url: access, expiresInSeconds: 300 }),
  };
  // `genericResultUrl` goes before the access path, so the second row gets the address from the
  // new query. That answer holds only `a`, so the row with `b` finds no match and is refused.
  it.each([
    [result('a'), access],
    [result('a', { genericResultUrl: 'https://media.example/old.png' }), fresh],
    [result('b', { genericResultUrl: 'https://media.example/old.png' }), '图片结果访问回执无效'],
    [result('a', { resultAccessPath: '/client/pose/tasks/other/results/a/access' }), '图片结果访问回执无效'],
    [result('a', { resultAccessPath: '' }), '图片正在同步'],
  ])('is asked for anew', async (item, outcome) => {
    expect(await resolvePoseResultUrl(client, 't/1', item).catch(({ message }) => message)).toBe(outcome);
  });
});

/**
 * It carries one picture in a step, or a part of each. A picture that takes more steps than its limit is given up, and an
 * address works only for as long.
 */
function slowLine(limit: number) {
  // `left` is the share of the picture still to carry, `begun` the step at which its address was
  // given out, and `end` settles the save, with '' for success.
  const pictures = new Set<{ left: number; begun: number; end: (failure: string) => void }>();
  let step = 0;
  return {
    queryPoseTask: async () => view('completed'),
    getPoseResultAccess: async () => ({ url: `https://media.example/${step}`, expiresInSeconds: 300 }),

    async save({ images: [address = ''] }: ResultsToSave): Promise<SaveOutcome> {
      // The age counts from when the address was asked for, so one fetched long before its turn
      // would run out while it waits.
      const begun = Number(address.split('/').at(-1));
      const failureMessage = await new Promise<string>((end) => pictures.add({ left: 1, begun, end }));
      const savedCount = failureMessage ? 0 : 1;
      const counts = { savedCount, expectedCount: 1, complete: savedCount === 1 };
      return { ...counts, savedPaths: [], failures: [], failureMessage, previewImages: [] };
    },

    async carry(steps: number): Promise<void> {
      for (const last = step + steps; step < last; step += 1) {
        // Lets waiting promise callbacks run first, so that saves whose turn has come are on the
        // line before it is shared out.
        await new Promise((go) => setImmediate(go));
        // Sixty pictures at once would get 1/60 each and need sixty steps, beyond the limit of 30.
        // The test passes only if the saves take turns.
        const share = 1 / pictures.size;
        for (const picture of pictures) {
          picture.left -= share;
          const isOver = step - picture.begun > limit;
          // The small rest allows for rounding when fractions are subtracted.
          if (picture.left > 0.001 && !isOver) continue;
          pictures.delete(picture);
          picture.end(isOver ? '保存下载超时' : '');
        }
      }
    },
  };
}

describe('a finished task', () => {
  let storage = memoryStorage();
  // A new store has no marks and, as the saver keeps its running saves by store, none of those
  // either.
  beforeEach(() => {
    storage = memoryStorage();
    shown.folder = 'D:\\蓝裤';
  });
  const task = view('completed', result('a'), result('b'));
  const saved = { text: '已自动保存 2 张图片', tone: 'info' };
  const shown = { folder: 'D:\\蓝裤' };
  const folders = { folderOf: () => 'D:\\红裙', shownFolder: () => shown.folder };

  /** The program as it is after a start; `refusalOf` says which picture can't be saved. */
  function start(
    refusalOf?: (image: string, index: number, folder: string) => string,
    store = { ...storage, setItem: (key: string, text: string) => storage.setItem(key, text) },
    isWanted = () => true,
  ) {
    // The default `store` is a new object over the same texts: marks stay, but the saves kept by
    // store identity are forgotten, as after a restart. A test that passes `storage` itself lets
    // two savers share them.
    const host = savingHost(refusalOf);
    const saver = createPoseAutoSaver({
      accountScope: 'actor-7',
      storage: store,
      client: {
        queryPoseTask: async () => task,
        getPoseResultAccess: async (_task, id) => ({ url: `https://media.example/${id}`, expiresInSeconds: 1 }),
      },
      save: host.save,
      isWanted,
      ...folders,
    });
    const { calls } = host.saveGeneratedImages.mock;
    const save = (hasChosen?: boolean) => saver.saveTask(task, hasChosen);
    return { save, calls, triedIn: () => calls.map(([{ outputDir }]) => outputDir) };
  }

  it('arrives on a slow line too, with sixty of them there at the start, and a press waits for none', async () => {
    const line = slowLine(30);
    const saver = createPoseAutoSaver({
      accountScope: 'actor-7',
      storage,
      client: line,
      save: line.save,
      isWanted: () => true,
      ...folders,
    });
    const tasks = Array.from({ length: 60 }, (_, place) => {
      const resultAccessPath = `/client/pose/tasks/t${place}/results/a/access`;
      return { ...view('completed', result('a', { resultAccessPath })), mainTaskId: `t${place}` };
    });
    const saves = Promise.all(tasks.map((one) => saver.saveTask(one)));
    await line.carry(1);
    // The line moves only in `carry`, so this would hang if the press waited for a save on it.
    await whilePressed('t59', async () => undefined);
    await line.carry(10);
    // The last of sixty is there after eleven steps, though the line needs sixty for them all: the
    // press has brought it forward.
    expect(storage.texts.has('pose:auto-saved:actor-7:t59')).toBe(true);
    await line.carry(100);
    expect(new Set((await saves).map((report) => report?.text))).toEqual(new Set(['已自动保存 1 张图片']));
  });

  it('is saved once, whoever asks', async () => {
    const { save, calls } = start();
    // The second call finds the promise of the first and gets the same report.
    expect(await Promise.all([save(), save()])).toEqual([saved, saved]);
    // Now the mark in the store answers, for this saver and for one after a restart.
    expect([await save(), await start().save()]).toEqual([null, null]);
    expect(calls.map(([{ baseName, onlyOnce }]) => [baseName, onlyOnce])).toEqual([['pose_studio_t_1', true]]);
  });

  it('is saved by the next page when the one that had begun has gone', async () => {
    let isOpen = true;
    const before = start(undefined, storage, () => isOpen);
    const begun = before.save();
    // The saver asks `isWanted` again after it has the addresses, so the first one stops before it
    // calls the host.
    isOpen = false;
    const { save, calls } = start(undefined, storage);
    // The new saver finds the old promise, gets null from it and begins its own save; its second
    // call joins that one, so the host is called once.
    expect(await Promise.all([begun, save(), save()])).toEqual([null, saved, saved]);
    expect([before.calls.length, calls.length]).toEqual([0, 1]);
  });

  it('comes into the folder of its press; where nothing can be written there, into the one that shows or is chosen', async () => {
    const gone = new Set(['D', 'E']);
    const refusalOf = (_image: string, _index: number, folder: string) => (gone.has(folder.charAt(0)) ? noFolder : '');
    const { save, triedIn } = start(refusalOf);
    const first = save();
    // Set while the first save is under way: once `D:\红裙` is refused, the saver reads the folder
    // shown by then and goes on in `E:\新`.
    shown.folder = 'E:\\新';
    expect([await first, await save()]).toMatchObject([{ tone: 'danger' }, null]);
    shown.folder = 'D:\\蓝裤';
    expect(await save()).toMatchObject({ tone: 'danger' });
    gone.clear();
    // The folder can be written again, but it is the one noted as unwritable, so only a fresh
    // choice has it tried once more.
    expect([await save(), await save(true)]).toEqual([null, saved]);
    expect(triedIn()).toEqual(['D:\\红裙', 'E:\\新', 'D:\\蓝裤', 'D:\\蓝裤']);
  });

  it.each([
    ['a full disk', () => fullDisk, ['D:\\红裙', 'D:\\蓝裤']],
    ['a bad line', () => noDownload, ['D:\\红裙']],
    ['half of it missing', (_image: string, index: number) => (index === 1 ? fullDisk : ''), ['D:\\红裙']],
  ])('after %s is tried in these folders, and at the next start in its own again', async (_why, refusalOf, places) => {
    const { save, triedIn } = start(refusalOf);
    // A full disk saves nothing, so another folder or a new choice leads to another try, and `{}`
    // accepts its report. After a failed download or a partial save the folder isn't noted as
    // unwritable, and even a choice gives null.
    expect([await save(), await save(true)]).toMatchObject([{ tone: 'danger' }, places.length > 1 ? {} : null]);
    // Compared as sets, since the full disk has `D:\蓝裤` tried twice.
    expect(new Set(triedIn())).toEqual(new Set(places));
    const again = start();
    expect(await again.save()).toEqual(saved);
    expect(again.triedIn()).toEqual(['D:\\红裙']);
  });

  it('that was saved in part is tried again after the next start', async () => {
    const { save } = start((_image, index) => (index === 1 ? '目录没有写入权限' : ''));
    // One of two pictures was saved, so the folder counts as writable and isn't tried again, but
    // no mark is set either. That lets the next start save the task.
    expect([await save(), await save()]).toEqual([{ text: '目录没有写入权限', tone: 'danger' }, null]);
    expect(await start().save()).toEqual(saved);
  });
});

it('names files without what a folder refuses', () => {
  // The colon and the slash each become an underscore; hyphen and underscore stay.
  expect(resultBaseName('v2:a/b-c_1')).toBe('pose_studio_v2_a_b-c_1');
});
