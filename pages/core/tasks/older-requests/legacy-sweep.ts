import type { ApiClient } from '../../api/client/create-client.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../base/account-scope.ts';
import { recordText } from '../../base/reply-readers.ts';
import { isTaskDone, isTaskFailed } from '../../base/status-words.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { taskStatusFromResponse } from '../../base/task-replies.ts';
import { isAt } from '../../base/task-states.ts';
import { runWithConcurrency } from '../concurrency.ts';
import { acquireBatchPollTask, activeBatchPollTaskIds, releaseBatchPollTask, unlessClaimed } from '../poll-claims.ts';
import { publicTaskFailureMessage } from '../public-texts.ts';
import { latestImages } from '../saving/latest-images.ts';
import { hasOwnResult, ownResults } from '../saving/reply-images.ts';
import type { SaveOutcome } from '../saving/save-results.ts';
import { saveTaskResults } from '../saving/save-task-results.ts';
import { normalizeStoredTaskForRecovery } from '../saving/stored-task-spec.ts';
import { isUnsaved, lostSince, notFoundSince } from '../store/task-records.ts';
import { type TaskParts, taskParts } from '../task-parts.ts';
import { queryStoredTask, taskModelFromRecord } from '../task-route.ts';
import {
  isLeftBehind,
  isLegacyRecoveryCandidate,
  isNeverSent,
  isSaveCutOff,
  leftByEarlierSignIns,
} from './lost-task.ts';
import { knownPoints } from './older-replies.ts';
import { createRecoveryPollThrottle } from './poll-throttle.ts';
import { hasPartialResults, restoreCompletedStoredTask, restoredFields } from './restore-task.ts';

const mostTries = 20;

/** A request that the service doesn't know after so long never reached it. */
const longestWayMs = 1_200_000;

/**
 * Finds out what has become of tasks whose reply or connection was lost, a few at a time. It says so in their records and
 * saves the results, also those whose save was cut off. Nothing here ever submits.
 */
export function createLegacySweep(
  client: Pick<ApiClient, 'lookupOriginalGenerationRequest' | 'queryTask'>,
  actorUserId: number,
  parts: TaskParts = taskParts,
) {
  const { clock, tasks } = parts;
  const { now } = clock;
  const account = currentAccountScope();
  const isLeft = leftByEarlierSignIns(tasks.loadGenerationTasks());
  const throttle = createRecoveryPollThrottle(now);
  const lastTries = new Map<string, number>();
  let isSweeping = false;
  let hasEnded = false;
  const isWanted = () => !hasEnded && isAccountScopeCurrent(account);

  function lostTasks(): StoredGenerationTask[] {
    const lastTry = (task: StoredGenerationTask) => lastTries.get(keyOf(task)) ?? 0;
    return tasks
      .loadGenerationTasks()
      .filter(
        (task) =>
          isLegacyRecoveryCandidate(task, now()) ||
          isLeftBehind(task, now(), isLeft(task)) ||
          isSaveCutOff(task, now()),
      )
      .filter(({ storageAccountScope: scope }) => !scope || scope === account.accountScope)
      .sort((one, other) => lastTry(one) - lastTry(other));
  }

  function endUnsent(): void {
    const unsent = tasks
      .loadGenerationTasks()
      .filter((task) => isNeverSent(task, isLeft(task)) && !activeBatchPollTaskIds.has(task.id));
    const ended: Partial<StoredGenerationTask> = {
      status: '提交失败',
      progress: 100,
      chargedPoints: '0',
      message: '提交已中断，本次未提交',
      generationSubmissionState: undefined,
    };
    if (unsent.length > 0) tasks.upsertGenerationTasks(unsent.map((task) => ({ ...task, ...ended })));
  }

  /** Never fails. What stays open is tried again by a later sweep. */
  async function sweep(): Promise<void> {
    if (isSweeping || !isWanted()) return;
    isSweeping = true;
    endUnsent();
    let tries = 0;
    const lost = lostTasks();
    const tryTask = async (key: string, onSaving: () => void) => {
      if (!isWanted() || tries >= mostTries || throttle.paused(key) || !acquireBatchPollTask(key)) return;
      tries += 1;
      throttle.begin(key);
      lastTries.set(key, now());
      let hasFailed = false;
      // An order of several pictures may have a record for each, and all have its task.
      for (const task of lost.filter((one) => keyOf(one) === key)) {
        const isOver = await recover(task, key, onSaving).catch(() => false);
        hasFailed ||= !isOver;
      }
      releaseBatchPollTask(key);
      throttle.finish(key, hasFailed);
    };
    // Saving takes long over a slow line, and on a drive that has gone it never ends. Others are still to be found.
    const untilSaving = (key: string) => new Promise<void>((go) => void tryTask(key, go).finally(go));
    try {
      await runWithConcurrency([...new Set(lost.map(keyOf))], untilSaving, { concurrency: 3 });
    } finally {
      isSweeping = false;
    }
  }

  /** False: what the service has made could not be saved, or not all of it. */
  async function recover({ id }: StoredGenerationTask, key: string, onSaving: () => void): Promise<boolean> {
    // Whoever followed it until now may have ended it.
    const stored = lostTasks().find((lost) => lost.id === id);
    if (!stored) return true;
    const task = normalizeStoredTaskForRecovery(stored);
    const found = task.taskId ? task : await lookUp(task);
    const taskId = found?.taskId;
    if (!taskId || taskModelFromRecord(found) === 'image_gpt_2_5') return true;
    let isOver = true;
    const askAndSave = async () => {
      const reply = await queryStoredTask(client, found);
      if (!isWanted()) return;
      if (isUnsaved(found)) {
        onSaving();
        isOver = await saveAgain(found, reply);
      } else if (noteReply(found, reply)) {
        onSaving();
        const sources = [latestImages(client, found, reply, clock)];
        isOver = await restoreCompletedStoredTask(found, reply, { sources }, parts);
      }
    };
    await (taskId === key ? askAndSave() : unlessClaimed(taskId, askAndSave));
    return isOver;
  }

  /** Where it brings no more than the last try, the record stays as it is, also in its time: it may be tried for days. */
  async function saveAgain(task: StoredGenerationTask, reply: unknown): Promise<boolean> {
    if (!hasOwnResult(task, reply)) return false;
    const restored = restoredFields(task, reply);
    let isNews = false;
    const describe = (outcome: SaveOutcome) => {
      const fields = restored(outcome);
      isNews = outcome.complete || (outcome.savedCount > 0 && fields.message !== task.message);
      return fields;
    };
    const note = (fields: Partial<StoredGenerationTask>) =>
      isNews ? tasks.patchGenerationTask(task.id, fields) : noteReason(task, fields.isUnfetched);
    const sources = [latestImages(client, task, reply, clock)];
    return (await saveTaskResults(task, reply, { ...parts, sources, describe, note }))?.complete === true;
  }

  /** The disk may be full by now, or empty again: where the picture goes when the seller chooses a folder depends on it. */
  function noteReason({ id, isUnfetched: before }: StoredGenerationTask, isUnfetched?: boolean): void {
    if (Boolean(before) !== Boolean(isUnfetched)) tasks.amendGenerationTask(id, { isUnfetched });
  }

  /** Asks for a request that got no reply; gives its record as it is once the service has a task for it. */
  async function lookUp(lost: StoredGenerationTask): Promise<StoredGenerationTask | undefined> {
    const { id, selectedClientModel, regenerateRequest } = lost;
    const payload = regenerateRequest?.payload;
    const requestId = recordText(payload, ['client_request_id']);
    const model = selectedClientModel || recordText(payload, ['model']);
    if (!requestId || !model) return undefined;
    const answer = await client.lookupOriginalGenerationRequest(requestId, actorUserId, model);
    if (!isWanted()) return undefined;
    if (answer.kind === 'unresolved' && answer.reason === 'not_found') noteNotFound(lost);
    if (answer.kind === 'rejected') {
      tasks.patchGenerationTask(id, {
        status: '提交失败',
        generationSubmissionState: 'rejected',
        progress: 0,
        chargedPoints: '0',
        message: '任务未受理，可重新提交',
      });
    }
    if (answer.kind !== 'accepted') return undefined;
    const found: Partial<StoredGenerationTask> = {
      taskId: answer.taskId,
      generationQueryPath: answer.queryPath,
      status: '正在恢复连接',
      progress: 55,
      message: '已找到原任务，正在继续查询结果',
      generationSubmissionState: undefined,
      // The seller may have been told that it costs nothing.
      ...(isAt(lost, 'failed') && { chargedPoints: undefined }),
    };
    tasks.patchGenerationTask(id, found);
    return { ...lost, ...found };
  }

  /** It may still be on its way. After a while the seller needn't wait for it, and it is asked for all the same. */
  function noteNotFound(lost: StoredGenerationTask): void {
    const { id, details, updatedAt = '' } = lost;
    const since = details?.[notFoundSince];
    if (!since) {
      tasks.patchGenerationTask(id, {
        status: '等待恢复',
        message: '提交状态同步中',
        details: { ...details, [notFoundSince]: new Date(now()).toISOString(), [lostSince]: updatedAt },
      });
    } else if (!isAt(lost, 'failed') && now() - Date.parse(since) >= longestWayMs) {
      const message = '服务端没有收到，可重新生成';
      tasks.patchGenerationTask(id, { status: '提交失败', progress: 100, chargedPoints: '0', message });
    }
  }

  /** True: there are results to save. Until they are, the record leads to them. */
  function noteReply(task: StoredGenerationTask, reply: unknown): boolean {
    const { id } = task;
    const status = taskStatusFromResponse(reply, '');
    const results = ownResults(task, reply);
    const hasFailed = isTaskFailed(status);
    const isDone = (status === '' || isTaskDone(status)) && results.length > 0;
    if (isDone || (hasFailed && hasPartialResults(task, reply))) {
      tasks.patchGenerationTask(id, {
        generationSubmissionState: undefined,
        status: '待保存结果',
        progress: 100,
        generationOriginalResultImages: results,
        resultImages: results,
        message: '结果已就绪，正在等待所属工作区保存',
      });
      return true;
    }
    if (hasFailed) {
      tasks.patchGenerationTask(id, {
        ...knownPoints(reply),
        generationSubmissionState: undefined,
        status: '生成失败',
        progress: 0,
        message: publicTaskFailureMessage(reply),
      });
    } else if (isAt(task, 'lost') && isTaskFailed(task.status ?? '')) {
      // Earlier versions had words for it that read like a failure, and the service may take days.
      tasks.patchGenerationTask(id, { status: '等待恢复' });
    }
    return false;
  }

  return {
    sweep,
    end(): void {
      hasEnded = true;
    },
  };
}

const keyOf = ({ taskId, id }: StoredGenerationTask) => taskId || id;
