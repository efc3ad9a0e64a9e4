/*
 * Runs `performApiRequest` with the real HTTP client against a server on this machine, so that
 * redirects, lost connections and timeouts are those of a true network stack. Each test sets
 * `answer` to decide how the server behaves. The server and the stub platform both write to
 * `events`, which shows whether the page storage was flushed before a request arrived. The log is
 * read back from a temporary folder that is new for each test.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import http, { type RequestListener } from 'node:http';
import net, { type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { httpFetch } from './http-client.ts';
import { hasRoomForRecords } from './record-space.ts';
import { performApiRequest } from './request-proxy.ts';

const events: string[] = [];
let userData: string;
let server: http.Server;
let origin: string;
let answer: RequestListener;

beforeEach(async () => {
  userData = await mkdtemp(path.join(tmpdir(), 'proxy-'));
  events.length = 0;
  server = http.createServer((request, reply) => {
    events.push(`${request.method} ${request.url}`);
    answer(request, reply);
  });
  // Port 0 lets the system pick a free one, so the origin can be built only once the server
  // listens.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterEach(async () => {
  // Some tests leave requests unanswered. Their connections are cut here, as `close` alone would
  // leave them open.
  server.closeAllConnections();
  server.close();
  await rm(userData, { recursive: true });
});

const platform = {
  folder: () => userData,
  // Stands for the flush to disk and only notes that it was called, in the same list as the
  // server's requests.
  flushPageStorage: async () => {
    events.push('storage on disk');
  },
};
const ask = (request: Record<string, unknown>, isWanted?: () => boolean) =>
  performApiRequest(request, platform, httpFetch, isWanted);

async function logLines(): Promise<Record<string, unknown>[]> {
  // No file means that nothing was logged. The line break after the last entry yields an empty
  // piece, which is filtered out before parsing.
  const text = await readFile(path.join(userData, 'api_debug_2_0_1.log'), 'utf8').catch(() => '');
  return text
    .split('\n')
    .filter(Boolean)
    .map((line) => JSON.parse(line));
}

test('sends what the page gave and answers the reply as it came', async () => {
  answer = async (request, reply) => {
    let body = '';
    for await (const chunk of request) body += chunk;
    // Echoes the body and one header, so the reply itself shows what arrived. The password in it
    // must reach the page intact but be masked in the log.
    reply.writeHead(422, 'Not Good').end(JSON.stringify({ sent: body, header: request.headers['x-a'], password: 'p' }));
  };
  const body = JSON.stringify({ username: 'a', password: 'p' });
  // This path isn't among those always logged; the line is written because 422 is a refusal. The
  // query must be missing from its `path`.
  const reply = await ask({ url: `${origin}/account/x?sig=1`, method: 'POST', headers: { 'X-A': '1' }, body });

  expect(reply).toMatchObject({ ok: false, status: 422, statusText: 'Not Good' });
  expect(JSON.parse(reply.body)).toEqual({ sent: body, header: '1', password: 'p' });
  expect(await logLines()).toEqual([
    {
      time: expect.stringMatching(/^\d{4}-.*Z$/),
      method: 'POST',
      host: new URL(origin).host,
      path: '/account/x',
      body: { username: 'a', password: '<redacted>' },
      ok: false,
      status: 422,
      statusText: 'Not Good',
      response: expect.stringContaining('"password":"<redacted>"'),
    },
  ]);

  const bytes = await ask({ url: `${origin}/upload`, method: 'PUT', binary: true, body: new Uint8Array([65, 66]) });
  expect(JSON.parse(bytes.body).sent).toBe('AB');
});

test('logs task queries of the older route, and of the newer one only refusals', async () => {
  answer = (request, reply) => reply.writeHead(request.url?.includes('bad') ? 500 : 200).end('{}');
  // The requests run one after another, which fixes the order of the log lines.
  // `/client/generation/` isn't part of `/client/generation-v2/`, so there the status alone
  // decides.
  for (const task of ['generation/tasks/1', 'generation-v2/tasks/1', 'generation-v2/tasks/bad']) {
    await ask({ url: `${origin}/client/${task}` });
  }
  expect((await logLines()).map((line) => line.path)).toEqual([
    '/client/generation/tasks/1',
    '/client/generation-v2/tasks/bad',
  ]);
});

test('a paid request leaves only after the page storage is on the disk', async () => {
  answer = (_request, reply) => reply.end('{}');
  await ask({ url: `${origin}/client/generation-v2/submit`, method: 'POST', body: '{}' });
  // The same path with GET isn't a paid request, so no second flush may show up in `events`.
  await ask({ url: `${origin}/client/generation-v2/submit` });
  expect(events).toEqual(['storage on disk', 'POST /client/generation-v2/submit', 'GET /client/generation-v2/submit']);

  const failing = { ...platform, flushPageStorage: () => Promise.reject(new Error('the page is gone')) };
  const paid = { url: `${origin}/client/pose/generate`, method: 'POST', body: '{}' };
  expect(await performApiRequest(paid, failing, httpFetch)).toMatchObject({ status: 0, statusText: 'network-error' });
  // Still the three entries from before: when the flush fails, the request must not reach the
  // server.
  expect(events).toHaveLength(3);
});

test('a request leaves once, also when it came to the wrong server, and follows where it is sent', async () => {
  answer = (_request, reply) => reply.writeHead(421).end('{"detail":"elsewhere"}');
  const paid = { url: `${origin}/client/generation-v2/submit`, method: 'POST', body: '{}' };
  expect(await ask(paid)).toMatchObject({ ok: false, status: 421, body: '{"detail":"elsewhere"}' });
  // `fetch` would repeat a request after a 421. The client shows it another status and restores
  // 421 in the reply, so the server sees a single POST.
  expect(events).toEqual(['storage on disk', 'POST /client/generation-v2/submit']);

  answer = (request, reply) => {
    // A 307 keeps method and body, so the redirected request must arrive as a POST again.
    if (request.url === '/moved') reply.end('{}');
    else reply.writeHead(307, { location: '/moved' }).end();
  };
  expect(await ask(paid)).toMatchObject({ ok: true, status: 200 });
  expect(events.at(-1)).toBe('POST /moved');
});

test('a film arrives over a slow line, also where it is sent on; a line that stands still is given up, and what nobody wants', async () => {
  // Only these two are faked: the server moves the clock by hand, while the sockets keep working
  // in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const minute = 60_000;
  const limit = 3 * minute;
  /** Far more than a connection holds on its way. */
  const film = new Uint8Array(32 * 1024 ** 2);
  answer = async (request, reply) => {
    if (request.url === '/sent-on') return void reply.writeHead(307, { location: '/film' }).end();
    let taken = 0;
    for await (const piece of request) {
      taken += piece.length;
      // The whole film takes five minutes of this clock, more than the limit of three, so the
      // upload succeeds only if the limit starts anew as pieces leave. A piece of 64 KiB is 1/512
      // of the film and moves the clock by about 0.6 seconds.
      vi.advanceTimersByTime((5 * minute * piece.length) / film.length);
      // Takes one piece, then lets the full limit pass without reading on or answering.
      if (request.url === '/stands-still') return void vi.advanceTimersByTime(limit);
    }
    // Answers the announced length beside the counted one. Cutting the body into pieces must not
    // cost it its `Content-Length`.
    reply.end(`${request.headers['content-length']} ${taken}`);
  };
  const send = (address: string, isWanted?: () => boolean) =>
    ask({ url: origin + address, method: 'PUT', binary: true, body: film, timeoutMs: limit }, isWanted);

  expect(await send('/sent-on')).toMatchObject({ status: 200, body: `${film.length} ${film.length}` });
  expect(await send('/stands-still')).toMatchObject({ status: 408, statusText: 'request-timeout' });
  // Reads the body away and never replies. Nothing advances the clock here, so the 408 comes from
  // `isWanted`, not from the time limit.
  answer = (request) => void request.resume();
  expect(await send('/film', () => false)).toMatchObject({ status: 408 });
});

// Free space is blocks times block size: 1,000,000 × 4096 is about 4.1 GB, far above the 64 MiB
// needed.
test.each([
  [0, false],
  [1_000_000, true],
])('a record has room on a disk with %i free blocks: %s', async (bavail, hasRoom) => {
  const space = async () => ({ bavail, bsize: 4096 }) as never;
  expect(await hasRoomForRecords(platform, space)).toBe(hasRoom);
});

test('what got no connection that could carry it has never left; what lost one may have arrived', async () => {
  // Accepts a connection and drops it at once. Over `https` the handshake then fails, so there is
  // no connection that could carry a request.
  const stranger = net.createServer((socket) => socket.destroy()).listen(0, '127.0.0.1');
  await new Promise((listening) => stranger.once('listening', listening));
  const brokenHandshake = `https://127.0.0.1:${(stranger.address() as AddressInfo).port}`;
  answer = (request, reply) => {
    // The first server has already received the order when the redirect leads to the broken
    // handshake, so it can't count as never sent.
    if (request.url?.startsWith('/moved')) reply.writeHead(307, { location: brokenHandshake }).end();
    else request.socket.destroy();
  };
  const order = (address: string) => ask({ url: `${address}/client/generation-v2/submit`, method: 'POST', body: '{}' });
  // In order: lost after arrival, lost after a redirect, a port where nothing listens, a name that
  // can't resolve, and a failed handshake.
  const addresses = [origin, `${origin}/moved`, 'http://127.0.0.1:2', 'http://nobody.invalid', brokenHandshake];
  const replies = await Promise.all(addresses.map(order));
  stranger.close();
  // `neverLeft` is absent when departure can't be ruled out; the default turns that into false for
  // the comparison.
  expect(replies.map(({ status, neverLeft = false }) => [status, neverLeft])).toEqual([
    [0, false],
    [0, false],
    [0, true],
    [0, true],
    [0, true],
  ]);
});

test('a small reply that unpacks without end is a failure of the service, and what was paid for may be there', async () => {
  // Spaces pack very small, but unpacked they exceed the 100 MiB that `replyText` accepts, so the
  // limit must count unpacked bytes.
  const packed = gzipSync(Buffer.alloc(101 * 1024 ** 2, ' '));
  answer = (_request, reply) => reply.writeHead(200, { 'content-encoding': 'gzip' }).end(packed);
  const reply = await ask({ url: `${origin}/client/generation-v2/submit`, method: 'POST', body: '{}' });
  // The exact comparison also shows that `neverLeft` isn't set: the server has had the order, and
  // the page must not take it as unsent.
  expect(reply).toEqual({
    ok: false,
    status: 502,
    statusText: 'reply-too-large',
    body: '{"detail":"reply_too_large"}',
  });
});

test('every failure is a reply, and its log line keeps no value of the query', async () => {
  answer = () => {}; // never answers
  const [timeUp, refused, unreadable, scheme] = await Promise.all([
    ask({ url: `${origin}/slow?phone=138&sig=a%2Fb`, timeoutMs: 50 }),
    ask({ url: 'http://127.0.0.1:2/x' }),
    ask({ url: 'no address?phone=138' }),
    ask({ url: 'ftp://a.example/' }),
  ]);
  // On a busy machine there may be no connection by then.
  expect(timeUp).toMatchObject({
    ok: false,
    status: 408,
    statusText: 'request-timeout',
    body: '{"detail":"request_timeout_1200s"}',
  });
  const failed = { ok: false, status: 0, statusText: 'network-error', body: '{"detail":"network_error"}' };
  // Only the refused connection proves that nothing left. The unreadable address gives the same
  // reply without `neverLeft`.
  expect([refused, unreadable]).toEqual([{ ...failed, neverLeft: true }, failed]);
  expect(scheme).toEqual({ ok: false, status: 0, statusText: 'invalid-url', body: '{"detail":"invalid_request_url"}' });

  const lines = await logLines();
  // Four requests but three lines, as the `ftp` address is refused without one. They ran side by
  // side and may be logged in any order, hence the sort.
  expect(lines.map((line) => line.path).sort()).toEqual([
    '<host>/slow?phone=<redacted>&sig=<redacted>',
    '<host>/x',
    'no address?<redacted>',
  ]);
  // `fetch` itself reports only a general failure; the reason has to be dug out of the error's
  // causes.
  expect(lines.find((line) => line.path === '<host>/x')?.response).toContain('ECONNREFUSED');
});
