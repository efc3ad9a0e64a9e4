/*
 * Ties the background work of one work session to the life of a component: session check, notices,
 * tickets, pending films, made pairs, balances, page requests from the host and template sync.
 * Most effects return the function that stops them, so unmounting or another `work` ends the old
 * loops before new ones begin. Balances are read again after a quota event or the end of a task.
 */
import { useEffect } from 'react';
import { useStore } from 'zustand';
import { quotaChangedEventName } from '../../core/api/transport/quota-event.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { isPageId } from '../../core/base/page-id.ts';
import { accountKeys } from '../../core/base/storage-keys.ts';
import { useLegacyTaskRecovery } from '../../core/tasks/older-requests/legacy-recovery.ts';
import { syncTemplatesFromCloud } from '../../forms/templates/template-sync.ts';
import { followMadePairs } from '../../outfit/batch/follow-made-pairs.ts';
import { followPendingFilms } from '../../video/pending-films.ts';
import { followTaskEnds } from './follow-task-ends.ts';
import type { WorkSession } from './work-session.ts';

/** What goes on beside the pages while somebody is signed in. All of it stops with the sign-in. */
export function useWorkSessionLoops(work: WorkSession): void {
  const { api, notices, balance, navigateToPage } = work;
  // Selecting one field spares a new render when other parts of the session change.
  const record = useStore(work.session, (session) => session.record);
  const page = useStore(work.navigation, (navigation) => navigation.page);
  const checkSeconds = record.next_check_after_seconds;

  // Starts afresh when the service names another pace.
  useEffect(() => work.followSessionCheck(checkSeconds), [work, checkSeconds]);
  useEffect(() => notices.follow(), [notices]);
  // Follows afresh on each change of page, since what is done about tickets depends on the page
  // shown.
  useEffect(() => notices.followTickets(page), [notices, page]);
  useEffect(followPendingFilms, []);
  useEffect(() => followMadePairs(), []);
  useEffect(forgetOrdersLeft, []);
  useLegacyTaskRecovery(api, record);

  useEffect(() => {
    window.addEventListener(quotaChangedEventName, balance.refreshAccountQuota);
    // Needs the same function that was added; a new arrow function here would leave the old
    // listener in place.
    return () => window.removeEventListener(quotaChangedEventName, balance.refreshAccountQuota);
  }, [balance]);
  useEffect(() => followTaskEnds(balance.refreshAccountQuota), [balance]);

  useEffect(
    () => desktopBridge()?.onNavigatePage?.(({ page }) => isPageId(page) && navigateToPage(page)),
    [navigateToPage],
  );

  useEffect(() => {
    // A failed sync is dropped silently, and a sign-in without an account doesn't start one.
    if (work.isCurrent()) syncTemplatesFromCloud(work.api).catch(() => {});
  }, [work]);
}

function forgetOrdersLeft(): void {
  // `Object.keys` gives a fixed list, so removing entries on the way skips none. The prefix alone
  // decides, whichever account the key names.
  for (const key of Object.keys(localStorage)) if (key.startsWith(accountKeys.ordersLeft)) localStorage.removeItem(key);
}
