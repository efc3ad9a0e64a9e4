import type { TextStore } from '../../base/page-storage.ts';

/** A page store for tests, full once its texts have more characters than it has room for. */
export function memoryStorage(): TextStore & { texts: Map<string, string>; room: number } {
  const texts = new Map<string, string>();
  return {
    texts,
    room: 5_000_000,
    getItem: (key) => texts.get(key) ?? null,
    setItem(key, text) {
      const others = [...texts].filter(([name]) => name !== key).reduce((sum, [, other]) => sum + other.length, 0);
      if (others + text.length > this.room) throw new DOMException('full', 'QuotaExceededError');
      texts.set(key, text);
    },
  };
}
