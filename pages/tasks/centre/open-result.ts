import { desktopBridge } from '../../core/base/desktop.ts';
import { openExternalLink } from '../../core/base/external-links.ts';
import { localPathOf } from '../../core/tasks/saving/savable-images.ts';
import type { TaskCenterRow } from './task-rows.ts';

/** The file of a picture or video; '' for anything else: the system would start a program. */
export function localMediaPath(address: string): string {
  const path = localPathOf(address);
  return /\.(?:png|jpe?g|jfif|webp|gif|bmp|avif|mp4|m4v|mov|webm)$/i.test(path) ? path : '';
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
