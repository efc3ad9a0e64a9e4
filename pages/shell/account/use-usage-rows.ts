/*
 * Supplies the usage rows together with the state of their reading. The stored tasks of this
 * computer fill the table at first, and a refresh runs when the page is shown or the button is
 * pressed. A change in the task store puts the stored tasks back without asking the service.
 */
import { useEffect, useState } from 'react';
import { newestOnly } from '../../core/base/newest-only.ts';
import { nowText } from '../../core/tasks/run-steps.ts';
import { loadGenerationTasks, taskStoreChangeEvent } from '../../core/tasks/store/task-store.ts';
import { useWhenShown } from '../../forms/use-when-shown.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { localUsageRows, type UsageRow, usageRowsFromPayload } from './usage-rows.ts';

const readLocalRows = () => localUsageRows(loadGenerationTasks());

/**
 * The service's list where it has one, else the tasks of this computer. These take its place as soon as one of them
 * changes, until the next refresh.
 */
export function useUsageRows({
  apiClient,
  session,
  active,
}: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active'>) {
  // The stored tasks are read for the first render, so the table need not wait for the service.
  const [rows, setRows] = useState<readonly UsageRow[]>(readLocalRows);
  const [refreshedAt, setRefreshedAt] = useState('');
  const [loading, setLoading] = useState(false);
  const [isUnread, setUnread] = useState(false);
  const [begin] = useState(newestOnly);

  async function refresh() {
    const isWanted = begin();
    setLoading(true);
    // A failed request becomes undefined and a missing sign-in an empty list. Both end in the
    // stored tasks, but only the failure is reported as unread.
    const reply = session?.access_token ? await apiClient.fetchAccountHistory(80, 0).catch(() => undefined) : [];
    // A refresh overtaken by a newer one changes nothing, loading included; the newer one ends
    // that.
    if (!isWanted()) return;
    const listed = usageRowsFromPayload(reply, session?.actor_user_name || '当前账号');
    setRows(listed.length > 0 ? listed : readLocalRows());
    setUnread(reply === undefined);
    // Set after a failure as well; the page shows the failure in its place.
    setRefreshedAt(nowText());
    setLoading(false);
  }

  useWhenShown(active, refresh);
  // Listens only while the page is active. The cleanup needs the very same function to remove the
  // listener, hence the constant.
  useEffect(() => {
    if (!active) return undefined;
    const showLocalRows = () => setRows(readLocalRows());
    window.addEventListener(taskStoreChangeEvent, showLocalRows);
    return () => window.removeEventListener(taskStoreChangeEvent, showLocalRows);
  }, [active]);

  return { rows, refreshedAt, loading, isUnread, refresh };
}
