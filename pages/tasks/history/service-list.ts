import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { historyItemsFromPayload } from '../../core/base/reply-lists.ts';
import { numericFromResponse, recordText } from '../../core/base/reply-readers.ts';

const newestTasks = 50;
const olderTasks = 200;
/** A press goes on for as long as it finds only tasks of the other market, but no further than this. */
export const mostOlderTasks = 1_000;

interface Page {
  items: readonly Fields[];
  /** Whether the service has more after the given number of tasks. */
  hasMore: (read: number) => boolean;
  namesTotal: boolean;
}

/** The account's tasks as the service lists them: of both markets, the newest first, as far as the seller has read. */
export function createServiceList({ fetchAccountHistory }: Pick<ApiClient, 'fetchAccountHistory'>) {
  let items: readonly Fields[] = [];
  /** How many tasks of the service's list that covers. */
  let read = 0;
  let hasOlder = false;
  let hasReadOn = false;

  async function readPage(limit: number, offset: number): Promise<Page> {
    const reply = await fetchAccountHistory(limit, offset);
    const page = historyItemsFromPayload(reply);
    const total = numericFromResponse(reply, ['total']);
    const hasMore = (count: number) => page.length > 0 && (total === undefined ? page.length >= limit : count < total);
    return { items: page, hasMore, namesTotal: total !== undefined };
  }

  return {
    items: () => items,
    hasOlder: () => hasOlder,

    /** Reads it anew, where nobody looks only the newest. Where that fails, it stays as it was. */
    async refresh(isWanted: () => boolean, isShown: boolean): Promise<void> {
      const reach = hasReadOn && isShown ? read : newestTasks;
      let fresh: readonly Fields[] = [];
      let count = 0;
      let page: Page;
      do {
        page = await readPage(Math.min(reach - count, olderTasks), count);
        if (!isWanted()) return;
        fresh = joined(fresh, page.items);
        count += page.items.length;
      } while (count < reach && page.hasMore(count));
      // New tasks have pushed the last ones out of reach.
      items = hasReadOn ? joined(fresh, items) : fresh;
      read = count + items.length - fresh.length;
      if (page.namesTotal || !hasReadOn) hasOlder = page.hasMore(read);
    },

    /** Gives the number of those sought that it has found. */
    async readOlder(isWanted: () => boolean, isSought: (item: Fields) => boolean): Promise<number> {
      for (let count = 0; count < mostOlderTasks; count += olderTasks) {
        const offset = read;
        const page = await readPage(olderTasks, offset);
        if (!isWanted()) break;
        const known = items.length;
        items = joined(items, page.items);
        read = Math.max(read, offset + page.items.length);
        hasReadOn = true;
        hasOlder = page.hasMore(read);
        const found = items.slice(known).filter(isSought).length;
        if (!hasOlder || found > 0) return found;
      }
      return 0;
    },
  };
}

/** A task that both name has moved on in the list while it was read. It stays one. */
function joined(items: readonly Fields[], others: readonly Fields[]): readonly Fields[] {
  const byId = new Map<string, Fields>();
  for (const item of [...items, ...others]) if (!byId.has(identityOf(item))) byId.set(identityOf(item), item);
  return [...byId.values()];
}

const identityOf = (item: Fields) => recordText(item, ['task_id', 'taskId', 'id']) || JSON.stringify(item);
