/*
 * Tests the saving of films, tool results, batches and share links, from the request to the
 * finished file, with a real temporary folder and a server from the fixture. A test sets answer to
 * decide what the server sends and reads asked to see what was requested; both start afresh each
 * time. The path chosen in the save dialog stands in picked, which is not reset, so a test that
 * depends on it sets it first.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import type { IncomingMessage, RequestListener } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { downloadPublicHttpAssetToFile } from '../download/download-to-file.ts';
import { startPublicServer } from '../download/public-server.fixture.ts';
import type { Download } from '../download/unless-stalled.ts';
import { localWatermarkRemove } from './local-watermark-remove.ts';
import { saveRemoteMedia } from './save-remote-media.ts';
import { saveVideoToolResult } from './save-tool-result.ts';
import { saveHiddenWatermarkBatch } from './save-watermark-batch.ts';

/**
 * Just enough opening bytes for the type to be recognised: film is saved as mp4, movie as mov.
 */
const film = Buffer.from('00000018667479706d703432', 'hex');
const movie = Buffer.from('0000001466747970717420200000', 'hex');

let root: string;
let server: Awaited<ReturnType<typeof startPublicServer>>;
let answer: RequestListener;
const asked: Pick<IncomingMessage, 'url' | 'headers'>[] = [];
beforeEach(async () => {
  root = await mkdtemp(path.join(tmpdir(), 'video-'));
  asked.length = 0;
  answer = (_request, reply) => reply.end(film);
  // The handler looks up answer at each request, so a test can replace it while the server is
  // running.
  server = await startPublicServer((request, reply) => {
    asked.push(request);
    answer(request, reply);
  });
});
afterEach(async () => {
  vi.useRealTimers();
  server.close();
  await rm(root, { recursive: true });
});

/**
 * The real downloader with the server's own name lookup, put last so that it wins over one in the
 * options.
 */
const download: Download = (address, file, options) =>
  downloadPublicHttpAssetToFile(address, file, { ...options, lookup: server.lookup });
let picked = '';
const platform = { folder: () => root, pickSave: async () => picked, pickOpen: async () => [root] };
/**
 * The request is spread last, so a case changes just the fields it names. The server's own origin
 * counts as the service here.
 */
const save = (request: object) =>
  saveRemoteMedia(
    { url: server.address('/film'), fileName: '视频: 一.avi', outputDir: path.join(root, 'out'), ...request },
    { platform, download, serviceOrigin: new URL(server.address('/')).origin },
  );

test('a film lies in its folder under its real type, and is not saved twice', async () => {
  // The requested name ends in avi, but the content decides, and the file becomes a mov.
  answer = (_request, reply) => reply.end(movie);
  const first = await save({});
  expect(first).toEqual({ ok: true, canceled: false, path: path.join(root, 'out', '视频_ 一.mov') });
  // Whoever asks again has lost the record of the first time.
  expect(await save({})).toEqual(first);
  // With other content under the same name, the same request must be refused and the file left as
  // it is.
  await writeFile(first.path, 'mine');
  expect(await save({})).toMatchObject({ ok: false, error: '已有同名文件，请更换文件名后保存' });
  // A single entry means that no temporary file was left behind by the three attempts.
  expect(await readdir(path.join(root, 'out'))).toEqual(['视频_ 一.mov']);
  expect(await readFile(first.path, 'utf8')).toBe('mine');
});

test.each([
  [{ url: 'file:///etc/passwd' }, '仅支持 http 或 https 下载地址。'],
  [{ outputDir: ' ' }, '请先选择有效的视频保存目录。'],
  [{ outputDir: 'films' }, '请先选择有效的视频保存目录。'],
  [{ url: 'http://127.0.0.1/film' }, '不支持本机或内网链接'],
])('%j is refused', async (request, error) => {
  expect(await save(request)).toMatchObject({ ok: false, path: '', error });
  // The refusal comes before the server hears of anything.
  expect(asked).toEqual([]);
});

test('the sign-in goes to the service alone, and not along with a redirect', async () => {
  const headers = { authorization: 'Bearer secret', cookie: 'a=1', 'x-kind': 'film' };
  // The same server under another host name, which makes it a different origin.
  const stranger = server.address('/film', 'stranger.example');
  answer = ({ url }, reply) =>
    url === '/moved' ? reply.writeHead(302, { location: stranger }).end() : reply.end(film);
  // The first save starts at the service and is redirected to the stranger; the second goes to the
  // stranger directly.
  await save({ headers, url: server.address('/moved') });
  await save({ headers, url: stranger, fileName: '二' });
  const sent = asked.map(({ url, headers: { host, authorization, cookie } }) => [
    url,
    host?.split(':')[0],
    authorization,
    cookie,
  ]);
  // Three requests for two saves. The sign-in shows up in the first alone: neither the redirected
  // request nor the direct one carries it.
  expect(sent).toEqual([
    ['/moved', 'media.example', 'Bearer secret', 'a=1'],
    ['/film', 'stranger.example', undefined, undefined],
    ['/film', 'stranger.example', undefined, undefined],
  ]);
});

test('a result goes where the seller says, unless something is there or it is no film', async () => {
  picked = path.join(root, '去字幕.mp4');
  // A download without a server: it writes the given content into the file and returns it as the
  // first bytes.
  const fetchAs =
    (content: Buffer): Download =>
    async (_address, file) => {
      await writeFile(file, content);
      return { bytes: content, contentType: '' };
    };
  const result = { url: 'https://media.example/film', kind: 'video', fileName: 'a.mp4' };
  const saveResult = (content: Buffer, request = result) =>
    saveVideoToolResult(request, { platform, download: fetchAs(content) });
  // The page that is no film must leave nothing at the chosen path, or the next save would be
  // refused for a name already taken.
  expect(await saveResult(Buffer.from('<html>'))).toMatchObject({ ok: false });
  expect(await saveResult(film)).toEqual({ ok: true, canceled: false, path: picked });
  // Fails if it is called at all. The message about the taken name therefore shows that the path
  // is checked before anything is fetched.
  const inVain: Download = () => Promise.reject(new Error('fetched in vain'));
  const again = await saveVideoToolResult(result, { platform, download: inVain });
  expect(again).toMatchObject({ ok: false, error: '已有同名文件，请更换文件名后保存' });
  picked = path.join(root, '另一个.mp4');
  // The path is free and the content is a film, so the plain http address is what gets this
  // refused.
  expect(await saveResult(film, { ...result, url: 'http://media.example/film' })).toMatchObject({ ok: false });
  // An empty path from the dialog means that the seller cancelled, which is reported without an
  // error.
  picked = '';
  expect(await saveResult(film)).toEqual({ ok: false, canceled: true, path: '' });
});

test.each([
  ['result', saveVideoToolResult, '文件保存未完成，请检查网络和保存位置后重试'],
  ['film', saveRemoteMedia, '视频下载超时，请检查网络后重试'],
])('a %s whose connection stands still fails soon, and can be saved again', async (_name, saveMedia, error) => {
  // setTimeout stays real, so that polling goes on while intervals and clocks are moved by hand.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date', 'performance'] });
  // Sends the first bytes and never ends the reply, so the connection stays open without progress.
  answer = (_request, reply) => {
    reply.write(film);
    vi.setSystemTime(0); // a clock that is put back makes it no longer
  };
  picked = path.join(root, '去字幕.mp4');
  // The request has to name an https address, but the test server is reached over http; the
  // address is swapped and httpsOnly lifted for that.
  const half: Download = (_address, file, options) =>
    download(server.address('/film'), file, { ...options, httpsOnly: false });
  const request = { url: 'https://media.example/film', kind: 'video', fileName: 'a.mp4' };
  let reply: unknown;
  // Not awaited, because the reply comes only after the polling below has moved the timers on.
  void saveMedia(request, { platform, download: half, serviceOrigin: '' }).then((now) => {
    reply = now;
  });
  const afterSecond = () => {
    vi.advanceTimersByTime(1_000);
    return reply;
  };
  await expect.poll(afterSecond).toMatchObject({ ok: false, error });
  // A half film under its final name would block the next attempt as a name already taken.
  expect((await readdir(root)).filter((name) => name.endsWith('.mp4'))).toEqual([]);
});

// The name without its ending is cut to 80 characters and the ending is added afterwards. In the
// first case 76 characters and .hta-1 make 82, so -1 falls away and .hta stays in front of .mp4.
// An empty name gets a default one.
test.each([
  ['video', `${'长'.repeat(76)}.hta-1.mp4`, `${'长'.repeat(76)}.hta.mp4`],
  ['voice', `${'长'.repeat(90)}.mp3`, `${'长'.repeat(80)}.mp3`],
  ['background', '', '保存音频.mp3'],
])('a long name of a result (%s) is proposed with its own ending', async (kind, fileName, proposed) => {
  const names: string[] = [];
  // Records the proposed name and then cancels by returning an empty path.
  const pickSave = async (options: { path?: string }) => {
    names.push(path.basename(options.path ?? ''));
    return '';
  };
  const result = { url: 'https://media.example/result', kind, fileName };
  await saveVideoToolResult(result, { platform: { ...platform, pickSave }, download });
  expect(names).toEqual([proposed]);
});

test('one film of a batch that fails leaves the others', async () => {
  // The second address answers with plain text, which is not recognised as a film.
  answer = ({ url }, reply) => (url === '/2' ? reply.end('no film') : reply.end(film));
  const items = [1, 2, 3].map((index) => ({
    index,
    resultUrl: server.address(`/${index}`),
    clientRequestId: `r${index}`,
  }));
  const reply = await saveHiddenWatermarkBatch({ items: [...items, { resultUrl: 'ftp://x' }] }, { platform, download });
  // The item with the ftp address adds no line to the failures; just the second film is reported.
  expect(reply).toMatchObject({
    ok: false,
    savedCount: 2,
    failures: ['第 2 条保存失败：下载内容不是受支持的视频文件'],
  });
  // The numbers come from the index of each item, so the failed second one leaves a gap instead of
  // moving the third up.
  expect(await readdir(reply.path)).toEqual(['001_源视频.mp4', '003_源视频.mp4']);
});

test('a share link ends as a file that its title names; a private one opens nothing', async () => {
  const opened: string[] = [];
  const share = (sourceUrl: string, video: string, folder = 'shared') =>
    localWatermarkRemove(
      { sourceUrl, outputDir: path.join(root, folder) },
      {
        download,
        lookup: server.lookup,
        platform: {
          folder: () => root,
          openHiddenPage: async () => ({
            load: async (address: string) => void opened.push(address),
            // The search has to pass over the blob, which is no web address, and the private host
            // before it reaches the real film.
            evaluate: async () => ({ title: '../夏天', videos: ['blob:x', 'http://10.0.0.1/film', video] }),
            onResponse: async () => {},
            close: async () => void opened.push('closed'),
          }),
        },
      },
    );
  expect(await share('http://192.168.1.1/admin', '')).toMatchObject({ ok: false, error: '不支持本机或内网链接' });
  await writeFile(path.join(root, 'file'), '');
  // No folder can be made below a plain file.
  const nowhere = await share('http://share.example/v/1', server.address('/film'), 'file/shared');
  expect(nowhere).toMatchObject({ ok: false, error: '无法创建保存目录' });
  // Neither the private link nor the impossible folder may get as far as opening a page.
  expect(opened).toEqual([]);

  // The words before and after the link are ignored.
  const reply = await share('看看这个 http://share.example/v/1 复制打开', server.address('/film'));
  expect(reply).toMatchObject({ ok: true, title: '../夏天', sourcePlatform: 'share.example' });
  // The slash of the title has become an underscore, so the two dots can't lead out of the folder.
  expect(reply.fileName).toMatch(/^\.\._夏天_\d+_.+\.mp4$/);
  expect(await readdir(path.join(root, 'shared'))).toEqual([reply.fileName]);
  // The page is loaded once, with the link alone, and closed afterwards.
  expect(opened).toEqual(['http://share.example/v/1', 'closed']);
});
