/*
 * Saves a new picture under a file name that an earlier record still names, and checks what the
 * earlier one shows afterwards. Each case writes both records to stubbed storage, fills the
 * preview cache, runs saveTaskResults for the new one and reads the earlier one back. The cases
 * differ in how the earlier record names the file and in which service addresses it can fall back
 * on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { beginAccountScope } from '../../base/account-scope.ts';
import { memoryStorage } from '../store/memory-storage.fixture.ts';
import { cachedResultImagesForTask, cacheResultImages } from '../store/preview-cache.ts';
import { type StoredChanges, storedTask } from '../store/stored-task.fixture.ts';
import { loadGenerationTasks, writeGenerationTasks } from '../store/task-store.ts';
import { saveTaskResults } from './save-task-results.ts';
import { savingHost } from './saving-host.fixture.ts';

const preview = (path: string) => `plrn-local://preview/${Buffer.from(path).toString('base64url')}`;
const address = (name: string) => `https://media.example/${name}.png`;
const host = savingHost();
/** The seller has moved all files away: the next picture gets the first name. */
const taken = 'D:\\out\\next_0.png';

beforeEach(() => {
  beginAccountScope({ access_token: 't', actor_user_id: 7 });
  vi.stubGlobal('localStorage', memoryStorage());
  vi.stubGlobal('sessionStorage', memoryStorage());
  // The later fileUrls wins over the one spread from host, so saved paths come back in the same
  // base64url form that the expectations use.
  const pelorin = { ...host, fileUrls: async (paths: string[]) => paths.map(preview) };
  vi.stubGlobal('window', { pelorin, dispatchEvent: () => true });
});
afterEach(() => vi.unstubAllGlobals());

/** What record and card of an earlier task show once the next picture is saved. */
async function shownAfterNext(earlier: StoredChanges, next: StoredChanges = {}) {
  // The fixed updatedAt lets the check below prove that giving up a file leaves the record's time
  // alone.
  const task = storedTask({
    id: 'earlier',
    taskId: 't1',
    status: '已完成',
    updatedAt: '2025-03-10T08:00:00Z',
    ...earlier,
  });
  // With the base name "next", no stamp and index 0, the host answers with next_0.png, the name in
  // taken.
  const saved = storedTask({ id: 'next', taskId: 't2', status: '保存中', saveAs: { baseName: 'next' }, ...next });
  writeGenerationTasks([saved, task].map((own) => ({ ...own, createdAt: new Date().toISOString() })));
  // Cached under both ids, so a preview that wasn't forgotten would turn up in what is shown.
  for (const id of ['earlier', 't1']) cacheResultImages(id, task.resultImages ?? []);
  await saveTaskResults(saved, undefined, { images: [address('next')] });
  const tasks = loadGenerationTasks();
  expect(tasks.find(({ id }) => id === saved.id)).toMatchObject({ status: '已完成', resultImages: [preview(taken)] });
  const record = tasks.find(({ id }) => id === task.id);
  if (!record) throw new Error('The record is gone.');
  expect(record).toMatchObject({ status: '已完成', updatedAt: task.updatedAt });
  // The cache comes first; the record's own images count only when it is empty.
  const shown = cachedResultImagesForTask(record);
  return { ...record, shown: shown.length > 0 ? shown : record.resultImages };
}

const one = { resultImages: [preview(taken)], generationOriginalResultImages: [address('a')] };

// Addresses replace taken files by position. The sheet has one address for two tiles, and 1 < 2
// marks it as cut, so b.png gives way too although nobody took it. Without addresses the taken
// picture just drops out. The last row names no taken file and stays as it is.
test.each<[what: string, earlier: StoredChanges, shown: string[]]>([
  ['its only picture', one, [address('a')]],
  ['a path in another spelling', { ...one, resultImages: [preview('d:/Out/NEXT_0.png')] }, [address('a')]],
  ['a path alone', { ...one, generationPreparedResultImages: [taken], resultImages: [taken] }, [address('a')]],
  [
    'one of its pictures',
    {
      resultImages: [preview('D:\\out\\a.png'), preview(taken)],
      generationOriginalResultImages: [address('a'), address('b')],
    },
    [preview('D:\\out\\a.png'), address('b')],
  ],
  [
    'one picture of an order that has a record for each',
    {
      page: 'multi_image',
      resultIndex: 1,
      resultImages: [preview(taken)],
      generationOriginalResultImages: ['a', 'b', 'c'].map(address),
    },
    [address('b')],
  ],
  [
    'a tile of a sheet',
    { resultImages: [preview(taken), preview('D:\\out\\b.png')], generationOriginalResultImages: [address('sheet')] },
    [address('sheet')],
  ],
  ['a picture of which only the service knows more', { resultImages: [preview(taken)] }, []],
  ['another file', { ...one, resultImages: [preview('D:\\out\\a.png')] }, [preview('D:\\out\\a.png')]],
])('a record that names %s shows no picture that has come under the same name since', async (_, earlier, expected) => {
  const { shown, generationPreparedResultImages: prepared = [] } = await shownAfterNext(earlier);
  expect(shown).toEqual(expected);
  expect(prepared).toEqual([]);
});

// The batch id ties the new record to the earlier one, so haveSamePicture spares it and the shared
// file name stays.
test('what sums up several pictures names their files together with them', async () => {
  const { shown } = await shownAfterNext(one, { generationBatchId: 'earlier' });
  expect(shown).toEqual([preview(taken)]);
});
