/** What most of the program needs of a page store; tests hand in one that is full or damaged. */
export type TextStore = Pick<Storage, 'getItem' | 'setItem'>;

/** The store of this page, for modules that tests also load where there is none. */
export const pageStorage: TextStore = {
  getItem: (key) => localStorage.getItem(key),
  setItem: (key, text) => localStorage.setItem(key, text),
};

/** What a store holds under the key; null when that is missing or can't be read. */
export function readStoredJson(store: TextStore, key: string): unknown {
  try {
    return JSON.parse(store.getItem(key) ?? 'null');
  } catch {
    return null;
  }
}

/** False: the store is full. For what may be lost, such as drafts; what was paid for needs more than this. */
export function writeStoredJson(store: TextStore, key: string, value: unknown): boolean {
  try {
    store.setItem(key, JSON.stringify(value));
    return true;
  } catch {
    return false;
  }
}
