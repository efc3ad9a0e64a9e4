import { apiBaseUrl } from '../core/base/client-constants.ts';
import { desktopBridge } from '../core/base/desktop.ts';
import { bytesArrayFromBridge } from '../forms/assets/library-bridge.ts';

/** Films of several minutes, over slow lines. */
const limits = { timeoutMs: 600_000, maxBytes: 512 * 1024 * 1024 };

/** Undefined: nothing can be fetched from there. */
export function resolveMediaAddress(address: string): string | undefined {
  const text = address.trim();
  if (/^https?:\/\//i.test(text)) return text;
  const base = `${apiBaseUrl}/`;
  return text.startsWith('/') && URL.canParse(text, base) ? new URL(text, base).href : undefined;
}

/**
 * Only the service itself learns who is signed in. An address in a task may lead anywhere, and signed addresses of a
 * storage refuse a second proof.
 */
function signInFor(address: string, accessToken: string | undefined): Record<string, string> {
  const { protocol, origin } = new URL(address);
  const isService = protocol === 'https:' && origin === new URL(apiBaseUrl).origin;
  return isService && accessToken ? { Authorization: `Bearer ${accessToken}` } : {};
}

/** The whole file, in the page's memory. */
export async function fetchMedia(address: string, accessToken: string | undefined): Promise<Blob> {
  const headers = signInFor(address, accessToken);
  const download = desktopBridge()?.downloadBinary;
  if (download) {
    const { ok, bytes, contentType } = await download({ url: address, headers, ...limits });
    if (!ok) throw new Error('media download failed');
    return mediaFile(bytesArrayFromBridge(bytes), contentType || 'audio/mpeg');
  }
  const reply = await fetch(address, { headers });
  if (!reply.ok) throw new Error(`media download failed ${reply.status}`);
  return mediaFile(await reply.arrayBuffer(), reply.headers.get('content-type') ?? '');
}

/**
 * A company's network or a virus scanner may answer in place of the server, with a page of its own, and the service itself
 * may say no with the status of a success.
 */
function mediaFile(bytes: BlobPart, contentType: string): Blob {
  if (/^\s*(?:text\/html|application\/json)\b/i.test(contentType)) throw new Error('words came in place of the file');
  return new Blob([bytes], { type: safeMediaType(contentType) });
}

/** A file is shown under the type that its server names. As a document it could read what the pages store. */
export function safeMediaType(contentType: string): string {
  const [type = ''] = contentType.toLowerCase().split(';');
  const name = type.trim();
  if (/^(?:audio|video)\/[\w.+-]+$|^image\/(?:png|jpeg|webp|gif|avif|bmp)$/.test(name)) return name;
  return /^text\/(?:plain|vtt|srt)$|^application\/x-subrip$/.test(name)
    ? 'text/plain;charset=utf-8'
    : 'application/octet-stream';
}

let openedAddress = '';

/** Until then the window that shows the file can be wound back. */
export function releaseOpenedMedia(): void {
  URL.revokeObjectURL(openedAddress);
  openedAddress = '';
}

const releaseAfterSavingMs = 2_000;

export async function openOrSaveMedia(
  address: string,
  accessToken: string | undefined,
  fileName: string,
  action: 'open' | 'save',
): Promise<void> {
  const usable = resolveMediaAddress(address);
  if (!usable) throw new Error('媒体地址暂不可用。');
  const file = URL.createObjectURL(await fetchMedia(usable, accessToken));
  if (action === 'open') {
    releaseOpenedMedia();
    openedAddress = file;
    window.open(file, '_blank', 'noopener');
  } else {
    Object.assign(document.createElement('a'), { href: file, download: fileName }).click();
    setTimeout(() => URL.revokeObjectURL(file), releaseAfterSavingMs);
  }
}
