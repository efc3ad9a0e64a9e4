import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { hasEnded, isAt } from '../base/task-states.ts';
import { mayHaveLeft } from './image-requests/pending-request.ts';
import type { KnownOrders, LastOrder } from './last-orders.ts';
import { batchStorageGroupId } from './request-ids.ts';
import { inVainSince, isHeldElsewhere, isInVain } from './store/task-records.ts';

/**
 * Once an order has left that was placed after a failure, for the same thing, with the same wishes and for as many pictures,
 * the failure is made good: whoever went by its card would pay for what is there. Each request makes good one. One that fails
 * as well has a card of its own, which then speaks for both. The record stays as it is otherwise, also its time, by which the
 * newest run is found. The same list where there is nothing new.
 */
export function withMadeGood(
  tasks: readonly StoredGenerationTask[],
  known: KnownOrders,
): readonly StoredGenerationTask[] {
  // Asked at every change of the list.
  if (!tasks.some((task) => isInVain(task) && !task.madeGoodBy)) return tasks;
  const madeGood = madeGoodNow(known, tasks);
  const marked = tasks.map((task) => {
    const madeGoodBy = madeGood.get(task.id);
    return madeGoodBy === task.madeGoodBy ? task : { ...task, madeGoodBy };
  });
  return marked.some((task, place) => task !== tasks[place]) ? marked : tasks;
}

/** By failure: the request that has made it good, now or before. */
function madeGoodNow(known: KnownOrders, tasks: readonly StoredGenerationTask[]): ReadonlyMap<string, string> {
  const listed = new Map(tasks.map((task) => [task.id, task]));
  const recordsOf = (orders: readonly LastOrder[]) =>
    orders.flatMap(({ requests }) => Object.keys(requests).flatMap((id) => listed.get(id) ?? []));
  const madeGood = new Map(tasks.flatMap(({ id, madeGoodBy }) => (madeGoodBy ? [[id, madeGoodBy]] : [])));
  /** What the request has made good, also as long as one record spoke for all of its pictures. */
  const goodOf = ({ id }: StoredGenerationTask) =>
    tasks.filter((task) => [id, batchStorageGroupId(id)].includes(madeGood.get(task.id) ?? ''));
  /** Only some pictures of the larger order were tried again with it. */
  const isPartOf = (task: StoredGenerationTask, larger: StoredGenerationTask): boolean =>
    picturesOf([task]) < picturesOf([larger]) &&
    hadEnded(larger, task) &&
    goodOf(task).every((other) => isPartOf(other, larger));

  for (const orders of Object.values(known)) {
    for (const [place, order] of orders.entries()) {
      const earlier = recordsOf(orders.slice(0, place).filter(({ wishes }) => wishes === order.wishes));
      const sent = recordsOf([order]).filter(hasLeft);
      const pictures = picturesOf(sent);
      for (const later of sent) {
        const isMeant = (task: StoredGenerationTask) =>
          // A refused film is ordered anew under its own id.
          task !== later &&
          isFailure(task) &&
          !madeGood.has(task.id) &&
          hadEnded(task, later) &&
          picturesOf([task]) <= pictures;
        const [failure, ...others] = earlier.filter(isMeant).toSorted(shownFirst);
        if (!failure || goodOf(later).length > 0) continue;
        const parts = others.filter((task) => isPartOf(task, failure));
        for (const { id } of [failure, ...parts]) madeGood.set(id, later.id);
      }
    }
  }
  return madeGood;
}

const picturesOf = (requests: readonly StoredGenerationTask[]): number =>
  requests.reduce((sum, { outputCount }) => sum + (Number(outputCount) || 1), 0);

/** The seller orders anew what reads like a failure, and waits for what is still being looked for. */
const shownFirst = (one: StoredGenerationTask, other: StoredGenerationTask): number =>
  Number(isAt(other, 'failed')) - Number(isAt(one, 'failed'));

/** Nothing of it was made. */
const isFailure = (task: StoredGenerationTask): boolean => isInVain(task) && !task.resultImages?.length;

/** On its way, only what is held elsewhere may still come back unsent, without a connection or after a change of price. */
const hasLeft = (task: StoredGenerationTask): boolean =>
  Boolean(task.taskId) ||
  isAt(task, 'lost') ||
  (mayHaveLeft(task) && !isHeldElsewhere(task)) ||
  (hasEnded(task) && !isAt(task, 'cancelled'));

/** Orders that ran at the same time were both wanted. Some records name the second of their order alone: all of it counts. */
function hadEnded(task: StoredGenerationTask, { createdAt = '' }: StoredGenerationTask): boolean {
  const orderedAt = Date.parse(createdAt) + (createdAt.includes('.') ? 0 : 999);
  return Date.parse(inVainSince(task)) <= orderedAt;
}
