/** What a store holds under the key; null when that is missing or can't be read. */
export function readStoredJson(store: Storage, key: string): unknown {
  try {
    return JSON.parse(store.getItem(key) ?? 'null');
  } catch {
    return null;
  }
}

/** False: the store is full. For what may be lost, such as drafts; what was paid for needs more than this. */
export function writeStoredJson(store: Storage, key: string, value: unknown): boolean {
  try {
    store.setItem(key, JSON.stringify(value));
    return true;
  } catch {
    return false;
  }
}
