/*
 * Builds the request listener for the browser extension and turns each request into one reply.
 * `handleHotCollectorBridge` decides in a fixed order: the form of the origin, greeting and status
 * question, pairing, and last the delivery paths, which it hands to the batch receivers. It
 * returns its reply or throws a refusal, and `answer` writes either of them. `paired` is a live
 * set that can change while a request waits, so it is looked up again after the pairing question.
 */
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import { BridgeRefusal, type BridgeReply, rejectIfStale, signInFirst } from './bridge-checks.ts';
import type { Collector } from './collector.ts';
import { type ExtensionPairing, isExtensionOrigin } from './pairing.ts';
import { receiveBatch, receiveForCloud } from './receive-batch.ts';
import { withBridgeLocalFields } from './session.ts';

const healthPath = '/hot-collector/bridge/health';
const statusPath = '/hot-collector/bridge/status';

/**
 * Answers at the door through which the browser extension delivers. Every web page can knock there, so nothing is read,
 * stored or asked before the request is known to come from an extension, and only a confirmed one gets past the greeting.
 */
export function extensionAnswers(
  collector: Collector,
  paired: ReadonlySet<string>,
  pairing: Pick<ExtensionPairing, 'request'>,
): RequestListener {
  async function handleHotCollectorBridge(request: IncomingMessage, response: ServerResponse): Promise<BridgeReply> {
    const { origin = '' } = request.headers;
    if (!isExtensionOrigin(origin)) return originNotAllowed;
    // A path such as `//[` throws here, so the origin has to be checked first for a stranger to
    // get 403 and not 500.
    const { pathname } = new URL(request.url ?? '/', 'http://127.0.0.1');
    const call = `${request.method} ${pathname}`;
    // Taken before the pairing question, because `rejectIfStale` needs the earlier state to
    // compare with.
    const asked = collector.session.captureHotCollectorSession();

    if (pathname === statusPath || pathname === healthPath) {
      if (request.method === 'OPTIONS') {
        // An extension that is not yet paired gets this far, so only GET is announced.
        allowOrigin(response, origin, 'GET,OPTIONS');
        return { status: 204 };
      }
      if (call === `GET ${healthPath}`) {
        allowOrigin(response, origin);
        return { status: 200, record: { ok: true, app: 'pelorin-client', feature: 'hot-collector-bridge' } };
      }
      // No other call raises the question. Its result is not read here; what counts is whether the
      // origin is in `paired` afterwards.
      if (call === `GET ${statusPath}` && !paired.has(origin)) await pairing.request(origin);
    }

    // These headers are set before the check for a stale session, so that a paired extension can
    // also read that refusal.
    if (paired.has(origin)) {
      allowOrigin(response, origin, 'GET,POST,OPTIONS');
      response.setHeader('Access-Control-Max-Age', '600');
    }
    // The question may have stood open for long.
    rejectIfStale(collector, asked);
    if (!paired.has(origin)) return originNotAllowed;
    // From here on a revoked pairing ends the request as well.
    const snapshot = { ...asked, origin };
    if (request.method === 'OPTIONS') return { status: 204 };
    // Being signed out is no refusal here: an empty token still gets 200, with `logged_in` false
    // and a message.
    if (call === `GET ${statusPath}`) return { status: 200, record: statusRecord(snapshot.token !== '') };
    if (call === 'POST /hot-collector/bridge/batches') return receiveBatch(collector, request, snapshot);
    if (call === 'POST /hot-collector/bridge/cloud-sync') return receiveForCloud(collector, request, snapshot);
    return { status: 404, record: { detail: 'not_found' } };
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      writeBridgeJson(response, await handleHotCollectorBridge(request, response));
    } catch (error) {
      // A refusal carries its own status and record, so it is written like any reply.
      if (error instanceof BridgeRefusal) return writeBridgeJson(response, error);
      console.error('[hot-collector-bridge] request failed', error);
      const record = { detail: 'bridge_error', message: '爆款采集桥接处理失败' };
      // Once headers are out, a second `writeHead` would throw, so the failure is then only
      // logged.
      if (!response.headersSent) writeBridgeJson(response, { status: 500, record });
    }
  }

  return (request, response) => void answer(request, response);
}

const originNotAllowed: BridgeReply = { status: 403, record: { detail: 'origin_not_allowed' } };

const statusRecord = (isLoggedIn: boolean) =>
  withBridgeLocalFields({ connected: true, logged_in: isLoggedIn, ...(!isLoggedIn && { message: signInFirst }) });

/** Lets the extension read the reply; with `methods` also send such requests. */
function allowOrigin(response: ServerResponse, origin: string, methods?: string): void {
  response.setHeader('Access-Control-Allow-Origin', origin);
  // The reply names one origin, so a cache must not hand it to another.
  response.setHeader('Vary', 'Origin');
  if (!methods) return;
  response.setHeader('Access-Control-Allow-Methods', methods);
  response.setHeader('Access-Control-Allow-Headers', 'Content-Type');
}

function writeBridgeJson(response: ServerResponse, { status, record }: BridgeReply): void {
  // Covers the 204 of a preflight, which has no body.
  if (!record) {
    response.writeHead(status).end();
    return;
  }
  response
    .writeHead(status, { 'Content-Type': 'application/json; charset=utf-8', 'Cache-Control': 'no-store' })
    .end(JSON.stringify(record));
}
