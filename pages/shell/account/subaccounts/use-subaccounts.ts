/*
 * Holds the list, the state of its reading and one message for all actions on it. Reads go through
 * load, which drops the reply of a read that a newer one has overtaken. Changes go through change,
 * which answers with a boolean instead of throwing and starts a new read after a success. Callers
 * wait for the change itself, not for the list to catch up.
 */
import { useState } from 'react';
import { newestOnly } from '../../../core/base/newest-only.ts';
import { subaccountsFromResponse } from '../../../core/base/reply-lists.ts';
import { useWhenShown } from '../../../forms/use-when-shown.ts';
import type { WorkspacePageProps } from '../../../forms/workspace-page.ts';
import { failed, type Outcome, refused, succeeded } from '../../outcome.tsx';
import { type SubaccountRecord, subaccountIdOf } from './subaccount-texts.ts';

export type Subaccounts = ReturnType<typeof useSubaccounts>;

/** The sub-accounts as the service knows them: the list is read again after every change. */
export function useSubaccounts({
  apiClient,
  session,
  active,
}: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active'>) {
  const [list, setList] = useState<readonly SubaccountRecord[]>([]);
  const [message, setMessage] = useState<Outcome>();
  const [loading, setLoading] = useState(false);
  const [isUnread, setUnread] = useState(false);
  // Given as an initializer, so its result is kept across renders. With a new one at each render,
  // an older read could not be told from a newer one.
  const [begin] = useState(newestOnly);
  // Only the role 'sub' is shut out; a signed-in session without a role may manage.
  const mayManage = Boolean(session?.access_token) && session?.role !== 'sub';

  /** `outcome` is what the reading follows; it stays unless the reading fails. */
  async function load(outcome?: Outcome) {
    if (!session?.access_token) return setList([]);
    const isWanted = begin();
    setLoading(true);
    try {
      const reply = await apiClient.listSubaccounts();
      // An overtaken read leaves loading alone too, because the newer read is still running and
      // will end it.
      if (!isWanted()) return;
      setList(subaccountsFromResponse(reply));
      setUnread(false);
      // A plain refresh passes no outcome, so its success clears the message.
      setMessage(outcome);
    } catch (error) {
      if (!isWanted()) return;
      // The list is not emptied, so rows read earlier stay visible beside the error.
      setUnread(true);
      setMessage(failed(error));
    }
    setLoading(false);
  }

  /** False when it failed; the message says why. */
  async function change(request: () => Promise<unknown>, done: string): Promise<boolean> {
    setMessage(undefined);
    try {
      await request();
    } catch (error) {
      setMessage(failed(error));
      return false;
    }
    setMessage(succeeded(done));
    // The outcome is handed on because load sets the message again when it succeeds, and would
    // otherwise wipe the one just shown. Nothing waits for this read; its request failures end up
    // in the message.
    void load(succeeded(done));
    return true;
  }

  useWhenShown(active, () => load());

  return {
    list,
    loading,
    isUnread,
    message,
    mayManage,
    refresh: () => load(),
    clearMessage: () => setMessage(undefined),

    create: (account: object) => change(() => apiClient.createSubaccount(account), '子账号已创建'),

    setLimit: (record: SubaccountRecord, total_point_limit: number | null) =>
      change(() => apiClient.updateSubaccount(subaccountIdOf(record), { total_point_limit }), '子账号总额度已更新'),

    remove: (record: SubaccountRecord) =>
      change(() => apiClient.deleteSubaccount(subaccountIdOf(record)), '子账号已删除或停用'),

    refuse: (text: string) => setMessage(refused(text)),
  };
}
