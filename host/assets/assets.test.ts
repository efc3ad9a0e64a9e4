/*
 * Drives the asset operations through the bridge server on a test desktop with real files, from
 * import through listing, changing and reading to deletion. Each test gets its own desktop and
 * library root, then compares the replies with the files in the library and with the JSON index,
 * which some tests write or break by hand. Trust is asked for through a function, so a test can
 * withdraw it after the operations are registered.
 */
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { assetOperations, type ImportAssetsRequest } from '../../bridge/assets.ts';
import { createBridgeServer } from '../bridge/serve.ts';
import { TestDesktop, TestPage } from '../desktop.fixture.ts';
import { localPreviewUrl } from '../links/local-preview.ts';
import { registerAssets } from './register-assets.ts';

let desktop: TestDesktop;
let trusted: boolean;
let root: string;
let materials: string;

beforeEach(async () => {
  desktop = new TestDesktop();
  trusted = true;
  const isTrusted = () => trusted;
  const { serve } = createBridgeServer(desktop, isTrusted);
  registerAssets({ platform: desktop, serve, isTrusted });
  // Asked over the bridge like any other call, so the operations have to be registered by now.
  root = await call(assetOperations.localAssetsRoot);
  materials = path.join(desktop.root, 'materials');
  await mkdir(materials);
});
afterEach(() => rm(desktop.root, { recursive: true }));

/**
 * Every call comes from a new page, so no test can depend on state kept for one page.
 */
const call: TestDesktop['call'] = (operation, args = []) => desktop.call(operation, args, new TestPage().request());
const importAssets = (request: ImportAssetsRequest) => call(assetOperations.importLocalAssets, [request]);
const list = async (filter = {}) => (await call(assetOperations.listLocalAssets, [filter])).items;
/**
 * A function, because `root` changes with each test.
 */
const indexFile = () => path.join(root, 'asset-index.json');

/**
 * The content defaults to the name, so materials with different names also differ in content and
 * are not merged into one entry.
 */
async function material(name: string, content: string | Buffer = name) {
  const file = path.join(materials, name);
  await writeFile(file, content);
  return file;
}
/**
 * Real image bytes, made once. Imports of them within one test count as the same content, whatever
 * name they carry.
 */
const png = await sharp({ create: { width: 2, height: 2, channels: 3, background: '#0a0' } })
  .png()
  .toBuffer();

test('copies a material once and finds it again by its content', async () => {
  const file = await material('产品:图.PNG', png);
  const request = { paths: [file, file], type: 'image_product', tags: [' 红 ', ''], metadata: { task: 1 } };
  const first = await importAssets(request);
  const [item] = first.items;
  expect(first).toMatchObject({ ok: true, canceled: false, errors: [], root });
  // The same path twice gives one entry that is used twice, and both items show the final count of
  // 2, not 1 and then 2.
  expect(first.items.map(({ id, usageCount }) => [id, usageCount])).toEqual(Array(2).fill([item?.id, 2]));
  // The colon becomes an underscore in the name and the path, while the original name is kept as
  // it was. The stored file adds 12 digits of the hash and a lower-case extension.
  expect(item).toMatchObject({
    type: 'image_product',
    kind: 'image',
    name: '产品_图',
    originalFileName: '产品:图.PNG',
    filePath: path.join(root, '商品图', `产品_图_${item?.hash.slice(0, 12)}.png`),
    thumbnailPath: item?.filePath,
    mimeType: 'image/png',
    size: png.length,
    tags: ['红'],
    source: 'imported',
    favorite: false,
    metadata: { task: 1 },
    previewUrl: localPreviewUrl(item?.filePath ?? ''),
    thumbnailUrl: item?.previewUrl,
  });
  expect(item?.id).toMatch(new RegExp(`^asset_${item?.hash.slice(0, 16)}_[0-9a-f]{6}$`));

  // The content decides: a new name, extension and type leave the existing entry as it is, and
  // only its count goes up to 3.
  const again = await importAssets({ files: [{ name: 'other.jpg', bytes: png }], type: 'image_model' });
  expect(again.items).toMatchObject([{ id: item?.id, type: 'image_product', usageCount: 3 }]);
  expect(await readdir(path.join(root, '商品图'))).toHaveLength(1);

  // Deleted by hand: the entry must not stand for a file that is gone.
  await rm(item?.filePath ?? '');
  // The entry keeps its id and its folder, while the file takes the new name with `.jpg`, although
  // the bytes are still a PNG.
  const restored = await importAssets({ files: [{ name: 'other.jpg', bytes: png }] });
  const place = path.join(root, '商品图', `other_${item?.hash.slice(0, 12)}.jpg`);
  expect(restored.items).toMatchObject([{ id: item?.id, filePath: place, thumbnailPath: place }]);
  expect(await readFile(place)).toEqual(png);
});

test('names and types what comes as bytes', async () => {
  // The extension comes from the declared MIME type for the first and from the content for the
  // second, and is `bin` where nothing helps. The fourth gives its bytes as a plain array of
  // numbers, which is accepted too.
  const files = [
    { name: 'declared', bytes: new Uint8Array([1]), mimeType: 'image/png' },
    { name: 'photo.', bytes: new Uint8Array(png) },
    { name: 'unknown', bytes: new Uint8Array([3]) },
    { name: 'voice.MP3', bytes: [4, 5] as unknown as Uint8Array },
    { name: 'empty.png', bytes: new Uint8Array() },
  ];
  const reply = await importAssets({ files });
  // Only the empty file is reported; the four others are imported all the same.
  expect(reply.errors).toEqual(['素材文件为空']);
  expect(
    reply.items.map(({ originalFileName, type, mimeType, thumbnailUrl }) => [
      originalFileName,
      type,
      mimeType,
      thumbnailUrl !== '',
    ]),
  ).toEqual([
    ['declared.png', 'image_reference', 'image/png', true],
    ['photo.png', 'image_reference', 'image/png', true],
    ['unknown.bin', 'image_reference', 'application/octet-stream', true],
    ['voice.mp3', 'audio_voice', 'audio/mpeg', true],
  ]);
});

test('asks for files when none are given, and changes nothing when the dialog is cancelled', async () => {
  expect(await importAssets({})).toEqual({ ok: false, canceled: true, items: [], errors: [], root });
  // A cancelled import doesn't even create the index.
  await expect(readFile(indexFile())).rejects.toThrow('ENOENT');
  // A file, a folder and a missing path. Each is judged by itself, so the two errors don't keep
  // the film from being imported.
  desktop.picked = [await material('clip.mov'), materials, path.join(materials, 'gone.png')];
  const reply = await importAssets({});
  // A video has no thumbnail path, whereas an image serves as its own.
  expect(reply.items).toMatchObject([{ type: 'video_reference', kind: 'video', thumbnailPath: '' }]);
  expect(reply.errors).toEqual(['只能导入文件', '文件不存在，可能已被移动或删除']);
  // A list of the wrong type is an error, and is not taken for a request without files, which
  // would open the dialog.
  expect(await importAssets({ urls: 'x' as unknown as [] })).toMatchObject({
    ok: false,
    errors: ['公开媒体列表格式不正确'],
  });
  // An address on the machine itself is refused, and the refusal comes back in `errors` like that
  // of a file.
  expect(await importAssets({ urls: [{ url: 'http://127.0.0.1/a.png', kind: 'image' }] })).toMatchObject({
    ok: false,
    errors: ['不支持本机或内网链接'],
  });
});

test('lists favourites first, then the newest, and filters', async () => {
  const names = ['old.png', 'cup.png', 'new.mp4'];
  for (const name of names) {
    await importAssets({ paths: [await material(name)], tags: [`tag-${name}`] });
    // Keeps the times of the entries apart; with equal times, newest first would not be a definite
    // order.
    await new Promise((rest) => setTimeout(rest, 5));
  }
  const shown = async (filter = {}) => (await list(filter)).map(({ originalFileName }) => originalFileName);
  expect(await shown()).toEqual(['new.mp4', 'cup.png', 'old.png']);
  const old = (await list()).at(-1);
  // The spaces around the id and the name are dropped, or the entry would not be found here.
  await call(assetOperations.updateLocalAsset, [
    { id: ` ${old?.id} `, favorite: true, name: ' Old Mug ', metadata: { a: 1 } },
  ]);
  // The oldest entry now leads, since being a favourite outweighs the time.
  expect(await shown()).toEqual(['old.png', 'new.mp4', 'cup.png']);
  expect(await shown({ favoriteOnly: true })).toEqual(['old.png']);
  // The limit applies after sorting, so it keeps the favourite and not the newest.
  expect(await shown({ limit: 1 })).toEqual(['old.png']);
  // Finds the changed name, while the original file name is still `old.png`.
  expect(await shown({ query: ' old mug ' })).toEqual(['old.png']);
  // Only the tag `tag-cup.png` contains this text, so the search covers tags, and it ignores case.
  expect(await shown({ query: 'TAG-CUP' })).toEqual(['cup.png']);
  expect(await shown({ kind: 'video' })).toEqual(['new.mp4']);
  // `all` doesn't filter by kind. The unknown type acts as `image_reference`, which both images
  // have and the video doesn't.
  expect(await shown({ kind: 'all', types: ['no_such_type'] })).toEqual(['old.png', 'cup.png']);
});

test('changes, reads and deletes an entry', async () => {
  const [item] = (await importAssets({ files: [{ name: 'poster', bytes: png }], metadata: { a: 1, b: 1 } })).items;
  const id = item?.id ?? '';
  // Goes past the limits on purpose: 90 characters are cut to 80, and 32 tags lose the empty one
  // and are cut to 20. The repeated `b` is not merged, or fewer than 20 would be left.
  const change = {
    id,
    type: 'storyboard',
    name: 'x'.repeat(90),
    tags: [' a ', '', ...Array(30).fill('b')],
    metadata: { b: 2 },
  };
  const changed = await call(assetOperations.updateLocalAsset, [change]);
  // The metadata is merged, so `a` survives and `b` is replaced. The path stays the same: a new
  // type doesn't move the file to another folder.
  expect(changed).toMatchObject({
    ok: true,
    item: {
      type: 'storyboard',
      kind: 'document',
      name: 'x'.repeat(80),
      filePath: item?.filePath,
      metadata: { a: 1, b: 2 },
    },
  });
  expect(changed.ok && changed.item.tags.length).toBe(20);
  // An unknown type leaves the present one in place here; it doesn't fall back to
  // `image_reference`.
  expect(await call(assetOperations.updateLocalAsset, [{ id, type: 'nonsense' }])).toMatchObject({
    item: { type: 'storyboard' },
  });

  // The name is that of the original file, not the one set by the change above.
  expect(await call(assetOperations.readLocalAssetFile, [id])).toEqual({
    ok: true,
    id,
    name: 'poster.png',
    mimeType: 'image/png',
    bytes: png,
  });
  // The import counted as 1 and the read as another; the two updates added nothing.
  expect((await list())[0]?.usageCount).toBe(2);
  expect(await call(assetOperations.deleteLocalAsset, [id])).toEqual({ ok: true, deleted: true });
  // Deleting what is already gone succeeds, and `deleted` tells the difference. A blank id,
  // further down, is an error.
  expect(await call(assetOperations.deleteLocalAsset, [id])).toEqual({ ok: true, deleted: false });
  await expect(readFile(item?.filePath ?? '')).rejects.toThrow('ENOENT');
  expect(await call(assetOperations.readLocalAssetFile, [id])).toMatchObject({ ok: false, id, error: '资产不存在' });
  expect(await call(assetOperations.deleteLocalAsset, [' '])).toEqual({
    ok: false,
    deleted: false,
    error: '缺少资产 ID',
  });
});

test('an entry from elsewhere keeps its further fields, and its file stays when it is deleted', async () => {
  const file = await material('mine', png);
  // The file lies outside the library root, and the entry lacks fields such as `usageCount` that
  // an import would write.
  const entry = { id: 'a', kind: 'image', originalFileName: 'poster', filePath: file, from: 'older version' };
  await mkdir(root, { recursive: true });
  // The text and the entry with a numeric id have no string id, so they are dropped when the index
  // is read.
  await writeFile(indexFile(), JSON.stringify([entry, 'nonsense', { id: 7 }]));
  const previewUrl = localPreviewUrl(file);
  // Both addresses are worked out for the reply; the entry in the file has neither.
  expect(await list()).toEqual([{ ...entry, previewUrl, thumbnailUrl: previewUrl }]);
  // Neither the entry's name nor its path has an extension, yet the reply's name ends in `.png`.
  expect(await call(assetOperations.readLocalAssetFile, ['a'])).toMatchObject({
    ok: true,
    name: 'poster.png',
    bytes: png,
  });
  // A missing count starts at zero, so this first read makes it 1. The write also left the two
  // unusable entries out.
  expect(JSON.parse(await readFile(indexFile(), 'utf8'))).toMatchObject([{ from: 'older version', usageCount: 1 }]);
  await call(assetOperations.deleteLocalAsset, ['a']);
  // Deletion removes only the entry here, because the file is not one of the library's copies.
  expect(await readFile(file)).toEqual(png);
});

test('nothing is lost over an index that cannot be read', async () => {
  const [item] = (await importAssets({ files: [{ name: 'a.png', bytes: png }] })).items;
  await rm(indexFile());
  // A folder in place of the index makes reading fail in another way than a missing file does, so
  // the library can't be taken for a new one.
  await mkdir(indexFile());
  expect(await list()).toEqual([]);
  // The import fails as a whole and doesn't start a new index that would forget the old entries.
  expect(await importAssets({ paths: [], files: [{ name: 'b.png', bytes: new Uint8Array([1]) }] })).toMatchObject({
    ok: false,
    errors: ['导入资产失败'],
  });
  // As the entry can't be taken out of the index, its file has to stay as well.
  expect(await call(assetOperations.deleteLocalAsset, [item?.id])).toMatchObject({ ok: false });
  expect(await readFile(item?.filePath ?? '')).toEqual(png);
});

test('strangers get a refusal with the root', async () => {
  trusted = false;
  // The refusal has the full shape of an import reply, so a page can read `items` and `errors` as
  // usual.
  expect(await importAssets({ paths: ['/etc/passwd'] })).toEqual({
    ok: false,
    canceled: false,
    items: [],
    errors: ['媒体导入来源不受信任'],
    root,
  });
});

test('an entry of foreign types is left out of the list and stays in the file', async () => {
  await importAssets({ paths: [await material('a.png', png)] });
  const [entry] = JSON.parse(await readFile(indexFile(), 'utf8'));
  // The id is still a string, so the entry passes the reading of the index; the numeric path is
  // what keeps it out of the list.
  const foreign = { ...entry, id: 'foreign', filePath: 5 };
  await writeFile(indexFile(), JSON.stringify([foreign, entry]));
  expect((await list()).map(({ id }) => id)).toEqual([entry.id]);
  await call(assetOperations.updateLocalAsset, [{ id: entry.id, name: '鞋' }]);
  // The update rewrites the whole index, and the foreign entry comes through it with its numeric
  // path and its place.
  expect(JSON.parse(await readFile(indexFile(), 'utf8'))).toMatchObject([foreign, { name: '鞋' }]);
});

test('an index that can’t be read is told, and is no empty library', async () => {
  await importAssets({ files: [{ name: 'bag.png', bytes: png }] });
  await rm(indexFile());
  await mkdir(indexFile());
  // `ok` is what separates this reply from that of an empty library, since `items` is empty in
  // both.
  expect(await call(assetOperations.listLocalAssets)).toMatchObject({ ok: false, error: expect.any(String) });
});
