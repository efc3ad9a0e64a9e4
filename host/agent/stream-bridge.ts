/*
 * Opens HTTP event streams for pages and passes their bytes on in pieces, with a register of open
 * streams by page and stream name. A start is validated, takes its place in the register, waits
 * for the page's records if it is a POST, and is answered once the response headers have been
 * judged. A separate loop then emits chunks up to a final end or error event. One abort signal
 * serves cancellation, the total time and the header time, while `closed` stands for cancellation
 * alone and silences the stream.
 */
import type { ReadableStreamDefaultReader } from 'node:stream/web';
import type { AgentStreamEvent, AgentStreamReply } from '../../bridge/agent.ts';
import { hasNeverLeft } from '../cloud/connection-error.ts';
import { type HttpFetch, httpFetch } from '../cloud/http-client.ts';
import { type CheckedStreamRequest, validateRequest } from './validate-request.ts';

const mostStreams = 16;
const mostBytes = 16 * 1024 * 1024;
const chunkBytes = 64 * 1024;
const headerLimitMs = 20_000;
const streamLimitMs = 31 * 60_000;

interface OpenStream {
  abort: AbortController;
  /** Set before anything else when a stream is cancelled: nothing more is emitted then. */
  closed: boolean;
  /**
   * Runs from registration, so waiting for the records and the headers uses up the same time.
   */
  timer: NodeJS.Timeout;
}

interface RelayOptions {
  /** Address of the cloud service. */
  baseUrl: string;
  emit: (pageId: number, event: AgentStreamEvent) => void;
  /** Awaited before a message leaves: the page's record of it must be on the disk. */
  recordsKept: () => Promise<void>;
  fetch?: HttpFetch;
  /**
   * Can only shorten the built-in limit, since `register` clamps it: 0 becomes 1 ms, and an hour
   * becomes 31 minutes.
   */
  timeoutMs?: number;
  headerTimeoutMs?: number;
}

/** Holds the agent's event streams for pages and passes on their bytes as they come. What they say is the page's matter. */
export function createAgentStreamBridge({
  baseUrl,
  emit,
  recordsKept,
  fetch = httpFetch,
  timeoutMs = streamLimitMs,
  headerTimeoutMs = headerLimitMs,
}: RelayOptions) {
  // A page without open streams has no entry; `forget` removes the inner map with its last stream.
  const streamsOfPage = new Map<number, Map<string, OpenStream>>();

  // Gives undefined if the name is in use or the page is full. Nothing is awaited between the
  // check and the entry, so two starts can't both take the last place.
  function register(pageId: number, streamId: string): OpenStream | undefined {
    const streams = streamsOfPage.get(pageId) ?? new Map<string, OpenStream>();
    if (streams.has(streamId) || streams.size >= mostStreams) return undefined;
    const abort = new AbortController();
    const limit = Math.min(Math.max(timeoutMs, 1), streamLimitMs);
    const stream = { abort, closed: false, timer: setTimeout(() => abort.abort(), limit) };
    streamsOfPage.set(pageId, streams.set(streamId, stream));
    return stream;
  }

  /** Only the stream itself, never a newer one of the same name. */
  function forget(pageId: number, streamId: string, stream: OpenStream): void {
    clearTimeout(stream.timer);
    const streams = streamsOfPage.get(pageId);
    // A cancel frees the name at once. If the page then starts a new `s`, the read loop of the old
    // `s` still calls this when it ends, and must not remove the new entry.
    if (streams?.get(streamId) !== stream) return;
    streams.delete(streamId);
    if (streams.size === 0) streamsOfPage.delete(pageId);
  }

  // The address and the name are taken off; what remains, the method, headers and body, goes to
  // fetch as it is.
  async function send({ url, streamId: _, ...request }: CheckedStreamRequest, { abort }: OpenStream) {
    if (request.method === 'POST') await recordsKept();
    // Nobody waits for it any more, so it must not start a turn.
    abort.signal.throwIfAborted();
    const headerTimer = setTimeout(() => abort.abort(), Math.min(headerTimeoutMs, headerLimitMs));
    try {
      // A redirect counts as a failure, because its target has not been through `validateRequest`.
      return await fetch(url.href, { ...request, redirect: 'error', cache: 'no-store', signal: abort.signal });
    } finally {
      // The timer shares the stream's signal, so leaving it running would cut off the body after
      // the headers had arrived in time.
      clearTimeout(headerTimer);
    }
  }

  /** Resolves when the stream has begun; its bytes follow as events. */
  async function start(pageId: number, request: unknown): Promise<AgentStreamReply> {
    let checked: CheckedStreamRequest;
    try {
      checked = validateRequest(baseUrl, request);
    } catch {
      return failure('invalid_stream_request');
    }
    if (!Number.isSafeInteger(pageId) || pageId < 0) return failure('invalid_sender');
    const { streamId } = checked;
    const stream = register(pageId, streamId);
    if (!stream) return failure('stream_limit');
    const end = () => forget(pageId, streamId, stream);

    try {
      const response = await send(checked, stream);
      const { ok, status, body } = response;
      const contentType = response.headers.get('content-type') ?? '';
      const isEventStream = /^text\/event-stream\s*(?:;|$)/i.test(contentType);
      if (!stream.closed && ok && isEventStream && body) {
        const passOn = (event: AgentStreamEvent) => emit(pageId, event);
        // Not awaited: the page gets its reply while bytes still flow, and the stream keeps its
        // place until the loop is over.
        void forward(body.getReader(), streamId, stream, passOn).finally(end);
        return { ok: true, status, contentType };
      }
      end();
      // An unread body would keep its connection busy. A failure to cancel it changes nothing
      // about the reply.
      await body?.cancel().catch(() => {});
      if (stream.closed) return failure('stream_cancelled');
      return { ok: false, status, contentType, error: ok ? 'invalid_stream_response' : 'stream_http_error' };
    } catch (error) {
      end();
      // The signal doesn't tell which timer or call aborted it, so timeouts and cancellation share
      // a code.
      const reply = failure(stream.abort.signal.aborted ? 'stream_timeout_or_cancelled' : 'network_error');
      return { ...reply, ...(hasNeverLeft(error) && { neverLeft: true }) };
    }
  }

  function cancel(pageId: number, streamId: string): { ok: true } {
    const stream = streamsOfPage.get(pageId)?.get(streamId);
    if (stream) {
      stream.closed = true;
      // Makes a pending read in `forward` reject; with `closed` already set, that rejection emits
      // no error event.
      stream.abort.abort();
      forget(pageId, streamId, stream);
    }
    return { ok: true };
  }

  function closeSender(pageId: number): void {
    // The names are copied first because `cancel` deletes from the map they come from.
    for (const streamId of [...(streamsOfPage.get(pageId)?.keys() ?? [])]) cancel(pageId, streamId);
  }

  return { start, cancel, closeSender };
}

const failure = (error: string): AgentStreamReply => ({ ok: false, status: 0, contentType: '', error });

async function forward(
  reader: ReadableStreamDefaultReader<Uint8Array>,
  streamId: string,
  stream: OpenStream,
  emit: (event: AgentStreamEvent) => void,
): Promise<void> {
  let received = 0;
  try {
    while (!stream.closed) {
      const { done, value } = await reader.read();
      if (done) break;
      received += value.length;
      // Checked before the block is emitted, so nothing of the block that crosses the limit
      // reaches the page.
      if (received > mostBytes) throw new Error('stream_too_large');
      // A block of 150,000 bytes goes out as 65,536, 65,536 and 18,928. `closed` is looked at
      // again before each piece, as a cancel may come from within `emit`.
      for (let at = 0; at < value.length && !stream.closed; at += chunkBytes) {
        // A copy: the rest of the block must not travel with each piece.
        emit({ streamId, type: 'chunk', data: value.slice(at, at + chunkBytes) });
      }
    }
    if (!stream.closed) emit({ streamId, type: 'end' });
  } catch {
    const error = received > mostBytes ? 'stream_too_large' : 'stream_interrupted';
    if (!stream.closed) emit({ streamId, type: 'error', error });
    // After too many bytes the response is still open, and the abort ends it.
    stream.abort.abort();
  } finally {
    reader.releaseLock();
  }
}
