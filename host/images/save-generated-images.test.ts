/*
 * Runs whole saves in a real temporary folder, with real files, a test server and in one case a
 * second program, and checks both the reply and what is left on the disk. Each test gets a new
 * root. The output folder inside it does not exist until a save or the test itself creates it.
 * Faults come in through the `tools` argument, which swaps single file operations or the download
 * while the rest stays real. Listings of the output folder matter as much as the replies, because
 * they would also show work folders left behind.
 */
import { execFileSync, spawn } from 'node:child_process';
import { closeSync, openSync, unlinkSync } from 'node:fs';
import fs, { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { build } from 'rolldown';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { SaveImagesReply } from '../../bridge/images.ts';
import { deadlineIn } from '../download/deadline.ts';
import { downloadPublicHttpAssetToFile } from '../download/download-to-file.ts';
import { startPublicServer } from '../download/public-server.fixture.ts';
import type { Lookup } from '../download/resolve-public-url.ts';
import { sellerFiles } from '../files/seller-files.ts';
import { localPreviewUrl } from '../links/local-preview.ts';
import { saveGeneratedImages } from './save-generated-images.ts';
import { isPayloadTooLong, type SaveTools, saveOneResult, saveTools } from './save-one-result.ts';

let root: string;
let outputDir: string;
beforeEach(async () => {
  root = await mkdtemp(path.join(tmpdir(), 'save-'));
  outputDir = path.join(root, 'out');
});
afterEach(() => rm(root, { recursive: true }));

/**
 * Whatever folder is asked for, it is the root. So the debug log lands beside the output folder
 * and does not turn up in its listings.
 */
const platform = { folder: () => root };
/**
 * Left out, `tools` stays undefined and the default of `saveGeneratedImages` applies.
 */
const save = (request: object, tools?: SaveTools) => saveGeneratedImages(platform, { outputDir, ...request }, tools);
/**
 * The given functions are spread last, so they win over the real ones of the same name.
 */
const withFiles = (files: object): SaveTools => ({ ...saveTools, files: { ...fs, ...files } });
/**
 * Keeps the limits that the save passes on and adds only the server's own lookup, so the rest of
 * the download is the real one.
 */
const downloadingFrom = ({ lookup }: { lookup: Lookup }): SaveTools => ({
  ...saveTools,
  download: (address, file, options) => downloadPublicHttpAssetToFile(address, file, { ...options, lookup }),
});
/**
 * Nothing is rejected until the returned function is called, and each call makes a new error. It
 * carries the code as a property, which is where `saveFailure` looks first.
 */
const failingWith = (code: string) => () => Promise.reject(Object.assign(new Error(code), { code }));

const png = await sharp({ create: { width: 3, height: 2, channels: 4, background: '#f008' } })
  .png()
  .toBuffer();
/**
 * Another format than the PNG, so that mixed-up sources would show when bytes and extensions are
 * compared.
 */
const jpeg = await sharp({ create: { width: 3, height: 2, channels: 3, background: '#0f0' } })
  .jpeg()
  .toBuffer();
const dataUrl = (bytes: Buffer) => `data:image/png;base64,${bytes.toString('base64')}`;

/**
 * An item that failed has an empty path, which `path.relative` takes for the working directory. It
 * therefore never passes for a name in the output folder.
 */
const savedNames = ({ savedPaths }: { savedPaths: string[] }) =>
  savedPaths.map((file) => path.relative(outputDir, file));

test('saves every kind of source byte for byte', async () => {
  // Without an extension in the name, the save has to look at the first bytes to arrive at `png`.
  // The text file gives no such hint and ends up as `bin`.
  const noExtension = path.join(root, 'photo');
  const unknown = path.join(root, 'notes');
  await writeFile(noExtension, png);
  await writeFile(unknown, 'text');
  // Neither a content type nor an extension in the address is sent along, so `jpg` can only come
  // from the bytes.
  const server = await startPublicServer((_request, reply) => reply.end(jpeg));
  const images = [
    dataUrl(png),
    server.address('/result'),
    localPreviewUrl(noExtension),
    `FILE://${noExtension}`,
    localPreviewUrl(unknown),
  ];
  const imageBaseNames = [' data ', 'web', 'preview', 'file', 'a/b'];
  // The empty part is dropped, `..` becomes `__` and `a:b` becomes `a_b`, so the parts cannot lead
  // out of the output folder.
  const reply = await save({ images, imageBaseNames, subDirs: ['set', '', '..', 'a:b'] }, downloadingFrom(server));
  server.close();

  const folder = path.join('set', '__', 'a_b');
  const names = ['data.png', 'web.jpg', 'preview.png', 'file.png', 'a_b.bin'];
  expect(savedNames(reply)).toEqual(names.map((name) => path.join(folder, name)));
  expect(reply).toMatchObject({ savedCount: 5, expectedCount: 5, failures: [] });
  const contents = await Promise.all(reply.savedPaths.map((file) => readFile(file)));
  expect(contents).toEqual([png, jpeg, png, png, Buffer.from('text')]);
  // Sorted, because the order of a listing is not that of the request. An extra entry would be a
  // work folder that was not removed before the reply.
  expect((await readdir(path.join(outputDir, folder))).sort()).toEqual([...names].sort());
});

test('leaves nothing else in the folder, though a new file is held for a moment', async () => {
  // Counts down with each call: at 2 and 1 the removal is refused, from 0 on it reaches the disk.
  // The save must therefore try again instead of giving up at the first EBUSY.
  let refusals = 2;
  const unlink = (file: string) => (refusals-- > 0 ? failingWith('EBUSY')() : fs.unlink(file));
  const reply = await save({ images: [dataUrl(png)], imageBaseNames: ['a'] }, withFiles({ unlink }));
  expect(reply.savedCount).toBe(1);
  expect(await readdir(outputDir)).toEqual(['a.png']);
});

test('takes away what an interrupted save has left, once it is old', async () => {
  const [old, fresh] = ['.plrn-save-old', '.plrn-save-new'];
  for (const name of [old, fresh]) {
    await mkdir(path.join(outputDir, name), { recursive: true });
    await writeFile(path.join(outputDir, name, 'a.part'), 'half');
  }
  // Just over an hour. The time is set only after the file inside was written, since writing it
  // would make the folder look new again.
  const longAgo = new Date(Date.now() - 61 * 60_000);
  await fs.utimes(path.join(outputDir, old), longAgo, longAgo);
  await save({ images: [dataUrl(png)], imageBaseNames: ['a'] });
  // The fresh folder has to stay: it might belong to a save that is still running.
  expect((await readdir(outputDir)).sort()).toEqual([fresh, 'a.png']);
});

test('on a drive whose clock is hours behind, no save takes away what another one is still writing', async () => {
  const byItsClock = new Date(Date.now() - 5 * 3_600_000);
  const image = { images: [dataUrl(png)] };
  // Stands in for a slow drive clock: once the work file is written, its folder is dated five
  // hours back, and a second save runs its clearing in the same place. Measured by this computer's
  // clock, the folder would seem long abandoned. The inner save uses the usual tools, so it does
  // not come back here.
  const writeFile: typeof fs.writeFile = async (file, ...rest) => {
    await fs.writeFile(file, ...rest);
    await fs.utimes(path.dirname(String(file)), byItsClock, byItsClock);
    await save({ ...image, imageBaseNames: ['b'] });
  };
  const reply = await save({ ...image, imageBaseNames: ['a'] }, withFiles({ writeFile }));
  // The outer save can publish `a.png` only if its work file has survived the inner one.
  expect(savedNames(reply)).toEqual(['a.png']);
  expect((await readdir(outputDir)).sort()).toEqual(['a.png', 'b.png']);
});

/** Answers the same save, made by a process of its own. */
async function startAnotherProgram(): Promise<(request: object) => Promise<SaveImagesReply>> {
  const file = path.join(root, 'save-generated-images.mjs');
  const input = path.join(import.meta.dirname, 'save-generated-images.ts');
  // Bundled into one plain module, so that the other process can load it without the sources' own
  // imports having to be resolved there.
  await build({ input, platform: 'node', logLevel: 'warn', output: { file, format: 'esm' } });
  // The line `ready` is printed only after the listener is in place. One write is parsed as one
  // whole request, and the process ends after its answer, so the returned function serves a single
  // call.
  const code = `
    const { saveGeneratedImages } = await import(${JSON.stringify(pathToFileURL(file).href)});
    process.stdin.on('data', async (request) => {
      const platform = { folder: () => ${JSON.stringify(root)} };
      console.log(JSON.stringify(await saveGeneratedImages(platform, JSON.parse(request))));
      process.exit();
    });
    console.log('ready');`;
  const program = spawn(process.execPath, ['--input-type=module', '--eval', code]);
  // One iterator for both reads: the first line is `ready`, the next one the reply.
  const output = createInterface(program.stdout)[Symbol.asyncIterator]();
  await output.next();
  return async (request) => {
    program.stdin.write(JSON.stringify({ outputDir, ...request }));
    return JSON.parse((await output.next()).value);
  };
}

test('two programs that save the same names at once lose nothing', async () => {
  // A folder can occupy a name as well as a file can. With `x.png` and `x_1.png` both taken, the
  // first free name is `x_2.png`.
  await mkdir(path.join(outputDir, 'x_1.png'), { recursive: true });
  await writeFile(path.join(outputDir, 'x.png'), 'mine');
  // One more byte at the end makes each picture different, so that a lost or overwritten one can
  // be told from the others.
  const pictures = Array.from({ length: 60 }, (_, index) => Buffer.concat([png, Buffer.from([index])]));
  const request = (some: Buffer[]) => ({
    images: some.map((one) => dataUrl(one)),
    imageBaseNames: some.map(() => 'x'),
  });
  // Started beforehand, so that the time it takes to load does not keep the three saves from
  // overlapping.
  const saveElsewhere = await startAnotherProgram();
  // Behaves like a drive without hard links, so this save has to publish its files in another way,
  // in competition with the two that can link.
  const withoutLinks = withFiles({ link: failingWith('UNKNOWN') });
  const replies = await Promise.all([
    saveElsewhere(request(pictures.slice(0, 20))),
    save(request(pictures.slice(20, 40))),
    save(request(pictures.slice(40)), withoutLinks),
  ]);

  // Replies and their paths keep the order of the requests, so path number n belongs to picture
  // number n, whatever name it got.
  const paths = replies.flatMap((reply) => reply.savedPaths);
  // Which save wins which number is open. Together they must use `x_2.png` to `x_61.png` without a
  // gap.
  expect(paths.map((file) => path.basename(file)).sort()).toEqual(
    pictures.map((_, index) => `x_${index + 2}.png`).sort(),
  );
  expect(await Promise.all(paths.map((file) => readFile(file)))).toEqual(pictures);
  expect(await readFile(path.join(outputDir, 'x.png'), 'utf8')).toBe('mine');
  // The 60 pictures, `x.png` and the folder `x_1.png`; work folders would add to this.
  expect(await readdir(outputDir)).toHaveLength(62);
});

// Two pictures are saved each time. A list that does not fit them is ignored whole: `[1, 2.5]`
// does not name the first one `1.png`, and one blank base name sends both on to the numbers. Where
// neither list fits, base name, stamp and position make the name, and `a?` becomes `a_` before the
// next underscore.
test.each<[string, object, (string | RegExp)[]]>([
  ['numbers', { imageNumbers: [7, 2] }, ['7.png', '2.png']],
  ['a repeated number', { imageNumbers: [1, 1], baseName: 'a?' }, [/^a__\d{17}_[0-9a-f]{6}_01\.png$/, /_02\.png$/]],
  ['a fraction', { imageNumbers: [1, 2.5] }, [/^result_.*_01\.png$/, /_02\.png$/]],
  ['too few numbers', { imageNumbers: [1] }, [/^result_.*_01\.png$/, /_02\.png$/]],
  ['a device before a dot', { imageBaseNames: ['AUX.1.5匹空调', 'NUL'] }, ['AUX_.1.5匹空调.png', 'NUL_.png']],
  ['a blank name', { imageBaseNames: ['a', ' '], imageNumbers: [3, 4] }, ['3.png', '4.png']],
])('names results with %s', async (_name, naming, names) => {
  const reply = await save({ images: [dataUrl(png), dataUrl(png)], ...naming });
  expect(savedNames(reply)).toEqual(
    names.map((name) => (typeof name === 'string' ? name : expect.stringMatching(name))),
  );
});

test('a save that repeats one cut short finds its files again, and only those', async () => {
  const other = Buffer.concat([png, Buffer.from('other')]);
  // A fixed stamp leads each repeat to the same names, where a stamp of its own would make new
  // ones.
  const request = { baseName: 'task', onlyOnce: true, stamp: '20261225' };
  const first = await save({ ...request, images: [dataUrl(png)] });
  const again = await save({ ...request, images: [dataUrl(png), dataUrl(png)] });
  const different = await save({ ...request, images: [dataUrl(other)] });
  // The same bytes under the same name count as already saved. The second picture has equal bytes
  // too, but its name ends in `_02`, so it becomes a file of its own. Other bytes under a taken
  // name move on to `_01_1`.
  expect([first, again, different].map(savedNames)).toEqual([
    ['task_20261225_01.png'],
    ['task_20261225_01.png', 'task_20261225_02.png'],
    ['task_20261225_01_1.png'],
  ]);
  expect(await readdir(outputDir)).toHaveLength(3);
});

test('what a media host sends in place of a result is not saved', async () => {
  const html = '<!doctype html><title>Sorry</title>';
  // All addresses end in `.png` and all answers have status 200, so only type and content can give
  // a bad one away. In the last entry, real picture bytes outweigh the wrong type.
  const answers: Record<string, [type: string, body: string | Buffer]> = {
    '/empty.png': ['image/png', ''],
    '/page.png': ['text/html; charset=utf-8', html],
    '/message.png': ['application/problem+json', '{}'],
    '/declared-wrongly.png': ['text/plain', png],
  };
  const server = await startPublicServer((request, reply) => {
    const [type, body] = answers[request.url ?? ''] ?? ['', ''];
    reply.writeHead(200, { 'content-type': type }).end(body);
  });
  const reply = await save(
    { images: Object.keys(answers).map((path) => server.address(path)) },
    downloadingFrom(server),
  );
  server.close();
  expect(reply.results.map(({ ok }) => ok)).toEqual([false, false, false, true]);
  expect(reply.failures[0]).toBe('第 1 个结果：资源下载失败，可重新保存');
});

test('an item that fails leaves the others alone, and nothing half-done', async () => {
  const server = await startPublicServer((request, reply) => {
    if (request.url === '/missing') reply.writeHead(404).end();
    else {
      // Announces 100 bytes, sends 4 and then cuts the connection, which the save sees as
      // ECONNRESET.
      reply.writeHead(200, { 'content-length': 100 }).write('half');
      setTimeout(() => reply.destroy(), 20);
    }
  });
  const images = [
    dataUrl(png),
    server.address('/missing'),
    server.address('/broken'),
    'http://127.0.0.1/',
    'ftp://a.example/b.png',
    7,
    path.join(root, 'gone.png'),
  ];
  // Numbered from 1, so the one file that succeeds must be `1.png`.
  const reply = await save({ images, imageNumbers: images.map((_, index) => index + 1) }, downloadingFrom(server));
  server.close();

  const outcome = reply.results.map(({ errorCode, stage, error }) => [stage, errorCode, error]);
  // An `ftp:` address does not count as a web source and so fails while reading, as the number 7
  // does. The missing file fails only at `write`: its name already gives the extension, so nothing
  // opens it before the copy.
  expect(outcome).toEqual([
    [undefined, undefined, ''],
    ['download', 'HTTP_404', '第 2 个结果：资源下载失败，可重新保存'],
    ['download', 'ECONNRESET', '第 3 个结果：资源下载失败，可重新保存'],
    ['download', 'download_failed', '第 4 个结果：资源下载失败，可重新保存'],
    ['read', 'unsupported_asset', '第 5 个结果：资源读取失败或格式不支持'],
    ['read', 'unsupported_asset', '第 6 个结果：资源读取失败或格式不支持'],
    ['write', 'ENOENT', '第 7 个结果：文件不存在，可能已被移动或删除'],
  ]);
  expect(reply).toMatchObject({
    savedCount: 1,
    expectedCount: 7,
    savedPaths: [expect.any(String), '', '', '', '', '', ''],
  });
  expect(await readdir(outputDir)).toEqual(['1.png']);

  // Parses the file as a whole, which works because seven items of one request make a single log
  // entry.
  const log = JSON.parse(await readFile(path.join(root, 'api_debug_2_0_1.log'), 'utf8'));
  expect(log).toMatchObject({
    method: 'LOCAL',
    path: 'save-generated-images',
    ok: false,
    status: 200,
    statusText: 'partial-save',
  });
  // The response is JSON text inside the JSON entry and has to be parsed a second time.
  expect(JSON.parse(log.response)).toMatchObject({ count: 7, saved_count: 1, failures: 6 });
});

// The code alone does not settle the sentence: ENOENT while creating the folder is told as a
// folder that cannot be created, not as a missing file. Where `mkdir` still works, the check after
// a failure leaves the stage as it was.
test.each([
  ['a full disk', { writeFile: failingWith('ENOSPC') }, 'write', 'ENOSPC', '磁盘空间不足'],
  ['a read-only folder', { mkdtemp: failingWith('EACCES') }, 'write', 'EACCES', '目录没有写入权限，请重新选择目录'],
  [
    'no access to the parent',
    { mkdir: failingWith('EPERM') },
    'directory',
    'EPERM',
    '目录没有写入权限，请重新选择目录',
  ],
  ['a lost drive', { mkdir: failingWith('ENOENT') }, 'directory', 'ENOENT', '无法创建保存目录'],
  ['no name left', { link: failingWith('EEXIST') }, 'write', 'EEXIST', '本地文件写入失败'],
])('tells of %s', async (_name, files, stage, errorCode, reason) => {
  const reply = await save({ images: [dataUrl(png)] }, withFiles(files));
  expect(reply.results).toEqual([{ index: 0, ok: false, path: '', error: `第 1 个结果：${reason}`, errorCode, stage }]);
});

test('without results it creates the folder and reports success', async () => {
  // Something other than a list counts as no results. The log then says `ok` with status 0,
  // because the status depends on how many were saved.
  expect(await save({ images: 'none' })).toEqual({
    savedPaths: [],
    results: [],
    failures: [],
    savedCount: 0,
    expectedCount: 0,
  });
  expect(await readdir(outputDir)).toEqual([]);
  expect(await readFile(path.join(root, 'api_debug_2_0_1.log'), 'utf8')).toContain(
    '"ok":true,"status":0,"statusText":"OK"',
  );
});

test('after the deadline nothing is fetched', async () => {
  // The deadline has already passed, so the save stops before it makes a work file or calls the
  // real download it is given.
  const target = { folder: root, name: 'late', deadline: deadlineIn(-1), cleanUps: [] };
  expect(await saveOneResult('https://a.example/b.png', 1, target, saveTools)).toMatchObject({
    error: '第 2 个结果：保存下载超时，可重新保存，无需重新生成',
    errorCode: 'download_timeout',
    stage: 'download',
  });
});

// Pieces times minutes gives the length: 14 × 2 = 28 stays within the 30 minutes for downloads, 15
// × 2 = 30 uses them up. In the middle case a single silence of 4 minutes exceeds the 3 that a
// download may stand still.
test.each([
  ['keeps coming for 28 minutes', 14, 2, { ok: true }],
  ['stands still for more than three minutes', 1, 4, { ok: false, errorCode: 'download_timeout', stage: 'download' }],
  ['is not there after 30 minutes', 15, 2, { ok: false, errorCode: 'download_timeout', stage: 'download' }],
])('over a slow line, a film that %s', async (_name, pieces, minutesBetween, outcome) => {
  const film = Buffer.from('00000018667479706d703432', 'hex');
  let reply: ServerResponse | undefined;
  const server = await startPublicServer((_request, response) => {
    reply = response;
  });
  // Only timers and `performance` are faked; connections and disk go on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'performance'] });
  // Runs even if an expectation fails, so that later tests get real timers back and no connection
  // stays open.
  onTestFinished(() => {
    vi.useRealTimers();
    reply?.destroy();
    server.close();
  });
  const saving = save({ images: [server.address('/film')], imageBaseNames: ['film'] }, downloadingFrom(server));
  // Until the request has reached the server there is no response to write pieces to.
  await expect.poll(() => reply).toBeDefined();
  // The work folder is the only entry while the save runs. Before it or its file exists, the size
  // counts as 0.
  const arrived = async () => {
    const [folder = ''] = await readdir(outputDir);
    return (await fs.stat(path.join(outputDir, folder, 'film.part')).catch(() => ({ size: 0 }))).size;
  };
  for (let piece = 1; piece <= pieces; piece++) {
    reply?.write(film);
    // The clock moves on only when the piece is on the disk: 12 bytes after the first, 24 after
    // the second. Otherwise the silence would seem longer than it was.
    await expect.poll(arrived).toBe(piece * film.length);
    // In steps of a second, with a real disk access after each, so that the save can react to
    // timers in between.
    for (let second = 0; second < minutesBetween * 60; second++) {
      vi.advanceTimersByTime(1_000);
      // Were the time to run ahead of the disk, that would count as gone.
      await sellerFiles.stat(outputDir);
    }
  }
  reply?.end();
  expect((await saving).results).toMatchObject([outcome]);
});

test('a disk that fills up while a film comes is told as what it is', async () => {
  const download = failingWith('ENOSPC');
  const reply = await save({ images: ['https://a.example/film.mp4'] }, { ...saveTools, download });
  const error = '第 1 个结果：磁盘空间不足';
  // The stage remains `download`, yet the sentence names the disk, because the code is looked at
  // before the stage.
  expect(reply.results).toEqual([{ index: 0, ok: false, path: '', error, errorCode: 'ENOSPC', stage: 'download' }]);
});

// With the drive still there, these would be told as a failed download, a timeout and again a
// failed download.
test.each([
  ['a broken connection', failingWith('ECONNRESET')],
  ['a download of which nothing comes any more', failingWith('download_timeout')],
  ['a drive that does not answer', () => Promise.reject(new Error('The drive does not answer'))],
])('a drive that goes in mid-download is told as what it is, though it may look like %s', async (_name, download) => {
  let isGone = false;
  const files = {
    // Works when the save creates its folder and fails once the download has begun. So the loss
    // shows up only in the second `mkdir`, which `saveOneResult` calls after a failure.
    mkdir: (...args: Parameters<typeof fs.mkdir>) => (isGone ? failingWith('ENOENT')() : fs.mkdir(...args)),
  };
  const tools = {
    ...withFiles(files),
    download() {
      isGone = true;
      return download();
    },
  };
  const reply = await save({ images: ['https://a.example/film.mp4'] }, tools);
  const error = '第 1 个结果：无法创建保存目录';
  // Code and stage both come from that second `mkdir`; the error of the download is dropped.
  expect(reply.results).toEqual([{ index: 0, ok: false, path: '', error, errorCode: 'ENOENT', stage: 'directory' }]);
});

test('a payload is measured before it is decoded', () => {
  // 512 MB are 536,870,912 bytes; a third, rounded up, is 178,956,971, and four characters for
  // each make 715,827,884. One character more is too long.
  expect([715_827_884, 715_827_885].map(isPayloadTooLong)).toEqual([false, true]);
});

test.skipIf(process.platform === 'win32')(
  'pictures that their drive does not give leave all other files readable',
  async () => {
    // Opening a named pipe to read waits until somebody opens it to write, like a drive that does
    // not answer. Two saves with three lanes each reach for all six at once, more than the four
    // threads Node has for files by default.
    const silent = Array.from({ length: 6 }, (_, index) => path.join(root, `${index}.png`));
    execFileSync('mkfifo', silent);
    const saves = [silent.slice(0, 3), silent.slice(3)].map((images) => save({ images }));
    // Gives the saves time to get stuck on the pipes before another file is read.
    await pause(100);
    // If the read does not come through within a second, the pause wins and `own` is undefined.
    const own = await Promise.race([readFile(import.meta.filename), pause(1_000)]);
    for (const file of silent) {
      // Opened for both directions, the pipe lets a waiting reader go on, and closing it ends the
      // data. It is unlinked in between, so a save that comes later finds no file instead of
      // waiting for good.
      const writer = openSync(file, 'r+');
      unlinkSync(file);
      closeSync(writer);
    }
    await Promise.all(saves);
    // Checked only after the pipes are released, so that a failure here leaves no save hanging.
    expect(own).toBeDefined();
  },
);
