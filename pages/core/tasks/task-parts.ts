import { notifyQuotaChanged } from '../api/transport/quota-event.ts';
import { type Clock, pageClock } from './clock.ts';
import { saveResultsForPreview } from './saving/save-results.ts';
import { cacheResultImages } from './store/preview-cache.ts';
import * as taskStore from './store/task-store.ts';

/** What paid work stands on. Tests hand in their own. */
export interface TaskParts {
  tasks: taskStore.TaskStore;
  clock: Clock;
  save: typeof saveResultsForPreview;
  keepPreviews: typeof cacheResultImages;
  /** Balances are read again. */
  announceQuotaChange: () => void;
}

/** Inside the program. */
export const taskParts: TaskParts = {
  tasks: taskStore,
  clock: pageClock,
  save: saveResultsForPreview,
  keepPreviews: cacheResultImages,
  announceQuotaChange: notifyQuotaChanged,
};
