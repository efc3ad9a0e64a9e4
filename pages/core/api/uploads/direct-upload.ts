import { race } from '../../base/race.ts';
import { transportError } from '../../base/request-errors.ts';
import { askHost, type Network } from '../transport/network.ts';
import { storageHeaders } from './storage-headers.ts';

/** The host counts it anew while the file moves. The page's own client doesn't say whether it does. */
const putTimeoutMs = 180_000;

/** Puts a file to the storage address that the service has signed for it. */
export async function putToSignedUrl(
  url: string,
  file: Blob,
  givenHeaders: Record<string, unknown>,
  network: Network,
): Promise<void> {
  const headers = storageHeaders(givenHeaders, file);
  const apiRequest = network.bridge?.apiRequest;
  if (apiRequest) {
    const body = new Uint8Array(await file.arrayBuffer());
    const request = { url, method: 'PUT', headers, body, binary: true, timeoutMs: putTimeoutMs };
    const reply = await askHost(apiRequest, request);
    if (reply && (reply.ok || reply.status !== 0)) return assertStored(reply);
  }
  const limits = { timeoutMs: putTimeoutMs, timedOut: () => transportError('request_timeout') };
  const reply = await race(limits, (signal) =>
    network.fetch(url, { method: 'PUT', headers, body: file, signal }).catch((cause: unknown) => {
      throw transportError('network_error', { cause });
    }),
  );
  assertStored(reply);
}

function assertStored({ ok, status, statusText }: Pick<Response, 'ok' | 'status' | 'statusText'>): void {
  if (!ok) throw new Error(`素材直传失败（HTTP ${status}${statusText && `：${statusText}`}）`);
}
