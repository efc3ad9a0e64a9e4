import { expect } from 'vitest';
import { ApiRequestError, transportError } from '../base/request-errors.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { isAt } from '../base/task-states.ts';
import { lookupAnswer, taskReply } from './image-requests/image-service.fixture.ts';
import { isPartOf } from './store/summed-up.ts';
import { isMadeGood } from './store/task-records.ts';
import type { TaskStore } from './store/task-store.ts';

/** By what was asked for, and how far they are. */
type Pictures = ReadonlyMap<string, 'running' | 'made'>;

interface Press {
  /** What the seller has read before it, and what he had by then. */
  read: string;
  had: Pictures;
  /** Whoever has all of a whole order wants new pictures; of a rest nobody does. */
  isWhole: boolean;
  /** Ids of what it has charged. */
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
}

/**
 * Keeps the books of a seller who presses whatever comes to mind. Some of his requests don't reach the service, for some he
 * lacks the points, and his pictures take long, or fail.
 */
export function carelessOrders({ random, tasks, pictureOf }: CarelessSetup) {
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
      const { press = presses.length - 1, task: before } = ordered.get(task.id) ?? {};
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
  function hadNow(): Pictures {
    const had = new Map<string, 'running' | 'made'>();
    for (const [id, state] of states) {
      const picture = pictureAskedBy(id);
      if (state === 'completed') had.set(picture, 'made');
      else if (state === 'running' && !had.has(picture)) had.set(picture, 'running');
    }
    return had;
  }

  return {
    /** Whether the service has it when it is asked. */
    hasTaken,

    /** So many failures were left out. */
    hiddenCount: () => hidden.size,

    buyPoints(): void {
      points = Math.floor(random() * 10);
    },

    async press(read: string, isWhole: boolean, go: () => Promise<void>): Promise<void> {
      const had = hadNow();
      presses.push({ read, had, isWhole, paid: [] });
      await go();
    },

    /**
     * The presses that have made again what was there, without a word before them, and failures that were left out though
     * the picture is there, or nothing stands for it.
     */
    faults: () => [
      ...presses.filter(({ read, had, isWhole, paid }) => {
        const before = paid.map((id) => {
          const picture = pictureAskedBy(id);
          const first = presses[ordered.get(id)?.press ?? -1]?.had;
          return had === first || !first?.has(picture) ? had.get(picture) : undefined;
        });
        return !read && before.some(Boolean) && !(isWhole && before.every((state) => state === 'made'));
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
  expect(hiddenCount).toBeGreaterThan(10);
}
