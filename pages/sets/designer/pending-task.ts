import type { TextStore } from '../../core/base/page-storage.ts';
import { taskIdOf } from '../../core/base/task-status.ts';
import {
  type EcommerceSetPendingTask,
  ecommerceSetPendingTaskKey,
  ecommerceSetPendingTaskPut,
  ecommerceSetPendingTaskRemove,
  markEcommerceSetAnalysisCompleted,
  type PendingTaskChange,
} from '../../core/contracts/ecommerce-set/pending-request.ts';

/** An answer has come for a sign-in that is over. Whoever has opened the page since reads the record again. */
export const lateAnswerEvent = 'plrn-ecommerce-set-late-answer';

/**
 * The one analysis of each owner whose outcome his page hasn't shown yet. Nothing here fails: a full store costs only what
 * a restart would find.
 */
export function createPendingTasks(storage: TextStore) {
  const stored = () => storage.getItem(ecommerceSetPendingTaskKey);

  /** True when it was written. */
  function attempt(change: () => PendingTaskChange): boolean {
    try {
      const { raw, changed } = change();
      if (changed) storage.setItem(ecommerceSetPendingTaskKey, raw);
      return changed;
    } catch {
      return false;
    }
  }

  function readPendingSetTask(ownerKey: string): EcommerceSetPendingTask | undefined {
    try {
      const { task } = ecommerceSetPendingTaskPut(stored(), ownerKey);
      if (!task || !isValid(task, ownerKey)) return undefined;
      const { taskId: _stored, ...record } = task;
      const taskId = taskIdOf(task);
      return taskId ? { ...record, taskId } : record;
    } catch {
      return undefined;
    }
  }

  return {
    readPendingSetTask,

    /** Whatever was there. */
    writePendingSetTask: (record: EcommerceSetPendingTask) =>
      attempt(() => ecommerceSetPendingTaskPut(stored(), record.ownerKey, record)),

    /** Only in place of the same request: a later one of the owner stays. */
    replacePendingSetTask: (record: EcommerceSetPendingTask) =>
      attempt(() => ecommerceSetPendingTaskPut(stored(), record.ownerKey, record, record.clientRequestId)),

    markPendingAnalysisCompleted: ({ ownerKey, clientRequestId }: EcommerceSetPendingTask, snapshot: unknown) =>
      attempt(() => markEcommerceSetAnalysisCompleted(stored(), ownerKey, clientRequestId, snapshot)),

    removePendingSetTask: ({ ownerKey, clientRequestId }: EcommerceSetPendingTask) =>
      attempt(() => ecommerceSetPendingTaskRemove(stored(), ownerKey, clientRequestId)),
  };
}

function isValid({ version, ownerKey, kind, clientRequestId }: EcommerceSetPendingTask, owner: string): boolean {
  const isNamed = typeof clientRequestId === 'string' && clientRequestId.trim() !== '';
  return version === 1 && ownerKey === owner && (kind === 'analysis' || kind === 'generation') && isNamed;
}
