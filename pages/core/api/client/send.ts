import type { Fields } from '../../base/read-first.ts';
import type { Network } from '../transport/network.ts';
import { type ApiRequest, type ApiRequestOptions, apiRequestJson } from '../transport/request-json.ts';

export interface CallOptions extends ApiRequestOptions, Pick<ApiRequest, 'signal' | 'headers' | 'cache'> {
  /** In place of the client's own token; '' for none. */
  accessToken?: string;
}

/** The reply as the service sent it, with its envelope. */
export const whole = { unwrap: false } as const;

/** Never answered from a cache. */
export const uncached = { cache: 'no-store' } as const;

export const limitedTo = (seconds: number) => ({ timeoutMs: seconds * 1000 });

export interface ServiceAccess {
  baseUrl: string;
  /** Empty without sign-in. */
  accessToken: string;
  /** Absent: the host's proxy and the page's own client. */
  network?: Network | undefined;
}

export type Body = Fields;

type Write = (path: string, body?: unknown, options?: CallOptions) => Promise<unknown>;

/** Sends the client's requests to a path of the service; each gives the reply's data unless told otherwise. */
export interface Send extends ServiceAccess {
  address(path: string): string;
  request(method: string, path: string, body?: unknown, options?: CallOptions): Promise<unknown>;
  get(path: string, options?: CallOptions): Promise<unknown>;
  post: Write;
  put: Write;
  patch: Write;
  delete: Write;
}

export function createSend(access: ServiceAccess): Send {
  const baseUrl = access.baseUrl.replace(/\/+$/, '');
  const address = (path: string) => `${baseUrl}/${path.replace(/^\/+/, '')}`;
  const request: Send['request'] = (method, path, body, options = {}) => {
    const { signal, headers, cache, accessToken = access.accessToken, ...rest } = options;
    const description = { method, signal, headers, cache, body: body === undefined ? undefined : JSON.stringify(body) };
    return apiRequestJson(address(path), description, accessToken, rest, access.network);
  };
  const write =
    (method: string): Write =>
    (path, body, options) =>
      request(method, path, body, options);
  return {
    ...access,
    baseUrl,
    address,
    request,
    get: (path, options) => request('GET', path, undefined, options),
    post: write('POST'),
    put: write('PUT'),
    patch: write('PATCH'),
    delete: write('DELETE'),
  };
}
