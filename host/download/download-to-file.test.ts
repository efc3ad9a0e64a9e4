/*
 * Runs downloads against a server whose answers each test writes itself, and checks both the reply
 * and what is left on disk. Every test starts with a new folder and an output path where nothing
 * exists yet. Several tests count requests, because a retry is allowed only while no file has been
 * begun.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import type { RequestListener } from 'node:http';
import type { Socket } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type DownloadToFileOptions, downloadPublicHttpAssetToFile } from './download-to-file.ts';
import { startPublicServer } from './public-server.fixture.ts';

let folder: string;
let output: string;
let server: Awaited<ReturnType<typeof startPublicServer>> | undefined;
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'download-'));
  output = path.join(folder, 'result.part');
});
afterEach(async () => {
  server?.close();
  await rm(folder, { recursive: true });
});

async function download(answer: RequestListener, options: DownloadToFileOptions = {}) {
  // Keeps the started server in the shared variable, so that the hook can close it even when the
  // download fails.
  const { address, lookup } = await startPublicServer(answer).then((started) => (server = started));
  return downloadPublicHttpAssetToFile(address('/result'), output, { lookup, ...options });
}

test('writes the body into a new file and answers how it begins', async () => {
  // Far longer than 512 bytes, so the test can tell the beginning in the reply from the whole body
  // in the file.
  const body = Buffer.alloc(300_000, 'pelorin');
  const reply = await download((_request, response) => response.setHeader('content-type', 'video/mp4').end(body));
  expect(reply).toEqual({ bytes: body.subarray(0, 512), contentType: 'video/mp4' });
  expect((await readFile(output)).equals(body)).toBe(true);
});

test('leaves an existing file untouched', async () => {
  await writeFile(output, 'mine');
  let requests = 0;
  const reply = download((_request, response) => {
    requests += 1;
    response.end('theirs');
  });
  await expect(reply).rejects.toMatchObject({ code: 'EEXIST' });
  expect(await readFile(output, 'utf8')).toBe('mine');
  // The request is made before the existing file is noticed, and that error is not one of the
  // connection failures that are tried again.
  expect(requests).toBe(1);
});

test('tries again after a broken connection while nothing was written', async () => {
  let requests = 0;
  await download((_request, response) => {
    requests += 1;
    // The first connection breaks before any reply, so no file exists and a second attempt may
    // follow.
    if (requests === 1) response.destroy();
    else response.end('whole');
  });
  expect(await readFile(output, 'utf8')).toBe('whole');
});

test('keeps a half-written file and does not try again', async () => {
  let requests = 0;
  const reply = download(async (_request, response) => {
    requests += 1;
    // Announces 100 bytes but sends 4, so that the broken connection counts as a failure and not
    // as the end of the body.
    response.writeHead(200, { 'content-length': 100 }).write('half');
    // Waits until the bytes are on disk. Breaking off earlier could happen before the file exists,
    // and the download would then be tried again.
    await expect.poll(() => readFile(output, 'utf8').catch(() => '')).toBe('half');
    response.destroy();
  });
  // This code would normally lead to a retry; the file already begun is what prevents it.
  await expect(reply).rejects.toMatchObject({ code: 'ECONNRESET' });
  expect(await readFile(output, 'utf8')).toBe('half');
  expect(requests).toBe(1);
});

const endless: RequestListener = (_request, response) => {
  const more = setInterval(() => response.write(Buffer.alloc(300_000)), 1);
  // Without this the interval would go on writing after the client has gone.
  response.on('close', () => clearInterval(more));
};

/**
 * Writes past Node's own framing, so the reply can lack both a length and chunks; such a body ends
 * only when the connection closes.
 */
const raw =
  (text: string): RequestListener =>
  (_request, response) =>
    void response.socket?.write(text);

// The redirect leads back to itself and so runs into the default limit of five. For the size case,
// writes of 300,000 bytes pass the limit of 1,048,576 with the fourth, at 1,200,000.
test.each<[string, RequestListener, DownloadToFileOptions, object]>([
  ['404', (_request, reply) => reply.writeHead(404).end(), {}, { message: '资源下载失败 HTTP 404', code: 'HTTP_404' }],
  [
    'endless redirects',
    (_request, reply) => reply.writeHead(302, { location: '/again' }).end(),
    {},
    { message: '资源下载重定向次数过多或地址缺失' },
  ],
  [
    'too many bytes',
    endless,
    { maxBytes: 1024 * 1024 },
    { message: '资源文件超过 1 MB，无法保存', code: 'asset_too_large' },
  ],
  ['no time left', endless, { timeoutMs: 100 }, { message: '资源下载超时，请稍后重试', code: 'download_timeout' }],
  [
    'no time left for a body of unknown length',
    raw('HTTP/1.1 200 OK\r\n\r\nhalf'),
    { timeoutMs: 100 },
    { code: 'download_timeout' },
  ],
])('fails at once with %s', async (_name, answer, options, error) => {
  await expect(download(answer, options)).rejects.toMatchObject(error);
});

test('leaves no connection to a server that wants another protocol: when it broke, the program would end', async () => {
  let connection: Socket | null = null;
  const reply = download((_request, response) => {
    connection = response.socket;
    connection?.write('HTTP/1.1 101 Else\r\nConnection: Upgrade\r\nUpgrade: x\r\n\r\n');
  });
  await expect(reply).rejects.toMatchObject({ code: 'HTTP_101' });
  // Polled, because the server's side learns of the closed connection some time after the download
  // has failed.
  await expect.poll(() => connection?.destroyed).toBe(true);
});
