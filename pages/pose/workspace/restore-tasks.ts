/*
 * Brings back the cards and the current task from the account's records and asks the service how
 * each unfinished one stands. While the page is hidden it only lists what is open, without asking.
 * Once shown, it first sets the cards from storage and then fills them in as answers arrive. Every
 * answer is checked against a newer restore or a page no longer wanted before it is written. The
 * questions about cards and about the last single run go out side by side, each handling its own
 * errors.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { newestOnly } from '../../core/base/newest-only.ts';
import { runWithConcurrency } from '../../core/tasks/concurrency.ts';
import { hasCard, type PosePendingRecord } from '../requests/pending-records.ts';
import { wasNeverAccepted } from '../requests/refusals.ts';
import { hasOutcome } from '../requests/settled-records.ts';
import { isFinished } from '../results/task-view.ts';
import type { CurrentTask } from './current-task.ts';
import type { PoseBase } from './pose-base.ts';
import type { PoseTaskItem } from './pose-view.ts';
import { singleTaskItem, storedTaskItems } from './restore-items.ts';
import type { TaskItems } from './task-items.ts';
import { acceptedChanges as accepted, type TaskQuestions } from './task-questions.ts';

/** Finds what was ordered earlier, before a restart too. */
export function createTaskRestore(
  base: PoseBase,
  items: TaskItems,
  current: CurrentTask,
  { once, lookUp, isLeftToRun, acceptFolderJob, failRefusedFolderJob }: TaskQuestions,
) {
  const { accountScope, storage, view, pending, folders, isWanted, isShown } = base;
  const beginRestore = newestOnly();

  // Read anew at each call, since records can gain an outcome between two calls.
  const openRecords = () => pending.readAll().filter((record) => !hasOutcome(record, storage, accountScope));

  /** Runs of one picture that nobody has saved yet, whether or not they are the current task. */
  const openSingles = (): PoseTaskItem[] =>
    openRecords()
      .filter((record) => !hasCard(record))
      .map((record) => singleTaskItem(record, items.find(record.body.clientRequestId)));

  /** Lists all that nobody has saved yet. The other cards wait until the page shows. */
  function listOpen(): void {
    // No plan is passed, so jobs of a folder that were never sent get no card here.
    const open = [...storedTaskItems(openRecords(), null, items.find), ...openSingles()];
    const rest = new Map(open.map((item) => [item.clientRequestId, item]));
    const now = view.getState().taskItems.map((item) => {
      const listed = rest.get(item.clientRequestId) ?? item;
      // A card that is already there keeps its place and takes the stored state, and what is left
      // in the map is new. Cards x, y with open requests y, z become x, y, z.
      rest.delete(item.clientRequestId);
      return listed;
    });
    view.setState({ taskItems: [...now, ...rest.values()] });
  }

  /** Takes the cards anew from the account's records, and asks about each that isn't known to have ended. */
  async function restoreTasks(): Promise<void> {
    if (!isShown()) return listOpen();
    const isNewest = beginRestore();
    const isLive = () => isNewest() && isWanted();
    const records = pending.readAll();
    // Unlike `listOpen` this replaces the whole list: a card without a record or a job in the
    // folder plan goes away. `items.find` still sees the old cards, because the new list is built
    // before it is set.
    view.setState({ taskItems: [...storedTaskItems(records, folders.read(), items.find), ...openSingles()] });
    const isAsked = (record: PosePendingRecord) => {
      const task = items.find(record.body.clientRequestId)?.task;
      // A changed quote has no task to ask about, and a finished task has nothing new to tell.
      return hasCard(record) && record.status !== 'quote_changed' && !(task && isFinished(task));
    };
    const restoreCard = async (record: PosePendingRecord) => {
      const id = record.body.clientRequestId;
      // Checked at the start of each card as well, because a card may have waited for its turn
      // while the page moved on.
      if (!isLive() || isLeftToRun(record)) return;
      try {
        const task = await lookUp(record);
        if (!task || !isLive()) return;
        items.patchTaskItem(id, accepted(task));
        // The folder plan is told only if the record had no task id when it was read. With one,
        // the acceptance was known before.
        if (!record.mainTaskId) acceptFolderJob(record, task);
      } catch (error) {
        if (!isLive()) return;
        failRefusedFolderJob(record, error);
        const text = messageForSeller(error);
        const isGone = wasNeverAccepted(error);
        // A refusal ends the card. Any other error says only that the query failed, so the status
        // stays and just the text changes.
        items.patchTaskItem(id, isGone ? { status: 'failed', error: text } : { error: `任务查询暂不可用：${text}` });
      }
    };
    // If a task is shown already, an older run must not take its place.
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
      // Noted before the question. If another task becomes current while the answer is on its way,
      // the answer reaches only the card and doesn't push that task aside.
      const before = current.turn();
      const task = await lookUp(record);
      if (!task || !isLive()) return;
      // What becomes of its saving is noted there.
      items.patchTaskItem(record.body.clientRequestId, accepted(task));
      if (current.turn() === before) current.show(task);
    } catch (error) {
      // Without proof of a refusal the run may still be going on, so the text speaks of a
      // connection being restored.
      if (isLive()) base.showFailure(error, wasNeverAccepted(error) ? '' : '正在恢复连接：');
    }
  }

  // Puts in only the cards of single runs and leaves the others as they are, so it can be called
  // in the middle of a run.
  return { restoreTasks, followSingles: (): void => openSingles().forEach(items.upsertTaskItem) };
}

export type TaskRestore = ReturnType<typeof createTaskRestore>;
