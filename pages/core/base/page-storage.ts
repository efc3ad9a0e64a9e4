/** What a store holds under the key; null when that is missing or can't be read. */
export function readStoredJson(store: Storage, key: string): unknown {
  try {
    return JSON.parse(store.getItem(key) ?? 'null');
  } catch {
    return null;
  }
}
