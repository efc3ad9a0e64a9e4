/*
 * Runs the stream bridge against an HTTP server on the loopback address and checks both the
 * replies to its calls and the events it emits afterwards. A test chooses the server's behaviour
 * through `answer`, reaches the server's side of a connection through `replies`, and reads what a
 * page would receive from `sent`. `happened` takes server requests and the wait for the disk into
 * one list, so that their order can be compared. All of this is renewed before each test, so a
 * bridge has to be made inside a test, once `origin` is known.
 */
import http, { type RequestListener, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { AgentStreamEvent } from '../../bridge/agent.ts';
import { createAgentStreamBridge } from './stream-bridge.ts';

const happened: string[] = [];
let sent: AgentStreamEvent[];
const replies: ServerResponse[] = [];
let server: http.Server;
let origin: string;
let answer: RequestListener;

beforeEach(async () => {
  sent = [];
  happened.length = 0;
  replies.length = 0;
  // Mixed case and a charset are deliberate here: the bridge has to recognise the media type in
  // spite of both.
  answer = (_request, reply) => void reply.writeHead(200, { 'content-type': 'Text/Event-Stream; charset=utf-8' });
  server = http.createServer((request, reply) => {
    happened.push(`${request.method} ${request.url}`);
    replies.push(reply);
    answer(request, reply);
    // Sends the headers while the body is still empty. Node would otherwise hold them back until
    // the first write, and `start` would wait for them.
    reply.flushHeaders();
  });
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterEach(() => {
  // Event streams stay open by themselves, and `close` alone waits for open connections to finish.
  server.closeAllConnections();
  server.close();
});

const relay = (limits: { timeoutMs?: number; headerTimeoutMs?: number; recordsKept?: () => Promise<void> } = {}) => {
  // Streams of an earlier test still report their end.
  const own = sent;
  return createAgentStreamBridge({
    baseUrl: origin,
    emit: (_page, event) => void own.push(event),
    recordsKept: async () => void happened.push('records on disk'),
    ...limits,
  });
};
const events = (streamId = 's') => ({ streamId, url: `${origin}/client/agent/turns/t/events` });
const message = () => ({ streamId: 'm', url: `${origin}/client/agent/conversations/c/messages`, body: '{}' });
/**
 * One entry for each event: the length of a chunk, the code of an error, or otherwise the type,
 * which is `end`.
 */
const sizes = () =>
  sent.map((event) =>
    event.type === 'chunk' ? event.data.length : ((event as { error?: string }).error ?? event.type),
  );

test('the record of a message is on the disk before the message leaves', async () => {
  expect(await relay().start(1, message())).toMatchObject({ ok: true, status: 200 });
  expect(happened).toEqual(['records on disk', 'POST /client/agent/conversations/c/messages']);
});

test('a message that was cancelled while its record was written never leaves', async () => {
  let written = () => {};
  // `start` runs without a pause up to this promise, so the stream is registered and `written` is
  // set by the time `closeSender` is called.
  const streams = relay({ recordsKept: () => new Promise((resolve) => (written = resolve)) });
  const started = streams.start(1, message());
  streams.closeSender(1);
  written();
  expect(await started).toMatchObject({ ok: false, error: 'stream_timeout_or_cancelled' });
  expect(happened).toEqual([]);
});

test('bytes arrive in order, in pieces of at most 64 KiB, and then the end', async () => {
  await relay().start(1, events());
  // The pattern repeats every 251 bytes, which does not divide 65,536, so full pieces that were
  // swapped or lost would show in the comparison.
  const bytes = Buffer.from(Array.from({ length: 150_000 }, (_, index) => index % 251));
  replies[0]?.end(bytes);
  await expect.poll(() => sizes().at(-1)).toBe('end');
  const pieces = sent.flatMap((event) => (event.type === 'chunk' ? [Buffer.from(event.data)] : []));
  expect(Buffer.concat(pieces).equals(bytes)).toBe(true);
  expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThanOrEqual(65_536);
});

// The limit is inclusive: exactly 16 MiB still ends normally, and a single byte more turns the
// last event into an error.
test.each([
  [16 * 1024 * 1024, 'end'],
  [16 * 1024 * 1024 + 1, 'stream_too_large'],
])('%i bytes end with %s', async (size, last) => {
  await relay().start(1, events());
  replies[0]?.end(Buffer.alloc(size));
  await expect.poll(() => sizes().at(-1)).toBe(last);
});

// The redirect reports status 0 and not 302, because the bridge has fetch reject redirects and so
// never sees a response.
test.each<[string, RequestListener, object]>([
  ['stream_http_error', (_, reply) => void reply.writeHead(422).end(), { status: 422, contentType: '' }],
  [
    'invalid_stream_response',
    (_, reply) => void reply.writeHead(200, { 'content-type': 'a/b' }),
    { contentType: 'a/b' },
  ],
  ['network_error', (_, reply) => void reply.writeHead(302, { location: '/' }), { status: 0 }],
  ['network_error', (_, reply) => void reply.destroy(), { status: 0 }],
])('refused with %s', async (error, refuse, reply) => {
  answer = refuse;
  const streams = relay();
  expect(await streams.start(1, events())).toMatchObject({ ok: false, error, ...reply });
  // The same bridge and the same stream name again: this start succeeds only if the refused one
  // gave its name back.
  answer = (_request, next) => void next.writeHead(200, { 'content-type': 'text/event-stream' });
  expect(await streams.start(1, events())).toMatchObject({ ok: true });
});

test('a message that got no connection has never left; one that lost it may have arrived', async () => {
  // The first message reaches the server, which then drops the connection. The second finds the
  // port closed, so no connection is ever made.
  answer = (_, reply) => void reply.destroy();
  const lost = await relay().start(1, message());
  server.closeAllConnections();
  await new Promise((closed) => server.close(closed));
  const unsent = await relay().start(1, message());
  // `neverLeft` is absent from the reply unless it is true, hence the default.
  expect([lost, unsent].map(({ error, neverLeft = false }) => [error, neverLeft])).toEqual([
    ['network_error', false],
    ['network_error', true],
  ]);
});

test('a page holds 16 streams, each under a name of its own', async () => {
  const streams = relay();
  // All 17 are started at once. Places are taken in the order of the calls, so `s16` is the one
  // refused, and `Promise.all` keeps it last.
  const replied = await Promise.all(Array.from({ length: 17 }, (_, index) => streams.start(1, events(`s${index}`))));
  expect(replied.filter(({ ok }) => ok)).toHaveLength(16);
  expect(replied.at(-1)).toMatchObject({ ok: false, error: 'stream_limit' });
  // Names and the limit count for each page by itself: page 2 may use `s0` while page 1 holds it,
  // but not twice.
  expect(await streams.start(2, events('s0'))).toMatchObject({ ok: true });
  expect(await streams.start(2, events('s0'))).toMatchObject({ error: 'stream_limit' });
  expect(await streams.start(-1, events())).toMatchObject({ error: 'invalid_sender' });
  expect(await streams.start(1, {})).toMatchObject({ error: 'invalid_stream_request' });
});

test('a cancelled stream says nothing more', async () => {
  const streams = relay();
  await streams.start(1, events());
  replies[0]?.write('a');
  await expect.poll(() => sent).toHaveLength(1);
  expect(streams.cancel(1, 's')).toEqual({ ok: true });
  expect(streams.cancel(1, 'unknown')).toEqual({ ok: true });
  // Once the server sees its connection gone, the abort has gone all the way through; only then
  // does the unchanged count of events mean something.
  await expect.poll(() => replies[0]?.destroyed).toBe(true);
  expect(sent).toHaveLength(1);
});

test('a stream ends with its time, and so does the wait for its start', async () => {
  // The time runs from registration and includes the wait for the headers, so a short limit can
  // pass before the stream begins.
  let timeoutMs = 50;
  // A busy machine needs longer than that to begin.
  while (!(await relay({ timeoutMs }).start(1, events())).ok) timeoutMs *= 2;
  // Attempts that failed to start emit nothing, so the one event is from the stream that began.
  await expect.poll(sizes).toEqual(['stream_interrupted']);
  // Without a listener the server still accepts the connection but never answers, which leaves
  // only the header limit to end the wait.
  server.removeAllListeners('request');
  expect(await relay({ headerTimeoutMs: 20 }).start(1, events())).toMatchObject({
    error: 'stream_timeout_or_cancelled',
  });
});
