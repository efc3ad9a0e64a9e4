import { desktopBridge } from '../../core/base/desktop.ts';
import { openExternalLink } from '../../core/base/external-links.ts';
import type { TaskCenterRow } from './task-rows.ts';

const previewPrefix = 'plrn-local://preview/';

/** The file behind the preview address of a picture or video; '' for anything else: the system would start a program. */
export function localMediaPath(address: string): string {
  const path = address.startsWith(previewPrefix) ? decodedPath(address.slice(previewPrefix.length)) : address;
  const isOnThisComputer = /^(?:[a-z]:[\\/]|\\\\|\/)/i.test(path);
  return isOnThisComputer && /\.(?:png|jpe?g|webp|gif|bmp|avif|mp4|m4v|mov|webm)$/i.test(path) ? path : '';
}

function decodedPath(code: string): string {
  try {
    const bytes = atob(code.replaceAll('-', '+').replaceAll('_', '/'));
    return new TextDecoder().decode(Uint8Array.from(bytes, (byte) => byte.charCodeAt(0)));
  } catch {
    return '';
  }
}

/** What the service names is only ever opened as a web page. */
export async function openResult({ source, resultUrl }: TaskCenterRow): Promise<void> {
  const file = source === 'local' ? localMediaPath(resultUrl) : '';
  try {
    if (file) await desktopBridge()?.openPath?.(file);
    else await openExternalLink(resultUrl);
  } catch {
    // The file is gone, or the address is none.
  }
}
