import type { Response } from 'undici';
import type { HttpFetch } from '../cloud/http-client.ts';

/** What a transfer of private pictures works with. It ends with the signal, whatever it is waiting for. */
export interface PoseTransferContext {
  baseUrl: string;
  /** Sent to the service only, never to its storage. */
  accessToken: string;
  /** The buckets of the storage lie under it. */
  storageDomain: string;
  /** Throws when the page no longer belongs to the account. Asked after every wait. */
  assertCurrent(): void;
  fetch: HttpFetch;
  signal: AbortSignal;
}

/** A picture of the private storage. */
export const mostImageBytes = 20 * 1024 ** 2;

export const isPoseId = (id: unknown): id is string => typeof id === 'string' && /^[\w-]{1,80}$/.test(id);

/** No answer may lead elsewhere, and none is kept. */
export const readOnce = { redirect: 'error', cache: 'no-store' } as const;

export const asAccount = ({ accessToken }: Pick<PoseTransferContext, 'accessToken'>) => ({
  Authorization: `Bearer ${accessToken}`,
});

/** The body of a successful answer; an endless one costs no more memory than the limit. */
export async function readBounded(
  { ok, headers, body }: Response,
  most: number,
  subject: 'POSE_ASSET' | 'POSE_TEMPLATE',
): Promise<Uint8Array> {
  if (!ok || !body) throw new Error(`${subject}_DOWNLOAD_FAILED`);
  const tooLarge = () => new Error(`${subject}_TOO_LARGE`);
  const declared = headers.get('content-length');
  if (declared !== null && !(/^\d+$/.test(declared) && Number(declared) <= most)) {
    await body.cancel();
    throw tooLarge();
  }
  const pieces: Uint8Array[] = [];
  let size = 0;
  // Leaving the loop cancels the stream.
  for await (const piece of body) {
    size += piece.length;
    if (size > most) throw tooLarge();
    pieces.push(piece);
  }
  if (size === 0) throw new Error(`${subject}_EMPTY`);
  return new Uint8Array(Buffer.concat(pieces, size));
}

/** The record that the bytes hold as JSON; undefined for anything else. */
export function recordIn(bytes: Uint8Array | string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(typeof bytes === 'string' ? bytes : new TextDecoder().decode(bytes));
    return typeof value === 'object' && value !== null && !Array.isArray(value)
      ? (value as Record<string, unknown>)
      : undefined;
  } catch {
    return undefined;
  }
}
