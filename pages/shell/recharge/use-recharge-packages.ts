/*
 * Reads the packages on sale through the given client and hands the page their groups and config,
 * the loading and failed flags, and `load` for reading once more. Each reading takes its own check
 * from `begin`; one that is no longer wanted after the wait changes no state and does not call
 * `onRead`.
 */
import { useState } from 'react';
import { notifyQuotaChanged } from '../../core/api/transport/quota-event.ts';
import { newestOnly } from '../../core/base/newest-only.ts';
import { useWhenShown } from '../../forms/use-when-shown.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { type RechargePackageGroup, rechargePackageGroups, rechargePageConfig } from './packages.ts';

const nothing = { groups: [] as readonly RechargePackageGroup[], config: rechargePageConfig(undefined) };

/** What the service sells, read whenever the page comes into view. `onRead` is called after each reading. */
export function useRechargePackages(
  { apiClient, active }: Pick<WorkspacePageProps, 'apiClient' | 'active'>,
  onRead: () => void,
) {
  const [offer, setOffer] = useState(nothing);
  const [loading, setLoading] = useState(true);
  const [failed, setFailed] = useState(false);
  const [begin] = useState(newestOnly);

  async function load() {
    const isWanted = begin();
    // The page shows the balance, too.
    notifyQuotaChanged();
    setLoading(true);
    setFailed(false);
    const reply = await apiClient.fetchRechargePackages().catch(() => undefined);
    // An overtaken reading leaves before the setters, so `loading` stays true until the newest one
    // settles.
    if (!isWanted()) return;
    // A failed reading puts `nothing` back, so groups from an earlier success do not stay.
    setOffer(reply ? { groups: rechargePackageGroups(reply), config: rechargePageConfig(reply) } : nothing);
    setFailed(!reply);
    setLoading(false);
    onRead();
  }

  useWhenShown(active, load);

  return { ...offer, loading, failed, load };
}
