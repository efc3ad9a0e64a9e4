/*
 * Checks that `readCanvasPublicMedia` names and types media by its bytes, and that it refuses
 * whatever doesn't fit the request or the declared type. The tables run through `read`, which
 * swaps the download for a fixed reply, so they need no network. The last test uses the real
 * downloader against a local server, because the error for too much data starts there.
 */
import { expect, test } from 'vitest';
import { fetchPublicHttpAsset } from '../download/fetch-public-asset.ts';
import { startPublicServer } from '../download/public-server.fixture.ts';
import { readCanvasPublicMedia } from './read-public-media.ts';

/**
 * `latin1` turns each character into one byte; UTF-8 would write `\xff` as two and spoil the
 * signature.
 */
const jpeg = Buffer.from('\xff\xd8\xff', 'latin1');
const pngBytes = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1');
/**
 * Sixteen bytes, the least that the reader accepts, with the brand at offsets 8 to 11.
 */
const isoMedia = (brand: string) => Buffer.from(`\0\0\0\x18ftyp${brand}\0\0\0\0`, 'latin1');
const matroska = (type: string) => Buffer.from(`\x1a\x45\xdf\xa3....${type}`, 'latin1');

/**
 * The request is spread last, so a case can replace the address or the kind.
 */
const read = (bytes: Buffer, contentType: string, request: object) =>
  readCanvasPublicMedia({ url: 'https://a.example/x', kind: 'image', ...request }, async () => ({
    bytes,
    contentType,
    status: 200,
    statusText: 'OK',
  }));

// The first row covers three rules at once: the parameter after `;` is ignored, `image/jpg` counts
// as `image/jpeg`, and only the last suffix of the name is exchanged.
test.each([
  [jpeg, 'image/jpg; q=1', { name: '海报.final.png' }, '海报.final.jpg', 'image/jpeg'],
  [jpeg, '', {}, '画布素材.jpg', 'image/jpeg'],
  [pngBytes, 'application/octet-stream', { name: 'a/b' }, 'a_b.png', 'image/png'],
  [isoMedia('qt  '), 'video/quicktime', { kind: 'video' }, '画布素材.mov', 'video/quicktime'],
  [isoMedia('M4V '), 'video/x-m4v', { kind: 'video' }, '画布素材.mp4', 'video/mp4'],
  [matroska('webm'), '', { kind: 'video' }, '画布素材.webm', 'video/webm'],
])('reads public media as what it is', async (bytes, contentType, request, name, mimeType) => {
  expect(await read(bytes, contentType, request)).toEqual({ name, mimeType, bytes });
});

test.each([
  [Buffer.alloc(0), '', {}, '媒体为空或超过 100 MiB 导入上限'],
  [isoMedia('isom'), '', {}, '媒体文件签名与所选类型不匹配'],
  [jpeg, '', { kind: 'video' }, '媒体文件签名与所选类型不匹配'],
  [isoMedia('abcd'), '', { kind: 'video' }, '媒体文件签名与所选类型不匹配'],
  [matroska('matroska'), '', { kind: 'video' }, '媒体文件签名与所选类型不匹配'],
  [pngBytes, 'text/html', {}, '媒体响应类型与文件签名不匹配'],
  [jpeg, '', { kind: 'audio' }, '缺少有效的公开媒体地址或类型'],
  [jpeg, '', { url: 7 }, '缺少有效的公开媒体地址或类型'],
])('refuses other media', async (bytes, contentType, request, message) => {
  await expect(read(bytes, contentType, request)).rejects.toThrow(message);
});

test('says of a film that is too large what it says of all media', async () => {
  // Announces 1 GiB but sends no body, so the excess can be noticed only from the header.
  const server = await startPublicServer((_request, reply) =>
    reply.writeHead(200, { 'content-length': 2 ** 30 }).end(),
  );
  const request = { url: server.address('/film.mp4'), kind: 'video' };
  const { lookup } = server;
  const reading = readCanvasPublicMedia(request, (url, options) => fetchPublicHttpAsset(url, { ...options, lookup }));
  await expect(reading).rejects.toThrow('媒体为空或超过 100 MiB 导入上限');
  server.close();
});
