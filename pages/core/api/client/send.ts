import { refuseFullDisk } from '../../base/full-disk.ts';
import type { Fields } from '../../base/read-first.ts';
import type { Network } from '../transport/network.ts';
import { type ApiRequest, type ApiRequestOptions, apiRequestJson } from '../transport/request-json.ts';

export interface CallOptions extends ApiRequestOptions, Pick<ApiRequest, 'signal' | 'headers' | 'cache'> {
  /** In place of the client's own token; '' for none. */
  accessToken?: string;
  /** Gets a copy of exactly what is sent, and is waited for. When it fails, nothing leaves. */
  onBody?: OnBody | undefined;
}

export type OnBody = (body: Fields) => unknown;

/** The reply as the service sent it, with its envelope. */
export const whole = { unwrap: false } as const;

/** A reply that says no fails the call, also when it came with the status of a success. Never for tasks. */
export const refusable = { mayRefuse: true } as const;

/** Never answered from a cache. */
export const uncached = { cache: 'no-store' } as const;

export const limitedTo = (seconds: number) => ({ timeoutMs: seconds * 1000 });

/** A record that goes out as JSON. */
export type Body = object;

type Write = (path: string, body?: Body, options?: CallOptions) => Promise<unknown>;

/** Sends the client's requests to a path of the service; each gives the reply's data unless told otherwise. */
export interface Send {
  baseUrl: string;
  /** Empty without sign-in. */
  accessToken: string;
  network: () => Network;
  address(path: string): string;
  request(method: string, path: string, body?: Body, options?: CallOptions): Promise<unknown>;
  get(path: string, options?: CallOptions): Promise<unknown>;
  post: Write;
  put: Write;
  patch: Write;
  delete: Write;
}

export function createSend({
  accessToken,
  network,
  ...access
}: Pick<Send, 'baseUrl' | 'accessToken' | 'network'>): Send {
  const baseUrl = access.baseUrl.replace(/\/+$/, '');
  const address = (path: string) => `${baseUrl}/${path.replace(/^\/+/, '')}`;
  const request: Send['request'] = async (method, path, body, options = {}) => {
    const { signal, headers, cache, accessToken: token = accessToken, onBody, ...rest } = options;
    const text = body && JSON.stringify(body);
    if (text && onBody) {
      await refuseFullDisk(network().bridge);
      await onBody(JSON.parse(text));
    }
    const description = { method, signal, headers, cache, body: text };
    return apiRequestJson(address(path), description, token, rest, network());
  };
  const write =
    (method: string): Write =>
    (path, body, options) =>
      request(method, path, body, options);
  return {
    baseUrl,
    accessToken,
    network,
    address,
    request,
    get: (path, options) => request('GET', path, undefined, options),
    post: write('POST'),
    put: write('PUT'),
    patch: write('PATCH'),
    delete: write('DELETE'),
  };
}
