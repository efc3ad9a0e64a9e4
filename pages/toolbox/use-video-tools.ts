/*
 * Ties one work object to the current account and hands the page that object together with its
 * latest state. The work is made anew when the account, client, journal key or onTaskSettled
 * changes, so a caller has to pass a stable callback. The list is read when a signed-in user has
 * the page before him, and a timer asks on while a card is pending.
 */
import { useEffect, useEffectEvent, useMemo } from 'react';
import { useStore } from 'zustand';
import { currentAccountScope } from '../core/base/account-scope.ts';
import { pageClock } from '../core/tasks/clock.ts';
import { useWhenShown } from '../forms/use-when-shown.ts';
import type { WorkspacePageProps } from '../forms/workspace-page.ts';
import { videoToolJobPending } from './job-states.ts';
import { createToolJournal, toolJournalKey } from './tool-journal.ts';
import { createVideoToolsWork } from './video-tools-work.ts';

type VideoToolsInputs = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode' | 'active'> & {
  onTaskSettled: () => void;
};

const followPauseMs = 4_000;

/** The page's work, for as long as the account stays. */
export function useVideoTools({ apiClient, session, businessMode, active, onTaskSettled }: VideoToolsInputs) {
  const account = currentAccountScope();
  const journalKey = toolJournalKey(account, session, businessMode);
  const work = useMemo(
    () =>
      createVideoToolsWork({
        ...{ account, apiClient, onTaskSettled },
        journal: createToolJournal(localStorage, journalKey),
        clock: pageClock,
      }),
    [account, apiClient, onTaskSettled, journalKey],
  );
  const view = useStore(work.view);
  const isSignedIn = Boolean(session?.access_token);
  useWhenShown(active && isSignedIn, () => work.refresh());

  const isWaiting = view.cards.some(videoToolJobPending);
  // An effect event reaches the work of the latest render, so a new work doesn't have to restart
  // the timer.
  const follow = useEffectEvent(() => work.follow());
  useEffect(() => {
    if (!isWaiting) return undefined;
    let timer: ReturnType<typeof setTimeout>;
    let isWanted = true;
    const next = async () => {
      await follow();
      // The cleanup may come while follow is awaited, when there is no timer to clear. The flag
      // then keeps a new one from being set.
      if (isWanted) timer = setTimeout(next, followPauseMs);
    };
    timer = setTimeout(next, followPauseMs);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [isWaiting]);

  return { work, view };
}
