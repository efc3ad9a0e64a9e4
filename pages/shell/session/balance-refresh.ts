/*
 * Reads the quota in rounds for one epoch, one request at a time, and keeps in a store whether it
 * runs and whether the last round failed.
 */
import { createStore } from 'zustand/vanilla';
import type { Epoch } from './epoch.ts';

/** Reads the balances again. Requests that come while it runs are answered by one further round. */
export function createBalanceRefresh(epoch: Epoch, take: (reply: unknown) => void) {
  const state = createStore(() => ({ refreshing: false, failed: false }));
  let isAskedAgain = false;

  async function refreshAccountQuota(): Promise<void> {
    if (!epoch.isCurrent()) return;
    // Set before the check below, so that a call during a round still reaches the loop.
    isAskedAgain = true;
    if (state.getState().refreshing) return;
    state.setState({ refreshing: true, failed: false });
    while (isAskedAgain && !state.getState().failed && epoch.isCurrent()) {
      // Cleared before the request; afterwards it would wipe out calls made during the wait.
      isAskedAgain = false;
      await epoch.ask({
        request: epoch.api.fetchQuota,
        answered: take,
        failed: () => state.setState({ failed: true }),
      });
    }
    state.setState({ refreshing: false });
  }

  return { state, refreshAccountQuota };
}
