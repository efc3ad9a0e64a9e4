import { expect, it, onTestFinished, vi } from 'vitest';
import type { BridgeApiReply, BridgeApiRequest } from '../../../../bridge/cloud.ts';
import type { Network } from '../transport/network.ts';
import { type ApiClient, createApiClient } from './create-client.ts';

const file = new File(['abc'], 'a.png', { type: 'image/png' });

function setUp(baseUrl: string, host?: (request: BridgeApiRequest) => Promise<BridgeApiReply>) {
  const fetch = vi.fn(async (_url: unknown, _request?: RequestInit) => Response.json({ data: { asset_id: 1 } }));
  const apiRequest = host && vi.fn(host);
  const client = createApiClient({
    baseUrl,
    accessToken: 'own',
    network: { fetch, bridge: { apiRequest } } as Network,
  });
  return { client, fetch, apiRequest };
}

it.each([
  ['https://service.example/v1', '/client/upload/file', 'https://service.example/v1/client/upload/file', 'Bearer own'],
  ['https://service.example', 'https://files.example/up', 'https://files.example/up', 'Bearer own'],
  ['https://service.example', 'http://service.example/up', 'http://service.example/up', undefined],
  ['http://127.0.0.1:9', 'http://127.0.0.1:9/up', 'http://127.0.0.1:9/up', 'Bearer own'],
  ['/dev-api', '/client/upload/file', '/dev-api/client/upload/file', 'Bearer own'],
  ['/dev-api', 'http://files.example/up', 'http://files.example/up', undefined],
])(
  'from %s a file goes to %s, with the sign-in only where it is safe',
  async (baseUrl, url, address, authorization) => {
    const { client, fetch } = setUp(baseUrl);
    expect(await client.uploadViaServer(url, file, 'product')).toEqual({ asset_id: 1 });
    const [sentTo, request] = fetch.mock.calls[0] ?? [];
    const form = request?.body as FormData;
    expect([sentTo, new Headers(request?.headers).get('authorization') ?? undefined]).toEqual([address, authorization]);
    expect([form.get('kind'), (form.get('file') as File).name]).toEqual(['product', 'a.png']);
  },
);

it('says what the service answered to a file', async () => {
  const { client, fetch } = setUp('https://service.example');
  fetch.mockResolvedValueOnce(new Response('too big', { status: 413 }));
  await expect(client.uploadViaServer('/up', file, 'product')).rejects.toMatchObject({
    status: 413,
    payload: { message: 'too big' },
    message: '服务端中转上传失败（HTTP 413）：too big。',
  });
  fetch.mockResolvedValueOnce(Response.json({ success: false, message: '图片无法识别', data: { url: 'https://a' } }));
  await expect(client.uploadRechargeProof(file)).rejects.toMatchObject({ status: 200, message: '图片无法识别。' });
});

const hostReply = (status: number, statusText: string) => ({ ok: status === 200, status, statusText, body: '' });

it('puts bytes through the host, with the headers that storage signed', async () => {
  const { client, fetch, apiRequest } = setUp('https://service.example', async () => hostReply(200, 'OK'));
  await client.uploadToOss('https://storage.example/a', file, {
    Host: 'x',
    ' ': 'y',
    'X-Sign': 1,
    'content-type': 'a/b',
  });
  expect(apiRequest?.mock.calls[0]?.[0]).toEqual({
    url: 'https://storage.example/a',
    method: 'PUT',
    headers: { 'X-Sign': '1', 'content-type': 'a/b' },
    body: new TextEncoder().encode('abc'),
    binary: true,
    timeoutMs: 180_000,
  });
  expect(fetch).not.toHaveBeenCalled();
});

it('puts the file itself when the host has no connection, and reports what storage refuses', async () => {
  const replies = [hostReply(0, 'network-error'), hostReply(403, 'Forbidden'), hostReply(403, '')];
  const { client, fetch } = setUp('https://service.example', async () => replies.shift() ?? hostReply(200, ''));
  await client.uploadToOss('https://storage.example/a', file);
  expect(fetch.mock.calls[0]?.[1]).toMatchObject({
    method: 'PUT',
    body: file,
    headers: { 'Content-Type': 'image/png' },
  });
  await expect(client.uploadToOss('https://storage.example/a', file)).rejects.toThrow(
    '素材直传失败（HTTP 403：Forbidden）',
  );
  await expect(client.uploadToOss('https://storage.example/a', file)).rejects.toThrow('素材直传失败（HTTP 403）');
});

it('sends a toolbox video without anything of the sign-in and stops with its caller', async () => {
  const { client, fetch } = setUp('https://service.example');
  await client.uploadVideoToolsFile('https://storage.example/a', file, { Authorization: 'x', Cookie: 'y', a: 'b' });
  expect(fetch.mock.calls[0]?.[1]).toMatchObject({
    credentials: 'omit',
    headers: { a: 'b', 'Content-Type': 'image/png' },
  });
  const stopped = client.uploadVideoToolsFile('https://storage.example/a', file, {}, AbortSignal.abort());
  await expect(stopped).rejects.toMatchObject({ name: 'AbortError' });
  fetch.mockResolvedValueOnce(new Response('', { status: 500 }));
  await expect(client.uploadVideoToolsFile('https://storage.example/a', file)).rejects.toThrow('video_upload_failed');
});

const silence = () => new Promise<never>(() => {});
it.each<[step: string, take: (client: ApiClient) => Promise<unknown>, host?: typeof silence]>([
  ['the preparation', (client) => client.prepareUpload({}), silence],
  ['the completion', (client) => client.completeUpload({}), silence],
  ['the file itself, without the host', (client) => client.uploadToOss('https://storage.example/a', file)],
])('gives up on a reply that never comes: %s', async (_, take, host) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { client, fetch } = setUp('https://service.example', host);
  fetch.mockImplementation(silence);
  const giveUp = vi.fn();
  take(client).catch(giveUp);
  await vi.advanceTimersByTimeAsync(180_000);
  expect(giveUp).toHaveBeenCalledWith(expect.objectContaining({ status: 0 }));
});
