import { race } from '../../base/race.ts';
import { ApiRequestError, transportError } from '../../base/request-errors.ts';
import { apiErrorMessage } from '../error-texts/cloud-failure.ts';
import { askHost, hasName, type Network, pageNetwork, textOfReply } from './network.ts';
import { notifyQuotaChangedBy } from './quota-event.ts';
import { isRefusal, isSuccessStatus, parseJsonReply, refusal, unwrapApiEnvelope } from './reply-envelope.ts';

const readRequestTimeoutMs = 30_000;
/** A connection may hang in silence for ever, behind a VPN program, say. Some generations are answered only when done. */
const writeRequestTimeoutMs = 1_200_000;

export interface ApiRequest {
  method?: string;
  headers?: Record<string, string>;
  /** JSON text. */
  body?: string;
  /** The caller's cancellation. */
  signal?: AbortSignal;
  /** Only the page's own client knows a cache; the host's proxy has none. */
  cache?: RequestCache;
}

export interface ApiRequestOptions {
  /** Absent: 30 s for reads, 20 minutes for writes. 0: none. */
  timeoutMs?: number;
  /** False: the parsed reply as it is, with its envelope. */
  unwrap?: boolean;
  /** A reply that says no fails the call, whatever its HTTP status. */
  mayRefuse?: boolean;
  /** The customer's sentence for an HTTP failure. */
  errorMessage?: (status: number, payload: unknown) => string;
}

/**
 * One JSON call to the service. Every failure is an `ApiRequestError` with the customer's sentence. A write leaves once:
 * only a read is repeated over the page's own client when the host has no connection.
 */
export async function apiRequestJson(
  address: string,
  request: ApiRequest,
  accessToken = '',
  options: ApiRequestOptions = {},
  network: Network = pageNetwork(),
): Promise<unknown> {
  const { method = 'GET', signal } = request;
  const isRead = /^(?:get|head|options)$/i.test(method);
  const timeoutMs = options.timeoutMs ?? (isRead ? readRequestTimeoutMs : writeRequestTimeoutMs);

  const answer = (status: number, isSuccess: boolean, reply: unknown) => {
    notifyQuotaChangedBy(method, reply, status);
    if (!isSuccess) {
      throw new ApiRequestError(status, reply, (options.errorMessage ?? apiErrorMessage)(status, reply));
    }
    if (options.mayRefuse && isRefusal(reply)) throw refusal(reply);
    return options.unwrap === false ? reply : unwrapApiEnvelope(reply);
  };

  const exchange = async (ended: AbortSignal) => {
    const headers = jsonHeaders(request.headers, accessToken);
    const apiRequest = network.bridge?.apiRequest;
    if (apiRequest) {
      const url = addressForHost(address);
      const reply = await askHost(apiRequest, { url, method, headers, body: request.body, timeoutMs });
      ended.throwIfAborted();
      if (reply) {
        if (!reply.ok && reply.statusText === 'request-timeout') throw transportError('request_timeout');
        const parsed = parseJsonReply(reply.body, reply.status);
        if (reply.ok || reply.status !== 0) return answer(reply.status, reply.ok, parsed);
      }
      if (!isRead) throw transportError('network_error', { neverLeft: reply?.neverLeft });
    }
    const reply = await network.fetch(address, { ...request, method, headers, signal: ended });
    const text = await textOfReply(reply);
    return answer(reply.status, isSuccessStatus(reply.status), parseJsonReply(text, reply.status));
  };

  const limits = {
    signal,
    timeoutMs,
    aborted: () => transportError('request_aborted'),
    timedOut: () => transportError('request_timeout'),
  };
  return race(limits, exchange).catch((error: unknown) => {
    throw asRequestError(error);
  });
}

/** Names in lower case, as the host expects them. */
function jsonHeaders(given: Record<string, string> | undefined, accessToken: string): Record<string, string> {
  const headers = new Headers(given);
  headers.set('Content-Type', 'application/json');
  if (accessToken) headers.set('Authorization', `Bearer ${accessToken}`);
  return Object.fromEntries(headers);
}

/** Pages served for development reach the service through their own server. */
function addressForHost(address: string): string {
  const page = typeof location === 'undefined' ? '' : location.href;
  return address.startsWith('/dev-api/') && /^https?:/.test(page) ? new URL(address, page).href : address;
}

function asRequestError(error: unknown): ApiRequestError {
  if (error instanceof ApiRequestError) return error;
  if (hasName(error, 'AbortError')) return transportError('request_aborted', { cause: error });
  if (hasName(error, 'TimeoutError')) return transportError('request_timeout', { cause: error });
  return transportError('network_error', { cause: error });
}
