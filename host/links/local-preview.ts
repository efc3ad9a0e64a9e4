import path from 'node:path';
import { imageOperations } from '../../bridge/images.ts';
import { smallPreviewSide } from '../../bridge/small-previews.ts';
import { sellerFiles } from '../files/seller-files.ts';
import type { Host } from '../host.ts';
import { answerFile } from './answer-file.ts';
import { smallPicture } from './small-picture.ts';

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
  if (!address.startsWith('plrn-local:') || !URL.canParse(address)) return '';
  const { pathname, host } = new URL(address);
  return pathname.replace(/^\/+/, '') || (host === 'preview' ? '' : host);
}

export function registerLocalPreviews({ platform, serve }: Host): void {
  platform.serve('plrn-local', answerPreview);
  serve(imageOperations.fileUrls, (_caller, files) => {
    const paths = Array.isArray(files) ? files.filter((file) => typeof file === 'string' && file.trim()) : [];
    return Promise.all(paths.map(savedFileUrl));
  });
}

/**
 * The browser shows a picture of a known address from its memory, whatever the reply says of that. So a file that has got the
 * name of one that was moved away has an address of its own.
 */
async function savedFileUrl(file: string): Promise<string> {
  const address = localPreviewUrl(file);
  return sellerFiles.stat(file).then(
    ({ mtimeMs }) => `${address}?v=${Math.trunc(mtimeMs).toString(36)}`,
    () => address,
  );
}

async function answerPreview(request: Request): Promise<Response> {
  try {
    const file = localPreviewPath(request.url);
    const side = smallPreviewSide(request.url);
    const small = side > 0 && (await smallPicture(file, side));
    if (small) return new Response(small, { headers: { 'content-type': 'image/webp' } });
    return await answerFile(file, request.headers.get('range'));
  } catch {
    return new Response(null, { status: 404 });
  }
}
