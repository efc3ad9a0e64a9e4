import { desktopBridge } from '../../base/desktop.ts';
import { taskParts } from '../task-parts.ts';
import { pageLedger } from './ledger.ts';
import type { WorkflowParts } from './workflow-run.ts';

/** What image work stands on inside the program. */
export const pageParts: WorkflowParts = {
  ...taskParts,
  ledger: pageLedger,
  canSave: () => desktopBridge()?.saveGeneratedImages !== undefined,
};
