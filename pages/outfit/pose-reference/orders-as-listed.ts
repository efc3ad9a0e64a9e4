import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { createLastOrders, type KnownOrders, type LastOrder } from '../../core/tasks/last-orders.ts';
import { inVainSince, isInVain, isMadeGood, mustStay } from '../../core/tasks/store/task-records.ts';
import { withMadeGoodPictures } from '../workspace/made-good-pictures.ts';

export const ordersOf = (
  orders: KnownOrders,
  tasks: readonly StoredGenerationTask[] = [],
  dropped: readonly StoredGenerationTask[] = [],
) =>
  createLastOrders(
    {
      loadGenerationTasks: () => [...tasks],
      droppedGenerationTasks: () => [...dropped],
      watchGenerationTasks: () => () => {},
    },
    orders,
  );

/** By id, each with its state. */
export const requestsOf = (orders: readonly LastOrder[]) => orders.flatMap(({ requests }) => Object.entries(requests));

/** With what has become of them by the list of tasks, and by what that has dropped. The same where this is nothing new. */
export function ordersAsListed(
  known: KnownOrders,
  tasks: readonly StoredGenerationTask[],
  dropped: readonly StoredGenerationTask[],
): KnownOrders {
  const states = new Map(requestsOf(Object.values(known).flat()));
  // A busy day drops hundreds, and most are known to be gone.
  const news = dropped.filter(({ id }) => (states.get(id) ?? 'gone') !== 'gone');
  const droppedIds = new Set(news.map(({ id }) => id));
  const all = [...news, ...tasks];
  // In the list itself failures are marked already.
  const records = news.some(isInVain) ? withMadeGoodPictures(all) : all;
  const listed: StoredGenerationTask[] = [];
  const gone: StoredGenerationTask[] = [];
  for (const { id, counting } of asMadeGood(records)) {
    (droppedIds.has(counting.id) ? gone : listed).push({ ...counting, id });
  }
  const orders = ordersOf(withMakersInPlace(known, records, droppedIds), listed, gone);
  orders.follow();
  return orders.known.getState();
}

/**
 * Once a failure is made good it counts like the request that has done so. Where the card of that one is closed, what the form
 * knows already stands.
 */
function asMadeGood(tasks: readonly StoredGenerationTask[]): { id: string; counting: StoredGenerationTask }[] {
  const byId = new Map(tasks.map((task) => [task.id, task]));
  const countingFor = (task?: StoredGenerationTask): StoredGenerationTask | undefined =>
    task && isMadeGood(task) ? countingFor(byId.get(task.madeGoodBy ?? '')) : task;
  return tasks.flatMap((task) => {
    const counting = countingFor(task);
    return counting ? { id: task.id, counting } : [];
  });
}

/**
 * Whoever orders a failed picture alone gets it as the first, and the failure had another number. There it belongs: as the
 * first, it would hide the one from before, which may be gone.
 */
function withMakersInPlace(
  known: KnownOrders,
  tasks: readonly StoredGenerationTask[],
  droppedIds: ReadonlySet<string>,
): KnownOrders {
  // Until the seller has it, it speaks for the press that has ordered it alone.
  const awaited = new Set(tasks.filter(mustStay).map(({ id }) => id));
  // What fails once more is itself made good later.
  const failures = tasks
    .filter((task) => isMadeGood(task) && !awaited.has(task.madeGoodBy ?? ''))
    .toSorted((one, other) => inVainSince(one).localeCompare(inVainSince(other)));
  return failures.reduce(
    (orders, { id, madeGoodBy = '' }) => withMakerInPlace(orders, id, madeGoodBy, droppedIds.has(id)),
    known,
  );
}

/**
 * A failure that is listed stays beside it, since what was given up may be found after all. Where it isn't the last of its
 * number, that has another picture.
 */
function withMakerInPlace(orders: KnownOrders, failure: string, maker: string, isDropped: boolean): KnownOrders {
  const isOf = (request: string) => (order: LastOrder | undefined) => order !== undefined && request in order.requests;
  const pictures = Object.keys(orders);
  const from = pictures.find((picture) => orders[picture]?.some(isOf(maker)));
  const to = pictures.find((picture) => isOf(failure)(orders[picture]?.at(-1)));
  if (!from || !to || from === to) return orders;
  const { [from]: own = [], [to]: others = [] } = orders;
  const moved = own.find(isOf(maker))?.requests;
  const withMaker = (order: LastOrder): LastOrder => {
    const { [failure]: state, ...requests } = order.requests;
    return { ...order, requests: { ...requests, ...(state && !isDropped && { [failure]: state }), ...moved } };
  };
  return {
    ...orders,
    [from]: own.filter((order) => !isOf(maker)(order)),
    [to]: others.map((order) => (isOf(failure)(order) ? withMaker(order) : order)),
  };
}
