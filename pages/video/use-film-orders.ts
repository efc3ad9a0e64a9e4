import type { BusinessMode } from '../core/base/business-mode.ts';
import type { PageId } from '../core/base/page-id.ts';
import { type LastOrders, ordersOfTasks } from '../core/tasks/last-orders.ts';
import { pageTasks } from '../core/tasks/store/page-tasks.ts';
import { droppedGenerationTasks, loadGenerationTasks } from '../core/tasks/store/task-store.ts';
import { useLastOrders } from '../forms/use-last-orders.ts';

/** The films that a page has ordered last, also before it was opened. */
export const useFilmOrders = (page: PageId, businessMode: BusinessMode): LastOrders =>
  useLastOrders(() => {
    // In this order: after some days the list drops them when it is read.
    const tasks = [...loadGenerationTasks(), ...droppedGenerationTasks()];
    return ordersOfTasks(pageTasks(page, businessMode, tasks), ({ details }) => details?.film);
  });
