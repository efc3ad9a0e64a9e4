import { notifyQuotaChanged } from '../../api/transport/quota-event.ts';
import { desktopBridge } from '../../base/desktop.ts';
import { pageClock } from '../clock.ts';
import { saveResultsForPreview } from '../saving/save-results.ts';
import { cacheResultImages } from '../store/preview-cache.ts';
import { loadGenerationTasks, upsertGenerationTasks } from '../store/task-store.ts';
import { pageLedger } from './ledger.ts';
import type { WorkflowParts } from './workflow-run.ts';

/** What image work stands on inside the program. */
export const pageParts: WorkflowParts = {
  ledger: pageLedger,
  tasks: { loadGenerationTasks, upsertGenerationTasks },
  clock: pageClock,
  save: saveResultsForPreview,
  canSave: () => desktopBridge()?.saveGeneratedImages !== undefined,
  keepPreviews: cacheResultImages,
  announceQuotaChange: notifyQuotaChanged,
};
