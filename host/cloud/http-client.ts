import type { Readable } from 'node:stream';
import type { Agent, Dispatcher, RequestInit, Response } from 'undici';
import { NoConnectionError } from './connection-error.ts';

/**
 * Fails with a `NoConnectionError` when the request has never left. `onPieceSent` is called each time the line has taken
 * another piece of the body.
 */
export type HttpFetch = (address: string, init?: RequestInit, onPieceSent?: () => void) => Promise<Response>;

/**
 * A generation may take 20 minutes before its first header comes, and giving up on it would leave a charge uncertain.
 * So the client itself never does; each caller sets the limit of its own request.
 */
const limits = { headersTimeout: 0, bodyTimeout: 0 };
let patientAgent: Agent | undefined;

/** The host's HTTP client. It is larger than the rest of the host together, so the start doesn't wait for it. */
export const httpFetch: HttpFetch = async (address, init, onPieceSent) => {
  // Both must come from the same package.
  const { Agent, fetch, Response } = await import('undici');
  // Over HTTP/2 it would send again by itself what was under way when a connection closed.
  patientAgent ??= new Agent({ ...limits, allowH2: false });
  let hasBegun = false;
  const client = withoutRepeats(patientAgent, () => {
    hasBegun = true;
  });
  const dispatcher = onPieceSent ? inPieces(client, onPieceSent) : client;
  const reply = await fetch(address, { ...init, dispatcher }).catch((error: unknown) => {
    throw hasBegun ? error : new NoConnectionError(error);
  });
  if (reply.status !== hiddenStatus) return reply;
  const { statusText, headers } = reply;
  return new Response(reply.body, { status: misdirected, statusText, headers });
};

const misdirected = 421;
/** No server answers with it. */
const hiddenStatus = 999;

/**
 * `fetch` sends a request again by itself when it sees a 421. Paid ones must leave once, so it sees another number.
 * `onBegin` is called when a connection is there that can carry the request, before the first byte of it is written: for
 * each redirect anew.
 */
function withoutRepeats(agent: Agent, onBegin: () => void): Dispatcher {
  return agent.compose(
    (dispatch) => (options, handler) =>
      dispatch(options, {
        onRequestStart: (...args) => {
          onBegin();
          handler.onRequestStart?.(...args);
        },
        onRequestUpgrade: (...args) => handler.onRequestUpgrade?.(...args),
        onResponseStart: (controller, status, ...rest) =>
          handler.onResponseStart?.(controller, status === misdirected ? hiddenStatus : status, ...rest),
        onResponseData: (...args) => handler.onResponseData?.(...args),
        onResponseEnd: (...args) => handler.onResponseEnd?.(...args),
        onResponseError: (...args) => handler.onResponseError?.(...args),
      }),
  );
}

const pieceSize = 64 * 1024;
/** What `fetch` hands on, and the client takes, besides the types of its body. */
type Pieces = AsyncIterable<Uint8Array>;

/**
 * Cuts the body only where it leaves: one that is a stream from the start has no `Content-Length`, and can't follow a
 * redirect.
 */
function inPieces(client: Dispatcher, onPieceSent: () => void): Dispatcher {
  async function* cut(body: Pieces): Pieces {
    for await (const bytes of body) {
      for (let start = 0; start < bytes.length; start += pieceSize) {
        yield bytes.subarray(start, start + pieceSize);
        onPieceSent();
      }
    }
  }
  return client.compose((dispatch) => ({ body, ...options }, handler) => {
    const pieces = body ? cut(body as unknown as Pieces) : null;
    return dispatch({ ...options, body: pieces as unknown as Readable | null }, handler);
  });
}
