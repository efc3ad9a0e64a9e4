import { accountScopedKey } from '../base/account-scope.ts';
import type { BusinessMode } from '../base/business-mode.ts';
import type { PageId } from '../base/page-id.ts';
import { pageStorage, readStoredJson, writeStoredJson } from '../base/page-storage.ts';
import { accountKeys } from '../base/storage-keys.ts';
import { createLastOrders, type KnownOrders, type LastOrders, storedOrders } from './last-orders.ts';
import * as pageTasks from './store/task-store.ts';

/** A page, or one that has its orders apart for each market. */
export type OrderPlace = PageId | `${PageId}:${BusinessMode}`;

/** Things. What was given up leaves when newer ones need its place: nobody asks for it any more. */
const mostKept = 500;

/**
 * The last orders of a page that goes on with what an earlier start has left unsent. That may wait for weeks, and only here
 * stands whether the same was paid for otherwise: the list of tasks keeps neither of them so long, and a closed card takes its
 * record along. So what is known of such things, and of those that were ordered with them, outlives the program. `known`: what
 * the records say of others.
 */
export function createLastingOrders(
  place: OrderPlace,
  tasks: Pick<pageTasks.TaskStore, 'loadGenerationTasks' | 'watchGenerationTasks' | 'writeGenerationTasks'> = pageTasks,
  known: KnownOrders = {},
): LastOrders {
  const key = accountScopedKey(`${accountKeys.ordersLeft}:${place}`);
  const listed = new Set(tasks.loadGenerationTasks().map(({ id }) => id));
  const kept = storedOrders(readStoredJson(pageStorage, key));
  const orders = createLastOrders(tasks, { ...known, ...withoutEnded(kept, listed) });
  /** Things that were ordered together. The next press makes all of them again once what was left of them has failed. */
  const presses = [Object.keys(kept)];
  orders.known.subscribe((now) => void writeStoredJson(pageStorage, key, ofLeftThings(now, presses)));
  return {
    ...orders,
    note(requests, wishes): void {
      presses.push(requests.map(({ thing }) => thing));
      orders.note(requests, wishes);
    },
  };
}

/** What has left the list while the page was closed is neither being made any more nor to be saved. */
function withoutEnded(kept: KnownOrders, listed: ReadonlySet<string>): KnownOrders {
  const isOver = (id: string, state: string) => !listed.has(id) && ['running', 'lost', 'unsaved'].includes(state);
  const orderNow = ({ requests, wishes }: KnownOrders[string][number]) => {
    const states = Object.entries(requests).map(([id, state]) => [id, isOver(id, state) ? 'made' : state] as const);
    return { requests: Object.fromEntries(states), wishes };
  };
  return Object.fromEntries(Object.entries(kept).map(([thing, orders]) => [thing, orders.map(orderNow)]));
}

function ofLeftThings(known: KnownOrders, presses: readonly (readonly string[])[]): KnownOrders {
  const isLeft = (orders: KnownOrders[string]) =>
    orders.some(({ requests }) => Object.values(requests).includes('unsent'));
  const left = Object.entries(known).filter(([, orders]) => isLeft(orders));
  const things = new Set(left.map(([thing]) => thing));
  const together = new Set(presses.filter((press) => press.some((thing) => things.has(thing))).flat());
  const beside = Object.entries(known).filter(([thing]) => together.has(thing) && !things.has(thing));
  return Object.fromEntries([...beside, ...left].slice(-mostKept));
}
