import type { ApiClient } from '../api/client/create-client.ts';
import type { OnBody } from '../api/client/send.ts';
import { notifyQuotaChanged } from '../api/transport/quota-event.ts';
import type { Fields } from '../base/read-first.ts';
import { TaskQueryRecoveryError } from '../base/request-errors.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { refuseUnless } from '../contracts/refuse-unless.ts';
import { type Clock, pageClock } from './clock.ts';
import { type OlderRequestOutcome, runOlderRequest } from './older-request-run.ts';
import { type Changes, stepsOfRecord, type TaskStep, type TaskWords } from './older-task-steps.ts';
import type { PollOptions } from './poll-task.ts';
import { progressNotesOf } from './progress-notes.ts';
import { hasPartialResults, restoredFields } from './restore/restore-task.ts';
import { ownResults } from './saving/reply-images.ts';
import { type SaveOutcome, saveResultsForPreview } from './saving/save-results.ts';
import { saveTaskResults } from './saving/save-task-results.ts';
import { cacheResultImages } from './store/preview-cache.ts';
import { isTaskRunning } from './store/task-records.ts';
import * as taskStore from './store/task-store.ts';

/** What a page brings to a paid request of the older route. All else is the same for every page. */
export interface OlderTask {
  /** As the seller sees it first. Its id is the request's, and `outputDir` and `saveAs` say where the results go. */
  task: StoredGenerationTask;
  /** What is sent, or how it is made: files are uploaded here, and `say` writes into the record how far they are. */
  body: Fields | ((say: (message: string) => void) => Promise<Fields>);
  /** `submitGeneration` unless given. */
  submit?: (body: Fields, onBody: OnBody) => Promise<unknown>;
  /** How often to ask for the results. Pictures have twenty minutes. */
  patience?: PollOptions;
  words?: TaskWords;
  /** With what the record says from then on. */
  onStep?: (step: TaskStep, record: Changes) => void;
  /** The service has taken the request or refused it, or it never left. */
  onAnswered?: (isAccepted: boolean) => void;
  /** What the seller reads beside the button. The record says it too. */
  tell?: (message: string, hasFailed: boolean) => void;
  /** In place of saving the results as the record says. */
  finish?: (task: StoredGenerationTask, reply: unknown) => Promise<void>;
}

export type OlderTaskOutcome = OlderRequestOutcome & {
  /** The last reply of a task that the service has finished. */
  reply?: unknown;
  /** Its files, unless its page has saved them itself. */
  saved?: SaveOutcome | undefined;
  /** What the seller reads of its failure, or has to keep of a task that the list can't follow. */
  reason?: string | undefined;
};

/** What the work stands on. Tests hand in their own. */
export interface OlderTaskParts {
  tasks: Pick<taskStore.TaskStore, 'loadGenerationTasks' | 'upsertGenerationTasks' | 'patchGenerationTask'>;
  clock: Clock;
  save: typeof saveResultsForPreview;
  keepPreviews: typeof cacheResultImages;
  /** Balances are read again. */
  announceQuotaChange: () => void;
}

export const pageParts: OlderTaskParts = {
  tasks: taskStore,
  clock: pageClock,
  save: saveResultsForPreview,
  keepPreviews: cacheResultImages,
  announceQuotaChange: notifyQuotaChanged,
};

/** The record of a request that hasn't been sent. What an earlier sign-in has left like this never will be. */
export function newOlderTask(
  own: Pick<StoredGenerationTask, 'id' | 'businessMode' | 'page' | 'workspace' | 'outputDir'> & Changes,
): StoredGenerationTask {
  const now = new Date().toISOString();
  const first = { status: '上传素材', progress: 20, resultImages: [], createdAt: now, updatedAt: now };
  return { ...first, ...own, generationSubmissionState: 'unconfirmed' };
}

/**
 * Takes one paid request of the older route from its record to its saved results. The record holds the body before that
 * leaves: whatever breaks off is looked up and finished by the sweep, and never sent again. It never fails.
 */
export async function runOlderTask(
  apiClient: Pick<ApiClient, 'submitGeneration' | 'queryTask'>,
  {
    task,
    body,
    submit = apiClient.submitGeneration,
    patience,
    words = {},
    onStep,
    onAnswered,
    tell,
    finish,
  }: OlderTask,
  { tasks, clock, save, keepPreviews, announceQuotaChange }: OlderTaskParts = pageParts,
): Promise<OlderTaskOutcome> {
  const { id } = task;
  const steps = stepsOfRecord(words);
  const stored = () => tasks.loadGenerationTasks().find((record) => record.id === id);
  const progress = progressNotesOf(tasks, clock);
  const note = (changes: Changes) => tasks.patchGenerationTask(id, { ...progress.take(id), ...changes });
  const begin = (step: TaskStep, changes: Changes) => {
    const isWritten = note(changes);
    onStep?.(step, changes);
    return isWritten;
  };
  const noteAndTell = (changes: Changes, hasFailed = false) => {
    note(changes);
    tell?.(changes.message ?? '', hasFailed);
  };
  if (!stored()) tasks.upsertGenerationTasks([task]);

  let payload: Fields = {};
  const ended: Pick<OlderTaskOutcome, 'reply' | 'saved' | 'reason'> = {};
  const say = (message: string) => void begin('uploading', { message });
  async function send(onBody: OnBody): Promise<unknown> {
    let isAccepted = false;
    try {
      payload = typeof body === 'function' ? await body(say) : body;
      const reply = await submit(payload, onBody);
      isAccepted = true;
      return reply;
    } finally {
      onAnswered?.(isAccepted);
    }
  }

  const outcome = await runOlderRequest(
    apiClient,
    {
      id,
      taskId: stored()?.taskId,
      ...(patience && { patience }),
      send,
      onLeaving() {
        const regenerateRequest = { submitMethod: 'generation', payload } as const;
        const left = { ...steps.sending, regenerateRequest, generationSubmissionState: 'unknown' } as const;
        const isStored = begin('sending', left) && stored()?.regenerateRequest !== undefined;
        refuseUnless(isStored, words.unwritten ?? '本地任务记录未能保存，本次未提交；请检查本地存储空间后重试');
      },
      onSubmitted(submitted) {
        const { taskId } = submitted;
        const accepted = steps.accepted(submitted);
        begin('accepted', accepted);
        tell?.(`${taskId && '已提交，'}${accepted.message}`, false);
        const isStored = stored()?.taskId === (taskId || undefined);
        if (isStored) return;
        ended.reason = words.unnumbered?.(taskId);
        throw new TaskQueryRecoveryError(taskId, '任务已受理，正在恢复连接');
      },
      onProgress: (reply, attempt) => progress.note(id, steps.progress(reply, attempt)),
      onTransientError: (...errors) => noteAndTell(steps.unstable(...errors)),
      hasPartialResult: (reply) => hasPartialResults(task, reply),
      async onFinished(reply) {
        const record = stored();
        announceQuotaChange();
        ended.reply = reply;
        if (!record) return;
        begin('saving', { ...steps.saving, generationOriginalResultImages: ownResults(record, reply) });
        if (finish) return finish(record, reply);
        const restored = restoredFields(record, reply);
        const describe = (outcome: SaveOutcome) => steps.saved(restored(outcome));
        const { withoutResults } = words;
        ended.saved = await saveTaskResults(record, reply, { describe, withoutResults, note, save, keepPreviews });
      },
      isSettled() {
        const record = stored();
        return !record || !isTaskRunning(record);
      },
    },
    clock,
  );
  if (outcome.state === 'recover') noteAndTell(steps.recovering(outcome));
  if (outcome.state === 'failed') {
    if (outcome.submitted) announceQuotaChange();
    const failed = steps.failed(outcome);
    ended.reason = failed.message;
    noteAndTell(failed, true);
  }
  return { ...outcome, ...ended };
}

/**
 * Goes on with a task that an earlier sign-in has left, while nobody else does. It never sends: a request without a task is
 * looked up by the sweep.
 */
export function resumeOlderTask(
  apiClient: Pick<ApiClient, 'submitGeneration' | 'queryTask'>,
  resumed: Omit<OlderTask, 'body' | 'submit' | 'onAnswered'>,
  parts?: OlderTaskParts,
): Promise<OlderTaskOutcome> {
  const body = () => Promise.reject(new TaskQueryRecoveryError('', '提交状态同步中'));
  return runOlderTask(apiClient, { ...resumed, body }, parts);
}
