/*
 * Declares the page's calls to the hot collector: handing over a session, reading the bridge's
 * state, passing on local requests and exporting. Every operation shares one refusal value, so an
 * untrusted sender gets a resolved reply, not a rejection.
 */
import { operation, untrustedSender } from './operation.ts';

export interface CollectorBridgeState {
  running: boolean;
  host: string;
  port: number;
  address: string;
  error: string;
}

export interface LocalCollectorReply {
  ok: boolean;
  status: number;
  statusText: string;
  /** JSON text. */
  body: string;
}

/**
 * `canceled` is kept apart from `ok`, so a caller can tell a cancelled export from a failed one.
 */
export interface ExportReply {
  ok: boolean;
  canceled: boolean;
  path: string;
}

/**
 * Test for `code` to recognise a refusal: `CollectorBridgeState` has no `ok`, and in the other
 * replies `ok: false` can also be an ordinary failure.
 */
export interface CollectorRefusal {
  ok: false;
  code: typeof untrustedSender;
}
const refused: CollectorRefusal = { ok: false, code: untrustedSender };

export const collectorOperations = {
  setHotCollectorBridgeSession: operation<[session: { accessToken: string }], { ok: true } | CollectorRefusal>(
    'hot-collector-bridge-session',
    { refused },
  ),
  hotCollectorBridgeStatus: operation<[], CollectorBridgeState | CollectorRefusal>('hot-collector-bridge-status', {
    refused,
  }),
  hotCollectorLocalRequest: operation<
    [request: { method: string; path: string; body?: unknown }],
    LocalCollectorReply | CollectorRefusal
  >('hot-collector-local-request', { refused }),
  /** No page calls it: the service prepares no exports yet. */
  hotCollectorExport: operation<
    [request: { url: string; headers?: Record<string, string>; fileName?: string }],
    ExportReply | CollectorRefusal
  >('hot-collector-export', { refused }),
  hotCollectorExportContent: operation<
    [request: { format: 'csv' | 'json'; fileName?: string; content: string }],
    ExportReply | CollectorRefusal
  >('hot-collector-export-content', { refused }),
};
