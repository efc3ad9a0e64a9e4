import type { Size } from '../document/canvas-records.ts';

export interface ExportSettings extends Size {
  fps: number;
  /** The lower, the better and larger. */
  crf: number;
  includeAudio: boolean;
}

const even = (length: number) => Math.round(length / 2) * 2;

/** Not larger than the source, and in even numbers, which the film's format asks for. */
export function fitWithinEdge({ width, height }: Size, edge: number): Size {
  const longest = Math.max(width, height);
  if (longest <= edge) return { width, height };
  return { width: even((width * edge) / longest), height: even((height * edge) / longest) };
}

const soundBits = 192_000;

/** In MiB, roughly. */
export function estimatedSize({ width, height, fps, crf, includeAudio }: ExportSettings, seconds: number): number {
  const bits = (width * height * fps * 0.07 * 23) / crf + (includeAudio ? soundBits : 0);
  return Math.max(0.1, (bits * seconds) / 8 / 1_048_576);
}
