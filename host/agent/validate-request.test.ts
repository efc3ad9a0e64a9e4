/*
 * Checks which stream requests `validateRequest` lets through and which code each refused one
 * throws. The base address has a path of its own, so removing that prefix is tested along with the
 * routes.
 */
import { expect, test } from 'vitest';
import { validateRequest } from './validate-request.ts';

const base = 'https://service.example/api';
const messages = `${base}/client/agent/conversations/c-1/messages`;
const events = `${base}/client/agent/turns/t_1/events`;
/**
 * The request is spread last, so a row can replace the valid stream id with one of its own.
 */
const check = (request: object, baseUrl = base) => validateRequest(baseUrl, { streamId: 's-1', ...request });

test.each([
  ['POST', { url: messages, headers: {}, body: '{"text":"你好"}' }],
  ['GET', { url: events, headers: { AUTHORIZATION: 'Bearer t', 'Last-Event-ID': '3' } }],
  ['GET', { url: `${events}?after_seq=0`, headers: {} }],
])('lets a %s of the agent through: %j', (method, request) => {
  // Headers come back in their own spelling, and the method comes from the route, as no row gives
  // one.
  expect(check(request)).toEqual({ ...request, streamId: 's-1', method, url: new URL(request.url) });
});

// Sizes are in UTF-8 bytes: 2,731 characters of three bytes make 8,193, one over the header limit
// even without the name, and 90,000 make 270,000, over the 262,144 of a body. An address with
// `/api/../` fails as a URL because parsing resolves the dots and the prefix is gone. An empty
// body on a GET is still a body.
test.each([
  ['invalid_stream_request', { url: events, streamId: 'a b' }],
  ['invalid_stream_request', { url: events, streamId: 'x'.repeat(129) }],
  ['invalid_stream_request', { url: `${events}?${'x'.repeat(2048)}` }],
  ['invalid_stream_url', { url: events.replace('service', 'other') }],
  ['invalid_stream_url', { url: events.replace('https', 'http') }],
  ['invalid_stream_url', { url: events.replace('//', '//user:pass@') }],
  ['invalid_stream_url', { url: `${events}#` }],
  ['invalid_stream_url', { url: events.replace('/api/', '/apis/') }],
  ['invalid_stream_url', { url: events.replace('/api/', '/api/../') }],
  ['invalid_stream_route', { url: events.replace('events', 'stop') }],
  ['invalid_stream_route', { url: events.replace('t_1', 't_1/x') }],
  ['invalid_stream_query', { url: `${messages}?after_seq=1`, body: '{}' }],
  ['invalid_stream_query', { url: `${events}?after_seq=` }],
  ['invalid_stream_query', { url: `${events}?after_seq=${'1'.repeat(13)}` }],
  ['invalid_stream_query', { url: `${events}?after_seq=1&after_seq=2` }],
  ['invalid_stream_query', { url: `${events}?limit=1` }],
  ['invalid_stream_headers', { url: events, headers: [] }],
  ['invalid_stream_headers', { url: events, headers: { Cookie: 'a' } }],
  ['invalid_stream_headers', { url: events, headers: { Accept: 'a\nb' } }],
  ['invalid_stream_headers', { url: events, headers: { Accept: '字'.repeat(2731) } }],
  ['invalid_stream_body', { url: events, body: '' }],
  ['invalid_stream_body', { url: messages }],
  ['invalid_stream_body', { url: messages, body: '[]' }],
  ['invalid_stream_body', { url: messages, body: 'null' }],
  ['invalid_stream_body', { url: messages, body: '{' }],
  ['invalid_stream_body', { url: messages, body: JSON.stringify({ text: '字'.repeat(90_000) }) }],
])('%s: %j', (code, request) => {
  expect(() => check(request)).toThrow(code);
});
