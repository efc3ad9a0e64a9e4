import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import { writeStoredJson } from '../../core/base/page-storage.ts';
import { folderBatchKey, type PoseFolderJob } from '../folder/folder-batch.ts';
import type { PosePendingRecord } from '../requests/pending-records.ts';
import { wasNeverAccepted } from '../requests/refusals.ts';
import type { PoseBase } from './pose-base.ts';
import type { PoseTaskItem } from './pose-view.ts';

/** What is said of a request while nobody knows what became of it. */
export const recovering = '正在恢复连接';

/** What a card learns from an answer of the service. */
export const acceptedChanges = (task: PoseTaskView): Partial<PoseTaskItem> => ({
  status: 'accepted',
  mainTaskId: task.mainTaskId,
  task,
  error: '',
});

/** How the service is asked what became of a request, for all who do. */
export function createTaskQuestions(base: PoseBase) {
  const { apiClient, accountScope, storage, view, pending, folders, isWanted } = base;
  /** Requests and tasks that are being asked about. */
  const asking = new Set<string>();

  async function once(id: string, ask: () => Promise<void>): Promise<void> {
    if (asking.has(id)) return;
    asking.add(id);
    try {
      await ask();
    } finally {
      asking.delete(id);
    }
  }

  /** While a folder runs it looks after its jobs itself: it alone writes down how they end. */
  const isLeftToRun = ({ folderPhotoKey, mainTaskId }: Pick<PoseTaskItem, 'folderPhotoKey' | 'mainTaskId'>) =>
    view.getState().busy && Boolean(folderPhotoKey) && !mainTaskId;

  /** Takes into the folder's plan what became of a job whose run had ended without an answer. */
  function settleFolderJob({ batchId, body }: PosePendingRecord, outcome: Partial<PoseFolderJob>): void {
    const plan = folders.read();
    const job = plan?.jobs.find(({ clientRequestId }) => clientRequestId === body.clientRequestId);
    if (!plan || plan.batchId !== batchId || !job || job.mainTaskId) return;
    const folderPlan = { ...plan, jobs: plan.jobs.map((one) => (one === job ? { ...job, ...outcome } : one)) };
    // On a full store the next run looks it up once more.
    writeStoredJson(storage, folderBatchKey(accountScope), folderPlan);
    view.setState({ folderPlan });
  }

  const acceptFolderJob = (record: PosePendingRecord, { mainTaskId }: PoseTaskView): void =>
    settleFolderJob(record, { status: 'accepted', mainTaskId, error: '' });

  /** A job whose request was proved never to have begun can be sent again. */
  function failRefusedFolderJob(record: PosePendingRecord, error: unknown): void {
    if (!wasNeverAccepted(error) || !isWanted() || pending.find(record.body.clientRequestId)) return;
    settleFolderJob(record, { status: 'failed', error: messageForSeller(error) });
  }

  function lookUp({ mainTaskId, queryRoute, body }: PosePendingRecord): Promise<PoseTaskView | null> {
    return mainTaskId ? apiClient.queryPoseTask(mainTaskId, queryRoute) : pending.recover(body.clientRequestId);
  }

  return {
    isAsking: (id: string): boolean => asking.has(id),
    once,
    lookUp,
    isLeftToRun,
    acceptFolderJob,
    failRefusedFolderJob,
  };
}

export type TaskQuestions = ReturnType<typeof createTaskQuestions>;
