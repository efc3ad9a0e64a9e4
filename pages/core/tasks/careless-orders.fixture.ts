import { ApiRequestError, transportError } from '../base/request-errors.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { lookupAnswer, taskReply } from './image-requests/image-service.fixture.ts';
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
  /** By request: how far it is, and what was there when it was ordered. It may leave with a later press. */
  const states = new Map<string, 'running' | 'completed' | 'failed'>();
  const firstHad = new Map<string, Pictures>();
  /** By request: whether the service had it when its card was left out as made good. */
  const hidden = new Map<string, boolean>();
  let points = 30;

  tasks.watchGenerationTasks(() => {
    for (const { id } of tasks.loadGenerationTasks().filter(isMadeGood)) {
      const isTaken = ['running', 'completed'].includes(states.get(id) ?? '');
      hidden.set(id, isTaken || hidden.get(id) === true);
    }
  });

  function take(id: string): void {
    if (random() < 0.25) throw transportError('network_error', { neverLeft: true });
    if (points === 0) throw new ApiRequestError(402, {}, '点数不足');
    points -= 1;
    states.set(id, 'running');
    presses.at(-1)?.paid.push(id);
  }
  function endOf(id: string) {
    const isOver = states.get(id) !== 'running' || random() < 0.4;
    if (!isOver) states.set(id, random() < 0.75 ? 'completed' : 'failed');
    return states.get(id) ?? 'failed';
  }

  /** The list of tasks may have a request a moment after it has left. */
  function pictureAskedBy(id: string): string {
    const task = tasks.loadGenerationTasks().find((one) => one.id === id);
    return task ? pictureOf(task) : '';
  }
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
    /** So many failures were left out. */
    hiddenCount: () => hidden.size,

    buyPoints(): void {
      points = Math.floor(random() * 10);
    },

    async press(read: string, isWhole: boolean, go: () => Promise<void>): Promise<void> {
      const had = hadNow();
      presses.push({ read, had, isWhole, paid: [] });
      await go();
      for (const { id } of tasks.loadGenerationTasks()) if (!firstHad.has(id)) firstHad.set(id, had);
    },

    /** The presses that have made again what was there, without a word before them, and what was left out though it is there. */
    faults: () => [
      ...presses.filter(({ read, had, isWhole, paid }) => {
        const before = paid.map((id) => {
          const picture = pictureAskedBy(id);
          return had === firstHad.get(id) || !firstHad.get(id)?.has(picture) ? had.get(picture) : undefined;
        });
        return !read && before.some(Boolean) && !(isWhole && before.every((state) => state === 'made'));
      }),
      ...[...hidden].flatMap(([id, isTaken]) => (isTaken ? { hidden: id } : [])),
    ],

    /** Of the service, on both roads. */
    answers: {
      submit(id: string) {
        take(id);
        return taskReply(id, 'running');
      },
      query: (id: string) => taskReply(id, endOf(id)),
      lookup: (id: string) => lookupAnswer(id, states.has(id) ? 'accepted' : 'not_found'),
      submitOlder({ client_request_id: id }: { client_request_id?: unknown }) {
        take(String(id));
        return { task_id: id, status: 'processing' };
      },
      queryOlder: (id: string) => ({ status: endOf(id), result_urls: [`https://media.example/${id}.png`] }),
    },
  };
}
