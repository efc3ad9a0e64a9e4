/*
 * Stores an account's requests as one JSON document and reads them back by request id. Reading for
 * display treats a damaged document as empty, while writing and clearing throw on it, so that
 * damaged records are not overwritten. The parsed list is kept until the stored text changes.
 */
import { pageStorage, type TextStore } from '../../core/base/page-storage.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { type PosePendingRecord, parsePendingRecords, pendingRecordsText } from './pending-records.ts';
import { hasOutcome, keepOpenAndNewest } from './settled-records.ts';

export type PoseStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

const pendingKey = (accountScope: string) => `pose:pending:${accountScope}`;

/** Whether a picture that may be paid for hasn't reached the account's folder yet. Only the pose page sees to that. */
export function hasOpenRequests(accountScope: string, store: TextStore = pageStorage): boolean {
  try {
    const records = parsePendingRecords(store.getItem(pendingKey(accountScope)));
    // A single record without an outcome is enough.
    return records.some((record) => !hasOutcome(record, store, accountScope));
  } catch {
    // A damaged document can't tell what is open, so the answer is no.
    return false;
  }
}

export const notStored = '本地任务记录未能保存，本次未提交；请检查本地存储空间后重试';

/** The account's requests in the page's storage, by request id. */
export function createPendingRecords(storage: PoseStorage, accountScope: string) {
  const key = pendingKey(accountScope);
  // Since the text is compared at each read, changes made elsewhere in the same storage are
  // noticed too. Text that fails to parse is not remembered and throws again next time.
  let known: { text: string | null; records: PosePendingRecord[] } | undefined;
  function readStrictly(): PosePendingRecord[] {
    const text = storage.getItem(key);
    // Asked at every change on the page; a folder's records are long.
    if (known?.text !== text || !known) known = { text, records: parsePendingRecords(text) };
    return known.records;
  }
  const isReadable = (): boolean => {
    try {
      readStrictly();
      return true;
    } catch {
      return false;
    }
  };
  // Callers get the remembered array itself, so they must not change it.
  const readAll = (): PosePendingRecord[] => (isReadable() ? readStrictly() : []);
  const find = (id: string) => readAll().find(({ body }) => body.clientRequestId === id);

  function write(record: PosePendingRecord): void {
    const records = readStrictly();
    const { clientRequestId } = record.body;
    // A known request is replaced in its place and nothing is dropped. Only a new one at the end
    // makes room by thinning out the older records.
    const place = records.findIndex(({ body }) => body.clientRequestId === clientRequestId);
    const items =
      place < 0 ? [...keepOpenAndNewest(records, storage, accountScope), record] : records.with(place, record);
    const text = pendingRecordsText(items);
    storage.setItem(key, text);
    // Storage may fail without throwing, so the text is read back. Callers that write before
    // sending are thereby stopped from sending what isn't on record.
    refuseUnless(storage.getItem(key) === text, notStored);
  }

  function clear(id: string): void {
    const rest = readStrictly().filter(({ body }) => body.clientRequestId !== id);
    // The last record takes the key with it, rather than leaving an empty list behind.
    if (rest.length > 0) storage.setItem(key, pendingRecordsText(rest));
    else storage.removeItem(key);
  }

  return { isReadable, readAll, find, write, clear, assertReadable: (): void => void readStrictly() };
}
