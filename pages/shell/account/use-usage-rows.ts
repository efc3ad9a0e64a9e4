import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { nowText } from '../../core/tasks/run-steps.ts';
import { loadGenerationTasks, taskStoreChangeEvent } from '../../core/tasks/store/task-store.ts';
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
  const [rows, setRows] = useState<readonly UsageRow[]>(readLocalRows);
  const [refreshedAt, setRefreshedAt] = useState('');
  const [loading, setLoading] = useState(false);
  const newestLoad = useRef(0);

  async function refresh() {
    newestLoad.current += 1;
    const load = newestLoad.current;
    setLoading(true);
    const reply = session?.access_token ? await apiClient.fetchAccountHistory(80, 0).catch(() => []) : [];
    if (load !== newestLoad.current) return;
    const listed = usageRowsFromPayload(reply, session?.actor_user_name || '当前账号');
    setRows(listed.length > 0 ? listed : readLocalRows());
    setRefreshedAt(nowText());
    setLoading(false);
  }

  const show = useEffectEvent(() => void refresh());
  useEffect(() => {
    if (!active) return undefined;
    const showLocalRows = () => setRows(readLocalRows());
    show();
    window.addEventListener(taskStoreChangeEvent, showLocalRows);
    return () => window.removeEventListener(taskStoreChangeEvent, showLocalRows);
  }, [active]);

  return { rows, refreshedAt, loading, refresh };
}
