import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import { newestOnly } from '../../core/base/newest-only.ts';
import { runWithConcurrency } from '../../core/tasks/concurrency.ts';
import { createRecoveryPollThrottle } from '../../core/tasks/restore/poll-throttle.ts';
import { hasCard, type PosePendingRecord } from '../requests/pending-records.ts';
import { afterQuery, newPollPacing } from '../requests/poll-pacing.ts';
import { wasNeverAccepted } from '../requests/refusals.ts';
import { hasOutcome } from '../requests/settled-records.ts';
import { isFinished } from '../results/task-view.ts';
import type { CurrentTask } from './current-task.ts';
import type { PoseBase } from './pose-base.ts';
import type { PoseTaskItem } from './pose-view.ts';
import { singleTaskItem, storedTaskItems } from './restore-items.ts';
import type { TaskItems } from './task-items.ts';

const recovering = '正在恢复连接';

/**
 * Keeps up with every request until its picture is there. Nothing here sends one: those that may have left are looked up
 * by their id, the others queried by their task.
 */
export function createTaskFollower(base: PoseBase, items: TaskItems, current: CurrentTask) {
  const { apiClient, accountScope, storage, view, pending, folders, isWanted } = base;
  const beginRestore = newestOnly();
  const throttle = createRecoveryPollThrottle();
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

  const accepted = (task: PoseTaskView): Partial<PoseTaskItem> => ({
    status: 'accepted',
    mainTaskId: task.mainTaskId,
    task,
    error: '',
  });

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

  /** What became of a request that may have left. */
  async function recoverTaskItem(id: string): Promise<void> {
    const record = pending.find(id);
    if (!isWanted() || !record || record.status === 'quote_changed') return;
    await once(id, async () => {
      items.pacing.delete(id);
      items.patchTaskItem(id, { error: '' });
      try {
        const task = (await pending.recover(id)) ?? (record.mainTaskId ? await lookUp(record) : null);
        if (!isWanted()) return;
        items.patchTaskItem(id, task ? accepted(task) : { status: 'submit_unknown', error: recovering });
        if (task && !hasCard(record) && !view.getState().currentTask) current.show(task);
      } catch (error) {
        if (!isWanted()) return;
        failRefusedFolderJob(record, error);
        const status = pending.find(id)?.status ?? 'failed';
        items.patchTaskItem(id, { status, error: messageForSeller(error) });
        if (!hasCard(record) && wasNeverAccepted(error)) base.showFailure(error);
      }
    });
  }

  async function recoverPaced(id: string): Promise<void> {
    if (asking.has(id) || !throttle.begin(id)) return;
    await recoverTaskItem(id);
    throttle.finish(id, true);
  }

  async function queryItem({ clientRequestId: id, mainTaskId = '', queryRoute }: PoseTaskItem): Promise<void> {
    const pacing = items.pacing.get(id) ?? newPollPacing();
    if (Date.now() < pacing.nextAt) return;
    items.pacing.set(id, pacing);
    await once(id, async () => {
      let hasFailed = false;
      try {
        const task = await apiClient.queryPoseTask(mainTaskId, queryRoute);
        if (isWanted()) items.patchTaskItem(id, { status: 'accepted', task, error: '' });
      } catch {
        hasFailed = true;
        if (isWanted()) items.patchTaskItem(id, { error: recovering });
      }
      // A new attempt has begun the pacing anew.
      if (items.pacing.has(id)) items.pacing.set(id, afterQuery(pacing, hasFailed, Date.now()));
    });
  }

  /** Runs of one picture that nobody has saved yet, whether or not they are the current task. */
  const openSingles = (): PoseTaskItem[] =>
    pending
      .readAll()
      .filter((record) => !hasCard(record) && !hasOutcome(record, storage, accountScope))
      .map((record) => ({ ...singleTaskItem(record), task: items.find(record.body.clientRequestId)?.task }));

  /** Takes the cards anew from the account's records, and asks about each that isn't known to have ended. */
  async function restoreTasks(): Promise<void> {
    const isNewest = beginRestore();
    const isLive = () => isNewest() && isWanted();
    const records = pending.readAll();
    view.setState({ taskItems: [...storedTaskItems(records, folders.read(), items.find), ...openSingles()] });
    const isAsked = (record: PosePendingRecord) => {
      const task = items.find(record.body.clientRequestId)?.task;
      return hasCard(record) && record.status !== 'quote_changed' && !(task && isFinished(task));
    };
    const restoreCard = async (record: PosePendingRecord) => {
      const id = record.body.clientRequestId;
      if (!isLive() || isLeftToRun(record)) return;
      try {
        const task = await lookUp(record);
        if (task && isLive()) items.patchTaskItem(id, accepted(task));
      } catch (error) {
        if (!isLive()) return;
        failRefusedFolderJob(record, error);
        const text = messageForSeller(error);
        const isGone = wasNeverAccepted(error);
        items.patchTaskItem(id, isGone ? { status: 'failed', error: text } : { error: `任务查询暂不可用：${text}` });
      }
    };
    const last = view.getState().currentTask ? undefined : records.findLast((record) => !hasCard(record));
    await Promise.all([
      last && restoreLastSingle(last, isLive),
      runWithConcurrency(records.filter(isAsked), (record) =>
        once(record.body.clientRequestId, () => restoreCard(record)),
      ),
    ]);
  }

  /** The last run of one picture shows as it did. */
  async function restoreLastSingle(record: PosePendingRecord, isLive: () => boolean): Promise<void> {
    try {
      const before = current.turn();
      const task = await lookUp(record);
      if (task && isLive() && current.turn() === before) current.show(task);
    } catch (error) {
      if (isLive()) base.showFailure(error, wasNeverAccepted(error) ? '' : '正在恢复连接：');
    }
  }

  return {
    restoreTasks,
    recoverTaskItem,
    failRefusedFolderJob,
    followSingles: (): void => openSingles().forEach(items.upsertTaskItem),

    /** What is under way, every five seconds, a few at a time. */
    pollItems: (): Promise<void> =>
      once('all cards', async () => {
        const { taskItems, currentTask } = view.getState();
        const isElsewhere = ({ isSingle, mainTaskId }: PoseTaskItem) =>
          isSingle === true && (!mainTaskId || mainTaskId === currentTask?.mainTaskId);
        await runWithConcurrency(taskItems, async (item) => {
          if (!isWanted() || isElsewhere(item) || isLeftToRun(item)) return;
          if (!item.mainTaskId) {
            if (item.status === 'submit_unknown') await recoverPaced(item.clientRequestId);
          } else if (!item.task || !isFinished(item.task)) await queryItem(item);
        });
      }),

    async pollCurrentTask(): Promise<void> {
      const { currentTask } = view.getState();
      if (!isWanted() || !currentTask?.mainTaskId || isFinished(currentTask)) return;
      const { mainTaskId } = currentTask;
      const pacing = current.pacing.get(mainTaskId) ?? newPollPacing();
      if (Date.now() < pacing.nextAt) return;
      await once(mainTaskId, async () => {
        current.pacing.set(mainTaskId, pacing);
        const hasFailed = await current.refresh(mainTaskId).then(
          () => false,
          () => true,
        );
        if (current.pacing.has(mainTaskId)) current.pacing.set(mainTaskId, afterQuery(pacing, hasFailed, Date.now()));
      });
    },

    /** Runs of one picture that may have left, every ten seconds. */
    async sweepSingles(): Promise<void> {
      const open = view.getState().taskItems.filter(({ isSingle, mainTaskId }) => isSingle && !mainTaskId);
      if (isWanted()) await Promise.all(open.map(({ clientRequestId }) => recoverPaced(clientRequestId)));
    },
  };
}

export type TaskFollower = ReturnType<typeof createTaskFollower>;
