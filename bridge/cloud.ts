import { operation } from './operation.ts';

/** The service's built-in address, used by host and pages unless PLRN_API_BASE_URL names another one. */
export const builtInServiceAddress = 'https://api.pelorin.example';

/** The buckets of the service's object storage lie under it, unless PLRN_STORAGE_DOMAIN names another one. */
export const builtInStorageDomain = 'storage.pelorin.example';

/** How the service's access tokens and client keys begin; both are masked in everything that is logged. */
export const serviceTokenPrefixes = ['pa_', 'pk_'] as const;

/** A cloud request that the host performs for the page. */
export interface BridgeApiRequest {
  url: string;
  method?: string;
  headers?: Record<string, string>;
  /** JSON text, or bytes together with `binary`. */
  body?: string | Uint8Array;
  binary?: boolean;
  /**
   * Limit of the whole exchange; absent: the host's default; 0 or less: none. With `binary` it begins anew with each piece
   * that the line takes.
   */
  timeoutMs?: number;
}

export interface BridgeApiReply {
  ok: boolean;
  /** 408 when the time limit ran out; 0 when no reply came or the address was refused. */
  status: number;
  statusText: string;
  body: string;
  /** No connection came about. Without it a request that got no reply may have arrived. */
  neverLeft?: true;
}

export interface BinaryDownloadRequest {
  url: string;
  headers?: Record<string, string>;
  /** Absent: 30 s for the whole download. */
  timeoutMs?: number;
  /** Ends it earlier, once nothing has come for so long. */
  stallMs?: number;
  /** Absent: 100 MiB. */
  maxBytes?: number;
}

export interface BinaryDownloadReply {
  ok: boolean;
  status: number;
  statusText: string;
  contentType: string;
  bytes: Uint8Array;
}

export interface UpdatePackageRequest {
  url: string;
  sha256: string;
  fileName?: string;
  size?: number;
}

export interface UpdatePackageReply {
  ok: boolean;
  status: number;
  path: string;
  expectedSha256: string;
  actualSha256: string;
  size: number;
  message: string;
  reason?: 'invalid-sha256' | 'invalid-url' | 'download-error' | 'size-mismatch' | 'sha256-mismatch';
}

export interface OutfitDiagnosticEvent {
  requestId: string;
  model: string;
  phase: string;
  status: number;
  code: string;
}

export const cloudOperations = {
  apiRequest: operation<[request: BridgeApiRequest], BridgeApiReply>('api-request'),
  /** Whether the disk takes the record of a paid request, which has to outlive a crash. */
  hasRoomForRecords: operation<[], boolean>('has-room-for-records'),
  downloadBinary: operation<[request: BinaryDownloadRequest], BinaryDownloadReply>('download-binary'),
  downloadUpdatePackage: operation<[request: UpdatePackageRequest], UpdatePackageReply>('download-update-package'),
  diagnosticLog: operation<[], string>('diagnostic-log'),
  latestCompletedTask: operation<[], string>('latest-completed-task'),
  outfitDiagnosticEvent: operation<[event: OutfitDiagnosticEvent], void>('outfit-diagnostic-event'),
};
