/*
 * Runs `agentStreamViaBridge` against a fake host and checks the reply that its caller reads.
 * `host` keeps the listeners, answers the start and records starts and cancels in `asked`; tests
 * push events with `send`. Each test ends by comparing `asked` and the number of listeners: a
 * stream must leave no listener behind however it ends, and a cancel is sent unless the host
 * itself ended the stream or was never asked.
 */
import { describe, expect, it } from 'vitest';
import type { AgentStreamEvent, AgentStreamReply, AgentStreamRequest } from '../../../bridge/agent.ts';
import { agentStreamViaBridge } from './agent-stream.ts';

const started: AgentStreamReply = { ok: true, status: 200, contentType: 'text/event-stream; charset=utf-8' };

type Sent = { type: 'chunk'; data?: number[] } | { type: 'end' } | { type: 'error'; error?: string };

/** The host's side of one stream: what it was asked, and events that it sends. */
function host(reply: AgentStreamReply | Promise<AgentStreamReply> = started, early: Sent[] = []) {
  const listeners = new Set<(event: AgentStreamEvent) => void>();
  const asked: string[] = [];
  let request: AgentStreamRequest | undefined;
  // An event goes to the stream that was started last unless another id is given.
  const send = (event: Sent, streamId = request?.streamId) => {
    for (const listener of listeners) listener({ streamId, ...event } as AgentStreamEvent);
  };
  const bridge = {
    agentStreamStart: async (start: AgentStreamRequest) => {
      request = start;
      asked.push('start');
      // These events go out before the start is answered, so only a subscription made earlier can
      // catch them.
      for (const event of early) send(event);
      return reply;
    },
    agentStreamCancel: async ({ streamId }: { streamId: string }) => {
      asked.push(streamId === request?.streamId ? 'cancel' : 'cancel of another stream');
      // The stream doesn't wait for its cancel, so this rejection has to be swallowed by the code
      // under test.
      throw new Error('gone');
    },
    onAgentStream: (listener: (event: AgentStreamEvent) => void) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  const open = (signal?: AbortSignal, body?: Record<string, unknown>) =>
    agentStreamViaBridge(bridge, 'https://service.example/x', 'token', { signal, body });
  return { open, send, asked, listeners, request: () => request };
}

const bytes = (text: string) => [...new TextEncoder().encode(text)];

it('delivers all pieces in order, those before the start was answered first', async () => {
  const { open, send, asked, listeners, request } = host(started, [{ type: 'chunk', data: bytes('a') }]);
  const response = await open(undefined, { text: '你好' });
  // The listener hears the events of all streams, so this one must be dropped by its id.
  send({ type: 'chunk', data: bytes('other') }, 'another-stream');
  // A chunk without data counts as an empty piece and adds nothing to `ab`.
  send({ type: 'chunk' });
  send({ type: 'chunk', data: bytes('b') });
  send({ type: 'end' });
  expect([response.status, response.headers.get('content-type')]).toEqual([200, started.contentType]);
  expect(await response.text()).toBe('ab');
  expect(request()).toMatchObject({
    headers: { Authorization: 'Bearer token', Accept: 'text/event-stream', 'Content-Type': 'application/json' },
    body: '{"text":"你好"}',
  });
  // The host itself reported the end, so no cancel follows.
  expect([asked, listeners.size]).toEqual([['start'], 0]);
});

describe('a stream that breaks', () => {
  it.each([
    [{ type: 'error', error: 'stream_too_large' } as const, 'stream_too_large'],
    [{ type: 'error' } as const, '连接暂时中断，正在自动重连'],
  ])('fails its reader: %j', async (event, message) => {
    const { open, send, asked, listeners } = host();
    const response = await open();
    // The reply was already handed out with status 200, so the failure can only reach whoever
    // reads the body.
    send(event);
    await expect(response.text()).rejects.toThrow(message);
    expect([asked, listeners.size]).toEqual([['start'], 0]);
  });

  // A wrong content type is refused even with status 200, and status 0 has no text of its own, so
  // both show the general message.
  it.each([
    [{ ...started, contentType: 'application/json' }, 200, '连接暂时中断，正在自动重连'],
    [{ ...started, ok: false, status: 401 }, 401, '登录已过期，请重新登录'],
    [{ ok: false, status: 0, contentType: '', error: 'stream_limit' }, 0, '连接暂时中断，正在自动重连'],
  ])('at its start is cancelled at the host', async (reply, status, message) => {
    const { open, asked, listeners } = host(reply);
    await expect(open()).rejects.toMatchObject({ status, message });
    expect([asked, listeners.size]).toEqual([['start', 'cancel'], 0]);
  });
});

describe('a caller who leaves', () => {
  it('ends an open stream and tells the host once', async () => {
    const { open, send, asked, listeners } = host();
    const caller = new AbortController();
    const response = await open(caller.signal);
    caller.abort();
    // This late piece finds the listener gone and must neither be delivered nor throw.
    send({ type: 'chunk', data: [1] });
    await expect(response.text()).rejects.toThrow('连接已关闭');
    expect([asked, listeners.size]).toEqual([['start', 'cancel'], 0]);
  });

  it('ends a start that is still waiting', async () => {
    // The start is never answered, so only the abort can settle `opening`.
    const { open, asked, listeners } = host(new Promise(() => {}));
    const caller = new AbortController();
    const opening = open(caller.signal);
    caller.abort();
    await expect(opening).rejects.toMatchObject({ name: 'AbortError', message: '连接已关闭' });
    expect([asked, listeners.size]).toEqual([['start', 'cancel'], 0]);
  });

  it('stops reading', async () => {
    const { open, asked, listeners } = host();
    await (await open()).body?.cancel();
    expect([asked, listeners.size]).toEqual([['start', 'cancel'], 0]);
  });

  it('asks the host nothing when gone before the call', async () => {
    const { open, asked, listeners } = host();
    // A signal that is already aborted fires no event, so it has to be checked before subscribing
    // and starting.
    await expect(open(AbortSignal.abort())).rejects.toThrow('连接已关闭');
    expect([asked, listeners.size]).toEqual([[], 0]);
  });
});
