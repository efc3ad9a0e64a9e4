import { createStore } from 'zustand/vanilla';
import { isTaskDone, isTaskFailed } from '../base/status-words.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { isUnsent } from './image-requests/pending-request.ts';
import type { OrderStanding } from './repeated-order.ts';
import { batchStorageGroupId } from './store/batch-rows.ts';
import { isHeldElsewhere, isUnsaved } from './store/task-records.ts';
import * as pageTasks from './store/task-store.ts';

/** `unlisted` until the list of tasks has had it; `unsent` waits for the seller, or was given up. */
type RequestState = 'unlisted' | 'unsent' | 'running' | 'made' | 'partly' | 'unsaved' | 'failed';

interface LastOrder {
  /** By their ids, as the list of tasks had them last. */
  requests: Readonly<Record<string, RequestState>>;
  /** What was ordered beside the thing: prompt, model, size. */
  wishes: string;
  /** Counts as long as nothing comes of these requests: an order in vain hides none that was paid for. */
  before?: LastOrder;
}

/** By thing, which may be whatever is paid for one by one. Plain data, so that a draft can keep it. */
export type KnownOrders = Readonly<Record<string, LastOrder>>;

/** What the next press would order. Both are texts that the page makes, with `draftSignature`, say. */
export interface ShownOrder {
  things: readonly string[];
  /** With others the seller wants new pictures. */
  wishes: string;
}

type Tasks = Pick<pageTasks.TaskStore, 'loadGenerationTasks' | 'watchGenerationTasks'>;

/**
 * The last requests of each thing that a page has ordered. The list of tasks alone can't tell them: it has an end, and a
 * closed card takes its record along. Of such a record its last state counts.
 */
export function createLastOrders(tasks: Tasks = pageTasks, kept: KnownOrders = {}) {
  const known = createStore(() => kept);

  function read(): void {
    const before = known.getState();
    const now = asListed(before, tasks.loadGenerationTasks());
    if (JSON.stringify(now) !== JSON.stringify(before)) known.setState(now, true);
  }

  return {
    known,

    /** From now on these are the last requests of their things. Several may be of one. Without an id it has failed before. */
    note(requests: readonly { thing: string; id: string | undefined }[], wishes: string): void {
      const earlier = countingOrders(
        known.getState(),
        requests.map(({ thing }) => thing),
      );
      const ordered: Record<string, LastOrder> = {};
      for (const { thing, id } of requests) {
        const state = id === undefined ? 'failed' : 'unlisted';
        const before = earlier.get(thing);
        const all = { ...ordered[thing]?.requests, [id ?? '']: state } as const;
        ordered[thing] = { requests: all, wishes, ...(before && { before }) };
      }
      known.setState({ ...known.getState(), ...ordered }, true);
      read();
    },

    /** The order that counts for a thing that is ordered alone. */
    lastOf: (thing: string): LastOrder | undefined => countingOrders(known.getState(), [thing]).get(thing),

    standing: (shown: ShownOrder): OrderStanding => standingOf(known.getState(), shown),

    /** Follows the list of tasks. Gives what ends it. */
    follow(): () => void {
      read();
      return tasks.watchGenerationTasks(read);
    },
  };
}

export type LastOrders = ReturnType<typeof createLastOrders>;

function asListed(known: KnownOrders, tasks: readonly StoredGenerationTask[]): KnownOrders {
  const listed = new Map(tasks.map((task) => [task.id, task]));
  /** A request for several pictures goes on as one record for each of them. */
  const pictures = new Map<string, StoredGenerationTask[]>();
  for (const task of tasks) {
    const request = batchStorageGroupId(task.id);
    pictures.set(request, [...(pictures.get(request) ?? []), task]);
  }
  const recordsOf = (id: string) => {
    const own = listed.get(id);
    return own ? [own] : pictures.get(id);
  };
  const statesNow = ([id, state]: [string, RequestState]): [string, RequestState][] =>
    recordsOf(id)?.map((task) => [task.id, stateOf(task)]) ?? [[id, state]];
  const orderNow = ({ requests, wishes, before }: LastOrder): LastOrder => {
    const order = { requests: Object.fromEntries(Object.entries(requests).flatMap(statesNow)), wishes };
    return before ? { ...order, before: orderNow(before) } : order;
  };
  return Object.fromEntries(Object.entries(known).map(([thing, order]) => [thing, orderNow(order)]));
}

function stateOf(task: StoredGenerationTask): RequestState {
  const { status = '', resultIndex = 0, resultImages = [] } = task;
  if (isUnsaved(task)) return 'unsaved';
  const hasFailed = isTaskFailed(status);
  // Each picture that came has a record that says so.
  if (status === '部分完成' || (hasFailed && resultImages.length > 0)) return resultIndex === 0 ? 'partly' : 'made';
  if (isUnsent(task) && isHeldElsewhere(task)) return 'unsent';
  if (hasFailed) return 'failed';
  return isTaskDone(status) ? 'made' : 'running';
}

/** Of requests that have left, or have failed. */
const countedStates = ({ requests }: LastOrder): RequestState[] =>
  Object.values(requests).filter((state) => state !== 'unlisted' && state !== 'unsent');

const countingOrder = (order: LastOrder | undefined): LastOrder | undefined =>
  order && countedStates(order).length === 0 ? order.before : order;

const isPaidFor = (order: LastOrder | undefined): boolean =>
  order !== undefined && countedStates(order).some((state) => state !== 'failed');

/** The last order of each thing. Where all of them were in vain, such as for want of points, the ones before still count. */
function countingOrders(known: KnownOrders, things: readonly string[]): Map<string, LastOrder> {
  const last = things.map((thing) => [thing, countingOrder(known[thing])] as const);
  const isInVain = !last.some(([, order]) => isPaidFor(order));
  return new Map(
    last.flatMap(([thing, order]) => {
      const counting = (isInVain && order?.before) || order;
      return counting ? [[thing, { requests: counting.requests, wishes: counting.wishes }] as const] : [];
    }),
  );
}

function standingOf(known: KnownOrders, { things, wishes }: ShownOrder): OrderStanding {
  const orders = countingOrders(known, things);
  const standing = { paid: 0, failed: 0, added: 0, running: 0, unsaved: 0 };
  for (const thing of new Set(things)) {
    const order = orders.get(thing);
    const states = order ? countedStates(order) : [];
    const count = (state: RequestState) => states.filter((other) => other === state).length;
    const wanted = things.filter((other) => other === thing).length;
    standing.added += states.length < wanted ? 1 : 0;
    standing.failed += count('failed') + count('partly');
    standing.paid += states.length - count('failed');
    if (order?.wishes !== wishes) continue;
    standing.running += count('running');
    standing.unsaved += count('unsaved');
  }
  return standing;
}
