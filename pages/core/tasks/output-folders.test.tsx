/*
 * Checks how a page's output folder is picked, remembered and joined into a path. A folder picked
 * for a page and market wins over the one below the default root, and setting a new root wipes
 * such picks. State lives in localStorage and, for what could not be written there, in a map
 * inside the module that all these tests share.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { defaultOutputRootChangeEvent } from '../base/storage-keys.ts';
import {
  defaultOutputDir,
  initialOutputDir,
  joinWindowsPath,
  rememberDefaultOutputRoot,
  rememberOutputDir,
  shownFolderOf,
} from './output-folders.ts';

// This doesn't empty the module's map: what a failed write left there would reach the next test.
beforeEach(() => localStorage.clear());

// Only the first part keeps its leading separators, so \\nas stays a network path, while '' drops
// out and /x/ becomes x.
test.each([
  [['D:\\out\\', '\\domestic', 'detail'], 'D:\\out\\domestic\\detail'],
  [['', 'a'], 'a'],
  [['\\\\nas\\out//', '', '/x/'], '\\\\nas\\out\\x'],
  [['/home/seller/out/', 'domestic'], '/home/seller/out/domestic'],
])('%j joined is %s', (parts, path) => {
  expect(joinWindowsPath(...parts)).toBe(path);
});

test('a page starts in its own folder, then in the one picked for it, until a new root is set', () => {
  expect(initialOutputDir('detail', 'domestic')).toBe('');
  const announced = vi.fn();
  window.addEventListener(defaultOutputRootChangeEvent, announced);

  rememberDefaultOutputRoot(' D:\\out ');
  rememberOutputDir('detail', 'domestic', ' D:\\mine ');
  // A blank pick is ignored, so white still falls back to the folder below the root.
  rememberOutputDir('white', 'domestic', '  ');
  expect(initialOutputDir('detail', 'domestic')).toBe('D:\\mine');
  expect(initialOutputDir('detail', 'crossBorder')).toBe('D:\\out\\cross_border\\detail');
  expect(initialOutputDir('white', 'domestic')).toBe('D:\\out\\domestic\\white');

  // A blank root returns before it wipes the picks or sends the event, hence two announcements
  // from three calls.
  rememberDefaultOutputRoot('  ');
  expect(initialOutputDir('detail', 'domestic')).toBe('D:\\mine');
  rememberDefaultOutputRoot('E:\\results');
  expect(initialOutputDir('detail', 'domestic')).toBe('E:\\results\\domestic\\detail');
  expect(announced).toHaveBeenCalledTimes(2);
  window.removeEventListener(defaultOutputRootChangeEvent, announced);
});

test('folders that cannot be read are forgotten, not fatal', () => {
  localStorage.setItem('plrn.output.dirs.v1', '{broken');
  expect(initialOutputDir('video', 'domestic')).toBe('');
  rememberOutputDir('video', 'domestic', 'D:\\videos');
  expect(initialOutputDir('video', 'domestic')).toBe('D:\\videos');
});

test('pages without a folder of their own share one', () => {
  expect([defaultOutputDir('videoBatch', 'domestic', 'D:'), defaultOutputDir('canvas', 'domestic', 'D:')]).toEqual([
    'D:\\domestic\\video_batch',
    'D:\\domestic\\result',
  ]);
});

test('folders that are chosen while the store is full hold until the program ends', () => {
  rememberDefaultOutputRoot('D:\\out');
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  rememberOutputDir('white', 'domestic', 'E:\\mine');
  expect(initialOutputDir('white', 'domestic')).toBe('E:\\mine');
  // The '{}' that wipes the picks cannot be written either; held in the map, it replaces E:\mine.
  rememberDefaultOutputRoot('F:\\out');
  expect(initialOutputDir('white', 'domestic')).toBe('F:\\out\\domestic\\white');
  full.mockRestore();
  // With room again, both keys leave the map, so later tests read localStorage.
  rememberDefaultOutputRoot('G:\\out');
  expect(localStorage.getItem('plrn.default.output.root.v1')).toBe('G:\\out');
});

// product_package makes two folders per record, so the last two segments move along: D:\a\杯子/主图
// splits into D:\a and \杯子/主图. D:\alone has too few segments and counts wholly as the page's
// folder, as does any folder of white, which makes none.
test.each([
  ['white', 'D:\\a\\b', 'E:\\new'],
  ['buyer_show_batch', 'D:\\a\\b\\01_杯子', 'E:\\new\\b\\01_杯子'],
  ['product_package', 'D:\\a\\杯子/主图', 'E:\\new\\杯子/主图'],
  ['product_package', 'D:\\alone', 'E:\\new'],
])('a record of %s that lies in %s belongs into %s once the page shows another folder', (page, outputDir, belongs) => {
  rememberOutputDir(page, 'domestic', 'E:\\new');
  expect(shownFolderOf({ page, businessMode: 'domestic', outputDir })).toBe(belongs);
});
