/*
 * Checks the two readings of a file's first bytes side by side, the loose one for naming and the
 * strict one for images, and then the choice of an extension from declared type and address.
 */
import { expect, test } from 'vitest';
import { detectImageExtension, extensionFromAsset, extensionFromBytes } from './media-type.ts';

/**
 * Latin-1 turns each character into one byte. The zeros bring the text to 16 bytes, as
 * `extensionFromBytes` answers nothing below 12.
 */
const bytes = (text: string, length = 16) => Buffer.from(text.padEnd(length, '\0'), 'latin1');

// The last two columns are the name guess and the detected image. They differ on purpose: HEIC
// shares its `ftyp` box with MP4, so the guess says mp4.
test.each([
  ['png', bytes('\x89PNG\r\n\x1a\n'), 'png', 'png'],
  ['a png with a damaged signature', bytes('\x89PNG'), 'png', ''],
  ['jpeg', bytes('\xff\xd8\xff'), 'jpg', 'jpg'],
  ['webp', bytes('RIFF....WEBP'), 'webp', 'webp'],
  ['gif', bytes('GIF89a'), 'gif', 'gif'],
  ['bmp', bytes('BM'), '', 'bmp'],
  ['tiff', bytes('MM\0*'), '', 'tif'],
  ['avif', bytes('....ftypAVIF'), 'avif', 'avif'],
  ['heic', bytes('....ftypheic'), 'mp4', 'heic'],
  ['mp4', bytes('....ftypisom'), 'mp4', ''],
  ['a short file', bytes('\xff\xd8\xff', 11), '', 'jpg'],
  ['text', bytes('hello'), '', ''],
])('%s', (_name, content, named, detected) => {
  expect([extensionFromBytes(content), detectImageExtension(content)]).toEqual([named, detected]);
});

// A known declared type beats the address, so x.jpg becomes mov. The query is ignored, a
// one-letter ending is too short, and a dot in a folder name doesn't count.
test.each([
  ['https://a.example/x.PNG?name=a.gif', '', 'png'],
  ['https://a.example/x.jpg', 'video/quicktime; a=b', 'mov'],
  ['https://a.example/x.p', '', 'bin'],
  ['https://a.example/v1.5/x', '', 'bin'],
  ...['EXE', 'chm', 'xll', 'iso', 'docm', 'html', 'svg'].map((ending) => [
    `https://a.example/x.${ending}`,
    'application/octet-stream',
    'bin',
  ]),
  ...['jfif', 'tiff', 'heic', 'm4v', 'wav'].map((ending) => [`https://a.example/x.${ending}`, '', ending]),
  ['C:\\out\\a.jpeg', '', 'jpeg'],
  ['C:\\out\\a.lnk', '', 'bin'],
  ['/out/a.b/photo', '', 'bin'],
  ['photo.Tiff', '', 'tiff'],
  ['data:image/svg+xml;base64,PHN2Zz4=', '', 'bin'],
])('%s declared as %j is saved as .%s', (asset, contentType, extension) => {
  expect(extensionFromAsset(asset, contentType)).toBe(extension);
});
