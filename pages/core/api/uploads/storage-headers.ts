/** Headers that the sending client sets itself. */
const clientHeaders = ['host', 'content-length', 'connection', 'accept-encoding'];

/** The headers for a signed storage address: those that the service asked for, and a content type in any case. */
export function storageHeaders(
  given: Record<string, unknown>,
  file: Blob,
  refused: readonly string[] = [],
): Record<string, string> {
  const unwanted = [...clientHeaders, ...refused];
  const headers = Object.entries(given)
    .map(([name, value]) => [name.trim(), value] as const)
    .filter(([name, value]) => name !== '' && (value ?? null) !== null && !unwanted.includes(name.toLowerCase()))
    .map(([name, value]) => [name, String(value)]);
  return withContentType<string>(Object.fromEntries(headers), file.type);
}

export function withContentType<Value>(
  headers: Record<string, Value>,
  contentType: string,
): Record<string, Value | string> {
  const isThere = Object.keys(headers).some((name) => name.toLowerCase() === 'content-type');
  return isThere ? headers : { ...headers, 'Content-Type': contentType || 'application/octet-stream' };
}
