import { deflateSync } from 'node:zlib';
import type { Rect } from '../../bridge/collage-geometry.ts';

const signature = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1');
const bytesPerPixel = 4;

const crcTable = Uint32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte;
  for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ 0xedb88320 : crc >>> 1;
  return crc;
});

export function crc32(bytes: Uint8Array): number {
  let crc = 0xffffffff;
  for (const byte of bytes) crc = (crc >>> 8) ^ (crcTable[(crc ^ byte) & 0xff] ?? 0);
  return (crc ^ 0xffffffff) >>> 0;
}

/** Length, type, data and checksum. */
export function pngChunk(type: string, data: Uint8Array): Buffer {
  const chunk = Buffer.alloc(data.length + 12);
  chunk.writeUInt32BE(data.length, 0);
  chunk.write(type, 4, 'latin1');
  chunk.set(data, 8);
  chunk.writeUInt32BE(crc32(chunk.subarray(4, -4)), data.length + 8);
  return chunk;
}

/** One part of an RGBA picture as a PNG file, packed for speed rather than size. */
export function encodeCropPng(pixels: Uint8Array, pictureWidth: number, { x, y, width, height }: Rect): Buffer {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 6], 8); // bits of each of red, green, blue and alpha

  const lineLength = width * bytesPerPixel;
  const lines = Buffer.alloc((lineLength + 1) * height); // each begins with 0: not filtered
  for (let line = 0; line < height; line++) {
    const start = ((y + line) * pictureWidth + x) * bytesPerPixel;
    lines.set(pixels.subarray(start, start + lineLength), line * (lineLength + 1) + 1);
  }
  const packed = deflateSync(lines, { level: 1 });
  return Buffer.concat([
    signature,
    pngChunk('IHDR', header),
    pngChunk('IDAT', packed),
    pngChunk('IEND', Buffer.alloc(0)),
  ]);
}
