import { withoutCredentials } from './credentials.ts';
import {
  deadlineIn,
  pauseBeforeRetry,
  remainingDeadlineMs,
  throwIfCancelled,
  withinDownloadDeadline,
} from './deadline.ts';
import {
  type AssetReply,
  announcedLength,
  assetRequestHeaders,
  readIntoMemory,
  redirectStatuses,
  requestPinnedHttpAsset,
} from './pinned-request.ts';
import { imageTooLarge, PublicHttpPolicyError } from './policy-error.ts';
import { type Lookup, type ResolvedAddress, resolverWithin } from './resolve-public-url.ts';

/** Performs one GET without following redirects. */
type AssetFetcher = (
  address: string,
  init: { headers: Record<string, string>; redirect: 'manual'; signal: AbortSignal },
) => Promise<Response>;

export interface FetchAssetOptions {
  attempts?: number;
  /** Redirects followed in one attempt. */
  maxRedirects?: number;
  maxBytes?: number;
  /** One deadline for the whole call, all attempts included. */
  timeoutMs?: number;
  /** Over a slow line a file may take long. One of which nothing has come for so long is given up. */
  stallMs?: number;
  /** Refuses http, also after a redirect. */
  httpsOnly?: boolean;
  signal?: AbortSignal;
  lookup?: Lookup;
  headers?: Record<string, string>;
  /** Another transport. The addresses are checked all the same; the connection is the transport's. */
  fetcher?: AssetFetcher;
}

interface PublicAsset {
  bytes: Buffer;
  /** Empty when the reply names none. */
  contentType: string;
  status: number;
  statusText: string;
}

/** Downloads a file of the public internet into memory. */
export async function fetchPublicHttpAsset(address: string, options: FetchAssetOptions = {}): Promise<PublicAsset> {
  const { signal } = options;
  throwIfCancelled(signal);
  const attempts = Math.max(1, options.attempts ?? 3);
  const deadline = deadlineIn(Math.max(1, options.timeoutMs ?? 30_000));
  for (let attempt = 1; ; attempt++) {
    try {
      return await fetchOnce(address, deadline, options);
    } catch (error) {
      throwIfCancelled(signal);
      if (error instanceof PublicHttpPolicyError || attempt >= attempts) throw error;
    }
    await pauseBeforeRetry(attempt, deadline, signal);
  }
}

async function fetchOnce(address: string, deadline: number, options: FetchAssetOptions): Promise<PublicAsset> {
  const { signal, lookup, httpsOnly, fetcher, stallMs } = options;
  const maxRedirects = Math.max(0, options.maxRedirects ?? 5);
  const maxBytes = Math.max(1, options.maxBytes ?? 100 * 1024 * 1024);
  const resolve = (place: string, base?: URL) =>
    resolverWithin(Math.min(deadline, deadlineIn(stallMs ?? Infinity)), { httpsOnly, lookup, signal })(place, base);

  let headers = options.headers ?? {};
  let target = await resolve(address);
  for (let redirects = 0; ; redirects++) {
    const reply = await withinDownloadDeadline(deadline, signal, (stop) => {
      const request = { maxBytes, timeoutMs: remainingDeadlineMs(deadline), stallMs, headers, signal: stop };
      return fetcher ? readFetchResponse(fetcher, target, request) : requestPinnedHttpAsset(target, request);
    });
    const { status, statusText, contentType, bytes } = reply;
    if (status >= 200 && status <= 299) return { bytes, contentType, status, statusText };
    const isRedirect = redirectStatuses.includes(status);
    if (isRedirect && redirects >= maxRedirects) throw new PublicHttpPolicyError('图片下载重定向次数过多');
    if (!isRedirect || !reply.location) {
      throw Object.assign(new Error(`download failed ${status}`), { status, statusText });
    }
    const next = await resolve(reply.location, target.url);
    if (next.url.origin !== target.url.origin) headers = withoutCredentials(headers);
    target = next;
  }
}

async function readFetchResponse(
  fetcher: AssetFetcher,
  { url }: ResolvedAddress,
  { maxBytes, headers, signal }: { maxBytes: number; headers: Record<string, string>; signal: AbortSignal },
): Promise<AssetReply> {
  const response = await fetcher(url.href, {
    headers: { ...assetRequestHeaders, ...headers },
    redirect: 'manual',
    signal,
  });
  const { status, statusText } = response;
  const location = response.headers.get('location') ?? '';
  const contentType = response.headers.get('content-type') ?? '';
  const isRedirect = redirectStatuses.includes(status);
  const announced = announcedLength(response.headers.get('content-length'));
  const isTooLarge = !isRedirect && announced > maxBytes;
  if (isRedirect || isTooLarge) await response.body?.cancel();
  if (isTooLarge) throw imageTooLarge(maxBytes);
  const bytes = isRedirect ? Buffer.alloc(0) : await readIntoMemory(response.body ?? [], maxBytes, announced);
  return { status, statusText, location, contentType, bytes };
}
