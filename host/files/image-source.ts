import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { localPreviewPath } from '../links/local-preview.ts';

export const isWebSource = (source: string): boolean => /^https?:\/\//i.test(source);

/** The path that a text names as a preview address, a file address or a path; undefined when it names no local file. */
export function localPathOf(source: string): string | undefined {
  if (source.startsWith('plrn-local://')) return localPreviewPath(source);
  if (/^file:\/\//i.test(source)) return fileURLToPath(source);
  if (/^[a-z]:[\\/]/i.test(source) || source.startsWith('\\\\')) return source;
  return path.sep === '/' && path.isAbsolute(source) ? source : undefined;
}

interface DataUrl {
  mediaType: string;
  /** Where the base64 text begins. */
  payloadStart: number;
}

/** Reads only the head of the text: the payload may be hundreds of megabytes long. */
export function readDataUrl(source: string): DataUrl | undefined {
  const head = source.slice(0, source.indexOf(',') + 1);
  const mediaType = /^data:([^;]+);base64,$/i.exec(head)?.[1];
  const payloadStart = head.length;
  const hasLineBreak = ['\n', '\r', '\u2028', '\u2029'].some((end) => source.includes(end));
  return mediaType && source.length > payloadStart && !hasLineBreak ? { mediaType, payloadStart } : undefined;
}
