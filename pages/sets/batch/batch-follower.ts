import { createStore } from 'zustand/vanilla';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { AccountScopeSnapshot } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { TextStore } from '../../core/base/page-storage.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { hasEnded, isAt } from '../../core/base/task-states.ts';
import { isToBeFollowed, isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { resumeOlderTask } from '../../core/tasks/older-requests/older-task.ts';
import { createRecoveryPollThrottle } from '../../core/tasks/older-requests/poll-throttle.ts';
import { restoredFields } from '../../core/tasks/older-requests/restore-task.ts';
import { acquireBatchPollTask, activeBatchPollTaskIds, releaseBatchPollTask } from '../../core/tasks/poll-claims.ts';
import { batchStorageGroupId } from '../../core/tasks/request-ids.ts';
import { latestImages } from '../../core/tasks/saving/latest-images.ts';
import { saveTaskResults } from '../../core/tasks/saving/save-task-results.ts';
import {
  batchCompletionNoticeKey,
  batchRowsFinished,
  batchRowsSummary,
  isBatchCompletionAcked,
  markBatchCompletionAcked,
  storedBatchTasksFromLatestGroup,
} from '../../core/tasks/store/batch-rows.ts';
import { isTaskRunning } from '../../core/tasks/store/task-records.ts';
import type { TaskParts } from '../../core/tasks/task-parts.ts';
import { queryStoredTask } from '../../core/tasks/task-route.ts';
import { type BatchTaskType, batchLabel } from './batch-lines.ts';
import { lineWords, patienceOf } from './line-steps.ts';

/** Says that a batch has ended. */
interface BatchNotice {
  key: string;
  businessMode: BusinessMode;
  message: string;
  outputDir: string;
}

interface FollowerSetup {
  apiClient: Pick<ApiClient, 'submitGeneration' | 'queryTask'>;
  parts: TaskParts;
  storage: TextStore;
}

/** What a page is about at the moment. */
interface PageState {
  businessMode: BusinessMode;
  taskType: BatchTaskType;
  /** Pictures are chosen: nothing old may get between. */
  isPreparing: boolean;
}

/**
 * Looks after the lines of batches, for all pages of an account together: what was lost is followed by one of them, and the
 * end of a batch is told once. Whether a line has failed is never decided here, only by who follows it.
 */
export function createBatchFollower({ apiClient, parts, storage }: FollowerSetup) {
  const { tasks, clock } = parts;
  const notices = createStore<readonly BatchNotice[]>(() => []);
  const throttle = createRecoveryPollThrottle(clock.now);
  /** Batches of this sign-in that haven't ended yet. */
  const begun = new Set<string>();
  const told = new Set<string>();

  const latest = (businessMode: BusinessMode, taskType: BatchTaskType, dropped?: readonly StoredGenerationTask[]) =>
    storedBatchTasksFromLatestGroup(
      businessMode,
      batchLabel(taskType, businessMode),
      tasks.loadGenerationTasks(),
      dropped,
    );

  function tellOfEnd(group: readonly StoredGenerationTask[]): void {
    const key = batchCompletionNoticeKey(group);
    const isOver = batchRowsFinished(group) && !group.some(canStillBeSent);
    if (told.has(key) || !isOver || isBatchCompletionAcked(key, storage)) return;
    told.add(key);
    const [first] = group;
    if (!first) return;
    begun.delete(batchStorageGroupId(first.id));
    // The seller has given some up, and of a batch of which nothing has left there is no end to tell.
    const counted = group.filter((task) => !isCancelled(task));
    if (!counted.some(isToBeFollowed)) return;
    const { businessMode, outputDir = '' } = first;
    const message = batchRowsSummary(counted);
    notices.setState((others) => [...others, { key, businessMode, message, outputDir }], true);
  }

  /** Goes on with what nobody follows, and with files that couldn't be saved. It never sends. */
  async function goOn(task: StoredGenerationTask): Promise<void> {
    const { taskId = '' } = task;
    if (activeBatchPollTaskIds.has(taskId) || !throttle.begin(taskId)) return;
    const isEnded = await (hasNoFiles(task) ? saveAgain(task, taskId) : follow(task)).catch(() => false);
    throttle.finish(taskId, !isEnded);
  }

  async function follow(task: StoredGenerationTask): Promise<boolean> {
    const resumed = { task, patience: patienceOf(task), words: lineWords(task) };
    const { state, saved } = await resumeOlderTask(apiClient, resumed, parts);
    return state !== 'recover' && saved?.complete !== false;
  }

  async function saveAgain(task: StoredGenerationTask, taskId: string): Promise<boolean> {
    if (!acquireBatchPollTask(taskId)) return false;
    try {
      const reply = await queryStoredTask(apiClient, task);
      const describe = restoredFields(task, reply);
      const note = (changes: Partial<StoredGenerationTask>) => void tasks.patchGenerationTask(task.id, changes);
      const sources = [latestImages(apiClient, task, reply, clock)];
      return (await saveTaskResults(task, reply, { ...parts, sources, describe, note }))?.complete === true;
    } finally {
      releaseBatchPollTask(taskId);
    }
  }

  return {
    notices,

    begin(lineIds: readonly string[]): void {
      for (const id of lineIds) begun.add(batchStorageGroupId(id));
    },

    /** After every change of the list of tasks. */
    look({ businessMode, taskType, isPreparing }: PageState): void {
      const stored = tasks.loadGenerationTasks();
      // A film may have been refused long before the others have ended, and a sheet may wait for weeks to be sent.
      const dropped = tasks.droppedGenerationTasks().filter((task) => hasEnded(task) || canStillBeSent(task));
      const records = [...stored, ...dropped];
      // Several may run at once, and each has an end of its own.
      for (const groupId of begun) tellOfEnd(records.filter(({ id }) => batchStorageGroupId(id) === groupId));
      if (!isPreparing) tellOfEnd(latest(businessMode, taskType, dropped));
    },

    /** Now and then: a line may have been lost since. */
    async lookAfter({ businessMode, taskType }: Omit<PageState, 'isPreparing'>): Promise<void> {
      await Promise.all(latest(businessMode, taskType).filter(isOpen).map(goOn));
    },

    close(key: string): void {
      markBatchCompletionAcked(key, storage);
      notices.setState((shown) => shown.filter((notice) => notice.key !== key), true);
    },
  };
}

export type BatchFollower = ReturnType<typeof createBatchFollower>;

const isCancelled = (task: StoredGenerationTask) => isAt(task, 'cancelled');

/** A sheet on the newer road whose start has failed is kept, and the seller may go on with it. */
const canStillBeSent = (task: StoredGenerationTask) =>
  task.generationRoute === 'v2' && isUnsent(task) && !isCancelled(task);

/** Sheets on the newer road have a workflow that looks after them; what has no task yet is looked up by the sweep. */
function isOpen(task: StoredGenerationTask): boolean {
  const { taskId, generationRoute } = task;
  return Boolean(taskId) && generationRoute !== 'v2' && (isTaskRunning(task) || hasNoFiles(task));
}

/** Of a line that was saved in part, the seller saves the rest. */
const hasNoFiles = ({ status }: StoredGenerationTask) => status === '保存失败';

const followers = new WeakMap<AccountScopeSnapshot, BatchFollower>();

/** One for each sign-in. */
export function followerOf(account: AccountScopeSnapshot, setup: () => FollowerSetup): BatchFollower {
  const follower = followers.get(account) ?? createBatchFollower(setup());
  followers.set(account, follower);
  return follower;
}
