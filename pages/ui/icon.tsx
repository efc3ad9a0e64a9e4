/*
 * Draws a Lucide icon at one of six sizes with the stroke width listed for it; a caller's own
 * `strokeWidth` overrides that.
 */
import type { LucideIcon, LucideProps } from 'lucide-react';

/** Lines look equally strong at every size. */
const strokeWidths = { 12: 2.5, 14: 2, 16: 1.75, 20: 1.5, 24: 1.4, 28: 1.25 };

export type IconSize = keyof typeof strokeWidths;

export function Icon({
  of: Glyph,
  size = 16,
  ...rest
}: { of: LucideIcon; size?: IconSize } & Omit<LucideProps, 'size'>) {
  return <Glyph size={size} strokeWidth={strokeWidths[size]} {...rest} />;
}
