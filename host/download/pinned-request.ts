import { once } from 'node:events';
import { open } from 'node:fs/promises';
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import type { LookupFunction } from 'node:net';
import { inDriveTurn } from '../files/drive-turns.ts';
import { onCancelled, throwIfCancelled } from './deadline.ts';
import { imageTooLarge, PublicHttpPolicyError, wholeMegabytes } from './policy-error.ts';
import type { ResolvedAddress } from './resolve-public-url.ts';

interface PinnedRequestOptions {
  maxBytes: number;
  timeoutMs: number;
  /** Gives up once nothing has come for so long. */
  stallMs?: number | undefined;
  /** A path where nothing exists yet; the body is written there instead of into memory. */
  outputPath?: string;
  headers?: Record<string, string> | undefined;
  signal?: AbortSignal | undefined;
}

export interface AssetReply {
  status: number;
  statusText: string;
  location: string;
  contentType: string;
  /** The body; its first bytes when it went into a file; empty for a redirect. */
  bytes: Buffer;
}

export const redirectStatuses: readonly number[] = [301, 302, 303, 307, 308];

export const assetRequestHeaders = {
  Accept: 'image/*,video/*,application/octet-stream',
  'User-Agent': 'Pelorin/2',
};

export const downloadTimeout = () => new PublicHttpPolicyError('资源下载超时，请稍后重试', 'download_timeout');

const bytesForTypeSniffing = 512;

/**
 * One GET to the validated address and nowhere else, without redirects or retries. What was written stays, also after a
 * failure: the caller chose the path and removes what it doesn't want.
 */
export async function requestPinnedHttpAsset(
  { url, ip, family }: ResolvedAddress,
  options: PinnedRequestOptions,
): Promise<AssetReply> {
  throwIfCancelled(options.signal);
  const lookup: LookupFunction = (_name, { all }, answer) =>
    all ? answer(null, [{ address: ip, family }]) : answer(null, ip, family);
  const request = (url.protocol === 'https:' ? https : http).get(url, {
    agent: false,
    family,
    lookup,
    timeout: options.stallMs,
    headers: { ...assetRequestHeaders, ...options.headers, Host: url.host },
  });
  request.on('error', () => {}); // a broken connection may report itself once more after the reply has been dealt with
  // The request lets go of a connection that is to speak another protocol. Were that to break unheard, the program would end.
  request.on('upgrade', (_response, connection) => connection.on('error', () => {}).destroy());

  let reasonToStop: Error | undefined;
  const stop = (reason: Error) => {
    reasonToStop ??= reason;
    request.destroy(reason);
  };
  const timer = setTimeout(() => stop(downloadTimeout()), options.timeoutMs);
  request.on('timeout', () => stop(downloadTimeout()));
  const release = onCancelled(options.signal, stop);
  try {
    // A server that wants another protocol makes no ordinary response, and its status is all that matters then.
    const [response]: IncomingMessage[] = await Promise.race([once(request, 'response'), once(request, 'upgrade')]);
    const reply = await readReply(response as IncomingMessage, options);
    // A body of unannounced length ends without an error when the connection is cut.
    if (reasonToStop) throw reasonToStop;
    return reply;
  } catch (error) {
    throw reasonToStop ?? error;
  } finally {
    clearTimeout(timer);
    release();
    request.destroy();
  }
}

async function readReply(response: IncomingMessage, { maxBytes, outputPath }: PinnedRequestOptions) {
  response.on('error', () => {});
  const { statusCode: status = 0, statusMessage: statusText = '', headers } = response;
  const head = { status, statusText, location: headers.location ?? '', contentType: headers['content-type'] ?? '' };
  if (redirectStatuses.includes(status)) return { ...head, bytes: Buffer.alloc(0) };
  const announced = announcedLength(headers['content-length']);
  if (announced > maxBytes) throw imageTooLarge(maxBytes);
  if (!outputPath) return { ...head, bytes: await readIntoMemory(response, maxBytes, announced) };
  if (status < 200 || status > 299) {
    throw Object.assign(new Error(`资源下载失败 HTTP ${status}`), { code: `HTTP_${status}` });
  }
  return { ...head, bytes: await writeIntoNewFile(response, outputPath, maxBytes) };
}

/** 0 when the reply doesn't tell. */
export const announcedLength = (header: string | null | undefined): number =>
  /^\d+$/.test(header ?? '') ? Number(header) : 0;

/** Filled as it arrives: joining the pieces of a large body at its end would hold up everything else. */
export async function readIntoMemory(
  body: AsyncIterable<Uint8Array> | Iterable<Uint8Array>,
  maxBytes: number,
  announced: number,
): Promise<Buffer> {
  let bytes = Buffer.allocUnsafeSlow(announced);
  let size = 0;
  for await (const chunk of body) {
    const end = size + chunk.length;
    if (end > maxBytes) throw imageTooLarge(maxBytes);
    if (end > bytes.length) bytes = Buffer.concat([bytes], Math.max(end, bytes.length * 2));
    bytes.set(chunk, size);
    size = end;
  }
  return size === bytes.length ? bytes : Buffer.from(bytes.subarray(0, size));
}

/** Answers the first bytes. The file is closed when this settles. */
async function writeIntoNewFile(body: AsyncIterable<Buffer>, outputPath: string, maxBytes: number): Promise<Buffer> {
  const file = await inDriveTurn('work', outputPath, () => open(outputPath, 'wx'));
  let first = Buffer.alloc(0);
  let size = 0;
  try {
    for await (const chunk of body) {
      size += chunk.length;
      if (size > maxBytes) {
        throw new PublicHttpPolicyError(`资源文件超过 ${wholeMegabytes(maxBytes)} MB，无法保存`, 'asset_too_large');
      }
      if (first.length < bytesForTypeSniffing) first = Buffer.concat([first, chunk]).subarray(0, bytesForTypeSniffing);
      await inDriveTurn('work', outputPath, () => file.appendFile(chunk));
    }
  } finally {
    await inDriveTurn('close', outputPath, () => file.close());
  }
  return first;
}
