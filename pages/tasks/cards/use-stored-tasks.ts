import { useEffect, useState } from 'react';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { pageTasks } from '../../core/tasks/store/page-tasks.ts';
import { isMadeGood, mustStay } from '../../core/tasks/store/task-records.ts';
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
 * Whatever the seller still waits for, or has to save or send himself, since only its card leads there; and of what is settled
 * the last, so that he sees how that ends, too, however many newer ones there are by then.
 */
export function shownTasks(tasks: readonly StoredGenerationTask[], limit: number): StoredGenerationTask[] {
  const updatedAt = (task: StoredGenerationTask) => Date.parse(task.updatedAt ?? '') || 0;
  const settled = tasks.filter((task) => !mustStay(task)).sort((one, other) => updatedAt(other) - updatedAt(one));
  const left = new Set(settled.slice(limit));
  return tasks.filter((task) => !left.has(task));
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
