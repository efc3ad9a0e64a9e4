import { isRefusal } from '../../core/api/transport/reply-envelope.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { transportError } from '../../core/base/request-errors.ts';
import { createRecoveryPollThrottle } from '../../core/tasks/older-requests/poll-throttle.ts';
import { presenterErrorText } from '../error-text.ts';
import type { PresenterBase } from '../presenter-base.ts';
import { isTimeoutFailure, isTransientFailure } from './request-failures.ts';
import { putVideoRecord, unfinishedTaskIds, upsertAudioRecord } from './task-lists.ts';
import {
  hasFailed,
  hasSucceeded,
  isVideoTask,
  type PresenterTaskKind,
  type TaskRecord,
  taskIdOf,
} from './task-record.ts';

const mostAtOnce = 3;

/** Asks the service how its tasks are getting on. All loops of the page go through it and share its limits. */
export function createTaskQueries(work: PresenterBase) {
  const { apiClient, view, show, isWanted } = work;
  const running = new Set<string>();
  const throttle = createRecoveryPollThrottle(work.now);
  const askedAt = new Map<string, number>();

  /** The seller may have removed it since it was asked about. */
  function isListed(kind: PresenterTaskKind, taskId: string): boolean {
    const { audios, videos } = view.getState();
    return (kind === 'tts' ? audios : videos).some((record) => taskIdOf(record) === taskId);
  }

  /** Undefined: it isn't this task's turn, or the reply is no longer wanted. */
  async function queryPresenterTask(kind: PresenterTaskKind, taskId: string): Promise<TaskRecord | undefined> {
    const key = `${kind}:${taskId}`;
    if (!isWanted() || running.has(key) || running.size >= mostAtOnce || !throttle.begin(key)) return undefined;
    running.add(key);
    askedAt.set(key, work.now());
    let hasFailed = false;
    try {
      const ask = kind === 'tts' ? apiClient.getDigitalHumanTtsTask : apiClient.getDigitalHumanTask;
      const record = recordOrEmpty(await ask(taskId));
      // A busy service may say no with the status of a success: that is no answer.
      if (isRefusal(record) && !taskIdOf(record)) throw transportError('network_error');
      return isWanted() && isListed(kind, taskId) ? record : undefined;
    } catch (error) {
      hasFailed = true;
      if (isWanted()) throw error;
      return undefined;
    } finally {
      running.delete(key);
      throttle.finish(key, hasFailed);
    }
  }

  /** A passing failure is no news beside a notice that says something else. */
  function showFailure(error: unknown, waitingText: string, fallback?: string): void {
    const { notice } = view.getState();
    if (!isTransientFailure(error)) show(presenterErrorText(error, fallback), 'danger');
    else if (!notice || isTransientFailure(notice.text)) show(waitingText, 'busy');
  }

  /** With a result, no notice says any longer that the page waits for one. It may wait for an order's reply, too. */
  function endWaiting(record: TaskRecord): void {
    const { notice } = view.getState();
    if (!notice || !hasSucceeded(record)) return;
    const isTimeout = notice.tone === 'danger' && isTimeoutFailure(notice.text);
    if (isTimeout || (notice.tone === 'busy' && work.journal.isSettled())) view.setState({ notice: undefined });
  }

  async function queryAudioTask(taskId: string): Promise<void> {
    try {
      const record = await queryPresenterTask('tts', taskId);
      if (!record) return;
      work.changeAudios((audios) => upsertAudioRecord(audios, record));
      if (hasFailed(record)) show('音频生成失败，请查看任务卡片原因后重新生成。', 'danger');
      else endWaiting(record);
    } catch (error) {
      showFailure(error, '音频仍在生成中，页面会继续自动刷新。', '音频任务查询失败，请稍后重试。');
    }
  }

  async function applyVideo(taskId: string): Promise<void> {
    const record = await queryPresenterTask('video', taskId);
    if (!record) return;
    work.changeVideos((videos) => putVideoRecord(videos, record));
    endWaiting(record);
    if (view.getState().currentVideo?.id === taskId) view.setState({ currentVideo: { id: taskId, record } });
  }

  async function queryVideoTask(taskId: string): Promise<void> {
    try {
      await applyVideo(taskId);
    } catch (error) {
      showFailure(error, '视频仍在生成中，页面会继续自动刷新。', '视频任务查询失败，请稍后重试。');
    }
  }

  return {
    queryAudioTask,
    queryVideoTask,

    async queryCurrentVideoTask(): Promise<void> {
      const { currentVideo } = view.getState();
      if (!currentVideo?.id) return;
      try {
        await applyVideo(currentVideo.id);
      } catch (error) {
        showFailure(error, '任务仍在处理中，页面会继续自动刷新。');
      }
    },

    /** Asks about those that have waited longest; the others have their turn the next time. */
    async queryUnfinished(): Promise<void> {
      const { audios, videos } = view.getState();
      const waiting = [
        ...unfinishedTaskIds(audios).map((id) => ({ key: `tts:${id}`, query: () => queryAudioTask(id) })),
        ...unfinishedTaskIds(videos.filter(isVideoTask)).map((id) => ({
          key: `video:${id}`,
          query: () => queryVideoTask(id),
        })),
      ];
      const lastAsked = ({ key }: { key: string }) => askedAt.get(key) ?? 0;
      const inTurn = waiting.toSorted((one, other) => lastAsked(one) - lastAsked(other));
      await Promise.all(inTurn.map(({ query }) => query()));
    },
  };
}

export type TaskQueries = ReturnType<typeof createTaskQueries>;
