/*
 * Writes a length given as a number or as numeric text in minutes and seconds. For a card, the
 * payload's length comes before the editor's.
 */
import type { CanvasNode } from '../document/canvas-records.ts';

/** "1:15"; '' when the length isn't known. */
export function durationText(seconds: unknown): string {
  const rounded = Math.round(lengthOf(seconds));
  // Rounding comes before the split, so 59.7 gives "1:00" and not "0:60"; 74.6 gives "1:15".
  return lengthOf(seconds) > 0 ? `${Math.floor(rounded / 60)}:${String(rounded % 60).padStart(2, '0')}` : '';
}

export const nodeDurationText = ({ current_payload, editor_state }: CanvasNode): string =>
  durationText(current_payload?.duration_seconds) || durationText(editor_state?.duration_seconds);

function lengthOf(value: unknown): number {
  // Text that is no number becomes NaN, which ends as 0 below.
  const seconds = typeof value === 'string' ? Number(value) : value;
  return typeof seconds === 'number' && Number.isFinite(seconds) ? seconds : 0;
}
