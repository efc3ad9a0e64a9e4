import { expect } from 'vitest';
import { ApiRequestError, transportError } from '../base/request-errors.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { isAt } from '../base/task-states.ts';
import { lookupAnswer, taskReply } from './image-requests/image-service.fixture.ts';
import { batchStorageGroupId } from './request-ids.ts';
import { isMadeGood } from './store/made-good.ts';
import { isPartOf } from './store/summed-up.ts';
import type { TaskStore } from './store/task-store.ts';

/** By what was asked for. */
type Counts = ReadonlyMap<string, number>;

interface Press {
  /** What the seller has read before it: how much of what it makes he has already. */
  read: number;
  /** How many of each he had by then, or was getting. */
  had: Counts;
  /** By then a request for these had got lost, or hadn't been answered. */
  doubtful: ReadonlySet<string>;
  /** The seller has broken it off: not all that he has read of was made. */
  isCut: boolean;
  /** Ids of what it has ordered, and of those that it has charged. */
  sent: Set<string>;
  paid: string[];
}

interface Ordered {
  /** The place of the press that has ordered it. It may leave with a later one. */
  press: number;
  picture: string;
  /** As the list of tasks had it last. */
  task: StoredGenerationTask;
}

interface CarelessSetup {
  random: () => number;
  tasks: Pick<TaskStore, 'loadGenerationTasks' | 'watchGenerationTasks'>;
  /** The same text for the same picture. */
  pictureOf: (task: StoredGenerationTask) => string;
  /** The service draws anew from the same words: whatever the seller has of them counts. */
  isDrawn?: boolean;
  /** By request that has ended: what came of it, where that may be a part. */
  made?: ReadonlyMap<string, readonly string[]>;
}

/**
 * Keeps the books of a seller who presses whatever comes to mind. Some of his requests don't reach the service, for some he
 * lacks the points, and his pictures take long, or fail.
 */
export function carelessOrders({ random, tasks, pictureOf, isDrawn = false, made }: CarelessSetup) {
  const presses: Press[] = [];
  /** By request: how far it is. */
  const states = new Map<string, 'running' | 'completed' | 'failed'>();
  /** By request: whether the service had it when its card was left out as made good. */
  const hidden = new Map<string, boolean>();
  const ordered = new Map<string, Ordered>();
  /** Failures that were left out though nothing stands for them. */
  const missed = new Set<string>();
  const onTheWay = new Set<string>();
  let points = 30;

  tasks.watchGenerationTasks(() => {
    const listed = tasks.loadGenerationTasks();
    for (const task of listed) {
      // In the end each picture of a request has a record of its own.
      const known = ordered.get(task.id) ?? ordered.get(batchStorageGroupId(task.id));
      const { press = presses.length - 1, task: before } = known ?? {};
      if (!before && task.details?.orderedThing) presses[press]?.sent.add(task.id);
      if (task !== before) ordered.set(task.id, { press, picture: pictureOf(task), task });
    }
    for (const { id } of listed.filter(isMadeGood)) {
      const isTaken = ['running', 'completed'].includes(states.get(id) ?? '');
      hidden.set(id, isTaken || hidden.get(id) === true);
      // What sums up others follows from them.
      const isWhole = listed.some((task) => isPartOf(id, task));
      if (!isWhole && !wasOrderedSince(id)) missed.add(id);
    }
  });

  /** With one press, as many of the same: there, under way, or each with a failure of its own. */
  function wasOrderedSince(id: string): boolean {
    const failure = ordered.get(id);
    const countOf = ({ task }: Ordered) => Number(task.outputCount) || 1;
    const counts = new Map<number, number>();
    for (const [other, order] of ordered) {
      // Of the older models whatever leaves is answered or looked for.
      const isLeaving = order.task.generationSubmissionState === 'unknown' && order.task.generationRoute !== 'v2';
      const isSeen = states.has(other) || isLeaving || isAt(order.task, 'failed', 'lost');
      if (!isSeen || order.picture !== failure?.picture || order.press <= failure.press) continue;
      counts.set(order.press, (counts.get(order.press) ?? 0) + countOf(order));
    }
    return [...counts.values()].some((count) => failure && count >= countOf(failure));
  }

  function take(id: string): void {
    presses.at(-1)?.sent.add(id);
    if (random() < 0.25) throw transportError('network_error', { neverLeft: true });
    if (random() < 0.15) {
      onTheWay.add(id);
      throw transportError('network_error');
    }
    if (points === 0) throw new ApiRequestError(402, {}, '点数不足');
    charge(id, presses.length - 1);
  }
  function charge(id: string, press: number): void {
    points -= 1;
    states.set(id, 'running');
    presses[press]?.paid.push(id);
  }
  /** Most of what got lost on its way never arrives. */
  function hasTaken(id: string): boolean {
    if (points > 0 && onTheWay.has(id) && random() < 0.03) {
      onTheWay.delete(id);
      charge(id, ordered.get(id)?.press ?? 0);
    }
    return states.has(id);
  }
  function endOf(id: string) {
    const isOver = states.get(id) !== 'running' || random() < 0.4;
    if (!isOver) states.set(id, random() < 0.75 ? 'completed' : 'failed');
    return states.get(id) ?? 'failed';
  }

  /** The list of tasks may have a request a moment after it has left, and no longer once its card is closed. */
  const pictureAskedBy = (id: string): string => ordered.get(id)?.picture ?? '';
  const picturesOf = (ids: Iterable<string>): Counts => {
    const counts = new Map<string, number>();
    for (const id of ids) counts.set(pictureAskedBy(id), (counts.get(pictureAskedBy(id)) ?? 0) + countOf(id));
    return counts;
  };
  const countOf = (id: string): number =>
    (isDrawn && (made?.get(id)?.length ?? Number(ordered.get(id)?.task.outputCount))) || 1;
  /** How much of these the seller has read that he had. */
  const countHad = ({ had }: Press, ids: Iterable<string>): number =>
    [...picturesOf(ids)].reduce((sum, [picture, count]) => {
      const own = had.get(picture) ?? 0;
      return sum + (isDrawn ? own : Math.min(own, count));
    }, 0);
  const isDoubtful = ({ task }: Ordered) =>
    isAt(task, 'lost') || (!task.taskId && task.generationSubmissionState === 'unknown');

  return {
    /** Whether the service has it when it is asked. */
    hasTaken,

    /** So many failures were left out. */
    hiddenCount: () => hidden.size,

    buyPoints(): void {
      points = Math.floor(random() * 10);
    },

    async press(read: number, go: () => Promise<void>, isCut = false): Promise<void> {
      const own = [...states].flatMap(([id, state]) => (state === 'failed' ? [] : id));
      const doubtful = new Set([...ordered.values()].filter(isDoubtful).map(({ picture }) => picture));
      presses.push({ read, had: picturesOf(own), doubtful, isCut, sent: new Set(), paid: [] });
      await go();
    },

    /**
     * The presses that have made again what was there with a lower number before them, or with another one though nothing got
     * lost, and failures that were left out though the picture is there, or nothing stands for it.
     */
    faults: () => [
      ...presses.flatMap((press) => {
        const [least, had] = [countHad(press, press.paid), countHad(press, press.sent)];
        const isSure = !press.isCut && ![...press.sent].some((id) => press.doubtful.has(pictureAskedBy(id)));
        const isRight = press.read >= least && (press.read === had || !isSure || press.sent.size === 0);
        return isRight ? [] : [{ read: press.read, least, had }];
      }),
      ...[...hidden].flatMap(([id, isTaken]) => (isTaken ? { hidden: id } : [])),
      ...[...missed].map((id) => ({ missed: id })),
    ],

    /** Of the service, on both roads. */
    answers: {
      submit(id: string) {
        take(id);
        return taskReply(id, 'running');
      },
      query: (id: string) => taskReply(id, endOf(id)),
      lookup: (id: string) => lookupAnswer(id, hasTaken(id) ? 'accepted' : 'not_found'),
      submitOlder({ client_request_id: id }: { client_request_id?: unknown }) {
        take(String(id));
        return { task_id: id, status: 'processing' };
      },
      queryOlder: (id: string) => ({ status: endOf(id), result_urls: [`https://media.example/${id}.png`] }),
    },
  };
}

/** That some failures were hidden shows that the rule for them was tried. */
export async function tryHundredSellers(
  randomSeller: (seed: number) => Promise<{ faults: readonly unknown[]; hidden: number }>,
): Promise<void> {
  let hiddenCount = 0;
  for (let seed = 1; seed <= 100; seed += 1) {
    const { faults, hidden } = await randomSeller(seed);
    expect(faults).toEqual([]);
    hiddenCount += hidden;
  }
  expect(hiddenCount).toBeGreaterThan(5);
}
