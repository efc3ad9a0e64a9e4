/*
 * Checks `downloadBinary` from both sides: what the caller gets back, and which options reach the
 * downloader. The first test runs real requests against a local server and then reads the log that
 * they left in a temporary folder. The second swaps the downloader for a mock and looks only at
 * its arguments.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { fetchPublicHttpAsset } from '../download/fetch-public-asset.ts';
import { startPublicServer } from '../download/public-server.fixture.ts';
import { downloadBinary } from './binary-download.ts';

test('public files arrive as bytes, everything else as one kind of failure', async () => {
  const userData = await mkdtemp(path.join(tmpdir(), 'binary-'));
  // Echoes the header, so the reply `for me` proves that it was passed on. Its six bytes are the
  // `binary:6` in the log.
  const server = await startPublicServer((request, reply) => reply.end(`for ${request.headers.authorization}`));
  const get = (url: unknown) =>
    downloadBinary({ url, headers: { authorization: 'me' } }, { folder: () => userData }, (address, options) =>
      fetchPublicHttpAsset(address, { ...options, lookup: server.lookup }),
    );
  // The reply doesn't give the reason for a failure; that is found in the log instead.
  const failed = {
    ok: false,
    status: 0,
    statusText: 'download-error',
    contentType: 'application/octet-stream',
    bytes: new Uint8Array(),
  };

  const reply = await get(server.address('/client/upload/a'));
  expect({ ...reply, bytes: Buffer.from(reply.bytes).toString() }).toEqual({
    ok: true,
    status: 200,
    statusText: 'OK',
    contentType: 'application/octet-stream',
    bytes: 'for me',
  });
  // A loopback address is refused. The log must show neither the host nor the value of `key`.
  expect(await get('http://127.0.0.1/secret?key=1')).toEqual(failed);
  expect(await get(7)).toEqual(failed);
  expect(await get('file:///etc/passwd')).toEqual({ ...failed, statusText: 'invalid-url' });

  // Holds one JSON record per line. `toMatchObject` also compares the length of the list, so the
  // four calls must leave exactly three records.
  const log = await readFile(path.join(userData, 'api_debug_2_0_1.log'), 'utf8');
  expect(
    log
      .trim()
      .split('\n')
      .map((line) => JSON.parse(line)),
  ).toMatchObject([
    { path: '/client/upload/a', response: 'binary:6' },
    { path: '<host>/secret?key=<redacted>', statusText: 'download-error', response: '不支持本机或内网链接' },
    { path: '<invalid>', response: 'Invalid URL' },
  ]);
  server.close();
  await rm(userData, { recursive: true });
});

test('a caller that expects films names its own limits', async () => {
  // Always rejects, which is enough here: `downloadBinary` turns that into a failed reply, so the
  // calls below don't throw.
  const download = vi.fn<typeof fetchPublicHttpAsset>(() => Promise.reject(new Error('not now')));
  const ask = (limits: object) =>
    downloadBinary({ url: 'https://a.example/film', ...limits }, { folder: () => '/nowhere' }, download);
  await ask({ timeoutMs: 600_000, stallMs: 9, maxBytes: 512 });
  // Text, zero and negative numbers aren't usable limits, so none of the three is handed on.
  // `toEqual` treats an undefined field like an absent one.
  await ask({ timeoutMs: '600', stallMs: 0, maxBytes: -1 });
  expect(download.mock.calls.map(([, options]) => options)).toEqual([
    { headers: undefined, timeoutMs: 600_000, stallMs: 9, maxBytes: 512 },
    { headers: undefined },
  ]);
});
