import type { ApiClient } from '../api/client/create-client.ts';
import { customerMessage } from '../api/error-texts/customer-message.ts';
import { messageForSeller } from '../api/error-texts/message-for-seller.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../base/account-scope.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { refuseUnless } from '../contracts/refuse-unless.ts';
import { settleWithConcurrency } from './concurrency.ts';
import { type OlderTask, type OlderTaskOutcome, type OlderTaskParts, pageParts, runOlderTask } from './older-task.ts';
import { roomForTasks } from './store/task-records.ts';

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
  parts: OlderTaskParts = pageParts,
): Promise<OlderTaskOutcome[]> {
  const { tasks, clock } = parts;
  const account = currentAccountScope();
  const records = [...(summary ? [summary] : []), ...requests.map(({ task }) => task)];
  const hasRoom = records.length <= roomForTasks(tasks.loadGenerationTasks(), clock.now());
  refuseUnless(hasRoom, '进行中的任务过多，请减少图片，或等部分任务完成后再提交');
  tasks.upsertGenerationTasks(records);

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
      const run = isAccountScopeCurrent(account)
        ? runOlderTask(apiClient, { ...request, onAnswered }, parts)
        : Promise.resolve({ state: 'abandoned' } as const);
      runs.push(run);
      void run.then(({ state }) => {
        if (state === 'done') count({ made: counts.made + 1 });
        resolve();
      });
    });
  await settleWithConcurrency(requests, atOnce, send);
  return Promise.all(runs);
}

/** How the requests of one press have ended. */
export interface Ends {
  saved: number;
  /** Still with the service, or perhaps. */
  open: number;
  failed: number;
  /** Why the first of those has failed. */
  reason: string;
}

/** Nothing once another account has signed in. */
export function endsOf(outcomes: readonly OlderTaskOutcome[]): Ends | undefined {
  if (outcomes.some(({ state }) => state === 'abandoned')) return undefined;
  const reasons = outcomes.map(reasonOf);
  const open = outcomes.filter(({ state }) => state === 'recover').length;
  const failed = reasons.filter(Boolean).length;
  return { saved: outcomes.length - open - failed, open, failed, reason: reasons.find(Boolean) ?? '' };
}

function reasonOf(outcome: OlderTaskOutcome): string {
  if (outcome.state === 'failed') return messageForSeller(outcome.error);
  const isUnsaved = outcome.state === 'done' && outcome.saved?.complete === false;
  // Nobody should pay once more for what is there already.
  return isUnsaved ? `图片已生成，未能保存：${customerMessage(outcome.saved?.failureMessage || '本地保存失败')}` : '';
}
