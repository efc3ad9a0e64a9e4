/*
 * Turns what the view knows of each card into questions to the service and writes the answers back
 * to that card. A card without a task id takes the way through the throttle and recovery; one with
 * a task id is queried at its own pace, and the task on show has a poll to itself. The questions
 * run inside `once`, under the id of the request or the task. An answer that comes when the page
 * is no longer wanted leaves the cards as they are.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { isPaused } from '../../core/tasks/clock.ts';
import { runWithConcurrency } from '../../core/tasks/concurrency.ts';
import { createRecoveryPollThrottle } from '../../core/tasks/older-requests/poll-throttle.ts';
import { hasCard } from '../requests/pending-records.ts';
import { afterQuery, newPollPacing } from '../requests/poll-pacing.ts';
import { wasNeverAccepted } from '../requests/refusals.ts';
import { isFinished } from '../results/task-view.ts';
import type { CurrentTask } from './current-task.ts';
import type { PoseBase } from './pose-base.ts';
import type { PoseTaskItem } from './pose-view.ts';
import type { TaskItems } from './task-items.ts';
import { acceptedChanges as accepted, recovering, type TaskQuestions } from './task-questions.ts';

/**
 * Keeps up with every request until its picture is there. Nothing here sends one: those that may have left are looked up
 * by their id, the others queried by their task.
 */
export function createTaskFollower(
  base: PoseBase,
  items: TaskItems,
  current: CurrentTask,
  { isAsking, once, lookUp, isLeftToRun, acceptFolderJob, failRefusedFolderJob }: TaskQuestions,
) {
  const { apiClient, view, pending, isWanted } = base;
  // Shared by pollItems and sweepSingles, which both go through recoverPaced, so one request has
  // one pace whichever round asks.
  const throttle = createRecoveryPollThrottle();
  /** What became of a request that may have left. */
  async function recoverTaskItem(id: string): Promise<void> {
    const record = pending.find(id);
    if (!isWanted() || !record || record.status === 'quote_changed') return;
    await once(id, async () => {
      // With the pacing gone, a query that is still running for this card won't write its old
      // pacing back, and the next query starts from a new one.
      items.pacing.delete(id);
      items.patchTaskItem(id, { error: '' });
      try {
        // The task id is only tried when recovery by request id brings nothing. Without a task id
        // the result is null, which means "not known yet" and isn't treated as a failure.
        const task = (await pending.recover(id)) ?? (record.mainTaskId ? await lookUp(record) : null);
        if (!isWanted()) return;
        items.patchTaskItem(id, task ? accepted(task) : { status: 'submit_unknown', error: recovering });
        if (!task) return;
        acceptFolderJob(record, task);
        const { notice, currentTask, taskItems } = view.getState();
        // Counted after the patch above, so this card takes part with its new status.
        const isOpen = taskItems.some((item) => item.status === 'submit_unknown' && item.batchId === record.batchId);
        // That was the last one of its run.
        if (!isOpen && notice?.tone === 'busy' && notice.text.endsWith(recovering)) base.show('');
        if (!hasCard(record) && !currentTask) current.show(task);
      } catch (error) {
        if (!isWanted()) return;
        failRefusedFolderJob(record, error);
        // Read again, since `record` was fetched before the wait. A request that is no longer
        // pending counts as failed.
        const status = pending.find(id)?.status ?? 'failed';
        items.patchTaskItem(id, { status, error: messageForSeller(error) });
        if (!hasCard(record) && wasNeverAccepted(error)) base.showFailure(error);
      }
    });
  }

  async function recoverPaced(id: string): Promise<void> {
    // The order matters: a request that is being asked about already doesn't use up a turn of the
    // throttle.
    if (isAsking(id) || !throttle.begin(id)) return;
    await recoverTaskItem(id);
    // Reached after a failed lookup too, because recoverTaskItem catches the error and puts it on
    // the card.
    throttle.finish(id, true);
  }

  async function queryItem({ clientRequestId: id, mainTaskId = '', queryRoute }: PoseTaskItem): Promise<void> {
    const pacing = items.pacing.get(id) ?? newPollPacing();
    if (isPaused(pacing.nextAt, Date.now())) return;
    // Stored before the query starts: its presence afterwards is the sign that nobody has reset it
    // meanwhile.
    items.pacing.set(id, pacing);
    await once(id, async () => {
      let hasFailed = false;
      try {
        const task = await apiClient.queryPoseTask(mainTaskId, queryRoute);
        if (isWanted()) items.patchTaskItem(id, { status: 'accepted', task, error: '' });
      } catch {
        hasFailed = true;
        // Status and last known task stay. Only the text changes, and the next query that succeeds
        // clears it.
        if (isWanted()) items.patchTaskItem(id, { error: recovering });
      }
      // A new attempt has begun the pacing anew.
      if (items.pacing.has(id)) items.pacing.set(id, afterQuery(pacing, hasFailed, Date.now()));
    });
  }

  return {
    /** What is under way, every five seconds, a few at a time. */
    pollItems: (): Promise<void> =>
      once('all cards', async () => {
        const { taskItems, currentTask } = view.getState();
        // Single runs that another poll looks after: without a task id sweepSingles does, and with
        // the id of the task on show pollCurrentTask does. With task A on show, a single run of A
        // is skipped here and one of B is queried.
        const isElsewhere = ({ isSingle, mainTaskId }: PoseTaskItem) =>
          isSingle === true && (!mainTaskId || mainTaskId === currentTask?.mainTaskId);
        await runWithConcurrency(taskItems, async (item) => {
          // Asked for each card as its turn comes, since the page may have been left while earlier
          // cards were waited for.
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
      if (isPaused(pacing.nextAt, Date.now())) return;
      await once(mainTaskId, async () => {
        current.pacing.set(mainTaskId, pacing);
        // Both outcomes become a boolean, so a failed refresh slows or shifts the next poll
        // through afterQuery instead of rejecting to the caller.
        const hasFailed = await current.refresh(mainTaskId).then(
          () => false,
          () => true,
        );
        if (current.pacing.has(mainTaskId)) current.pacing.set(mainTaskId, afterQuery(pacing, hasFailed, Date.now()));
      });
    },

    /** Runs of one picture that may have left, every ten seconds. */
    async sweepSingles(): Promise<void> {
      // Takes single runs of any status as long as they have no task id, whereas pollItems wants
      // `submit_unknown`. recoverTaskItem then passes over those without a pending record or with
      // a changed quote.
      const open = view.getState().taskItems.filter(({ isSingle, mainTaskId }) => isSingle && !mainTaskId);
      if (isWanted()) await Promise.all(open.map(({ clientRequestId }) => recoverPaced(clientRequestId)));
    },
  };
}
