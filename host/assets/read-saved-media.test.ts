/*
 * Checks that `readSavedMedia` accepts only preview addresses, and only of files whose bytes are a
 * picture or film. The files are real ones in a temporary folder, which is removed at the end.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, expect, test } from 'vitest';
import { localPreviewUrl } from '../links/local-preview.ts';
import { readSavedMedia } from './read-saved-media.ts';

const root = await mkdtemp(path.join(tmpdir(), 'saved-'));
afterAll(() => rm(root, { recursive: true }));

async function saved(name: string, content: string): Promise<string> {
  // Written as `latin1` below, so that each character of a signature becomes exactly one byte.
  const file = path.join(root, name);
  await writeFile(file, content, 'latin1');
  return localPreviewUrl(file);
}
const photo = await saved('主图 01.png', '\x89PNG\r\n\x1a\n');

// The second file is a film named `.jpg`: the bytes set the type, while the name stays as it is.
test.each([
  [photo, '主图 01.png', 'image/png'],
  [await saved('上脚.jpg', '\0\0\0\x18ftypMSNV\0\0\0\0'), '上脚.jpg', 'video/mp4'],
])('reads pictures and films as what they are', async (address, name, mimeType) => {
  expect(await readSavedMedia(address)).toMatchObject({ name, mimeType });
});

// Three cases point to the valid picture in another notation, so only the form of the address can
// cause the refusal.
test.each([
  ['a text that is named like a picture', await saved('密码.png', 'password')],
  ['an empty file', await saved('空.png', '')],
  ['an address of the web', photo.replace('plrn-local', 'https')],
  ['an address of a file', String(pathToFileURL(path.join(root, '主图 01.png')))],
  ['a path', path.join(root, '主图 01.png')],
  ['nothing', undefined],
])('refuses %s', async (_what, address) => {
  await expect(readSavedMedia(address)).rejects.toThrow();
});
