/** How an address begins; nothing is said about the rest. */
export function isHttpUrl(value: unknown): value is string {
  return typeof value === 'string' && /^https?:\/\//i.test(value);
}

/** The http(s) addresses of a list, or of a single text. */
export function httpUrlList(value: unknown): string[] {
  return [value].flat().filter(isHttpUrl);
}
