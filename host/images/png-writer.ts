import { crc32, deflateSync } from 'node:zlib';
import type { Size } from '../../bridge/collage-geometry.ts';

const signature = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1');

/** Length, type, data and checksum. */
function pngChunk(type: string, data: Uint8Array): Uint8Array[] {
  const head = Buffer.alloc(8);
  head.writeUInt32BE(data.length);
  head.write(type, 4, 'latin1');
  const checksum = Buffer.alloc(4);
  checksum.writeUInt32BE(crc32(data, crc32(type)));
  return [head, data, checksum];
}

function pngFile(pixels: { bits: number; colours: number }, { width, height }: Size, packed: Uint8Array): Buffer {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([pixels.bits, pixels.colours], 8);
  const chunks = [pngChunk('IHDR', header), pngChunk('IDAT', packed), pngChunk('IEND', Buffer.alloc(0))];
  return Buffer.concat([signature, ...chunks.flat()]);
}

/**
 * A PNG file, packed for speed rather than size. Each of its lines begins with 0 for "not filtered", and red, green, blue
 * and alpha of its pixels follow.
 */
export const encodeCropPng = (lines: Uint8Array, size: Size): Buffer =>
  pngFile({ bits: 8, colours: 6 }, size, deflateSync(lines, { level: 1, chunkSize: 1024 * 1024 }));

/** A PNG file of one grey byte for each pixel. */
export function encodeGrayPng(gray: Uint8Array, size: Size): Buffer {
  const { width, height } = size;
  const isSize = [width, height].every((side) => Number.isSafeInteger(side) && side >= 1);
  if (!isSize || gray.length !== width * height) throw new Error('depth 灰度尺寸不符');
  const lines = new Uint8Array((width + 1) * height);
  for (let line = 0; line < height; line += 1) {
    lines.set(gray.subarray(line * width, (line + 1) * width), line * (width + 1) + 1);
  }
  return pngFile({ bits: 8, colours: 0 }, size, deflateSync(lines));
}
