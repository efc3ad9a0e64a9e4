/*
 * Runs the asset library in a real browser page against a stubbed desktop bridge. A small
 * component publishes the hook's latest state in `library`, and the tests act on that state and
 * poll until the next render shows the effect. Library files come from `entries` through the
 * bridge, while results come from tasks put in the store, so both sources can change in the middle
 * of a test. The later tests call the opening, reading and time functions directly, without the
 * component.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { LocalAssetFilter, LocalAssetItem } from '../../../bridge/assets.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { fileSignature } from '../../core/tasks/draft-keys.ts';
import { upsertGenerationTask } from '../../core/tasks/store/task-store.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { assetTimeText } from './asset-list.ts';
import { bytesArrayFromBridge, libraryAssetAsFile, readSavedMediaAsFile } from './library-bridge.ts';
import { openLibraryAsset } from './open-library-asset.ts';
import { type AssetLibrary, useAssetLibrary } from './use-asset-library.ts';

/**
 * The hash defaults to the id, so entries with different ids count as different content unless a
 * test overrides it.
 */
const entry = (id: string, fields: Partial<LocalAssetItem> = {}): LocalAssetItem => ({
  id,
  type: 'image_reference',
  kind: 'image',
  name: id,
  originalFileName: `${id}.png`,
  filePath: `D:\\library\\${id}.png`,
  thumbnailPath: '',
  mimeType: 'image/png',
  size: 1,
  hash: id,
  tags: [],
  source: 'imported',
  createdAt: '',
  updatedAt: '',
  lastUsedAt: '',
  favorite: false,
  usageCount: 1,
  metadata: {},
  previewUrl: `plrn-local://preview/${id}`,
  thumbnailUrl: '',
  ...fields,
});

let entries: LocalAssetItem[];
/**
 * Reads `entries` at the time of the call, so a test changes the next listing by assigning a new
 * array.
 */
const listAll = async (_filter?: LocalAssetFilter) => ({ ok: true, items: entries, root: 'D:\\library' });
const bridge = {
  listLocalAssets: vi.fn<typeof listAll>(),
  importLocalAssets: vi.fn(),
  deleteLocalAsset: vi.fn(),
  readLocalAssetFile: vi.fn(),
  openPath: vi.fn(async () => undefined),
  openExternal: vi.fn(async () => undefined),
};

/**
 * Replaced on each render of `Names`. Read it afresh after every wait, because an object kept from
 * before holds the old state.
 */
let library: AssetLibrary;
beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
  vi.clearAllMocks();
  // Clearing the mocks drops their recorded calls, not their implementations, so the plain listing
  // is put back after tests that replaced it.
  bridge.listLocalAssets.mockImplementation(listAll);
  vi.stubGlobal('pelorin', bridge);
  // The third entry shares the hash of the first, so the lists expected below leave it out.
  entries = [entry('鞋'), entry('包'), entry('鞋的副本', { hash: '鞋' })];
});
afterEach(() => {
  vi.unstubAllGlobals();
});

function Names() {
  library = useAssetLibrary();
  return <output>{library.assets.map(({ name }) => name).join()}</output>;
}
const turn = (active: boolean) =>
  render(
    <Layer active={active}>
      <Names />
    </Layer>,
  );
async function open() {
  // The placeholder stops the poll from passing at once on a finished state left by an earlier
  // test. The calls made by opening are then cleared, so later counts start at zero.
  library = { loading: true } as AssetLibrary;
  turn(true);
  await expect.poll(() => library.loading).toBe(false);
  bridge.listLocalAssets.mockClear();
}
const names = () => library.assets.map(({ name }) => name);

const storeResult = (id: string, resultImages: string[]) =>
  upsertGenerationTask({ id, businessMode: 'domestic', workspace: '图片生成', title: id, resultImages });

test('files and results are listed together, each content once, and new results at once', async () => {
  // Results have no hash and are compared by address: the same one twice leaves only 早-1.
  storeResult('早', ['https://a/1.png', 'https://a/1.png']);
  await open();
  expect(names()).toEqual(['鞋', '包', '早-1']);
  // The kind is read from the extension even when a query follows it, so this result counts as a
  // video further down.
  storeResult('晚', ['https://a/2.mp4?sign=1']);
  await expect.poll(names).toEqual(['鞋', '包', '晚-1', '早-1']);
  // Saved by now, it stays under the pointer.
  storeResult('早', ['plrn-local://preview/1']);
  // The names stay the same when only the address changes, so the address itself is polled.
  await expect.poll(() => library.assets.map(({ url }) => url).at(-1)).toBe('plrn-local://preview/1');
  // This address has no extension and would pass for an image; the kind has to come from the task.
  const film = { id: '片', title: '片', page: 'video', businessMode: 'domestic', workspace: '视频生成' } as const;
  upsertGenerationTask({ ...film, resultImages: ['plrn-local://preview/RDpcMQ'] });
  library.setKind('video');
  await expect.poll(names).toEqual(['片-1', '晚-1']);
  library.setKind('all');
  // The query is trimmed and lowercased, then finds "鞋.png" by its original file name. Addresses
  // aren't searched, so the results drop out.
  library.setQuery(' PNG ');
  await expect.poll(names).toEqual(['鞋', '包']);
});

test('results that are cut take the place of their collage, and those of a new task come first', async () => {
  for (const id of ['杯', '手冲壶', '盘']) storeResult(id, [`https://a/${id}.png`]);
  await open();
  // Updating a stored task keeps its place between 盘 and 杯, while a task with a new id goes to the
  // front.
  storeResult('手冲壶', ['https://a/left.png', 'https://a/right.png', 'https://a/below.png']);
  storeResult('新', ['https://a/new.png']);
  await expect.poll(names).toEqual(['鞋', '包', '新-1', '盘-1', '手冲壶-1', '手冲壶-2', '手冲壶-3', '杯-1']);
});

test('what another page has saved in the library is there when the library shows again', async () => {
  await open();
  turn(false);
  // Waits until the layer is really hidden; otherwise showing it again might not count as a
  // change.
  await expect.element(page.getByText('鞋')).not.toBeVisible();
  entries = [entry('画布的图'), ...entries];
  turn(true);
  await expect.element(page.getByText('画布的图,鞋,包')).toBeVisible();
});

test('the first cards show while the whole library is still on its way', async () => {
  let answer = () => {};
  bridge.listLocalAssets.mockImplementation(async (filter?: LocalAssetFilter) => {
    // Only the request without a limit is held back. The limited one answers at once with a single
    // entry.
    if (!filter?.limit) await new Promise<void>((resolve) => (answer = resolve));
    return { ok: true, items: filter?.limit ? entries.slice(0, 1) : entries, root: 'D:\\library' };
  });
  const opened = open();
  await expect.poll(() => library.assets?.map(({ name }) => name)).toEqual(['鞋']);
  expect(library.loading).toBe(true);
  answer();
  await opened;
  expect(names()).toEqual(['鞋', '包']);
});

test('a cancelled import changes nothing; a partly failed one shows what came and what did not', async () => {
  await open();
  library.setQuery('包');
  library.setKind('image');
  library.setSource('imported');
  await expect.poll(names).toEqual(['包']);
  bridge.importLocalAssets.mockResolvedValue({ ok: false, canceled: true, items: [], errors: [], root: '' });
  await library.importAssets();
  expect(bridge.listLocalAssets).not.toHaveBeenCalled();
  expect(names()).toEqual(['包']);

  bridge.importLocalAssets.mockImplementation(async () => {
    // The reply lists no items, so 新 can only appear through a new listing. It is a video and
    // doesn't match 包, so it also shows that the filters were reset.
    entries = [entry('新', { kind: 'video' }), ...entries];
    return { ok: true, canceled: false, items: [], errors: ['素材文件为空', '只能导入文件'], root: '' };
  });
  await library.importAssets();
  await expect.poll(names).toEqual(['新', '鞋', '包']);
  expect(library.error).toBe('素材文件为空；只能导入文件');
  expect(bridge.importLocalAssets).toHaveBeenLastCalledWith({ type: '', source: 'imported' });
});

test('what could not be imported while another page showed is read when the library shows again', async () => {
  await open();
  turn(false);
  await expect.element(page.getByText('鞋')).not.toBeVisible();
  bridge.importLocalAssets.mockResolvedValue({
    ok: true,
    canceled: false,
    items: [],
    errors: ['素材文件为空'],
    root: '',
  });
  await library.importAssets();
  entries = [entry('画布的图')];
  turn(true);
  await expect.poll(names).toEqual(['画布的图']);
  // The error of the import outlives the reading that follows when the library shows again.
  expect(library.error).toBe('素材文件为空');
});

test('what is looked for while files are imported stays', async () => {
  await open();
  library.setKind('video');
  await expect.poll(names).toEqual([]);
  bridge.importLocalAssets.mockImplementation(async () => {
    // The query set during the import survives, while the kind chosen before it is reset: with
    // "video" still in force, 包 would stay hidden.
    library.setQuery('包');
    return { ok: true, canceled: false, items: [], errors: [], root: '' };
  });
  await library.importAssets();
  await expect.poll(names).toEqual(['包']);
});

test('only library files can be deleted, and a refusal is shown', async () => {
  storeResult('早', ['https://a/1.png']);
  await open();
  const [shoe, , result] = library.assets;
  if (!shoe || !result) throw new Error('no assets');
  await library.removeAsset(result);
  await expect.poll(() => library.error).toBe('生成任务快照暂不能删除，请在对应任务中管理结果。');

  bridge.deleteLocalAsset.mockResolvedValue({ ok: false, deleted: false, error: '文件被占用' });
  // Not awaited yet, since the removal waits for the confirmation that is clicked next.
  const removal = library.removeAsset(shoe);
  await page.getByRole('button', { name: '确认删除' }).click();
  await removal;
  await expect.poll(() => library.error).toBe('文件被占用');
  expect(bridge.deleteLocalAsset.mock.calls).toEqual([['鞋']]);
});

test('after a change of account nothing is shown and a late list is dropped', async () => {
  await open();
  let answer = () => {};
  bridge.listLocalAssets.mockImplementationOnce(
    () => new Promise((resolve) => (answer = () => resolve({ ok: true, items: [entry('迟')], root: '' }))),
  );
  const reading = library.refresh();
  beginAccountScope({ actor_user_id: 8 });
  answer();
  await reading;
  library.setQuery('');
  library.setSource('imported');
  await expect.poll(names).toEqual([]);
  await library.refresh();
  // The one call is the late listing; refreshing after the change of account asks the bridge for
  // nothing.
  expect(bridge.listLocalAssets).toHaveBeenCalledTimes(1);
});

test.each([
  ['plrn-local://preview/a', 'window'],
  ['blob:https://a/b', 'window'],
  ['HTTPS://a/b', 'browser'],
  ['javascript:alert(1)', ''],
  ['data:text/html,x', ''],
  ['D:\\a.png', ''],
])('the address %s opens in: %s', async (url, place) => {
  // Returning null keeps a real window from opening; only the calls are counted.
  const openWindow = vi.spyOn(window, 'open').mockReturnValue(null);
  await openLibraryAsset({ url, previewUrl: '' });
  expect([openWindow.mock.calls.length, bridge.openExternal.mock.calls.length]).toEqual([
    place === 'window' ? 1 : 0,
    place === 'browser' ? 1 : 0,
  ]);
  openWindow.mockRestore();
});

test('an asset is read as a file under its own name', async () => {
  const asset = { id: 'a', name: '鞋', originalFileName: '鞋.png', mimeType: 'image/png' };
  const bytes = new Uint8Array([1, 2]);
  expect(bytesArrayFromBridge(bytes)).toBe(bytes);
  expect(bytesArrayFromBridge({ data: [1, 2] })).toEqual(bytes);

  // Name and type are empty in the reply, so the file takes both from the asset.
  bridge.readLocalAssetFile.mockResolvedValueOnce({ ok: true, id: 'a', name: '', mimeType: '', bytes });
  const file = await libraryAssetAsFile(asset);
  expect([file.name, file.type, file.size]).toEqual(['鞋.png', 'image/png', 2]);
  bridge.readLocalAssetFile.mockResolvedValueOnce({
    ok: true,
    id: 'a',
    name: '',
    mimeType: '',
    bytes: new Uint8Array(),
  });
  // A reply that is ok but has no bytes is still a failure, and the message uses the display name.
  await expect(libraryAssetAsFile(asset)).rejects.toThrow('读取「鞋」失败');
});

test('a page that has ordered something of a file knows it again when it comes once more', async () => {
  const reply = { ok: true, id: 'a', name: '鞋.png', mimeType: 'image/png', bytes: new Uint8Array([1]) };
  vi.stubGlobal('pelorin', { readLocalAssetFile: async () => reply, readSavedMediaFile: async () => reply });
  const asset = { id: 'a', name: '鞋', originalFileName: '鞋.png', mimeType: 'image/png' };
  const read = async () => [await libraryAssetAsFile(asset), await readSavedMediaAsFile('')].map(fileSignature);
  const first = await read();
  // A `File` made without a time gets the current one, so the pause would expose a signature that
  // depends on it.
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect(await read()).toEqual(first);
});

test('times are shown as the seller reads them', () => {
  // Month 2 is March. The date is built in local time, so the expected text holds in any zone: at
  // UTC+8 the ISO string says 17 March, 16:12:40.
  expect(assetTimeText(new Date(2026, 2, 18, 0, 12, 40).toISOString())).toBe('2026/3/18 00:12:40');
  expect([assetTimeText(''), assetTimeText('昨天')]).toEqual(['-', '昨天']);
});
