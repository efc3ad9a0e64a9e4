import { accountScopedKey } from '../base/account-scope.ts';
import type { BusinessMode } from '../base/business-mode.ts';
import type { PageId } from '../base/page-id.ts';
import { pageStorage, readStoredJson, writeStoredJson } from '../base/page-storage.ts';
import { accountKeys } from '../base/storage-keys.ts';
import { createLastOrders, type KnownOrders, type LastOrders, storedOrders } from './last-orders.ts';
import * as pageTasks from './store/task-store.ts';

/** A page, or one that has its orders apart for each market. */
export type OrderPlace = PageId | `${PageId}:${BusinessMode}`;

/**
 * The last orders of a page that goes on with what an earlier start has left unsent. That may wait for days, and only here
 * stands whether the same was paid for otherwise: those records leave the list with their cards. So what is known of such
 * things outlives the program, for as long as one of their requests waits.
 */
export function createLastingOrders(
  place: OrderPlace,
  tasks: Pick<pageTasks.TaskStore, 'loadGenerationTasks' | 'watchGenerationTasks' | 'writeGenerationTasks'> = pageTasks,
): LastOrders {
  const key = accountScopedKey(`${accountKeys.ordersLeft}:${place}`);
  const listed = new Set(tasks.loadGenerationTasks().map(({ id }) => id));
  const orders = createLastOrders(
    tasks,
    ofLeftThings(storedOrders(readStoredJson(pageStorage, key)), (id) => listed.has(id)),
  );
  orders.known.subscribe((known) => void writeStoredJson(pageStorage, key, ofLeftThings(known)));
  return orders;
}

function ofLeftThings(known: KnownOrders, isListed = (_id: string) => true): KnownOrders {
  const isLeft = ([id, state]: [string, string]) => state === 'unsent' && isListed(id);
  const things = Object.entries(known);
  return Object.fromEntries(
    things.filter(([, orders]) => orders.some(({ requests }) => Object.entries(requests).some(isLeft))),
  );
}
