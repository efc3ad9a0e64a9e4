import type { BridgeApiReply } from '../../bridge/cloud.ts';
import { bytesOf } from '../bridge/read-arguments.ts';
import { isWebAddress } from '../download/public-address.ts';
import type { Platform } from '../platform/platform.ts';
import { maskedError } from '../text/error-text.ts';
import { maskText } from '../text/mask-text.ts';
import { summarizeRequestBody } from './body-summary.ts';
import { connectionError, hasNeverLeft } from './connection-error.ts';
import { appendApiDebug } from './debug-log.ts';
import type { HttpFetch } from './http-client.ts';
import { addressForLog, shouldDebugApi } from './logged-address.ts';
import { isPaidRequest } from './paid-requests.ts';
import { ReplyTooLargeError, replyText } from './reply-text.ts';

const GENERATION_REQUEST_TIMEOUT_MS = 1_200_000;
const slowPaths = ['/client/generation/', '/client/digital-human/tasks', '/client/digital-human/tts/tasks'];
const longestTimer = 2 ** 31 - 1;

/**
 * Performs one cloud request for a page. Every outcome is a reply; only the page knows what a failure means. A file on its
 * way is given up once `isWanted` says no.
 */
export async function performApiRequest(
  request: Record<string, unknown>,
  platform: Pick<Platform, 'folder' | 'flushPageStorage'>,
  fetch: HttpFetch,
  isWanted = () => true,
): Promise<BridgeApiReply> {
  const { url } = request;
  const method = typeof request.method === 'string' && request.method ? request.method : 'GET';
  const address = typeof url === 'string' && URL.canParse(url) ? new URL(url) : undefined;
  if (address && !isWebAddress(address)) return failure(0, 'invalid-url', 'invalid_request_url');

  const time = new Date().toISOString();
  const limit = timeLimit(request.timeoutMs, address);
  const timeUp = new AbortController();
  const timer = limit > 0 ? setTimeout(() => timeUp.abort(), Math.min(limit, longestTimer)) : undefined;
  try {
    if (!address) throw new TypeError('Invalid URL');
    // The record that prevents a second charge must be on the disk before the request leaves.
    if (isPaidRequest(method, address)) await platform.flushPageStorage();
    const init = {
      method,
      headers: request.headers as Record<string, string>,
      body: bodyToSend(request),
      signal: timeUp.signal,
    };
    // What moves arrives, however long a large file takes. Only a line that stands still is given up.
    const goOn = () => (isWanted() ? timer?.refresh() : timeUp.abort());
    const response = await fetch(address.href, init, request.binary === true ? goOn : undefined);
    const { ok, status, statusText } = response;
    const body = await replyText(response);
    if (shouldDebugApi(address, status)) {
      const { host, pathname: path } = address;
      const sent = summarizeRequestBody(request.body, request.binary === true);
      const line = { time, method, host, path, body: sent, ok, status, statusText, response: maskText(body) };
      await appendApiDebug(platform, line);
    }
    return { ok, status, statusText, body };
  } catch (error) {
    const [status, statusText, detail] = outcomeOf(error, timeUp.signal);
    const response = status === 0 ? maskedError(connectionError(error), detail) : detail;
    await appendApiDebug(platform, { method, path: addressForLog(url), ok: false, status, statusText, response });
    return { ...failure(status, statusText, detail), ...(hasNeverLeft(error) && { neverLeft: true }) };
  } finally {
    clearTimeout(timer);
  }
}

function outcomeOf(error: unknown, timeUp: AbortSignal): [status: number, statusText: string, detail: string] {
  if (timeUp.aborted) return [408, 'request-timeout', 'request_timeout_1200s'];
  // The service has answered, so the page must neither take the request for lost on its way nor ask once more by itself.
  if (error instanceof ReplyTooLargeError) return [502, 'reply-too-large', 'reply_too_large'];
  return [0, 'network-error', 'network_error'];
}

const failure = (status: number, statusText: string, detail: string): BridgeApiReply => ({
  ok: false,
  status,
  statusText,
  body: JSON.stringify({ detail }),
});

function timeLimit(given: unknown, address: URL | undefined): number {
  if (typeof given === 'number') return given;
  return slowPaths.some((path) => address?.pathname.includes(path)) ? GENERATION_REQUEST_TIMEOUT_MS : 0;
}

function bodyToSend({ body, binary }: Record<string, unknown>): string | Uint8Array | undefined {
  if (binary === true) return bytesOf(body);
  return typeof body === 'string' && body ? body : undefined;
}
