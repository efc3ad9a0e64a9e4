import { useEffect, useState } from 'react';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { pageTasks } from '../../core/tasks/store/page-tasks.ts';
import { taskStoreChangeEvent } from '../../core/tasks/store/task-store.ts';

/** The stored tasks of a page, the newest first, as they are now. */
export function useStoredTasks(page: string, businessMode: BusinessMode) {
  const [tasks, setTasks] = useState(() => pageTasks(page, businessMode));

  useEffect(() => {
    const read = () => setTasks(pageTasks(page, businessMode));
    read();
    window.addEventListener(taskStoreChangeEvent, read);
    // Another window has written the store.
    window.addEventListener('storage', read);
    return () => {
      window.removeEventListener(taskStoreChangeEvent, read);
      window.removeEventListener('storage', read);
    };
  }, [page, businessMode]);

  return tasks;
}
