import type { ApiClient } from '../../api/client/create-client.ts';
import type { OnBody } from '../../api/client/send.ts';
import { messageForSeller } from '../../api/error-texts/message-for-seller.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../base/account-scope.ts';
import type { Fields } from '../../base/read-first.ts';
import { Refusal } from '../../base/refusal.ts';
import { isRefused, isTaskQueryRecoveryError, TaskQueryRecoveryError } from '../../base/request-errors.ts';
import { payloadHasResultUrls } from '../../base/result-addresses.ts';
import { isTaskDone, isTaskFailed } from '../../base/status-words.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { taskStatusFromResponse } from '../../base/task-replies.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import type { NoticeSubject } from '../notice.ts';
import { acquireBatchPollTask, releaseBatchPollTask, whileClaimed } from '../poll-claims.ts';
import { imageTaskPollOptions, type PollOptions, pollTaskStatus } from '../poll-task.ts';
import { progressNotesOf } from '../progress-notes.ts';
import { publicTaskFailureMessage } from '../public-texts.ts';
import { latestImages } from '../saving/latest-images.ts';
import { ownResults } from '../saving/reply-images.ts';
import type { SaveOutcome } from '../saving/save-results.ts';
import { saveTaskResults } from '../saving/save-task-results.ts';
import { isTaskRunning } from '../store/task-records.ts';
import { type TaskParts, taskParts } from '../task-parts.ts';
import { resultsLateSince } from './late-results.ts';
import { readSubmission, type SubmittedRequest } from './older-replies.ts';
import { type Changes, stepsOfRecord, type TaskStep, type TaskWords } from './older-task-steps.ts';
import { hasPartialResults, restoredFields } from './restore-task.ts';

/** What a page brings to a paid request of the older road. All else is the same for every page. */
export interface OlderTask {
  /** As the seller sees it first. Its id is the request's, and `outputDir` and `saveAs` say where the results go. */
  task: StoredGenerationTask;
  /** The list of tasks has it already. */
  isListed?: boolean;
  /** What is sent, or how it is made: files are uploaded here, and `say` writes into the record how far they are. */
  body: Fields | ((say: (message: string) => void) => Promise<Fields>);
  /** `submitGeneration` unless given. */
  submit?: (body: Fields, onBody: OnBody) => Promise<unknown>;
  /** How often to ask for the results. Pictures have twenty minutes. */
  patience?: PollOptions;
  words?: TaskWords;
  /** What the seller reads where the list of tasks can't take the request down, or later the number of its task. */
  unwritten?: (taskId?: string) => string;
  /** With what the record says from then on. */
  onStep?: (step: TaskStep, record: Changes) => void;
  /** The service has taken the request or refused it, or it never left. */
  onAnswered?: (isAccepted: boolean) => void;
  /** What the seller reads beside the button. The record says it too. */
  tell?: (message: string, hasFailed: boolean, about: Pick<NoticeSubject, 'tasks'>) => void;
  /** In place of saving the results as the record says. */
  finish?: (task: StoredGenerationTask, reply: unknown) => Promise<void>;
}

export interface OlderTaskOutcome {
  /**
   * - done: the service has finished it
   * - failed: it did not, or, without `submitted`, refused the request, or that never left
   * - recover: the service may still work on it: it may be looked up and queried, and never be sent again
   * - abandoned: another account has signed in, and nothing may be written any more
   */
  state: 'done' | 'failed' | 'recover' | 'abandoned';
  /** What the service said when it took the request. */
  submitted?: SubmittedRequest;
  error?: unknown;
  /** The last reply of a task that the service has finished. */
  reply?: unknown;
  /** Its files, unless its page has saved them itself. */
  saved?: SaveOutcome;
  /** What the seller reads of its failure, or has to keep of a task that the list can't follow. */
  reason?: string;
}

/** The record of a request that hasn't been sent. What an earlier sign-in has left like this never will be. */
export function newOlderTask(
  own: Pick<StoredGenerationTask, 'id' | 'businessMode' | 'page' | 'workspace' | 'outputDir'> & Changes,
): StoredGenerationTask {
  const now = new Date().toISOString();
  const first: Changes = { status: '上传素材', progress: 20, resultImages: [], createdAt: now, updatedAt: now };
  return { ...first, ...own, generationSubmissionState: 'unconfirmed' };
}

/**
 * Takes one paid request of the older road from its record to its saved results. The record holds the body before that
 * leaves: whatever breaks off is looked up and finished by the sweep, and never sent again. It never fails.
 */
export async function runOlderTask(
  apiClient: Pick<ApiClient, 'submitGeneration' | 'queryTask'>,
  {
    task,
    isListed = false,
    body,
    submit = apiClient.submitGeneration,
    patience = imageTaskPollOptions(),
    words = {},
    unwritten,
    onStep,
    onAnswered,
    tell,
    finish,
  }: OlderTask,
  { tasks, clock, save, keepPreviews, announceQuotaChange }: TaskParts = taskParts,
): Promise<OlderTaskOutcome> {
  const { id } = task;
  const account = currentAccountScope();
  const isCurrent = () => isAccountScopeCurrent(account);
  const steps = stepsOfRecord(words);
  const stored = () => tasks.loadGenerationTasks().find((record) => record.id === id);
  const progress = progressNotesOf(tasks, clock);
  const note = (changes: Changes) => tasks.patchGenerationTask(id, { ...progress.take(id), ...changes });
  const begin = async (step: TaskStep, changes: Changes) => {
    const isWritten = await progress.step(id, changes);
    onStep?.(step, changes);
    return isWritten;
  };
  const say = (message: string) => {
    if (!isCurrent()) return;
    note({ message });
    onStep?.('uploading', { message });
  };
  const noteAndTell = (changes: Changes, hasFailed = false) => {
    note(changes);
    tell?.(changes.message ?? '', hasFailed, { tasks: [id] });
  };
  const ended: Omit<OlderTaskOutcome, 'state'> = {};

  /** Before a request leaves, the seller gives it up by closing its card. */
  const assertKept = () => refuseUnless(!wasListed || stored() !== undefined, '任务卡片已关闭，本次未提交');

  async function sendOnce(): Promise<unknown> {
    let hasLeft = false;
    let isAccepted = false;
    try {
      assertKept();
      const payload = typeof body === 'function' ? await body(say) : body;
      const reply = await submit(payload, async () => {
        // Files may take minutes to upload.
        refuseUnless(isCurrent(), '账号已切换，本次未提交');
        assertKept();
        const regenerateRequest = { submitMethod: 'generation', payload } as const;
        const leftAt = new Date(clock.now()).toISOString();
        const left = { ...steps.sending, regenerateRequest, generationSubmissionState: 'unknown', leftAt } as const;
        const isStored = (await begin('sending', left)) && stored()?.regenerateRequest !== undefined;
        refuseUnless(isStored, unwritten?.() ?? '本地任务记录未能保存，本次未提交；请检查本地存储空间后重试');
        hasLeft = true;
      });
      isAccepted = true;
      return reply;
    } catch (cause) {
      // An answer that can't be accepted is no refusal: the service may have taken the request.
      if (!hasLeft || isRefused(cause, 'olderImage') || isTaskQueryRecoveryError(cause)) throw cause;
      throw new TaskQueryRecoveryError('', '提交状态同步中');
    } finally {
      onAnswered?.(isAccepted);
    }
  }

  async function noteAccepted(submitted: SubmittedRequest): Promise<void> {
    const { taskId } = submitted;
    const accepted = steps.accepted(submitted);
    await begin('accepted', accepted);
    tell?.(`${taskId && '已提交，'}${accepted.message}`, false, { tasks: [id] });
    if (stored()?.taskId === (taskId || undefined)) return;
    ended.reason = unwritten?.(taskId);
    throw new TaskQueryRecoveryError(taskId, '任务已受理，正在恢复连接');
  }

  /** The service may take minutes to answer. Nobody looks the request up before its record says what it answered. */
  async function order(): Promise<SubmittedRequest> {
    const isHeld = acquireBatchPollTask(id);
    try {
      const submitted = readSubmission(await sendOnce());
      ended.submitted = submitted;
      if (isCurrent()) await noteAccepted(submitted);
      return submitted;
    } finally {
      if (isHeld) releaseBatchPollTask(id);
    }
  }

  /** The reply with the results, which may take long to come. */
  async function lastReply({ reply: first, taskId, status }: SubmittedRequest): Promise<unknown> {
    const isFinal = isTaskFailed(status) || (isTaskDone(status) && payloadHasResultUrls(first));
    const onProgress = (reply: unknown, attempt: number) => progress.note(id, steps.progress(reply, attempt));
    const options: PollOptions = {
      ...patience,
      onTransientError: (_error, errorsInRow, mostErrors) => noteAndTell(steps.unstable(errorsInRow, mostErrors)),
    };
    const reply = isFinal || !taskId ? first : await pollTaskStatus(apiClient, taskId, onProgress, options, clock);
    const lastStatus = taskStatusFromResponse(reply);
    const hasFailed = isTaskFailed(lastStatus);
    if (hasFailed && !hasPartialResults(task, reply)) throw new Refusal(publicTaskFailureMessage(reply));
    if (!hasFailed && !isTaskDone(lastStatus)) throw new TaskQueryRecoveryError(taskId, '提交状态同步中');
    return reply;
  }

  async function saveResults(reply: unknown): Promise<void> {
    const record = stored();
    announceQuotaChange();
    ended.reply = reply;
    if (!record) return;
    await begin('saving', {
      ...steps.saving,
      generationOriginalResultImages: ownResults(record, reply),
      resultsLateSince: resultsLateSince(record, reply, clock.now()),
    });
    if (finish) return finish(record, reply);
    const restored = restoredFields(record, reply);
    const describe = (outcome: SaveOutcome) => steps.saved(restored(outcome));
    const { withoutResults } = words;
    const sources = [latestImages(apiClient, record, reply, clock)];
    const saving = { sources, describe, withoutResults, note, tasks, save, keepPreviews };
    ended.saved = await saveTaskResults(record, reply, saving);
  }

  async function followToEnd(submitted: SubmittedRequest): Promise<void> {
    const record = stored();
    // Whoever held the task until now may have ended it, and somebody else may have signed in meanwhile.
    if (!isCurrent() || !record || !isTaskRunning(record)) return;
    const reply = await lastReply(submitted);
    if (isCurrent()) await saveResults(reply).catch(asOpenEnd);
  }

  if (!isListed && !stored()) tasks.upsertGenerationTasks([task]);
  const wasListed = isListed || stored() !== undefined;
  try {
    const taskId = stored()?.taskId;
    const submitted = taskId ? readSubmission({ task_id: taskId }) : await order();
    if (!isCurrent()) return { state: 'abandoned' };
    ended.submitted = submitted;
    await whileClaimed(submitted.taskId, () => followToEnd(submitted));
    return isCurrent() ? { state: 'done', ...ended } : { state: 'abandoned' };
  } catch (error) {
    if (!isCurrent()) return { state: 'abandoned' };
    const end = { submitted: ended.submitted, error };
    if (isTaskQueryRecoveryError(error)) {
      noteAndTell(steps.recovering(end));
      return { state: 'recover', ...ended, error };
    }
    if (end.submitted) announceQuotaChange();
    const failed = steps.failed(end);
    noteAndTell(failed, true);
    return { state: 'failed', ...ended, error, reason: failed.message };
  }
}

/** The service has made the results, so whatever keeps them from the seller can be tried again. */
function asOpenEnd(cause: unknown): never {
  throw isTaskQueryRecoveryError(cause) ? cause : new TaskQueryRecoveryError('', messageForSeller(cause));
}

/**
 * Goes on with a task that an earlier sign-in has left, while nobody else does. It never sends: a request without a task is
 * looked up by the sweep.
 */
export function resumeOlderTask(
  apiClient: Pick<ApiClient, 'submitGeneration' | 'queryTask'>,
  resumed: Omit<OlderTask, 'body' | 'submit' | 'onAnswered'>,
  parts?: TaskParts,
): Promise<OlderTaskOutcome> {
  const body = () => Promise.reject(new TaskQueryRecoveryError('', '提交状态同步中'));
  return runOlderTask(apiClient, { ...resumed, body }, parts);
}
