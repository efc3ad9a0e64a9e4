import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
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
export function createTaskQuestions({ apiClient, view, pending, folders, isWanted }: PoseBase) {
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

  /** A job whose request was proved never to have begun can be sent again. */
  function failRefusedFolderJob({ batchId, body }: PosePendingRecord, error: unknown): boolean {
    if (!wasNeverAccepted(error) || !isWanted() || pending.find(body.clientRequestId)) return false;
    const plan = folders.read();
    const job = plan?.jobs.find(({ clientRequestId }) => clientRequestId === body.clientRequestId);
    if (!plan || plan.batchId !== batchId || job?.status !== 'submit_unknown' || job.mainTaskId) return false;
    const failed = { ...job, status: 'failed' as const, error: messageForSeller(error) };
    const folderPlan = { ...plan, jobs: plan.jobs.map((one) => (one === job ? failed : one)) };
    folders.save(folderPlan);
    view.setState({ folderPlan });
    return true;
  }

  function lookUp({ mainTaskId, queryRoute, body }: PosePendingRecord): Promise<PoseTaskView | null> {
    return mainTaskId ? apiClient.queryPoseTask(mainTaskId, queryRoute) : pending.recover(body.clientRequestId);
  }

  return { isAsking: (id: string): boolean => asking.has(id), once, lookUp, isLeftToRun, failRefusedFolderJob };
}

export type TaskQuestions = ReturnType<typeof createTaskQuestions>;
