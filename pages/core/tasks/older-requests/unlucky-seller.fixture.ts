/*
 * Plays one seller's program through a chain of short lives, to find out whether each paid picture
 * still reaches the folder and whether a request is sent twice. `unluckySeller` holds what
 * outlasts a life: the stored records, the saved pictures, what the service knows, and the time.
 * Every inner `live` puts a new clock, task store and service on top of that, signs in, sends its
 * orders, steps through time and ends with `die`. Call `rest` last, since it turns bad luck off
 * for good before it compares what was paid for with the folder.
 */
import type { OnBody } from '../../api/client/send.ts';
import type { LegacyLookupResult } from '../../api/request-lookup/lookup.ts';
import { beginAccountScope } from '../../base/account-scope.ts';
import type { Fields } from '../../base/read-first.ts';
import { ApiRequestError, transportError } from '../../base/request-errors.ts';
import { isAt } from '../../base/task-states.ts';
import type { Clock } from '../clock.ts';
import { movedClock } from '../moved-clock.fixture.ts';
import { numbersOf } from '../numbers.fixture.ts';
import { activeBatchPollTaskIds, releaseBatchPollTask } from '../poll-claims.ts';
import { imageTaskPollOptions } from '../poll-task.ts';
import type { ResultsToSave } from '../saving/save-results.ts';
import { savingHost } from '../saving/saving-host.fixture.ts';
import { runningSaves } from '../saving/saving-turns.ts';
import { pageStore } from '../store/memory-storage.fixture.ts';
import { isTaskRunning } from '../store/task-records.ts';
import { createTaskStore, type TaskStore } from '../store/task-store.ts';
import type { TaskParts } from '../task-parts.ts';
import { createLegacySweep } from './legacy-sweep.ts';
import { newOlderTask, resumeOlderTask } from './older-task.ts';
import { runOlderTasks } from './older-tasks.ts';

const account = { actor_user_id: 7 };
const patience = imageTaskPollOptions({ intervalMs: 60_000 });
/**
 * Made from the task id alone, so `rest` can work out which file a paid task should have left in
 * the folder.
 */
const pictureOf = (taskId: string) => `https://img.example/${taskId}.png`;

/**
 * Orders pictures of an older model with a bad connection, a wrong clock, a full computer and many days off, has to sign in
 * anew, and the program dies every time. The same seed brings the same misfortunes.
 */
export function unluckySeller(seed: number) {
  // Everything draws from this one sequence: a draw that is added, dropped or moved changes all
  // later events of a seed.
  const random = numbersOf(seed);
  const storage = pageStore();
  const folder = new Set<string>();
  /** Requests in the order in which they came to the service. */
  const arrived: string[] = [];
  const refused = new Set<string>();
  /** They have left, and the seller reads that they haven't. */
  const denied: string[] = [];
  // By request id. A lookup finds the task from `takenAt` on, a query calls it completed from
  // `readyAt` on, and its picture has an address from `namedAt` on.
  const paid = new Map<string, { taskId: string; takenAt: number; readyAt: number; namedAt: number }>();
  let time = Date.parse('2025-03-10T08:00:00.000Z');
  let orderCount = 0;
  let isLucky = false;
  // Draws first and looks at `isLucky` second, so a call uses up one number of the sequence even
  // when nothing may go wrong.
  const goesWrong = (share: number) => random() < share && !isLucky;

  /** Service and computer. Whatever they do takes a while, and the program may be dead by then. */
  function surroundings(clock: Clock, tasks: TaskStore) {
    const takeTime = () => clock.pause(1 + random() * 3_000);
    const api = {
      async submitGeneration({ client_request_id: request }: Fields, onBody?: OnBody) {
        const id = String(request);
        await onBody?.({});
        // Looked up at the moment of sending: the record already says failed while its request is
        // on the way.
        if (tasks.loadGenerationTasks().some((task) => task.id === id && isAt(task, 'failed'))) denied.push(id);
        await takeTime();
        // Lost on the way there: the id is neither in `arrived` nor in `paid`, so a later lookup
        // answers `not_found`.
        if (goesWrong(0.1)) throw transportError('network_error');
        arrived.push(id);
        if (goesWrong(0.1)) {
          refused.add(id);
          throw new ApiRequestError(402, {}, '点数不足');
        }
        const taskId = `t${arrived.length}`;
        const isSlow = goesWrong(0.1);
        // A slow service takes the request up to 15 minutes later. Until then a lookup answers
        // `not_found` for something that will be charged after all.
        const takenAt = clock.now() + (isSlow ? random() * 900_000 : 0);
        const readyAt = takenAt + random() * 900_000;
        // Squaring makes short delays the common ones: a draw of 0.5 gives a quarter of a day, six
        // hours, and the limit is one day.
        const lateMs = goesWrong(0.2) ? random() ** 2 * 86_400_000 : 0;
        // Booked before the reply sets out. Whether the reply is lost or the program dies
        // meanwhile, this picture counts as owed.
        paid.set(id, { taskId, takenAt, readyAt, namedAt: readyAt + lateMs });
        await takeTime();
        if (isSlow || goesWrong(0.3)) throw new ApiRequestError(502, {}, '');
        return { task_id: taskId, status: 'processing' };
      },
      async lookupOriginalGenerationRequest(id: string) {
        await takeTime();
        if (goesWrong(0.3)) throw transportError('request_timeout');
        // An id that was never paid for gets infinity, which no clock reaches, and so falls
        // through to `unknown`.
        const { taskId, takenAt = Number.POSITIVE_INFINITY } = paid.get(id) ?? {};
        const accepted = { kind: 'accepted', taskId, queryPath: `/client/generation/tasks/${taskId}` };
        const unknown = refused.has(id) ? { kind: 'rejected' } : { kind: 'unresolved', reason: 'not_found' };
        return (takenAt <= clock.now() ? accepted : unknown) as LegacyLookupResult;
      },
      async queryTask(taskId: string) {
        await takeTime();
        if (goesWrong(0.3)) throw transportError('network_error');
        const task = [...paid.values()].find((one) => one.taskId === taskId);
        if (task && task.readyAt <= clock.now()) {
          // Between `readyAt` and `namedAt` the task is completed with an empty list of results.
          // In `rest` the address is there at once.
          const isNamed = isLucky || task.namedAt <= clock.now();
          return { status: 'completed', result_urls: isNamed ? [pictureOf(taskId)] : [] };
        }
        return { status: goesWrong(0.2) ? 'awaiting_manual_review' : 'processing' };
      },
    };
    const host = savingHost(() => (goesWrong(0.1) ? '磁盘空间不足' : ''));
    async function save(results: ResultsToSave) {
      await takeTime();
      const outcome = await host.save(results);
      // The file counts before the second wait, so the program can die with the picture in the
      // folder and the record not yet saying so.
      if (outcome.complete) for (const image of results.images) folder.add(image);
      await takeTime();
      return outcome;
    }
    return { api, save };
  }

  const own = { businessMode: 'domestic', page: 'multi_image', workspace: '图片生成', outputDir: 'D:\\out' } as const;

  function newRequest({ now, pause }: Clock) {
    orderCount += 1;
    const id = `domestic-multi-image-1766635506007-${String(orderCount).padStart(8, '0')}`;
    const createdAt = new Date(now()).toISOString();
    const task = newOlderTask({ ...own, id, resultIndex: 0, createdAt, updatedAt: createdAt });
    const body = async () => {
      await pause(random() * 60_000);
      return { client_request_id: id, model: 'image_gpt', prompt: '红帆布鞋'.repeat(50) };
    };
    return { task, body, patience };
  }

  /** From a start of the program to its sudden end. */
  async function live(steps: number, pictures: number): Promise<void> {
    const { clock: service, skip } = movedClock(time);
    let aheadMs = goesWrong(0.3) ? random() * 30_000_000 : 0;
    // Reads `aheadMs` anew at each call, so the loop below can set the computer's clock right in
    // the middle of a life. Only `now` is wrong; pauses are those of the service's clock.
    const clock = { ...service, now: () => service.now() + aheadMs };
    const tasks = createTaskStore({ storage, now: clock.now, announce: () => undefined });
    // Gets the service's clock, not the computer's: when a task is taken or ready doesn't depend
    // on the seller's wrong time.
    const { api, save } = surroundings(service, tasks);
    const parts = { tasks, clock, save, keepPreviews: () => undefined, announceQuotaChange: () => undefined };
    // Leaves room for fewer than 3,000 characters beyond what is stored already, so writing
    // records can fail during this life.
    if (goesWrong(0.5)) storage.room = [...storage.texts.values()].join('').length + random() * 3_000;
    const signIn = () => {
      beginAccountScope(account);
      void keepSweeping(api, parts);
      for (const task of tasks.loadGenerationTasks()) {
        // Only tasks with a number can be followed. Records without one are left to the sweep.
        if (task.taskId && isTaskRunning(task)) void resumeOlderTask(api, { task, patience }, parts);
      }
    };
    signIn();
    // Forty finished records per life fill up the list. The submission state has to be cleared,
    // because `newOlderTask` marks each record as unconfirmed.
    const others = Array.from({ length: 40 }, () => ({
      ...newRequest(clock).task,
      status: '已完成' as const,
      generationSubmissionState: undefined,
    }));
    tasks.upsertGenerationTasks(others);
    const requests = Array.from({ length: pictures }, () => newRequest(clock));
    // Rejects when the list has no room for the new records. Nothing was sent then, and the life
    // goes on without them.
    void runOlderTasks(api, requests, { atOnce: Math.ceil(random() * 3) }, parts).catch(() => undefined);
    for (let step = 0; step < steps; step += 1) {
      await settled();
      skip();
      // Another computer had taken the account over.
      if (goesWrong(0.05)) signIn();
      if (goesWrong(0.1)) aheadMs = 0;
    }
    await settled();
    await die();
    storage.room = 5_000_000;
    // The next life starts from the service's time, so a clock that ran ahead doesn't carry over.
    time = service.now();
  }

  return {
    async live(): Promise<void> {
      await live(random() * 100, Math.ceil(random() * 3));
      // Up to about three and a half days off, mostly much less: a draw of 0.5 gives some 21
      // hours.
      time += random() ** 2 * 300_000_000;
    },

    /** Once nothing goes wrong any longer: which pictures are missing, and which requests were sent again. */
    async rest() {
      isLucky = true;
      // No new orders here: what is still missing can only come from resumed tasks and the sweep.
      await live(600, 0);
      return {
        lost: [...paid.values()].filter(({ taskId }) => !folder.has(pictureOf(taskId))),
        sentAgain: arrived.filter((id, place) => arrived.indexOf(id) !== place),
        denied,
      };
    },
  };
}

async function keepSweeping(client: Parameters<typeof createLegacySweep>[0], parts: TaskParts): Promise<never> {
  const { sweep } = createLegacySweep(client, account.actor_user_id, parts);
  for (;;) {
    // Not awaited, so the next sweep begins after 30 seconds even if this one is still busy.
    void sweep();
    await parts.clock.pause(30_000);
  }
}

/** Much quicker than a timer. */
const settled = () => new Promise((resolve) => setImmediate(resolve));

/** The program ends: whoever still waits for a task finds nobody signed in, and gives up. */
export async function die(): Promise<void> {
  beginAccountScope();
  // Running saves and poll claims belong to the module and would outlast the pretended death. Left
  // in place, they would make the next life believe that somebody is still at work.
  runningSaves.clear();
  for (const id of activeBatchPollTaskIds) {
    // One release may not be enough for a task that was claimed more than once.
    while (activeBatchPollTaskIds.has(id)) releaseBatchPollTask(id);
  }
  await settled();
}
