import { builtInServiceAddress } from '../../bridge/cloud.ts';
import { fieldsOf } from '../bridge/read-arguments.ts';
import type { HttpFetch } from '../cloud/http-client.ts';
import { PlatformAccountSessionError } from './account-error.ts';

/** Always the built-in address: no setting decides who confirms an account. */
const ACCOUNT_ME_URL = `${builtInServiceAddress}/account/me`;
const MAX_PLATFORM_ACCOUNT_ME_BYTES = 65_536;

/**
 * Asks the service whose token this is and gives the account's id. When `cancelled` fires, its reason is the outcome at
 * once: a connection that hangs can't hold up whoever cancelled.
 */
export function readActor(fetchAccountMe: HttpFetch, accessToken: string, cancelled: AbortSignal): Promise<number> {
  return new Promise((resolve, reject) => {
    cancelled.addEventListener('abort', () => reject(cancelled.reason), { once: true });
    askService(fetchAccountMe, accessToken, cancelled).then(resolve, (error) =>
      reject(
        error instanceof PlatformAccountSessionError
          ? error
          : new PlatformAccountSessionError('ACCOUNT_ME_TRANSPORT_FAILED'),
      ),
    );
  });
}

async function askService(fetchAccountMe: HttpFetch, accessToken: string, cancelled: AbortSignal): Promise<number> {
  const response = await fetchAccountMe(ACCOUNT_ME_URL, {
    method: 'GET',
    headers: { Authorization: `Bearer ${accessToken}` },
    redirect: 'error',
    signal: cancelled,
  });
  const reader = response.body?.getReader();
  const stopReading = () => void reader?.cancel().catch(() => {});
  cancelled.addEventListener('abort', stopReading, { once: true });
  try {
    cancelled.throwIfAborted();
    if (response.status !== 200) throw new PlatformAccountSessionError('ACCOUNT_ME_HTTP_REJECTED');
    if (response.redirected || (response.url && response.url !== ACCOUNT_ME_URL)) {
      throw new PlatformAccountSessionError('ACCOUNT_ME_REDIRECT_REJECTED');
    }
    const declaredLength = response.headers.get('content-length') ?? '';
    if (/^\d+$/.test(declaredLength) && Number(declaredLength) > MAX_PLATFORM_ACCOUNT_ME_BYTES) {
      throw new PlatformAccountSessionError('ACCOUNT_ME_BODY_TOO_LARGE');
    }
    if (!reader) throw new PlatformAccountSessionError('ACCOUNT_ME_INVALID_JSON');
    return actorId(await readLimited(reader, cancelled));
  } finally {
    stopReading();
  }
}

interface ByteReader {
  read(): Promise<{ done: boolean; value?: Uint8Array }>;
}

async function readLimited(reader: ByteReader, cancelled: AbortSignal): Promise<Buffer> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for (;;) {
    const { done, value } = await reader.read();
    cancelled.throwIfAborted();
    if (done || !value) return Buffer.concat(pieces);
    size += value.byteLength;
    if (size > MAX_PLATFORM_ACCOUNT_ME_BYTES) throw new PlatformAccountSessionError('ACCOUNT_ME_BODY_TOO_LARGE');
    pieces.push(value);
  }
}

function actorId(reply: Uint8Array): number {
  const { actor_user_id: id } = fieldsOf(parseJson(reply));
  if (typeof id === 'number' && Number.isSafeInteger(id) && id > 0) return id;
  throw new PlatformAccountSessionError('ACCOUNT_ME_INVALID_ACTOR');
}

function parseJson(reply: Uint8Array): unknown {
  try {
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(reply));
  } catch {
    throw new PlatformAccountSessionError('ACCOUNT_ME_INVALID_JSON');
  }
}
