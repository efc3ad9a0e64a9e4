/**
 * Whether an address that came from outside may be given to a picture or a film of the page. Others do more than show
 * something: `file://server/…` makes Windows contact that server.
 */
export function isDrawableAddress(address: unknown): address is string {
  if (typeof address !== 'string' || !URL.canParse(address)) return false;
  return ['https:', 'http:', 'blob:', 'plrn-local:'].includes(new URL(address).protocol);
}
