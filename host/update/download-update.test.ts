/*
 * Checks the replies of downloadUpdatePackage together with what is left on disk. Most cases pass
 * a downloader that writes nine known bytes without a network; the last test uses the default one.
 * Every test gets a fresh root in which updates does not exist yet, so an empty root proves that a
 * request was refused before any folder was made.
 */
import { createHash } from 'node:crypto';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { downloadUpdatePackage } from './download-update.ts';

let root: string;
let updates: string;
beforeEach(async () => {
  root = await mkdtemp(path.join(tmpdir(), 'update-'));
  updates = path.join(root, 'updates');
});
afterEach(() => rm(root, { recursive: true }));

const content = 'installer';
const sha256 = createHash('sha256').update(content).digest('hex');
const url = 'https://a.example/setup.exe';
const get = (request: object) =>
  downloadUpdatePackage({ url, sha256, ...request }, updates, async (_url, file) => {
    // The wx flag fails on an existing file, so an installer path that was already taken would
    // show up as a failed download.
    await writeFile(file, content, { flag: 'wx' });
    return { bytes: Buffer.from(content), contentType: '' };
  });

// Names that do not end in .exe after cleaning fall back to one built from the digest. The last
// row announces the digest with spaces and capitals, which are normalised before comparing.
test.each([
  [{ fileName: ' Setup.EXE ' }, 'Setup.EXE'],
  [{ fileName: '../x.exe' }, '.._x.exe'],
  [{ fileName: 'setup.msi' }, `plrn_setup_${sha256.slice(0, 12)}.exe`],
  [{ fileName: `${'x'.repeat(96)}.exe` }, `plrn_setup_${sha256.slice(0, 12)}.exe`],
  [{ sha256: ` ${sha256.toUpperCase()} `, size: 9 }, `plrn_setup_${sha256.slice(0, 12)}.exe`],
])('a verified installer stays in a folder of its own: %j', async (request, name) => {
  const reply = await get(request);
  // The path is compared with itself because its folder carries the current time; the pattern
  // below checks it.
  expect(reply).toEqual({
    ok: true,
    status: 200,
    path: reply.path,
    expectedSha256: sha256,
    actualSha256: sha256,
    size: 9,
    message: '安装包校验通过。',
  });
  // The unescaped dot before the name matches the path separator of either system.
  expect(path.relative(updates, reply.path)).toMatch(
    new RegExp(`^\\d+-${sha256.slice(0, 12)}.${name.replaceAll('.', '\\.')}$`),
  );
  expect(await readFile(reply.path, 'utf8')).toBe(content);
});

// In the first row both size and digest are wrong; the size is compared first and gives the
// reason.
test.each([
  [
    { size: 10, sha256: 'ab'.repeat(32) },
    'size-mismatch',
    '安装包大小与下发值不一致（应为 10 字节，实际 9 字节），已删除，未执行安装。',
  ],
  [
    { sha256: 'ab'.repeat(32) },
    'sha256-mismatch',
    '安装包校验失败（SHA-256 与官方下发值不一致），已删除，未执行安装。请重新下载或联系客服。',
  ],
])('what does not match is deleted: %j', async (request, reason, message) => {
  expect(await get(request)).toMatchObject({
    ok: false,
    status: 200,
    path: '',
    actualSha256: sha256,
    size: 9,
    reason,
    message,
  });
  expect(await readdir(updates)).toEqual([]);
});

test.each([
  [{ sha256: 'a'.repeat(63) }, 'invalid-sha256', '更新包校验值缺失或不合法，已停止下载。'],
  [{ url: 'nonsense' }, 'invalid-url', '更新包地址不合法。'],
  [{ url: 'http://a.example/a.exe' }, 'invalid-url', '更新包地址必须使用 HTTPS。'],
])('nothing is downloaded for %j', async (request, reason, message) => {
  expect(await get(request)).toMatchObject({ ok: false, status: 0, reason, message });
  expect(await readdir(root)).toEqual([]);
});

test('a failed download leaves nothing behind', async () => {
  expect(await downloadUpdatePackage({ url: 'https://127.0.0.1/a.exe', sha256 }, updates)).toMatchObject({
    reason: 'download-error',
    message: '安装包下载失败：不支持本机或内网链接',
  });
  expect(await readdir(updates)).toEqual([]);
});
