import { useCallback, useEffect, useState } from 'react';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import type { TaskCenterStatus } from './centre-labels.ts';
import { loadTaskCenterRows, localTaskCenterRows, type TaskCenterRow } from './task-rows.ts';

export type StatusFilter = TaskCenterStatus | 'all';

export const unreadTasks = '未能读取服务端任务';

/** All tasks of the account, read when the page opens and whenever the seller asks for it. */
export function useTaskCenter(apiClient: ApiClient, session: LoginSession | null) {
  const isSignedIn = Boolean(session?.access_token);
  const [allTasks, setAllTasks] = useState<TaskCenterRow[]>(() => (isSignedIn ? localTaskCenterRows() : []));
  const [status, setStatus] = useState<StatusFilter>('all');
  const [type, setType] = useState('all');
  const [loading, setLoading] = useState(isSignedIn);
  const [message, setMessage] = useState('');

  const refresh = useCallback(async () => {
    if (!isSignedIn) {
      setAllTasks([]);
      setMessage('请先登录后查看统一任务队列');
      return;
    }
    setLoading(true);
    setMessage('');
    const { rows, isUnread } = await loadTaskCenterRows(apiClient);
    setAllTasks(rows);
    setMessage(isUnread ? unreadTasks : '任务队列已刷新');
    setLoading(false);
  }, [apiClient, isSignedIn]);

  useEffect(() => void refresh(), [refresh]);

  const tasks = allTasks.filter(
    (row) => (status === 'all' || row.status === status) && (type === 'all' || row.type === type),
  );
  const types = [...new Set(allTasks.map((row) => row.type))].filter(Boolean);
  return { tasks, allTasks, types, status, setStatus, type, setType, loading, message, refresh };
}
