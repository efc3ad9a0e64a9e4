import { createStore } from 'zustand/vanilla';
import { isRecord } from '../base/read-first.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { taskStateOf } from '../base/task-states.ts';
import { isUnsent } from './image-requests/pending-request.ts';
import { withMadeGood } from './made-good.ts';
import type { OrderStanding } from './repeated-order.ts';
import { batchStorageGroupId } from './request-ids.ts';
import { missingCount, missingText } from './saving/part-of-order.ts';
import { isHeldElsewhere } from './store/task-records.ts';
import * as pageTasks from './store/task-store.ts';

/**
 * `unlisted` until the list of tasks has had it; `leaving` until it is sent; `unsent` waits for the seller, or was given up;
 * of a `lost` one nobody knows whether the service has it; what is `gone` was paid for, and the list has dropped its record by
 * itself, so that no card shows it. Drafts hold these words. They aren't those of `task-states.ts`: what is `made` here is
 * `saved` there. Of a `partly:2` two pictures are missing; older drafts don't say how many.
 */
type RequestState =
  | 'unlisted'
  | 'leaving'
  | 'unsent'
  | 'running'
  | 'lost'
  | 'made'
  | 'gone'
  | `partly${'' | `:${number}`}`
  | 'unsaved'
  | 'failed';

export interface LastOrder {
  /** By their ids, as the list of tasks had them last. */
  requests: Readonly<Record<string, RequestState>>;
  /** What was ordered beside the thing: prompt, model, size. */
  wishes: string;
}

/** By thing, which may be whatever is paid for one by one, the newest last. Plain data, so that a draft can keep it. */
export type KnownOrders = Readonly<Record<string, readonly LastOrder[]>>;

/** Of each thing. */
const mostOrders = 10;

/** What the next press would order. Both are texts that the page makes, with `draftSignature`, say. */
export interface ShownOrder {
  things: readonly string[];
  /** With others the seller wants new pictures. */
  wishes: string;
}

/**
 * A page that has a list of its own leaves out the last two: it shows its failures itself, and drops nothing that it has shown.
 */
type Tasks = Pick<pageTasks.TaskStore, 'loadGenerationTasks' | 'watchGenerationTasks'> &
  Partial<Pick<pageTasks.TaskStore, 'writeGenerationTasks' | 'droppedGenerationTasks'>>;

/**
 * The last requests of each thing that a page has ordered. The list of tasks alone can't tell them: it has an end, and a
 * closed card takes its record along. Of such a record its last state counts.
 */
export function createLastOrders(tasks: Tasks = pageTasks, kept: KnownOrders = {}) {
  const known = createStore(() => kept);
  /** What the list has dropped, and is known here. On a busy day these are thousands. */
  let heard = new WeakSet<StoredGenerationTask>();

  function read(): void {
    const before = known.getState();
    const listed = tasks.loadGenerationTasks();
    const dropped = tasks.droppedGenerationTasks?.().filter((task) => !heard.has(task)) ?? [];
    const now = asListed(before, listed, dropped);
    for (const task of dropped) heard.add(task);
    if (now !== before) known.setState(now, true);
    const marked = withMadeGood(listed, now);
    if (marked !== listed) tasks.writeGenerationTasks?.(marked);
  }

  return {
    known,

    /** From now on these are the last requests of their things. Several may be of one. Without an id it has failed before. */
    note(requests: readonly { thing: string; id: string | undefined }[], wishes: string): void {
      const ordered: Record<string, LastOrder['requests']> = {};
      for (const { thing, id } of requests) {
        ordered[thing] = { ...ordered[thing], [id ?? '']: id === undefined ? 'failed' : 'unlisted' };
      }
      const before = known.getState();
      const now = Object.entries(ordered).map(([thing, requests]) => [
        thing,
        keptOrders([...(before[thing] ?? []), { requests, wishes }]),
      ]);
      known.setState({ ...before, ...Object.fromEntries(now) }, true);
      heard = new WeakSet();
      read();
    },

    /** The order that counts for a thing that is ordered alone. */
    lastOf: (thing: string, wishes: string): LastOrder | undefined =>
      countingOrders(known.getState(), { things: [thing], wishes }).get(thing),

    standing: (shown: ShownOrder): OrderStanding => standingOf(known.getState(), shown),

    /** Whether something of these requests, which were never sent, was paid for since, or with the same wishes before. */
    isPaidElsewhere(unsent: readonly { id: string }[]): boolean {
      const isOf = ({ requests }: LastOrder) => unsent.some(({ id }) => id in requests);
      return Object.values(known.getState()).some((orders) => {
        const place = orders.findIndex(isOf);
        const others = orders.filter((order, other) => other > place || order.wishes === orders[place]?.wishes);
        return place >= 0 && others.some((order) => !isOf(order) && isPaidFor(order));
      });
    },

    /** Follows the list of tasks. Gives what ends it. */
    follow(): () => void {
      read();
      return tasks.watchGenerationTasks(read);
    },
  };
}

export type LastOrders = ReturnType<typeof createLastOrders>;

/** What earlier starts have ordered, by what the records say of it. */
export function ordersOfTasks(
  tasks: readonly StoredGenerationTask[],
  thingOf = ({ details }: StoredGenerationTask): string | undefined => details?.orderedImage,
  wishesOf = ({ details }: StoredGenerationTask): string => details?.orderedWishes ?? '',
): KnownOrders {
  const known: Record<string, LastOrder[]> = {};
  const createdAt = (task: StoredGenerationTask) => Date.parse(task.createdAt ?? '') || 0;
  /** By thing. */
  const lastTimes = new Map<string, number>();
  for (const task of tasks.toSorted((one, other) => createdAt(one) - createdAt(other))) {
    const thing = thingOf(task);
    if (thing === undefined) continue;
    const orders = known[thing] ?? [];
    // The pictures of one press are a thousandth of a second apart at most.
    const isOfSamePress = createdAt(task) - (lastTimes.get(thing) ?? 0) < 100;
    const others = isOfSamePress ? orders.pop()?.requests : undefined;
    orders.push({ requests: { ...others, [task.id]: stateOf(task) }, wishes: wishesOf(task) });
    known[thing] = orders;
    lastTimes.set(thing, createdAt(task));
  }
  return known;
}

/** As a draft keeps them. Drafts of earlier versions have the last order alone, with the one before in it. */
export function storedOrders(stored: unknown): KnownOrders {
  const ordersOf = (value: unknown): LastOrder[] => {
    if (Array.isArray(value)) return value.flatMap(ordersOf);
    if (!isRecord(value) || !isRecord(value.requests)) return [];
    const order = { requests: value.requests, wishes: String(value.wishes) } as LastOrder;
    return [...ordersOf(value.before), order];
  };
  if (!isRecord(stored)) return {};
  return Object.fromEntries(Object.entries(stored).map(([thing, orders]) => [thing, ordersOf(orders)]));
}

/** The same where the tasks say nothing new. */
function asListed(
  known: KnownOrders,
  tasks: readonly StoredGenerationTask[],
  dropped: readonly StoredGenerationTask[],
): KnownOrders {
  // Asked at every change of the list, by all pages that are open.
  if (Object.keys(known).length === 0) return known;
  const ids = new Set(
    Object.values(known).flatMap((orders) => orders.flatMap(({ requests }) => Object.keys(requests))),
  );
  /** On a busy day the list drops thousands. */
  const isKnown = ({ id }: StoredGenerationTask) => ids.has(id) || ids.has(batchStorageGroupId(id));
  const gone = new Set(dropped.filter(isKnown));
  const records = [...gone, ...tasks.filter(isKnown)];
  const byId = new Map(records.map((task) => [task.id, task]));
  /** A request for several pictures goes on as one record for each of them. */
  const pictures = new Map<string, StoredGenerationTask[]>();
  for (const task of records) {
    const request = batchStorageGroupId(task.id);
    pictures.set(request, [...(pictures.get(request) ?? []), task]);
  }
  const recordsOf = (id: string) => {
    const own = byId.get(id);
    return own ? [own] : pictures.get(id);
  };
  const stateNow = (task: StoredGenerationTask) => (gone.has(task) ? stateOfDropped(task) : stateOf(task));
  /** What is closed before it has left never leaves. */
  const lastState = (state: RequestState) => (state === 'leaving' ? 'unsent' : state);
  const statesNow = ([id, state]: [string, RequestState]): [string, RequestState][] =>
    recordsOf(id)?.map((task) => [task.id, stateNow(task)]) ?? [[id, lastState(state)]];
  const orderNow = (order: LastOrder): LastOrder => {
    const before = Object.entries(order.requests);
    const now = before.flatMap(statesNow);
    const isSame = now.length === before.length && now.every(([id, state]) => order.requests[id] === state);
    return isSame ? order : { ...order, requests: Object.fromEntries(now) };
  };
  const changed = Object.entries(known).flatMap(([thing, orders]) => {
    const now = orders.map(orderNow);
    return now.some((order, place) => order !== orders[place]) ? [[thing, now] as const] : [];
  });
  return changed.length > 0 ? { ...known, ...Object.fromEntries(changed) } : known;
}

function stateOf(task: StoredGenerationTask): RequestState {
  const { taskId, generationSubmissionState: submission, resultIndex = 0, resultImages = [] } = task;
  const state = taskStateOf(task);
  const isPart =
    state === 'partly' ||
    (state === 'failed' && resultImages.length > 0) ||
    // Whoever orders the others needn't save these first.
    (state === 'unsaved' && missingText(task) !== '');
  // Each picture that came has a record that says how many are missing.
  if (isPart && resultIndex === 0) return `partly:${Math.max(missingCount(task), 1)}`;
  if (state === 'unsaved') return state;
  if (isPart) return 'made';
  if (state !== 'failed' && isUnsent(task) && isHeldElsewhere(task)) return 'unsent';
  if (state === 'failed' || state === 'cancelled') return 'failed';
  if (state === 'saved') return 'made';
  if (submission === 'unconfirmed' && !taskId) return 'leaving';
  return !taskId && state === 'lost' ? 'lost' : 'running';
}

/** Nobody follows it any more, and there is nothing left of it to save. */
function stateOfDropped(task: StoredGenerationTask): RequestState {
  const state = stateOf(task);
  if (state === 'leaving') return 'unsent';
  return state === 'unsent' || missingOf(state) > 0 ? state : 'gone';
}

/** Of requests that leave, have left, or have failed. */
const countedStates = ({ requests }: LastOrder): RequestState[] =>
  Object.values(requests).filter((state) => state !== 'unlisted' && state !== 'unsent');

/** A request that has failed counts as one, whatever it was for. */
function missingOf(state: RequestState): number {
  const [word, count = 1] = state.split(':');
  return word === 'failed' || word === 'partly' ? Number(count) : 0;
}

export const isPaidFor = (order: LastOrder | undefined): boolean =>
  order !== undefined && countedStates(order).some((state) => state !== 'failed');

/** One in vain goes first, since it hides none that was paid for, and then one that a later one with its wishes hides. */
function keptOrders(orders: readonly LastOrder[]): readonly LastOrder[] {
  if (orders.length <= mostOrders) return orders;
  const earlier = orders.slice(0, -1);
  const inVain = earlier.findIndex((order) => !isPaidFor(order));
  const hidden = earlier.findIndex(({ wishes }, place) =>
    earlier.slice(place + 1).some((one) => one.wishes === wishes),
  );
  return orders.toSpliced([inVain, hidden].find((place) => place >= 0) ?? 0, 1);
}

/**
 * The last order of each thing: with these wishes, if anything came of one, otherwise with any. Where all of them were in
 * vain, such as for want of points, the ones before still count.
 */
function countingOrders(known: KnownOrders, { things, wishes }: ShownOrder): Map<string, LastOrder> {
  const counting = new Map(
    things.map((thing) => {
      const orders = (known[thing] ?? []).filter((order) => countedStates(order).length > 0);
      const alike = orders.filter((order) => order.wishes === wishes);
      return [thing, alike.some(isPaidFor) ? alike : orders] as const;
    }),
  );
  const lists = () => [...counting.values()];
  while (!lists().some((orders) => isPaidFor(orders.at(-1))) && lists().some((orders) => orders.length > 1)) {
    for (const [thing, orders] of counting) if (orders.length > 1) counting.set(thing, orders.slice(0, -1));
  }
  return new Map([...counting].flatMap(([thing, orders]) => orders.slice(-1).map((order) => [thing, order])));
}

function standingOf(known: KnownOrders, shown: ShownOrder): OrderStanding {
  const { things, wishes } = shown;
  const orders = countingOrders(known, shown);
  const isAlike = (order: LastOrder) => order.wishes === wishes;
  /** What was tried on some things first is made again with the others. */
  const isTried = [...orders.values()].some((order) => isAlike(order) && isPaidFor(order));
  const standing = { paid: 0, failed: 0, added: 0, running: 0, lost: 0, unsaved: 0, gone: 0 };
  for (const thing of new Set(things)) {
    const order = orders.get(thing);
    if (!order || (isTried && !isAlike(order))) {
      standing.added += 1;
      continue;
    }
    const states = countedStates(order);
    const count = (...counted: RequestState[]) => states.filter((state) => counted.includes(state)).length;
    const wanted = things.filter((other) => other === thing).length;
    standing.added += states.length < wanted ? 1 : 0;
    standing.failed += states.reduce((sum, state) => sum + missingOf(state), 0);
    standing.paid += states.length - count('failed');
    if (!isAlike(order)) continue;
    standing.running += count('leaving', 'running', 'lost');
    standing.lost += count('lost');
    standing.unsaved += count('unsaved');
    standing.gone += count('gone');
  }
  return standing;
}
