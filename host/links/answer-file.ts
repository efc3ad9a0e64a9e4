import path from 'node:path';
import { mimeTypeFromExtension } from '../assets/asset-types.ts';
import { openPieces } from '../files/file-pieces.ts';
import { sellerFiles } from '../files/seller-files.ts';

/** The file as an HTTP reply: whole, or the range that was asked for, without which no player can seek in a video. */
export async function answerFile(file: string, range: string | null): Promise<Response> {
  const entry = await sellerFiles.stat(file);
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
  // Once it is open: a file that can't be read is a failure and not a broken reply.
  const body = end < start ? null : await openPieces(file, start, end);
  return new Response(body, { status: part ? 206 : 200, headers });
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
