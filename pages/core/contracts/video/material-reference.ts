/** An id that the service gave an uploaded material; anything else could be an address or a path. */
export function isAssetIdText(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9][A-Za-z0-9._-]*$/.test(value);
}
