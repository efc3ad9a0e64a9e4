/*
 * Checks the download into memory: redirects, headers, size limits, retries, time limits and
 * cancellation. All tests but the last talk to a local server through the lookup that comes with
 * it, while the last replaces both the lookup and the transport. The handlers note headers or
 * count requests, so the tests cover what was sent as well as what came back.
 */
import type { RequestListener } from 'node:http';
import { afterEach, expect, test } from 'vitest';
import { fetchPublicHttpAsset } from './fetch-public-asset.ts';
import { startPublicServer } from './public-server.fixture.ts';

let server: Awaited<ReturnType<typeof startPublicServer>> | undefined;
afterEach(() => server?.close());

async function serve(answer: RequestListener) {
  server = await startPublicServer(answer);
  return server;
}

test('follows redirects with its own headers, and keeps the sign-in from other origins', async () => {
  const seen: unknown[] = [];
  const { address, lookup } = await serve((request, reply) => {
    const { host, accept, 'user-agent': agent, authorization, 'x-trace': trace } = request.headers;
    seen.push([host, accept, agent, authorization, trace]);
    // The first redirect stays on the same origin, the second leads to another host; together they
    // make three requests.
    if (request.url === '/moved') reply.writeHead(302, { location: '/here' }).end('ignored');
    else if (request.url === '/here') reply.writeHead(307, { location: address('/other', 'cdn.example') }).end();
    else reply.writeHead(200, 'Fine', { 'content-type': 'image/png' }).end('picture');
  });
  // The given host must not get through: the server is expected to see the host of each address
  // instead. The trace header goes everywhere, the authorization only as far as the first origin.
  const headers = { authorization: 'Bearer x', 'X-Trace': '1', host: 'elsewhere' };
  const asset = await fetchPublicHttpAsset(address('/moved'), { lookup, headers });

  expect(asset).toEqual({ bytes: Buffer.from('picture'), contentType: 'image/png', status: 200, statusText: 'Fine' });
  const [accept, agent] = ['image/*,video/*,application/octet-stream', 'Pelorin/2'];
  // Taken from the fixture's own addresses, so that a port in them need not be known here.
  const [here, there] = [address('', 'media.example'), address('', 'cdn.example')].map((url) => new URL(url).host);
  expect(seen).toEqual([
    [here, accept, agent, 'Bearer x', '1'],
    [here, accept, agent, 'Bearer x', '1'],
    [there, accept, agent, undefined, '1'],
  ]);
});

test('follows five redirects, not six', async () => {
  const { address, lookup } = await serve((request, reply) => {
    // The path holds the number of redirects still to come: /5 passes through /4 down to /0, which
    // is five, while /6 would need one more.
    const left = Number(request.url?.slice(1));
    if (left === 0) reply.end('done');
    else reply.writeHead(301, { location: `/${left - 1}` }).end();
  });
  expect((await fetchPublicHttpAsset(address('/5'), { lookup })).bytes.toString()).toBe('done');
  await expect(fetchPublicHttpAsset(address('/6'), { lookup })).rejects.toThrow('图片下载重定向次数过多');
});

// The first reply can be refused by its announced 3 MB alone; the second has no length, so only
// counting the arriving bytes reveals that it is too long.
test.each([
  ['announces too much', { 'content-length': 3 * 1024 * 1024 }],
  ['sends too much', {}],
])('drops a reply that %s', async (_name, headers) => {
  const { address, lookup } = await serve((_request, reply) => {
    reply.writeHead(200, headers);
    const more = setInterval(() => reply.write(Buffer.alloc(256 * 1024)), 1);
    reply.on('close', () => clearInterval(more));
  });
  // The message gives whole megabytes rounded down, so a limit of 2.5 MB reads as 2.
  await expect(fetchPublicHttpAsset(address('/'), { lookup, maxBytes: 2.5 * 1024 * 1024 })).rejects.toThrow(
    '图片文件超过 2 MB，无法保存',
  );
});

test('tries a failed request again, but not a refused address', async () => {
  let requests = 0;
  const { address, lookup } = await serve((_request, reply) => {
    requests += 1;
    // The broken first connection uses up one of the two attempts, and the 404 of the second
    // becomes the final error.
    if (requests === 1) reply.destroy();
    else reply.writeHead(404).end();
  });
  await expect(fetchPublicHttpAsset(address('/'), { lookup, attempts: 2 })).rejects.toThrow('download failed 404');
  expect(requests).toBe(2);

  let lookups = 0;
  // Counts its calls to show that an address that can't be checked is given up after a single
  // lookup.
  const failing = async () => {
    lookups += 1;
    throw new Error('no resolver');
  };
  await expect(fetchPublicHttpAsset(address('/'), { lookup: failing })).rejects.toThrow('无法验证资源地址');
  expect(lookups).toBe(1);
});

test('ends with its deadline and with its cancellation', async () => {
  // The reply is begun but never ended, so only the deadline or the cancellation can finish the
  // download.
  const { address, lookup } = await serve((_request, reply) => reply.writeHead(200).write('never ends'));
  await expect(fetchPublicHttpAsset(address('/'), { lookup, timeoutMs: 100 })).rejects.toThrow('下载超时，请稍后重试');
  const cancelled = new AbortController();
  const download = fetchPublicHttpAsset(address('/'), { lookup, signal: cancelled.signal });
  // The reason is a plain string, and the expected message shows that a general error takes its
  // place.
  setTimeout(() => cancelled.abort('not an error object'), 50);
  await expect(download).rejects.toThrow('资源下载已取消');
});

test('with a limit for silence, what goes on coming arrives, and what stands still is given up', async () => {
  const stallMs = 4_000; // a busy machine lets this process stand still for a second
  const { address, lookup } = await serve((request, reply) => {
    if (request.url === '/silent') return;
    reply.write('a');
    if (request.url === '/half') return;
    // One byte every 100 ms keeps each silence short, although the whole reply takes 5 seconds
    // against a limit of 4. The limit must therefore measure the gaps and not the total time.
    const more = setInterval(() => reply.write('a'), 100);
    setTimeout(() => reply.end(), stallMs + 1_000);
    reply.on('finish', () => clearInterval(more));
  });
  const get = (path: string) => fetchPublicHttpAsset(address(path), { lookup, stallMs });
  // Run together so that the waits overlap; allSettled also collects the two expected failures,
  // where Promise.all would stop at the first.
  const [whole, ...others] = await Promise.allSettled([get('/slow'), get('/half'), get('/silent')]);
  expect(whole).toMatchObject({ status: 'fulfilled' });
  const timeout = { reason: { code: 'download_timeout' } };
  expect(others).toMatchObject([timeout, timeout]);
});

test('another transport gets checked addresses only', async () => {
  const asked: string[] = [];
  // Plays three replies: an address ending in '/big' gives 100 bytes, one ending in '/in'
  // redirects to a private address, and others redirect to the relative 'big' on the same host.
  const fetcher = async (url: string) => {
    asked.push(url);
    return url.endsWith('/big')
      ? new Response('x'.repeat(100), { headers: { 'content-length': '100' } })
      : new Response(null, { status: 302, headers: { location: url.endsWith('/in') ? 'http://10.0.0.1/' : 'big' } });
  };
  // A fixed public address lets the name pass the address check without a real DNS query.
  const lookup = async () => [{ address: '8.8.8.8', family: 4 }];
  const get = (url: string, options = {}) => fetchPublicHttpAsset(url, { fetcher, lookup, ...options });
  expect((await get('https://a.example/out')).bytes.length).toBe(100);
  // One byte below the announced 100; in whole megabytes this limit reads as 0.
  await expect(get('https://a.example/out', { maxBytes: 99 })).rejects.toThrow('图片文件超过 0 MB，无法保存');
  await expect(get('https://a.example/in')).rejects.toThrow('不支持本机或内网链接');
  await expect(get('https://a.example/in', { httpsOnly: true })).rejects.toThrow('不能降级到 HTTP');
  // Both redirects to the private address were refused before the transport was asked for it.
  expect(asked.filter((url) => !url.startsWith('https://a.example/'))).toEqual([]);
});
