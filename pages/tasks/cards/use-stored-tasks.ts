import { useEffect, useState } from 'react';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';
import { pageTasks } from '../../core/tasks/store/page-tasks.ts';
import { mustStay } from '../../core/tasks/store/task-records.ts';
import { taskStoreChangeEvent } from '../../core/tasks/store/task-store.ts';

const byNumber = new Intl.Collator(undefined, { numeric: true });

/**
 * The newest first, members of a set in their order. The store itself is ordered by the last change: cards would trade
 * their places with every reply of the service.
 */
export function inOrderOfCreation(tasks: readonly StoredGenerationTask[]): StoredGenerationTask[] {
  // Some are written down in local time.
  const createdAt = (task: StoredGenerationTask) => Date.parse(task.createdAt || task.updatedAt || '') || 0;
  return tasks.toSorted((one, other) => createdAt(other) - createdAt(one) || byNumber.compare(one.id, other.id));
}

/**
 * Whatever the seller still waits for, or has to save or send himself, since only its card leads there. Of what is settled the
 * newest, and those that were settled last: he sees how an older one ends, too, and it takes no place from them.
 */
export function shownTasks(newestFirst: readonly StoredGenerationTask[], limit: number): StoredGenerationTask[] {
  const updatedAt = (task: StoredGenerationTask) => Date.parse(task.updatedAt ?? '') || 0;
  const settled = newestFirst.filter((task) => !mustStay(task));
  const settledLast = settled.toSorted((one, other) => updatedAt(other) - updatedAt(one));
  const shown = new Set([...settled.slice(0, limit), ...settledLast.slice(0, limit)]);
  return newestFirst.filter((task) => mustStay(task) || shown.has(task));
}

const notMadeGood = (task: StoredGenerationTask) => !isMadeGood(task);

/**
 * The stored tasks of a page as they are now, unless told otherwise without failures that were made good. Give the same
 * function with every rendering.
 */
export function useStoredTasks(page: string, businessMode: BusinessMode, isShown = notMadeGood) {
  const [tasks, setTasks] = useState(() => inOrderOfCreation(pageTasks(page, businessMode).filter(isShown)));

  useEffect(() => {
    const read = () => setTasks(inOrderOfCreation(pageTasks(page, businessMode).filter(isShown)));
    read();
    window.addEventListener(taskStoreChangeEvent, read);
    // Another window has written the store.
    window.addEventListener('storage', read);
    return () => {
      window.removeEventListener(taskStoreChangeEvent, read);
      window.removeEventListener('storage', read);
    };
  }, [page, businessMode, isShown]);

  return tasks;
}
