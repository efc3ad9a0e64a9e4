/*
 * Starts the host on a test desktop and asks for previews as a page would: an operation turns
 * paths into addresses, and the handler registered for the scheme answers requests for them. The
 * host and the sample files are set up while the module loads, since a case table below already
 * builds addresses from them.
 */
import { renameSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, it } from 'vitest';
import { imageOperations } from '../../bridge/images.ts';
import { TestDesktop } from '../desktop.fixture.ts';
import { startHost } from '../main.ts';
import { localPreviewPath, localPreviewUrl } from './local-preview.ts';

const desktop = new TestDesktop();
await startHost(desktop);
/**
 * Characters such as # and %3F would cut or alter a plain address; in base64url they pass
 * unchanged.
 */
const film = path.join(desktop.root, '影片 #1%3F&.mp4');
writeFileSync(film, '0123456789');
const empty = path.join(desktop.root, 'empty.png');
writeFileSync(empty, '');

const show = (address: string, range?: string) => {
  const answer = desktop.schemes.get('plrn-local');
  if (!answer) throw new Error('no previews are served');
  return answer(new Request(address, { headers: range ? { range } : {} }));
};

it('carries any path through its preview address', () => {
  expect(localPreviewUrl(film)).toMatch(/^plrn-local:\/\/preview\/[\w-]+$/);
  expect(localPreviewPath(localPreviewUrl(film))).toBe(film);
});

it('gives a saved file another address once another one has its name, and the same as long as it lies there', async () => {
  const file = path.join(desktop.root, '1_01.png');
  const addressNow = async () => String(await desktop.call(imageOperations.fileUrls, [[file]]));
  const save = (text: string, time: number) => {
    writeFileSync(file, text);
    // The address carries the file's time in milliseconds, in base 36: 1 s gives v=rs, 2 s gives
    // v=1jk. Set by hand, the times differ however quickly the saves follow each other.
    utimesSync(file, time, time);
  };
  save('first', 1);
  const first = await addressNow();
  expect(await addressNow()).toBe(first);
  // With nothing under the name, stat fails and the address goes without a version.
  renameSync(file, `${file}.moved`);
  expect(await addressNow()).toBe(localPreviewUrl(file));
  save('next', 2);
  const next = await addressNow();
  expect(next).not.toBe(first);
  expect(await (await show(next)).text()).toBe('next');
});

it('names the type of a file, without which a window of its own would not show it', async () => {
  expect((await show(localPreviewUrl(film))).headers.get('content-type')).toBe('video/mp4');
});

// Of ten bytes, 8-99 is cut at byte 9, 10- starts past the end, and two ranges at once get the
// whole file.
it.each([
  [undefined, 200, '0123456789', null],
  ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
  ['bytes=7-', 206, '789', 'bytes 7-9/10'],
  ['bytes=-2', 206, '89', 'bytes 8-9/10'],
  ['bytes=8-99', 206, '89', 'bytes 8-9/10'],
  ['bytes=10-', 416, '', 'bytes */10'],
  ['bytes=0-1,4-5', 200, '0123456789', null],
])('answers the range %s', async (range, status, text, contentRange) => {
  const reply = await show(localPreviewUrl(film), range);
  expect([reply.status, await reply.text(), reply.headers.get('content-range')]).toEqual([status, text, contentRange]);
});

it.each([
  ['an empty file', localPreviewUrl(empty), 200],
  ['a folder', localPreviewUrl(desktop.root), 404],
  ['a missing file', localPreviewUrl(`${film}.part`), 404],
  ['a relative path', localPreviewUrl('影片.mp4'), 404],
  ['no path', 'plrn-local://preview/', 404],
  ['an address of another kind', localPreviewUrl(film).replace('plrn-local', 'https'), 404],
])('answers %s', async (_what, address, status) => {
  expect((await show(address)).status).toBe(status);
});
