/** A page store for tests, full once its texts have more characters than it has room for. */
export function memoryStorage() {
  const texts = new Map<string, string>();
  return {
    texts,
    room: 5_000_000,
    get length() {
      return texts.size;
    },
    key: (place: number) => [...texts.keys()][place] ?? null,
    getItem: (key: string) => texts.get(key) ?? null,
    clear: () => texts.clear(),
    removeItem: (key: string): void => void texts.delete(key),
    setItem(key: string, text: string): void {
      const others = [...texts].filter(([name]) => name !== key).reduce((sum, [, other]) => sum + other.length, 0);
      if (others + text.length > this.room) throw new DOMException('full', 'QuotaExceededError');
      texts.set(key, text);
    },
  };
}

/** The store of the page that a test plays. `vi.unstubAllGlobals` brings it back. */
export function pageStore() {
  const storage = memoryStorage();
  Object.defineProperty(globalThis, 'localStorage', { value: storage, configurable: true });
  return storage;
}
