/*
 * Fetches one public asset through the `download` function it is given and turns a failure into a
 * reply instead of letting it throw. Page values arrive unchecked, so the address is tested first
 * and unusable limits are dropped. A successful download is logged only if its path or status
 * calls for it, a thrown error each time.
 */
import type { BinaryDownloadReply } from '../../bridge/cloud.ts';
import type { fetchPublicHttpAsset } from '../download/fetch-public-asset.ts';
import { isWebAddress } from '../download/public-address.ts';
import type { Platform } from '../platform/platform.ts';
import { maskedError } from '../text/error-text.ts';
import { appendApiDebug } from './debug-log.ts';
import { addressForLog, shouldDebugApi } from './logged-address.ts';

const unknownType = 'application/octet-stream';

/** Downloads a public media file for a page. Every outcome is a reply. */
export async function downloadBinary(
  { url, headers, timeoutMs, stallMs, maxBytes }: Record<string, unknown>,
  platform: Pick<Platform, 'folder'>,
  download: typeof fetchPublicHttpAsset,
): Promise<BinaryDownloadReply> {
  const address = typeof url === 'string' && URL.canParse(url) ? new URL(url) : undefined;
  // This refusal leaves no log line. An address that can't be parsed throws below instead, so that
  // the catch records it.
  if (address && !isWebAddress(address)) return failure('invalid-url');
  try {
    if (!address) throw new TypeError('Invalid URL');
    // A bad value leaves no key at all: for 0, NaN or the text "50", spreading `false` adds
    // nothing, and `download` sees that limit as not given.
    const limits = {
      ...(isLimit(timeoutMs) && { timeoutMs }),
      ...(isLimit(stallMs) && { stallMs }),
      ...(isLimit(maxBytes) && { maxBytes }),
    };
    const asset = await download(address.href, { headers: headers as Record<string, string>, ...limits });
    const { status, statusText, bytes } = asset;
    if (shouldDebugApi(address, status)) {
      const { host, pathname: path } = address;
      // The log gets the size, not the content: 2048 bytes become `binary:2048`.
      const response = `binary:${bytes.length}`;
      await appendApiDebug(platform, { method: 'GET', host, path, ok: true, status, statusText, response });
    }
    return { ok: true, status, statusText, contentType: asset.contentType || unknownType, bytes };
  } catch (error) {
    const statusText = 'download-error';
    const response = maskedError(error, 'download_error');
    await appendApiDebug(platform, {
      method: 'GET',
      path: addressForLog(url),
      ok: false,
      status: 0,
      statusText,
      response,
    });
    return failure(statusText);
  }
}

const isLimit = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0;

const failure = (statusText: string): BinaryDownloadReply => ({
  ok: false,
  status: 0,
  statusText,
  contentType: unknownType,
  bytes: new Uint8Array(),
});
