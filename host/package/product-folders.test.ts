/*
 * Runs the two product package operations through a bridge server and checks what ends up on the
 * disk. Each test gets a fresh desktop with the handlers registered on it, and its root folder is
 * deleted afterwards. The helpers wrap the arguments of a request, so a test names only what it
 * varies.
 */
import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { projectOperations as operations } from '../../bridge/projects.ts';
import { createBridgeServer } from '../bridge/serve.ts';
import { TestDesktop, TestPage } from '../desktop.fixture.ts';
import { registerProductFolders } from './product-folders.ts';

let desktop: TestDesktop;
beforeEach(() => {
  desktop = new TestDesktop();
  // Calls are answered for this one frame; the last test relies on any other being turned away.
  const { serve } = createBridgeServer(desktop, ({ frame }) => frame === 'document-1');
  registerProductFolders({ platform: desktop, serve });
});
afterEach(() => rm(desktop.root, { recursive: true }));

const call: TestDesktop['call'] = (operation, args, caller = new TestPage().request()) =>
  desktop.call(operation, args, caller);
const prepare = (request: object) => call(operations.productPackagePrepareDirectory, [request]);
const write = (relativePath: unknown, content = 'x', outputDir = path.join(desktop.root, 'out')) =>
  call(operations.productPackageWriteFiles, [{ outputDir, files: [{ relativePath, content }] }]);

test.each([
  ['杯子_20260305_140709', '杯子_20260305_140709'],
  ['a:b?c', 'a_b_c'],
  [undefined, '商品素材包'],
  ['..', '__'],
])('the product folder for %j is %s, below the chosen one', async (folderName, name) => {
  const parentDir = path.join(desktop.root, 'packages');
  const reply = { ok: true, outputDir: path.join(parentDir, name) };
  expect(await prepare({ parentDir: ` ${parentDir} `, folderName })).toEqual(reply);
  await writeFile(path.join(reply.outputDir, 'kept.txt'), '');
  // Preparing a folder that exists already succeeds and leaves its content alone.
  expect(await prepare({ parentDir, folderName })).toEqual(reply);
  expect(await readdir(reply.outputDir)).toEqual(['kept.txt']);
});

test('without a chosen folder it lies in the default one', async () => {
  expect(await prepare({ folderName: 'a' })).toEqual({
    ok: true,
    outputDir: path.join(desktop.folder('pictures'), 'Pelorin', 'a'),
  });
});

test('files are written whole, in the order in which they were asked for', async () => {
  // Later texts are shorter: the first has 40,000 characters, the last 8,700. Writes that didn't
  // take turns could let an early long one finish last and win.
  const texts = Array.from({ length: 20 }, (_, index) => `${index} `.repeat(20_000 - index * 900));
  const replies = await Promise.all(texts.map((text) => write('sub\\报告.txt', text)));
  const file = path.join(desktop.root, 'out', 'sub', '报告.txt');
  expect(replies.at(-1)).toEqual({ ok: true, written: [file] });
  expect(await readFile(file, 'utf8')).toBe(texts.at(-1));
});

test.each(['..\\x.txt', 'a/../x.txt', '/x.txt', 'C:\\x.txt', '', undefined])(
  '%j is no place for a file',
  async (name) => {
    await expect(write(name)).rejects.toThrow('写入文件路径不合法');
    // A blank folder is trimmed to nothing and refused before any file name is looked at.
    await expect(write('x.txt', '', ' ')).rejects.toThrow('缺少输出目录');
  },
);

test('other pages get nothing', async () => {
  // Differs from an accepted caller in its frame alone, so nothing else can explain the refusal.
  const foreign = { ...new TestPage().request(), frame: 'document-2' };
  await expect(call(operations.productPackagePrepareDirectory, [{}], foreign)).rejects.toThrow();
  await expect(call(operations.productPackageWriteFiles, [{}], foreign)).rejects.toThrow();
});
