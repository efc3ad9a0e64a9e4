/*
 * Builds the presenter page's work once per account and keeps its timers going while the page is
 * active. The hook subscribes to the work's store, and the smaller hooks below watch parts of that
 * view to start, restart or stop queries, recovery and estimates. Their results come back through
 * the same store, so a changed list or setting can begin the next round. Each timer is cleared
 * when its effect ends.
 */
import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { notifyQuotaChanged } from '../core/api/transport/quota-event.ts';
import { currentAccountScope } from '../core/base/account-scope.ts';
import type { LoginSession } from '../core/base/login-session.ts';
import { uploadFiles } from '../core/tasks/uploads/upload-files.ts';
import { useLatest } from '../forms/use-latest.ts';
import { useConfirm } from '../ui/index.ts';
import { chosenRatio, chosenStyle } from './choices.ts';
import type { PresenterView } from './presenter-base.ts';
import { sentNumbers } from './presenter-form.ts';
import { createPresenterWork, type PresenterWork } from './presenter-work.ts';
import { unfinishedTaskIds } from './tasks/task-lists.ts';
import { hasEnded, isVideoTask } from './tasks/task-record.ts';

const queryPauseMs = 3_000;
const recoveryPauseMs = 30_000;
/**
 * The estimate is asked for once the inputs have rested this long.
 */
const typingPauseMs = 500;

interface PresenterOptions {
  apiClient: ApiClient;
  session: LoginSession | null;
  /** Queries, estimates and the search for lost requests rest while the page is hidden. */
  active: boolean;
}

/** The page's work, for as long as the account stays. */
export function usePresenterWork({ apiClient, session, active }: PresenterOptions) {
  const confirm = useConfirm();
  // The work reads the session and the dialog through this one object. Listed as dependencies of
  // the memo themselves, they would build new work, with a new view, whenever they changed.
  const page = useLatest({ session, confirm });

  // Read at every render, so a change of account is noticed at the next one and leads to new work.
  const account = currentAccountScope();
  const work = useMemo(
    () =>
      createPresenterWork({
        account,
        apiClient,
        page,
        parts: {
          store: localStorage,
          now: Date.now,
          upload: uploadFiles,
          // The arrow keeps `clipboard` as the receiver, without which `writeText` throws. It also
          // touches the clipboard only when something is copied; browsers leave it undefined on
          // insecure pages.
          copyText: (text) => navigator.clipboard.writeText(text),
          announceQuotaChange: notifyQuotaChanged,
        },
      }),
    [account, apiClient, page],
  );
  const view = useStore(work.view);
  const token = session?.access_token;
  useOptions(work, view, active, token);
  useTaskQueries(work, view, active);
  useMissingTasks(work, active && Boolean(token));
  useRequestRecovery(work, view, active && Boolean(token));
  useEstimate(work, view, active);
  return { work, view };
}

function useOptions(work: PresenterWork, { hiddenTaskIds }: PresenterView, active: boolean, token = ''): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another sign-in or a removed task asks for new lists
  useEffect(() => {
    if (active) void work.loadOptions();
  }, [work, active, token, hiddenTaskIds]);
}

/** Waits, works, and waits again until it is stopped. */
function repeat(pauseMs: number, job: () => Promise<void>): () => void {
  // The pause begins after the job has ended, so a job of 5 seconds with a pause of 3 starts every
  // 8 seconds and never overlaps itself. The job must not reject: no further timer would be set.
  let isStopped = false;
  let timer = setTimeout(run, pauseMs);
  async function run() {
    await job();
    // A stop during the job finds no timer to clear, so the flag has to keep the next one from
    // being set.
    if (!isStopped) timer = setTimeout(run, pauseMs);
  }
  return () => {
    isStopped = true;
    clearTimeout(timer);
  };
}

function useTaskQueries(work: PresenterWork, view: PresenterView, active: boolean): void {
  const { audios, videos, currentVideo } = view;
  // The timer runs only while some task is unfinished. When the last one ends, `isWaiting` turns
  // false and the effect stops it.
  const isWaiting = unfinishedTaskIds([...audios, ...videos.filter(isVideoTask)]).length > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: every change of the lists begins a new wait
  useEffect(
    () => (active && isWaiting ? repeat(queryPauseMs, work.queryUnfinished) : undefined),
    [work, active, audios, videos, isWaiting],
  );

  // The id stands for the video here, so a fresh record of the same task doesn't restart the wait.
  // A placeholder has the id '' and isn't followed until the service has named its task.
  const followedId = currentVideo && !hasEnded(currentVideo.record) ? currentVideo.id : '';
  useEffect(
    () => (active && followedId ? repeat(queryPauseMs, work.queryCurrentVideo) : undefined),
    [work, active, followedId],
  );
}

/** Apart from the search for lost requests, which begins anew with every order. */
function useMissingTasks(work: PresenterWork, active: boolean): void {
  useEffect(() => (active ? repeat(recoveryPauseMs, work.readMissing) : undefined), [work, active]);
}

function useRequestRecovery(work: PresenterWork, { journalRevision }: PresenterView, active: boolean): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: every change of the journal begins a new search
  useEffect(() => {
    if (!active) return undefined;
    const ended = new AbortController();
    const recover = () => void work.recoverDigitalHumanPending(ended.signal);
    // The first search starts at once, the later ones by the interval. Unlike `repeat`, the
    // interval doesn't wait for a search to end; the signal ends those still under way when the
    // journal changes.
    recover();
    const timer = setInterval(recover, recoveryPauseMs);
    return () => {
      clearInterval(timer);
      ended.abort();
    };
  }, [work, active, journalRevision]);
}

function useEstimate(work: PresenterWork, view: PresenterView, active: boolean): void {
  const { seconds } = sentNumbers(view);
  const { script, hasSubtitles } = view;
  const { mayEstimate } = work.availability();
  const [ratio, style] = [chosenRatio(view), chosenStyle(view)];
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever the price depends on asks for it anew
  useEffect(() => {
    if (!active) return undefined;
    // The old price goes at once, not after the pause, so it never stands beside settings that it
    // wasn't made for.
    work.view.setState({ estimate: undefined, estimateError: '' });
    const ended = new AbortController();
    // Changes at 0 and 300 ms lead to one request, at 800 ms. A request already sent is aborted by
    // the next change.
    const timer = setTimeout(() => void work.estimatePresenterVideo(ended.signal), typingPauseMs);
    return () => {
      clearTimeout(timer);
      ended.abort();
    };
  }, [work, active, mayEstimate, script, seconds, ratio, hasSubtitles, style]);
}
