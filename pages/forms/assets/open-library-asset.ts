import { desktopBridge } from '../../core/base/desktop.ts';
import { openExternalLink } from '../../core/base/external-links.ts';
import { isHttpUrl } from '../../core/base/http-url.ts';
import type { LibraryAsset } from './library-asset.ts';

/** Shows the asset outside the page: a library file in the system's program for it, an address in a window. */
export async function openLibraryAsset({
  filePath,
  url,
  previewUrl,
}: Pick<LibraryAsset, 'filePath' | 'url' | 'previewUrl'>): Promise<void> {
  const address = url || previewUrl;
  try {
    if (filePath) await desktopBridge()?.openPath?.(filePath);
    else if (isHttpUrl(address)) await openExternalLink(address);
    // Addresses of other kinds could run as a script.
    else if (/^(?:plrn-local|blob):/.test(address)) window.open(address, '_blank', 'noopener');
  } catch {
    // The system has shown why, or the file is gone.
  }
}
