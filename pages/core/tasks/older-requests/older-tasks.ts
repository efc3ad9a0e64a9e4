import type { ApiClient } from '../../api/client/create-client.ts';
import { customerMessage } from '../../api/error-texts/customer-message.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../base/account-scope.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isAt } from '../../base/task-states.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { settleWithConcurrency } from '../concurrency.ts';
import { isUnsaved, roomForTasks } from '../store/task-records.ts';
import { type TaskParts, taskParts } from '../task-parts.ts';
import { type OlderTask, type OlderTaskOutcome, runOlderTask } from './older-task.ts';
import type { Changes, TaskStep } from './older-task-steps.ts';

export interface Together {
  /** So many are uploaded and sent at once: all of them, unless given. Those that were sent are followed together. */
  atOnce?: number;
  /** A record that sums them up, written together with theirs. */
  summary?: StoredGenerationTask | undefined;
  onCount?: (counts: PressCounts) => void;
}

/** How far the requests of one press are. */
export interface PressCounts {
  /** The service has taken them. */
  accepted: number;
  /** Those too that were refused or never left. Once that is said of all, the next press may come. */
  answered: number;
  /** Their pictures are there. */
  made: number;
  /** What one of them has begun last, with what its record says. */
  step?: { name: TaskStep; record: Changes } | undefined;
}

/** How a request of a press has ended, with its record, which may say more by now. */
export interface PressOutcome extends OlderTaskOutcome {
  id: string;
  record: Pick<StoredGenerationTask, 'status' | 'message' | 'taskId'> | undefined;
}

/**
 * The paid requests of one press on the older road. Each stands for itself: one that fails or gets lost takes nothing from
 * the others. All records are written before the first request leaves. Refuses more than the list of tasks can hold, for
 * what it loses can't be followed.
 */
export async function runOlderTasks(
  apiClient: Pick<ApiClient, 'submitGeneration' | 'queryTask'>,
  requests: readonly OlderTask[],
  { atOnce = Math.max(requests.length, 1), summary, onCount }: Together = {},
  parts: TaskParts = taskParts,
): Promise<PressOutcome[]> {
  const { tasks, clock } = parts;
  const account = currentAccountScope();
  const records = [...(summary ? [summary] : []), ...requests.map(({ task }) => task)];
  const hasRoom = records.length <= roomForTasks(tasks.loadGenerationTasks(), clock.now());
  refuseUnless(hasRoom, '进行中的任务过多，请减少图片，或等部分任务完成后再提交');
  const isListed = tasks.upsertGenerationTasks(records);

  const counts: PressCounts = { accepted: 0, answered: 0, made: 0 };
  const count = (changes: Partial<PressCounts>) => {
    Object.assign(counts, changes);
    if (isAccountScopeCurrent(account)) onCount?.({ ...counts });
  };
  const runs: Promise<OlderTaskOutcome>[] = [];
  const send = (request: OlderTask) =>
    new Promise<void>((resolve) => {
      const onAnswered = (isAccepted: boolean) => {
        count({ answered: counts.answered + 1, accepted: counts.accepted + Number(isAccepted) });
        resolve();
      };
      const onStep = (name: TaskStep, record: Changes) => count({ step: { name, record } });
      const run = isAccountScopeCurrent(account)
        ? runOlderTask(apiClient, { ...request, isListed, onStep, onAnswered }, parts)
        : Promise.resolve({ state: 'abandoned' } as const);
      runs.push(run);
      void run.then(({ state }) => {
        if (state === 'done') count({ made: counts.made + 1, step: undefined });
        resolve();
      });
    });
  await settleWithConcurrency(requests, atOnce, send);
  const outcomes = await Promise.all(runs);
  const stored = recordsById(tasks);
  return outcomes.map((outcome, place) => {
    const { id = '' } = requests[place]?.task ?? {};
    return { ...outcome, id, record: stored.get(id) };
  });
}

const recordsById = (tasks: TaskParts['tasks']) => new Map(tasks.loadGenerationTasks().map((task) => [task.id, task]));

/** The same with their records as they are by now. A closed card has nothing more to say, unless its picture is there. */
export function outcomesNow(outcomes: readonly PressOutcome[], { tasks } = taskParts): PressOutcome[] {
  const stored = recordsById(tasks);
  return outcomes.flatMap((outcome) => {
    const record = stored.get(outcome.id);
    if (record) return { ...outcome, record };
    return endOf(outcome) === 'saved' ? outcome : [];
  });
}

/** How the requests of one press have ended. */
export interface Ends {
  saved: number;
  /** Still with the service, or perhaps. */
  open: number;
  failed: number;
  /** Why the first of those has failed. */
  reason: string;
  /** Its picture was made, and nobody should pay for it once more. */
  isUnsaved: boolean;
}

/** Nothing once another account has signed in. */
export function endsOf(outcomes: readonly PressOutcome[]): Ends | undefined {
  if (outcomes.some(({ state }) => state === 'abandoned')) return undefined;
  const ends = outcomes.map(endOf);
  const failures = ends.filter((end) => typeof end === 'object');
  const open = ends.filter((end) => end === 'open').length;
  const failed = failures.length;
  return { saved: ends.length - open - failed, open, failed, ...(failures[0] ?? { reason: '', isUnsaved: false }) };
}

type End = 'saved' | 'open' | Pick<Ends, 'reason' | 'isUnsaved'>;

/** The record says it. Where that names no end, as in a full store, the request does. */
function endOf({ state, saved, reason, record = {} }: PressOutcome): End {
  if (saved?.complete || isAt(record, 'saved', 'partly')) return 'saved';
  if (saved || isUnsaved(record)) {
    return { reason: customerMessage(saved?.failureMessage || record.message || '本地保存失败'), isUnsaved: true };
  }
  // A task whose number found no room is followed as soon as its record has it.
  const isFollowed = state === 'recover' && record.taskId;
  const failure = isAt(record, 'failed') ? record.message : !isFollowed && reason;
  if (failure) return { reason: failure, isUnsaved: false };
  return state === 'recover' ? 'open' : 'saved';
}
