import { isHttpUrl } from '../../base/http-url.ts';

const maxAddressLength = 8192;

/** Names a file on this computer: by preview address, file address, drive path or network path. */
export function isLocalPreviewAsset(image: string): boolean {
  return /^(?:plrn-local:\/\/|file:\/\/|[a-z]:[\\/]|\\\\)/i.test(image);
}

/** The path of the file that a preview address or a path names; '' for anything else. */
export function localPathOf(address: string): string {
  const [, code] = /^plrn-local:\/\/preview\/([^?]*)/.exec(address) ?? [];
  const path = code === undefined ? address : decodedPath(code);
  return /^(?:[a-z]:[\\/]|\\\\|\/)/i.test(path) ? path : '';
}

function decodedPath(code: string): string {
  try {
    const bytes = atob(code.replaceAll('-', '+').replaceAll('_', '/'));
    return new TextDecoder().decode(Uint8Array.from(bytes, (byte) => byte.charCodeAt(0)));
  } catch {
    return '';
  }
}

/** An address that is worth keeping. Pictures inside their own address would fill the page store. */
export function isSavableImage(image: unknown): image is string {
  if (typeof image !== 'string' || image.length > maxAddressLength) return false;
  return isHttpUrl(image) || isLocalPreviewAsset(image);
}

export function isSavableImageList(images: unknown): images is string[] {
  return Array.isArray(images) && images.length > 0 && images.every(isSavableImage);
}
