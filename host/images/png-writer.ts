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

/**
 * A PNG file, packed for speed rather than size. Each of its lines begins with 0 for "not filtered", and red, green, blue
 * and alpha of its pixels follow.
 */
export function encodeCropPng(lines: Uint8Array, { width, height }: Size): Buffer {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 6], 8); // bits of each of red, green, blue and alpha
  const packed = deflateSync(lines, { level: 1, chunkSize: 1024 * 1024 });
  const chunks = [pngChunk('IHDR', header), pngChunk('IDAT', packed), pngChunk('IEND', Buffer.alloc(0))];
  return Buffer.concat([signature, ...chunks.flat()]);
}
