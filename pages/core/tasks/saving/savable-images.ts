import { isHttpUrl } from '../../base/http-url.ts';

const maxAddressLength = 8192;

/** Names a file on this computer: by preview address, file address, drive path or network path. */
export function isLocalPreviewAsset(image: string): boolean {
  return /^(?:plrn-local:\/\/|file:\/\/|[a-z]:[\\/]|\\\\)/i.test(image);
}

/** An address that is worth keeping. Pictures inside their own address would fill the page store. */
export function isSavableImage(image: unknown): image is string {
  if (typeof image !== 'string' || image.length > maxAddressLength) return false;
  return isHttpUrl(image) || isLocalPreviewAsset(image);
}

export function isSavableImageList(images: unknown): images is string[] {
  return Array.isArray(images) && images.length > 0 && images.every(isSavableImage);
}
