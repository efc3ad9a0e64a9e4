import path from 'node:path';

const previewPrefix = 'plrn-local://preview/';

/** The address by which a page shows a local file. */
export function localPreviewUrl(file: string): string {
  return previewPrefix + Buffer.from(file, 'utf8').toString('base64url');
}

/** The absolute path that a preview address carries. */
export function localPreviewPath(address: string): string {
  const file = Buffer.from(encodedPath(address), 'base64url').toString('utf8');
  if (!path.isAbsolute(file)) throw new Error('invalid local preview path');
  return file;
}

function encodedPath(address: string): string {
  if (!URL.canParse(address)) return '';
  const { pathname, host } = new URL(address);
  return pathname.replace(/^\/+/, '') || (host === 'preview' ? '' : host);
}
