/*
 * Checks the orientation reader against files that sharp wrote and against JPEGs built by hand.
 * The built ones start from a valid directory with the value 8, and each case changes one part of
 * it, so that an answer of 1 comes from that part.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { imageExifOrientation } from './exif-orientation.ts';

const picture = sharp({ create: { width: 4, height: 2, channels: 3, background: '#fff' } });
const turned = picture.clone().withMetadata({ orientation: 6 });

test('reads what the image library wrote', async () => {
  expect(imageExifOrientation(await turned.clone().jpeg().toBuffer())).toBe(6);
  expect(imageExifOrientation(await turned.clone().png().toBuffer())).toBe(6);
  expect(imageExifOrientation(await picture.clone().jpeg().toBuffer())).toBe(1);
  // EXIF is looked for in JPEG and PNG only, so a turned WebP counts as upright.
  expect(imageExifOrientation(await turned.clone().webp().toBuffer())).toBe(1);
});

/** A JPEG that holds nothing but an EXIF directory with one entry. */
function jpegWith({ order = 'MM', entries = 1, value = 8, type = 3, cut = 0, fill = 0 } = {}) {
  // 8 bytes of header, 2 for the number of entries, 12 for the entry and 4 that stay zero.
  const tiff = Buffer.alloc(26);
  const write16 = (number: number, at: number) =>
    order === 'MM' ? tiff.writeUInt16BE(number, at) : tiff.writeUInt16LE(number, at);
  const write32 = (number: number, at: number) =>
    order === 'MM' ? tiff.writeUInt32BE(number, at) : tiff.writeUInt32LE(number, at);
  tiff.write(order, 0, 'latin1');
  write16(42, 2);
  write32(8, 4);
  write16(entries, 8);
  write16(0x0112, 10);
  write16(type, 12);
  write32(1, 14);
  write16(value, 18);
  const length = Buffer.alloc(2);
  // The length counts its own two bytes, the six of the Exif mark and the directory block: 2 + 6 +
  // 26 = 34.
  length.writeUInt16BE(2 + 6 + tiff.length);
  const marker = Buffer.concat([
    Buffer.from([0xff, 0xd8, 0xff, 0xd0]),
    Buffer.alloc(fill, 0xff),
    Buffer.from([0xff, 0xe1]),
  ]);
  const jpeg = Buffer.concat([marker, length, Buffer.from('Exif\0\0'), tiff]);
  return jpeg.subarray(0, jpeg.length - cut);
}

test.each([
  ['big-endian', {}, 8],
  ['little-endian', { order: 'II' }, 8],
  ['fill bytes before the marker', { fill: 3 }, 8],
  ['a value of 9', { value: 9 }, 1],
  ['another type of entry', { type: 4 }, 1],
  ['5,000 entries', { entries: 5000 }, 1],
  ['a segment that runs past the end', { cut: 1 }, 1],
])('reads %s', (_name, parts, orientation) => {
  expect(imageExifOrientation(jpegWith(parts))).toBe(orientation);
});

// The last text ends before the 12 bytes that a chunk takes at least, so its eXIf is not reached.
test('takes anything else for upright', () => {
  expect(
    ['', '\xff', '\xff\xd8\xff', '\x89PNG\r\n\x1a\n....eXIf'].map((text) =>
      imageExifOrientation(Buffer.from(text, 'latin1')),
    ),
  ).toEqual([1, 1, 1, 1]);
});
