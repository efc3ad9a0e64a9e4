/*
 * Keeps the rows, the two filters, the busy flag and the message of the task center. refresh
 * replaces the rows, while the filtered list is derived from them at each render, so a change of
 * filter asks the service nothing.
 */
import { useState } from 'react';
import { newestOnly } from '../../core/base/newest-only.ts';
import { useWhenShown } from '../../forms/use-when-shown.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import type { TaskCenterStatus } from './centre-labels.ts';
import { loadTaskCenterRows, localTaskCenterRows, type TaskCenterRow } from './task-rows.ts';

export type StatusFilter = TaskCenterStatus | 'all';

/**
 * Exported because the page compares the message with it to choose the title of the empty table.
 */
export const unreadTasks = '未能读取服务端任务';

/** All tasks of the account, read whenever the page comes into view or the seller asks for it. */
export function useTaskCenter({
  apiClient,
  session,
  active,
}: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active'>) {
  const isSignedIn = Boolean(session?.access_token);
  // The tasks of this computer show at once, while the service's answer is still awaited.
  const [allTasks, setAllTasks] = useState<TaskCenterRow[]>(() => (isSignedIn ? localTaskCenterRows() : []));
  const [status, setStatus] = useState<StatusFilter>('all');
  const [type, setType] = useState('all');
  const [loading, setLoading] = useState(isSignedIn);
  const [message, setMessage] = useState('');
  // React calls newestOnly once, as the initial state, so all refreshes share one `begin`.
  const [begin] = useState(newestOnly);

  async function refresh() {
    if (!isSignedIn) {
      setAllTasks([]);
      setMessage('请先登录后查看统一任务队列');
      return;
    }
    const isWanted = begin();
    setLoading(true);
    setMessage('');
    const { rows, isUnread } = await loadTaskCenterRows(apiClient);
    // A newer refresh has begun meanwhile. It will set the rows and end `loading`, so this one
    // must touch neither.
    if (!isWanted()) return;
    setAllTasks(rows);
    setMessage(isUnread ? unreadTasks : '任务队列已刷新');
    setLoading(false);
  }

  useWhenShown(active, refresh);

  const tasks = allTasks.filter(
    (row) => (status === 'all' || row.status === status) && (type === 'all' || row.type === type),
  );
  const types = [...new Set(allTasks.map((row) => row.type))].filter(Boolean);
  return { tasks, allTasks, types, status, setStatus, type, setType, loading, message, refresh };
}
