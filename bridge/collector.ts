import { operation } from './operation.ts';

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

export interface ExportReply {
  ok: boolean;
  canceled: boolean;
  path: string;
}

export const collectorOperations = {
  setHotCollectorBridgeSession: operation<[session: { accessToken: string }], { ok: true }>(
    'set-hot-collector-bridge-session',
  ),
  hotCollectorBridgeStatus: operation<[], CollectorBridgeState>('hot-collector-bridge-status', {
    unavailable: { running: false, host: '127.0.0.1', port: 8792, address: '', error: '' },
  }),
  hotCollectorLocalRequest: operation<[request: { method: string; path: string; body?: unknown }], LocalCollectorReply>(
    'hot-collector-local-request',
    {
      unavailable: { ok: false, status: 500, statusText: 'local-hot-collector-error', body: '{"detail":""}' },
    },
  ),
  hotCollectorExport: operation<
    [request: { url: string; headers?: Record<string, string>; fileName?: string }],
    ExportReply
  >('hot-collector-export'),
  hotCollectorExportContent: operation<
    [request: { format: 'csv' | 'json'; fileName?: string; content: string }],
    ExportReply
  >('hot-collector-export-content'),
};
