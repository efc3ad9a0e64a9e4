/** How an address begins; nothing is said about the rest. */
export function isHttpUrl(value: unknown): value is string {
  return typeof value === 'string' && /^https?:\/\//i.test(value);
}

/** The http(s) addresses of a list, or of a single text. */
export function httpUrlList(value: unknown): string[] {
  return [value].flat().filter(isHttpUrl);
}

const withoutQuery = (address: string) => address.replace(/[?#].*$/s, '');

/** Those that the other list doesn't name, whatever follows the path. */
export function addressesExcept(addresses: readonly string[], others: readonly string[]): string[] {
  const known = new Set(others.map(withoutQuery));
  return addresses.filter((address) => !known.has(withoutQuery(address)));
}
