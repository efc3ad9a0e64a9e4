import { sellerFiles } from '../files/seller-files.ts';
import { withoutCredentials } from './credentials.ts';
import { deadlineIn, pauseBeforeRetry, remainingDeadlineMs, throwIfCancelled } from './deadline.ts';
import { downloadTimeout, redirectStatuses, requestPinnedHttpAsset } from './pinned-request.ts';
import { PublicHttpPolicyError } from './policy-error.ts';
import { defaultLookup, type Lookup, resolverWithin } from './resolve-public-url.ts';

export interface DownloadToFileOptions {
  maxBytes?: number;
  /** One deadline for the whole call, all attempts included. */
  timeoutMs?: number;
  maxRedirects?: number;
  /** Refuses http, also after a redirect. */
  httpsOnly?: boolean;
  signal?: AbortSignal;
  lookup?: Lookup;
  headers?: Record<string, string>;
}

interface DownloadedFile {
  /** The first 512 bytes of the file, or all of a shorter one. */
  bytes: Buffer;
  /** Empty when the reply names none. */
  contentType: string;
}

const attempts = 3;

/** Failures of the connection, after which the same request may well succeed. */
const transientCodes = [
  'ECONNRESET',
  'ETIMEDOUT',
  'EPIPE',
  'ECONNABORTED',
  'ECONNREFUSED',
  'ENETRESET',
  'EHOSTUNREACH',
  'ENETUNREACH',
];

/**
 * Downloads a file of the public internet into a new file; whatever exists at the path stays untouched. A file that was
 * begun stays there, also after a failure.
 */
export async function downloadPublicHttpAssetToFile(
  address: string,
  outputPath: string,
  options: DownloadToFileOptions = {},
): Promise<DownloadedFile> {
  const { signal, lookup = defaultLookup } = options;
  throwIfCancelled(signal);
  const deadline = deadlineIn(Math.max(1, options.timeoutMs ?? 180_000));
  for (let attempt = 1; ; attempt++) {
    try {
      const resolver = attempt === 1 ? lookup : ipv4First(lookup);
      return await downloadOnce(address, outputPath, deadline, { ...options, lookup: resolver });
    } catch (error) {
      throwIfCancelled(signal);
      if (attempt === attempts || !isTransient(error) || (await somethingExistsAt(outputPath))) throw error;
    }
    await pauseBeforeRetry(attempt, deadline, signal);
  }
}

async function downloadOnce(
  address: string,
  outputPath: string,
  deadline: number,
  { maxBytes = 512 * 1024 * 1024, maxRedirects = 5, httpsOnly, signal, lookup, ...options }: DownloadToFileOptions,
): Promise<DownloadedFile> {
  const resolve = resolverWithin(deadline, { httpsOnly, lookup, signal });

  let headers = options.headers ?? {};
  let target = await resolve(address);
  for (let redirects = 0; ; redirects++) {
    const timeoutMs = remainingDeadlineMs(deadline);
    if (timeoutMs === 0) throw downloadTimeout();
    const request = { maxBytes: Math.max(1, maxBytes), timeoutMs, outputPath, signal, headers };
    const { status, location, contentType, bytes } = await requestPinnedHttpAsset(target, request);
    if (!redirectStatuses.includes(status)) return { bytes, contentType };
    if (redirects >= maxRedirects || !location) throw new PublicHttpPolicyError('资源下载重定向次数过多或地址缺失');
    const next = await resolve(location, target.url);
    if (next.url.origin !== target.url.origin) headers = withoutCredentials(headers);
    target = next;
  }
}

const ipv4First =
  (lookup: Lookup): Lookup =>
  async (name) => {
    const found = await lookup(name);
    return [...found.filter(({ family }) => family === 4), ...found.filter(({ family }) => family !== 4)];
  };

const isTransient = (error: unknown) => transientCodes.includes((error as { code?: string }).code ?? '');

async function somethingExistsAt(file: string): Promise<boolean> {
  try {
    await sellerFiles.lstat(file);
    return true;
  } catch (error) {
    if ((error as { code?: string }).code === 'ENOENT') return false;
    throw error;
  }
}
