import path from 'node:path';

const extensionsByContentType = new Map([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/jpg', 'jpg'],
  ['image/webp', 'webp'],
  ['image/gif', 'gif'],
  ['video/mp4', 'mp4'],
  ['video/webm', 'webm'],
  ['video/quicktime', 'mov'],
]);

/** The type itself, without its parameters. */
export const bareContentType = (contentType: string): string => (contentType.split(';')[0] ?? '').trim().toLowerCase();

const extensionFromContentType = (contentType: string): string =>
  extensionsByContentType.get(bareContentType(contentType)) ?? '';

const ascii = (bytes: Uint8Array, start: number, end: number) =>
  Buffer.from(bytes.subarray(start, end)).toString('latin1');
const beginsWith = (bytes: Uint8Array, ...signature: number[]) => signature.every((byte, at) => bytes[at] === byte);
const isGif = (bytes: Uint8Array) => ['GIF87a', 'GIF89a'].includes(ascii(bytes, 0, 6));
const isWebp = (bytes: Uint8Array) => ascii(bytes, 0, 4) === 'RIFF' && ascii(bytes, 8, 12) === 'WEBP';

/** A guess for naming a file. What may be opened or imported as an image is decided by `detectImageExtension`. */
export function extensionFromBytes(bytes: Uint8Array): string {
  if (bytes.length < 12) return '';
  if (beginsWith(bytes, 0x89, 0x50, 0x4e, 0x47)) return 'png';
  if (beginsWith(bytes, 0xff, 0xd8, 0xff)) return 'jpg';
  if (isWebp(bytes)) return 'webp';
  if (isGif(bytes)) return 'gif';
  if (ascii(bytes, 4, 8) !== 'ftyp') return '';
  return ascii(bytes, 8, 16).toLowerCase().includes('avif') ? 'avif' : 'mp4';
}

/** The type of an image by its signature; empty for anything else. */
export function detectImageExtension(bytes: Uint8Array): string {
  if (beginsWith(bytes, 0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a)) return 'png';
  if (beginsWith(bytes, 0xff, 0xd8, 0xff)) return 'jpg';
  if (isGif(bytes)) return 'gif';
  if (isWebp(bytes)) return 'webp';
  if (beginsWith(bytes, 0x42, 0x4d)) return 'bmp';
  if (beginsWith(bytes, 0x49, 0x49, 0x2a, 0x00) || beginsWith(bytes, 0x4d, 0x4d, 0x00, 0x2a)) return 'tif';
  if (ascii(bytes, 4, 8) !== 'ftyp') return '';
  const brand = ascii(bytes, 8, 12).toLowerCase();
  if (['avif', 'avis'].includes(brand)) return 'avif';
  return ['heic', 'heix', 'hevc', 'hevx', 'mif1', 'msf1'].includes(brand) ? 'heic' : '';
}

/**
 * What an address may name a file. Windows runs or mounts files under too many other endings to list, and a browser runs
 * the scripts of an SVG.
 */
const mediaExtension =
  /^(?:png|apng|jpe?g|jpe|jfif|webp|gif|bmp|tiff?|avif|hei[cf]|jxl|mp4|m4v|mov|webm|mkv|avi|mpe?g|3gp|ogv|mp3|wav|m4a|aac|ogg|oga|opus|flac)$/;

/** The extension under which an asset is saved: by its declared type, else its bytes, else its address; "bin" if unknown. */
export function extensionFromAsset(asset: string, contentType = '', bytes: Uint8Array = new Uint8Array()): string {
  const known = extensionFromContentType(contentType) || extensionFromBytes(bytes);
  if (known) return known;
  const named = extensionFromAddress(asset);
  return mediaExtension.test(named) ? named : 'bin';
}

function extensionFromAddress(asset: string): string {
  if (/^data:/i.test(asset)) return 'bin'; // parsing megabytes of payload as an address would hold up the host
  if (URL.canParse(asset)) return /\.([a-z0-9]{2,5})$/i.exec(new URL(asset).pathname)?.[1]?.toLowerCase() ?? 'bin';
  return path.extname(asset).slice(1).toLowerCase() || 'bin';
}

/** The extension of a film by its signature; empty for anything else. The type of Matroska files stands a little later. */
export function detectVideoExtension(bytes: Uint8Array): string {
  if (ascii(bytes, 4, 8) === 'ftyp') {
    if (detectImageExtension(bytes)) return '';
    return ascii(bytes, 8, 10) === 'qt' ? 'mov' : 'mp4';
  }
  if (ascii(bytes, 0, 4) === 'RIFF' && ascii(bytes, 8, 11) === 'AVI') return 'avi';
  if (!beginsWith(bytes, 0x1a, 0x45, 0xdf, 0xa3)) return '';
  return ascii(bytes, 0, 64).includes('webm') ? 'webm' : 'mkv';
}

/** With or without a heading of its own. */
export const isMp3 = (bytes: Uint8Array): boolean =>
  ascii(bytes, 0, 3) === 'ID3' || (bytes[0] === 0xff && ((bytes[1] ?? 0) & 0xe0) === 0xe0);

/** Whether the bytes begin like an MP4 or QuickTime file, or like a Matroska or WebM file. */
export const hasSupportedVideoSignature = (bytes: Uint8Array): boolean =>
  ascii(bytes, 4, 8) === 'ftyp' || beginsWith(bytes, 0x1a, 0x45, 0xdf, 0xa3);
