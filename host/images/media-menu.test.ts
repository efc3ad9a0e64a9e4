import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { localPreviewUrl } from '../links/local-preview.ts';
import type { MenuItem, PickOptions } from '../platform/platform.ts';
import { showMediaContextMenu } from './media-menu.ts';

const png = await sharp({ create: { width: 2, height: 2, channels: 3, background: '#0a0' } })
  .png()
  .toBuffer();

let downloads: string;
beforeEach(async () => {
  downloads = await mkdtemp(path.join(tmpdir(), 'menu-'));
});
afterEach(() => rm(downloads, { recursive: true }));

/** A desktop whose seller chooses `press` in the menu, saves under `saveAs` and reads every box. */
async function use(
  asset: unknown,
  { press = -1, saveAs = '', suggestedName = '', duringDialog = async () => {} } = {},
) {
  const boxes: string[] = [];
  const dialogs: PickOptions[] = [];
  const opened: string[] = [];
  let items: MenuItem[] = [];
  const platform = {
    folder: () => downloads,
    popupMenu: (shown: MenuItem[]) => {
      items = shown;
    },
    pickSave: async (options: PickOptions) => {
      dialogs.push(options);
      await duringDialog();
      // An empty `saveAs` comes back as an empty string, which counts as a cancelled dialog.
      return saveAs && path.join(downloads, saveAs);
    },
    ask: async ({ title, message }: { title: string; message: string }) => boxes.push(`${title}: ${message}`),
    openPath: async (file: string) => {
      opened.push(file);
      // Any text but an empty one is a failure, so an opening that gets this far ends in a box.
      return '没有可以打开它的程序';
    },
  };
  const fetchAsset = async (address: string) => {
    const bytes = address.endsWith('.png') ? png : Buffer.from(address.endsWith('/text') ? 'text' : '');
    // The type says GIF even for PNG bytes, yet the dialog must propose png: the ending comes from
    // the content.
    return { bytes, contentType: 'image/gif', status: 200, statusText: 'OK' };
  };
  await showMediaContextMenu({ asset, suggestedName }, { platform, fetchAsset });
  // With `press` at -1, or without a menu, there is no item and nothing is clicked. A click gives
  // back the promise of its work, so the files are finished before the result is read.
  await items[press]?.click();
  return {
    boxes,
    dialogs: dialogs.map(({ path: file }) => path.relative(downloads, file ?? '')),
    opened,
    enabled: items.map((item) => item.enabled !== false),
  };
}

const [save, open] = [0, 1];
const local = async (name: string, content: string | Buffer = png) => {
  await writeFile(path.join(downloads, name), content);
  return localPreviewUrl(path.join(downloads, name));
};

// Blank text and a number both count as no address. The last case gets the general message instead
// of one of its own.
test.each([
  ['  ', '图片地址为空'],
  [7, '图片地址为空'],
  ['ftp://a.example/b.png', '图片地址格式不受支持'],
  ['plrn-local://preview/', '图片操作失败，请稍后重试'],
])('shows a box instead of a menu for %j', async (asset, message) => {
  expect(await use(asset)).toMatchObject({ enabled: [], boxes: [`图片操作失败: ${message}`] });
});

test('saves a web image, which cannot be opened', async () => {
  const asset = 'https://a.example/b.png';
  const saved = await use(asset, { press: save, saveAs: 'mine.png', suggestedName: '主图.final.jpg' });
  expect(saved).toEqual({ enabled: [true, false], boxes: [], opened: [], dialogs: ['主图.final.png'] });
  expect(await readFile(path.join(downloads, 'mine.png'))).toEqual(png);
  // Without its ending the name `.png` is empty, so the default name steps in; the dialog is then
  // cancelled.
  expect(await use(asset, { press: save, suggestedName: '.png' })).toMatchObject({
    dialogs: ['生成图片.png'],
    boxes: [],
  });
  // The cancelled save has left neither a picture nor a temporary file.
  expect(await readdir(downloads)).toEqual(['mine.png']);
  expect(await use('https://a.example/text', { press: save })).toMatchObject({
    dialogs: [],
    boxes: ['图片操作失败: 下载内容不是受支持的图片文件'],
  });
  expect(await use('https://a.example/', { press: save })).toMatchObject({
    boxes: ['图片操作失败: 图片内容为空，无法保存'],
  });
});

test('opens only a local image that is what its name says', async () => {
  const image = await local('a.PNG');
  expect(await use(image, { press: open })).toMatchObject({
    enabled: [true, true],
    opened: [path.join(downloads, 'a.PNG')],
    boxes: ['图片操作失败: 没有可以打开它的程序'],
  });
  // PNG bytes under a .jpg name: the picture can be saved, with the ending it should have, but not
  // opened.
  const renamed = await local('b.jpg');
  expect(await use(renamed, { press: save, saveAs: 'c.png' })).toMatchObject({
    enabled: [true, false],
    dialogs: ['生成图片.png'],
  });
  expect(await readFile(path.join(downloads, 'c.png'))).toEqual(png);
  expect(await use(await local('d.png', 'text'), { press: save })).toMatchObject({
    enabled: [true, false],
    boxes: ['图片操作失败: 该文件不是受支持的图片文件'],
  });
});

// The second inspection fails before anything is copied, and the rename over the chosen file comes
// only after a complete write.
test('a file that vanishes during the dialog leaves the chosen one as it was', async () => {
  const image = await local('a.png');
  await local('chosen.png', 'old');
  const duringDialog = () => rm(path.join(downloads, 'a.png'));
  const { boxes } = await use(image, { press: save, saveAs: 'chosen.png', duringDialog });
  expect(boxes).toEqual(['图片操作失败: 文件不存在，可能已被移动或删除']);
  expect(await readFile(path.join(downloads, 'chosen.png'), 'utf8')).toBe('old');
  expect(await readdir(downloads)).toEqual(['chosen.png']);
});
