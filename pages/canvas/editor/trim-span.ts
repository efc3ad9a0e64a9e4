/*
 * Works out where the kept span lies after one edge or the whole of it was dragged, within the
 * film and the allowed lengths. It keeps no state, so the caller passes the span as it was before
 * the drag.
 */
import { clamp } from './editor-tracks.ts';

export type TrimHandle = 'start' | 'end' | 'span';

interface Span {
  sourceInUs: number;
  sourceOutUs: number;
}

interface TrimLimits {
  lengthUs: number;
  minimumUs: number;
  maximumUs: number;
}

/** The kept span after its handle was dragged by `byUs`, and the time that the film shows meanwhile. */
export function draggedSpan(
  handle: TrimHandle,
  { sourceInUs: from, sourceOutUs: to }: Span,
  byUs: number,
  { lengthUs, minimumUs, maximumUs }: TrimLimits,
): Span & { seekToUs: number } {
  if (handle === 'start') {
    // The start may go back until the span has its maximum length, and forward until the minimum
    // is left. If the end lies at 0.3 s and the minimum is 0.5 s, the inner `Math.min` makes that
    // last bound 0 instead of a negative time.
    const start = clamp(from + byUs, Math.max(0, to - maximumUs), to - Math.min(minimumUs, to));
    return { sourceInUs: start, sourceOutUs: to, seekToUs: start };
  }
  if (handle === 'end') {
    // Where less than the minimum is left after the start, the film's end becomes the bound.
    const least = from + Math.min(minimumUs, lengthUs - from);
    const end = clamp(to + byUs, least, Math.min(lengthUs, from + maximumUs));
    return { sourceInUs: from, sourceOutUs: end, seekToUs: end };
  }
  // Both edges move together, so the length stays the same and the span stops at either end of the
  // film.
  const start = clamp(from + byUs, 0, lengthUs - (to - from));
  return { sourceInUs: start, sourceOutUs: start + (to - from), seekToUs: start };
}
