/*
 * Sends one blob to a given address as a single PUT, ended early by the caller's signal or the
 * timeout. A reply that isn't ok becomes an error, so returning normally means that the storage
 * accepted the file.
 */
import { race } from '../../base/race.ts';
import type { Network } from '../transport/network.ts';
import { storageHeaders } from './storage-headers.ts';

/**
 * Fifteen minutes for the whole PUT.
 */
const putTimeoutMs = 900_000;

/** Puts a large video straight to storage, without anything that belongs to the sign-in. */
export async function uploadVideoToolsFile(
  url: string,
  file: Blob,
  givenHeaders: Record<string, unknown>,
  signal: AbortSignal | undefined,
  network: Network,
): Promise<void> {
  const headers = storageHeaders(givenHeaders, file, ['authorization', 'cookie']);
  const limits = {
    signal,
    timeoutMs: putTimeoutMs,
    aborted: () => signal?.reason,
    timedOut: () => new DOMException('signal timed out', 'TimeoutError'),
  };
  const reply = await race(limits, (ended) =>
    network.fetch(url, { method: 'PUT', headers, body: file, credentials: 'omit', signal: ended }),
  );
  if (!reply.ok) throw new Error('video_upload_failed');
}
