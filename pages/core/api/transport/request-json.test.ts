/*
 * Fixes how apiRequestJson sends a call and how it ends, with a mocked host and a mocked page
 * fetch in place of real connections. The main rule is when the page may step in: only for a read,
 * and only when the host had no connection. Every other ending must come out as one error of a
 * known shape, without a second try. Most cases build their pair of roads with setUp and read
 * failures through failureOf.
 */
import { describe, expect, it, vi } from 'vitest';
import type { BridgeApiReply, BridgeApiRequest } from '../../../../bridge/cloud.ts';
import type { ApiRequestError } from '../../base/request-errors.ts';
import type { Network } from './network.ts';
import { type ApiRequest, type ApiRequestOptions, apiRequestJson } from './request-json.ts';

/**
 * Text goes in unchanged, so a case can supply a body that is not JSON; anything else is
 * serialised.
 */
const reply = (status: number, body: unknown): BridgeApiReply => ({
  ok: status >= 200 && status < 300,
  status,
  statusText: '',
  body: typeof body === 'string' ? body : JSON.stringify(body),
});

/**
 * Status 0 with a readable body stands for a lost connection. Status 0 with an empty body is a
 * different case below and ends as invalid JSON.
 */
const noConnection = { ok: false, status: 0, statusText: 'network-error', body: '{"detail":"network_error"}' };
const address = 'https://service.example/client/templates';

/**
 * Without a host function `apiRequest` stays undefined, which is how a page without a host looks
 * to the code.
 */
function setUp(host?: (request: BridgeApiRequest) => Promise<BridgeApiReply>) {
  const apiRequest = host && vi.fn(host);
  // A new Response for every call, because a body can be read only once.
  const fetch = vi.fn(async (_address: unknown, _request?: RequestInit) => Response.json({ data: 'from the page' }));
  const network = { bridge: { apiRequest }, fetch } as Network;
  const send = (request: ApiRequest = {}, options?: ApiRequestOptions, url = address) =>
    apiRequestJson(url, request, 'token', options, network);
  return { apiRequest, fetch, send };
}

/**
 * Turns a rejection into a plain object for comparison. A call that succeeds gives undefined, so
 * it cannot pass for the expected failure.
 */
const failureOf = (call: Promise<unknown>) =>
  call.then(
    () => undefined,
    ({ name, status, payload, message }: ApiRequestError) => ({ name, status, payload, message }),
  );

const connectionFailure = {
  name: 'ApiRequestError',
  status: 0,
  payload: { code: 'network_error' },
  message: '服务器连接失败，请稍后重试',
};

it('goes through the host with token, lower-case header names and the limit of its kind', async () => {
  const { apiRequest, fetch, send } = setUp(async () => reply(200, { code: 0, data: [1] }));
  expect(await send({ headers: { 'X-Contract': '2', 'content-type': 'text/plain' } })).toEqual([1]);
  await send({ method: 'POST', body: '{}' });
  // A read gets 30 seconds, a POST 20 minutes.
  expect(apiRequest?.mock.calls.map(([request]) => [request.method, request.timeoutMs])).toEqual([
    ['GET', 30_000],
    ['POST', 1_200_000],
  ]);
  // The caller's 'text/plain' gives way to JSON, while its own header is kept under a lower-case
  // name.
  expect(apiRequest?.mock.calls[0]?.[0]).toMatchObject({
    url: address,
    headers: { 'x-contract': '2', 'content-type': 'application/json', authorization: 'Bearer token' },
  });
  expect(fetch).not.toHaveBeenCalled();
});

describe('without a connection through the host', () => {
  // Functions rather than promises, so that each rejection arises only when the host is called.
  const failures: [string, () => Promise<BridgeApiReply>][] = [
    ['a reply of status 0', async () => noConnection],
    ['a failed bridge call', async () => Promise.reject(new Error('Failed to fetch'))],
    ['a rejection without an error', async () => Promise.reject('gone')],
  ];

  it.each(failures)('(%s) a read is repeated once by the page, a write never', async (_, host) => {
    const { apiRequest, fetch, send } = setUp(host);
    expect(await send()).toBe('from the page');
    expect(fetch).toHaveBeenCalledTimes(1);
    expect(await failureOf(send({ method: 'POST', body: '{}' }))).toEqual(connectionFailure);
    // Still the one fetch from the read before. Repeating a write could carry it out twice, since
    // a lost reply does not prove that the request never arrived.
    expect(fetch).toHaveBeenCalledTimes(1);
    // One host call for the read and one for the write.
    expect(apiRequest).toHaveBeenCalledTimes(2);
  });
});

// These endings are answers or definite failures, so even a read is not repeated. The host's own
// refusal has a message that does not speak of the network, which sets it apart from 'Failed to
// fetch'.
it.each<[string, () => Promise<BridgeApiReply>, object]>([
  ['a body that is no JSON', async () => reply(200, ''), { status: 200, message: '服务器响应格式异常，请稍后重试' }],
  ['an error page', async () => reply(502, '<html>'), { status: 502, message: '生成服务暂时不可用，请稍后重试' }],
  ['an unreadable reply without status', async () => reply(0, ''), { status: 0, payload: { code: 'invalid_json' } }],
  ['a refusal of the host', async () => Promise.reject(new Error('UNTRUSTED_SENDER')), connectionFailure],
  [
    'the host running out of time',
    async () => ({ ...reply(408, {}), statusText: 'request-timeout' }),
    { name: 'TimeoutError', status: 0, payload: { code: 'request_timeout' }, message: '请求响应超时，请稍后重试' },
  ],
  ['an HTTP failure', async () => reply(404, { a: 1 }), { status: 404, payload: { a: 1 } }],
  ['a refusal in a successful reply', async () => reply(200, { code: 5 }), { status: 200, payload: { code: 5 } }],
])('%s ends the call without a second try', async (_, host, failure) => {
  const { fetch, send } = setUp(host);
  expect(await failureOf(send())).toMatchObject(failure);
  expect(fetch).not.toHaveBeenCalled();
});

it('ends at once for a caller who cancels, and drops the late reply', async () => {
  // Replaced by the promise's resolve function once the host is called, so the case decides when
  // the reply arrives.
  let answer = (_: BridgeApiReply) => {};
  const { fetch, send } = setUp(() => new Promise((resolve) => (answer = resolve)));
  const caller = new AbortController();
  const call = failureOf(send({ signal: caller.signal }));
  caller.abort();
  expect(await call).toMatchObject({ name: 'AbortError', status: 0, message: '请求已取消' });
  // The late reply is one that would normally make the page repeat a read. Waiting for a timer
  // lets pending promise callbacks run first, so a stray fetch would show up in the check below.
  answer(noConnection);
  await new Promise((resolve) => setTimeout(resolve));
  expect(fetch).not.toHaveBeenCalled();
});

it('stops waiting when its own limit is over', async () => {
  // The host never answers, so only the limit of 5 milliseconds can end the call.
  const { send } = setUp(() => new Promise(() => {}));
  expect(await failureOf(send({}, { timeoutMs: 5 }))).toMatchObject({ payload: { code: 'request_timeout' } });
});

it('uses the page for everything where there is no host', async () => {
  const { fetch, send } = setUp();
  const body = '{"a":1}';
  // With `unwrap` off the whole frame comes back instead of the value in `data`.
  expect(await send({ method: 'POST', body, cache: 'no-store' }, { unwrap: false })).toEqual({ data: 'from the page' });
  expect(fetch.mock.calls[0]?.[1]).toMatchObject({ method: 'POST', body, cache: 'no-store' });
  // The failure is set for one call only. A second try would succeed and hide it, so the count of
  // two fetches, one for each send, proves there was none.
  fetch.mockRejectedValueOnce(new TypeError('odd'));
  expect(await failureOf(send({ method: 'POST' }))).toEqual(connectionFailure);
  expect(fetch).toHaveBeenCalledTimes(2);
});

it('gives up a reply that never ends', async () => {
  const { fetch, send } = setUp();
  // Each pull adds 10,000,000 bytes. Ten pieces stay below the limit of 104,857,600, and the
  // eleventh exceeds it, so the call ends although the stream does not.
  const pull = (output: ReadableStreamDefaultController) => output.enqueue(new Uint8Array(10_000_000));
  fetch.mockResolvedValue(new Response(new ReadableStream({ pull })));
  expect(await failureOf(send())).toEqual(connectionFailure);
});
