/**
 * Whether an address that came from outside may be given to a picture or a film of the page. Others do more than show
 * something: `file://server/…` makes Windows sign in at that server, and so do `//server/…` and our own scheme for files
 * of this computer. `blob:` is for the seller's files that the page holds.
 */
export function isDrawableAddress(address: unknown): address is string {
  if (typeof address !== 'string' || !URL.canParse(address)) return false;
  return ['https:', 'http:', 'blob:'].includes(new URL(address).protocol);
}

/** The address where it may be drawn. */
export const drawableAddress = (address: unknown): string | undefined =>
  isDrawableAddress(address) ? address : undefined;
