import type { TextStore } from '../base/page-storage.ts';
import { installationKeys } from '../base/storage-keys.ts';
import { refuseUnless } from '../contracts/refuse-unless.ts';

/** New requests need a list that stays within this. Those that have left may make it longer. */
export const maxListLength = 2_000_000;

/**
 * What was paid for must find room for its results, however full the store is by then. So new requests need this many
 * free characters beside their own, and requests that have left may use them up.
 */
const reserveLength = 250_000;

/**
 * Lists of paid requests in the page store, each under a key of its own. What is written is read back. Every step of a
 * request reads its list several times, so a list is checked once for each text, and only what has changed is put into
 * words. Records are replaced, never changed.
 */
export function createRequestLists<Item extends { id: string }>(storage: TextStore) {
  /** By key: the text that was found right, and its records. */
  const checked = new Map<string, { text: string; records: readonly Item[] }>();
  const texts = new WeakMap<Item, string>();

  function textOfRecord(record: Item): string {
    const text = texts.get(record) ?? JSON.stringify(record);
    texts.set(record, text);
    return text;
  }

  /** Gives up the whole reserve at once: the list of tasks has to show the results too. */
  function storeWithReserve(key: string, text: string): void {
    try {
      storage.setItem(key, text);
    } catch {
      storage.setItem(installationKeys.imageRequestReserve, '');
      storage.setItem(key, text);
    }
  }

  function keepReserve(): void {
    const reserve = storage.getItem(installationKeys.imageRequestReserve) ?? '';
    if (reserve.length === reserveLength) return;
    storage.setItem(installationKeys.imageRequestReserve, ' '.repeat(reserveLength));
  }

  return {
    /** `check` throws at a record that can't be believed. Nothing of a damaged list is used. */
    read(key: string, check: (record: unknown) => asserts record is Item): readonly Item[] {
      const text = storage.getItem(key) || '[]';
      const known = checked.get(key);
      if (known?.text === text) return known.records;
      const list: unknown = JSON.parse(text);
      refuseUnless(Array.isArray(list), 'not a list of requests');
      const records = list.map((record: unknown) => {
        check(record);
        return record;
      });
      refuseUnless(new Set(records.map(({ id }) => id)).size === records.length, 'a request stands there twice');
      checked.set(key, { text, records });
      return records;
    },

    textOf: (records: readonly Item[]): string => `[${records.map(textOfRecord).join()}]`,

    /**
     * Takes only records that have been checked, and their text. `startsNothing`: no request of the list is new or about to
     * leave.
     */
    write(key: string, records: readonly Item[], text: string, startsNothing: boolean): void {
      if (checked.get(key)?.text === text) return;
      if (startsNothing) storeWithReserve(key, text);
      else {
        keepReserve();
        storage.setItem(key, text);
      }
      const stored = storage.getItem(key);
      refuseUnless(stored === text, 'the store holds something else');
      // The very text that later reads get: comparing that takes no time.
      checked.set(key, { text: stored, records });
    },
  };
}
