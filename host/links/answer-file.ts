import { once } from 'node:events';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import { Readable } from 'node:stream';
import { mimeTypeFromExtension } from '../assets/asset-types.ts';

/** The file as an HTTP reply: whole, or the range that was asked for, without which no player can seek in a video. */
export async function answerFile(file: string, range: string | null): Promise<Response> {
  const entry = await stat(file);
  if (!entry.isFile()) throw new Error(`${file} is no file`);
  const contentType = mimeTypeFromExtension(path.extname(file).slice(1));
  const headers = new Headers({ 'content-type': contentType, 'accept-ranges': 'bytes' });
  const part = readRange(range, entry.size);
  if (part === 'unsatisfiable') {
    headers.set('content-range', `bytes */${entry.size}`);
    return new Response(null, { status: 416, headers });
  }
  const { start, end } = part ?? { start: 0, end: entry.size - 1 };
  headers.set('content-length', String(end - start + 1));
  if (part) headers.set('content-range', `bytes ${start}-${end}/${entry.size}`);
  return new Response(await openStream(file, start, end), { status: part ? 206 : 200, headers });
}

/** Resolves once the file is open, so that one that can't be read is a failure and not a broken reply. */
async function openStream(file: string, start: number, end: number): Promise<ReadableStream | null> {
  if (end < start) return null;
  const stream = createReadStream(file, { start, end });
  await once(stream, 'open');
  return Readable.toWeb(stream) as ReadableStream;
}

/** One range of bytes, both ends included; nothing for a header that asks for the whole file or can't be read. */
function readRange(header: string | null, size: number): { start: number; end: number } | 'unsatisfiable' | undefined {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!from && !to) return undefined;
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  if (from && to && Number(to) < start) return undefined;
  return start < size ? { start, end } : 'unsatisfiable';
}
