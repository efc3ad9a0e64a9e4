/*
 * Builds a client for tests whose bridge answers from a list and notes each request in order. The
 * returned array is the live one and grows with later calls.
 */
import type { BridgeApiRequest } from '../../../../bridge/cloud.ts';
import { type ApiClient, createApiClient } from './create-client.ts';

export interface RecordedRequest {
  /** Method and path with query. */
  call: string;
  body: unknown;
  headers: Record<string, string>;
  timeoutMs: number | undefined;
}

type Answer = readonly [status: number, reply: unknown];

const address = 'https://service.example';

/** A client whose requests are written down and answered in turn; the last answer stands for the rest. */
export function recordedClient(...answers: readonly Answer[]): { client: ApiClient; requests: RecordedRequest[] } {
  const requests: RecordedRequest[] = [];
  const apiRequest = async (request: BridgeApiRequest) => {
    // The count of earlier requests is the index of this answer, so it must be read before the
    // push.
    const [status, reply] = answers[requests.length] ?? answers.at(-1) ?? [200, {}];
    requests.push({
      call: `${request.method} ${request.url.slice(address.length)}`,
      body: typeof request.body === 'string' ? JSON.parse(request.body) : request.body,
      headers: request.headers ?? {},
      timeoutMs: request.timeoutMs,
    });
    return { ok: status >= 200 && status < 300, status, statusText: '', body: JSON.stringify(reply) };
  };
  // A call that goes through fetch instead of the bridge fails like a lost connection.
  const network = { bridge: { apiRequest }, fetch: () => Promise.reject(new TypeError('Failed to fetch')) };
  // The client has to trim the extra slashes, or the recorded paths would carry them.
  return { client: createApiClient({ baseUrl: `${address}//`, accessToken: 'own', network }), requests };
}
