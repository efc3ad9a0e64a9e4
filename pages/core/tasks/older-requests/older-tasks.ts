import type { ApiClient } from '../../api/client/create-client.ts';
import { customerMessage } from '../../api/error-texts/customer-message.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../base/account-scope.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isAt } from '../../base/task-states.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { settleWithConcurrency } from '../concurrency.ts';
import type { SaveOutcome } from '../saving/save-results.ts';
import { isTaskRunning, isUnsaved, roomForTasks } from '../store/task-records.ts';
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

/** How a request of a press has ended. */
export interface PressOutcome extends Pick<OlderTaskOutcome, 'state' | 'submitted' | 'reason'> {
  id: string;
  saved?: Pick<SaveOutcome, 'complete' | 'failureMessage'>;
}

/**
 * The paid requests of one press on the older route. Each stands for itself: one that fails or gets lost takes nothing from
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
    const ended = { ...outcome, id: requests[place]?.task.id ?? '' };
    const record = stored.get(ended.id);
    return record ? asStored(ended, record) : ended;
  });
}

const recordsById = (tasks: TaskParts['tasks']) => new Map(tasks.loadGenerationTasks().map((task) => [task.id, task]));

/** What could not be saved may have come into another folder since, and what got lost is found or given up. */
function asStored(outcome: PressOutcome, record: StoredGenerationTask): PressOutcome {
  const { id, submitted } = outcome;
  if (isAt(record, 'saved', 'partly')) return { id, submitted, state: 'done' };
  if (!isStillOpen(outcome)) return outcome;
  const { message = '' } = record;
  if (isUnsaved(record)) return { id, submitted, state: 'done', saved: { complete: false, failureMessage: message } };
  return isAt(record, 'failed') ? { id, submitted, state: 'failed', reason: message } : outcome;
}

/** How the same have ended by now. A card that was closed has nothing more to say. */
export function outcomesNow(outcomes: readonly PressOutcome[], { tasks } = taskParts): PressOutcome[] {
  const stored = recordsById(tasks);
  return outcomes.flatMap((outcome) => {
    const record = stored.get(outcome.id);
    if (!record) return [];
    // What was given up may be found all the same.
    const isFound = Boolean(record.taskId) && isTaskRunning(record);
    return asStored(isFound ? { id: outcome.id, state: 'recover' } : outcome, record);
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
  const failures = outcomes.flatMap((outcome) => failureOf(outcome) ?? []);
  const open = outcomes.filter(isStillOpen).length;
  const failed = failures.length;
  return { saved: outcomes.length - open - failed, open, failed, ...(failures[0] ?? { reason: '', isUnsaved: false }) };
}

/** Still with the service, or perhaps: its record is followed. */
const isStillOpen = ({ state, reason }: PressOutcome): boolean => state === 'recover' && !reason;

function failureOf({ state, saved, reason }: PressOutcome): Pick<Ends, 'reason' | 'isUnsaved'> | undefined {
  if (reason) return { reason, isUnsaved: false };
  const isUnsaved = state === 'done' && saved?.complete === false;
  return isUnsaved ? { reason: customerMessage(saved.failureMessage || '本地保存失败'), isUnsaved } : undefined;
}
