/*
 * Turns the waiting or failed rows of a page into image requests, hands them to a workflow and
 * watches the ledger until they have ended or got stuck. A start checks the order, lets the
 * workflow call back for the built requests, then polls and picks the closing sentence. Start,
 * build and stop share the rows, the running state and one stop flag: a start clears the flag, a
 * stop sets it, and building looks at it. The account scope is looked at again after the long
 * waits, so a run stays silent once its account is no longer the current one.
 */
import { createStore } from 'zustand/vanilla';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { isAt } from '../../core/base/task-states.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { Clock } from '../../core/tasks/clock.ts';
import type { ImageRecoveryLedger } from '../../core/tasks/image-requests/ledger.ts';
import { isUnsent, type PendingImageRequest, unsentOfDraft } from '../../core/tasks/image-requests/pending-request.ts';
import { createNotice } from '../../core/tasks/notice.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { thingsOfPress } from '../../core/tasks/store/own-things.ts';
import { roomForTasks } from '../../core/tasks/store/task-records.ts';
import type { TaskStore } from '../../core/tasks/store/task-store.ts';
import type { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import type { ImageGenerationWorkflow } from '../../forms/use-image-generation-workflow.ts';
import type { WorkSetup } from '../../forms/workspace-page.ts';
import { createBatchProgress } from './batch-progress.ts';
import { type BatchOrder, buildBatchRequests, missingTypeText, orderFault, thingOfRow } from './batch-requests.ts';
import { type BuyerShowBatchRow, createBatchRows, waiting } from './batch-rows.ts';

/** How often a run looks whether all of its requests have come to their end. */
const lookPauseMs = 250;

interface BuyerBatchParts {
  ledger: ImageRecoveryLedger;
  tasks: Pick<TaskStore, 'loadGenerationTasks' | 'watchGenerationTasks'>;
  clock: Clock;
  upload: typeof uploadFiles;
}

/** What a sentence may speak of: the fields above the rows, and whether a row still needs its type. */
type BatchField = 'choices' | 'bulk' | 'outputDir' | 'rowCount' | 'lacksType';

/**
 * Start and stop read the ledger for what is unsent; pending is used by thingsOfStart alone.
 */
type BatchWorkflow = Pick<
  ImageGenerationWorkflow,
  'capability' | 'busy' | 'pending' | 'beginQuote' | 'cancelPending' | 'holdPending'
>;

/** The rows of a page and the runs that send them: one run at a time, one request for each row. */
export function createBuyerBatch({ account, apiClient, businessMode, parts }: WorkSetup<BuyerBatchParts>) {
  const rows = createBatchRows();
  const progress = createBatchProgress(rows, parts.clock);
  const view = createStore(() => ({ isRunning: false }));
  const notice = createNotice<BatchField>(parts.tasks);
  let isStopped = false;

  const pair = { page: 'buyer_show_batch', workspace: 'buyer_show' };
  // Reads anew at each call, because requests leave the ledger while a run is polling it.
  const readLedger = () => parts.ledger.readImageRecoveryLedger(businessMode, account, pair);
  const isCurrent = () => isAccountScopeCurrent(account);
  const { tell } = notice;

  /** Never written down, or given up before it left. */
  function isGivenBack(requestId: string): boolean {
    const record = parts.tasks.loadGenerationTasks().find(({ id }) => id === requestId);
    const isOver = !record || isAt(record, 'cancelled');
    // A request without a task record may still stand in the ledger, and then it is open, not
    // given back. Both must hold: no record or a cancelled one, and no ledger entry.
    return isOver && !readLedger().some(({ id }) => id === requestId);
  }

  const chosenRows = (isRetry: boolean) => rows.rows.getState().filter(isRetry ? hasFailed : isWaiting);

  /** What was never sent goes first, as it was: the rows of the page come with the next press. */
  async function startBuyerShowBatch(workflow: BatchWorkflow, order: BatchOrder, isRetry = false): Promise<void> {
    // Stands before the try, so a second press can't reach the finally and clear isRunning under
    // the first run.
    if (view.getState().isRunning || workflow.busy) return;
    // Clears the stop of an earlier run; left set, it would make assertWanted refuse this one.
    isStopped = false;
    try {
      const unsent = unsentOfDraft(readLedger());
      const chosen = chosenRows(isRetry);
      const noRows = isRetry ? '暂无可重试的生成失败任务' : '请先导入商品图，已完成任务不会重复提交';
      // Requests left unsent were built from an earlier order, so faults in the present form don't
      // hold them back.
      const fault = unsent.length > 0 ? '' : orderFault(order, chosen, workflow.capability, noRows);
      // Told here instead of thrown, because the catch below can't tie its sentence to the field
      // lacksType.
      if (fault === missingTypeText) return void tell(fault, true, { fields: ['lacksType'] });
      refuseUnless(fault === '', fault);
      // The limit counts for new rows only: with room for 3, a press on 4 rows is refused, while 4
      // unsent requests go on.
      const room = roomForTasks(parts.tasks.loadGenerationTasks(), parts.clock.now());
      refuseUnless(
        unsent.length > 0 || chosen.length <= room,
        '进行中的任务过多，请减少商品，或等部分任务完成后再提交',
      );
      // Nothing is awaited between the guard at the top and this line, so two quick presses can't
      // both get here.
      view.setState({ isRunning: true });
      tell('正在处理，每行单独保存四张买家秀');
      // Stays the unsent list unless the workflow runs the callback, which swaps in the newly
      // built requests. Either way follow watches what this press was about.
      let requests: readonly PendingImageRequest[] = unsent;
      await workflow.beginQuote(async () => {
        const built = await build(chosen, order);
        requests = built;
        return built;
      });
      if (isCurrent()) await follow(requests);
    } catch (error) {
      if (isCurrent()) tell(messageForSeller(error), true);
    } finally {
      view.setState({ isRunning: false });
    }
  }

  async function build(chosen: readonly BuyerShowBatchRow[], order: BatchOrder): Promise<PendingImageRequest[]> {
    const runId = makeClientRequestId(`${businessMode}-buyer-batch`, order.session);
    // Looks at the flag and the account at each call, so a stop during the building makes the next
    // call throw.
    const assertWanted = () => refuseUnless(!isStopped && isCurrent(), '原操作已停止');
    const startedAt = parts.clock.now();
    const { upload } = parts;
    const run = { apiClient, businessMode, upload, rows, chosen, order, runId, startedAt, assertWanted };
    try {
      const requests = await buildBatchRequests(run);
      // Reached only when the whole list has been built; a failure halfway begins none of it.
      progress.begin(requests);
      return requests;
    } catch (error) {
      // A row left at 上传中 fits neither isWaiting nor hasFailed, so no later press would choose it.
      rows.changeWhere(({ status }) => status === '上传中', waiting('尚未提交'));
      throw error;
    }
  }

  /** Stays until all have ended, or one of them can't without help. */
  async function follow(requests: readonly PendingImageRequest[]): Promise<void> {
    const ids = requests.map(({ id }) => id);
    // Taken before the wait: these ids have no ledger entry, so untilDone can't tell them from
    // finished ones.
    const givenBack = ids.filter(isGivenBack);
    progress.giveBack((id) => givenBack.includes(id));
    const areDone = await untilDone(ids);
    if (!isCurrent()) return;
    const open = readLedger().filter(({ id }) => ids.includes(id));
    const unsent = open.filter(isUnsent).map(({ id }) => id);
    // A stop that came too late to hold anything back falls through: if 4 requests were sent and
    // all ended, the seller reads that the batch is done. The given-back and empty cases must come
    // before areDone, which is true for them too.
    if (isStopped && (givenBack.length > 0 || !areDone || requests.length === 0)) {
      tell('已停止后续任务，未提交的行可继续生成', false, { tasks: unsent, fields: ['rowCount'] });
    } else if (unsent.length > 0) tell('部分任务尚未提交，可继续生成', false, { tasks: unsent });
    // The workflow itself says why nothing was sent.
    else if (givenBack.length > 0 || requests.length === 0) tell('');
    else if (areDone) tell('本批已处理完成；失败行可单独重试', false, { fields: ['rowCount'] });
    else tell('任务处理中，结果会自动更新', false, { tasks: open.map(({ id }) => id) });
  }

  // True once none of the ids is in the ledger, at once for an empty list. False as soon as one
  // open request isn't under way, even if others still move, or when the account changes.
  async function untilDone(ids: readonly string[]): Promise<boolean> {
    while (isCurrent()) {
      const open = readLedger().filter(({ id }) => ids.includes(id));
      if (open.length === 0) return true;
      if (!open.every(progress.isUnderWay)) return false;
      await parts.clock.pause(lookPauseMs);
    }
    return false;
  }

  return {
    ...rows,
    view,
    notice,
    startBuyerShowBatch,

    /** What a start makes. */
    thingsOfStart({ pending }: Pick<BatchWorkflow, 'pending'>, order: BatchOrder, isRetry = false): readonly string[] {
      // Picks rows just as a start does, so what is named here matches what the press would take.
      const things = chosenRows(isRetry).map((row) => thingOfRow(businessMode, order, row));
      return thingsOfPress(unsentOfDraft(pending), things);
    },

    onEvent: progress.onEvent,

    /** Requests may be finished by other pages, too. Gives what ends it. */
    followRecords: (): (() => void) =>
      parts.tasks.watchGenerationTasks(() => progress.follow(parts.tasks.loadGenerationTasks())),

    /** What the service has taken goes on. */
    stopBuyerShowBatch(workflow: BatchWorkflow): void {
      // Set before the workflow is touched, so work still being built is refused at its next
      // check.
      isStopped = true;
      tell('已停止后续提交，已受理任务会继续处理');
      // One unsent request without a row is enough to hold them all. With nothing unsent the check
      // passes and the cancel branch runs.
      const hasRow = ({ id }: PendingImageRequest) => rows.rows.getState().some(({ requestId }) => requestId === id);
      // A product without its row could never be ordered again.
      if (readLedger().filter(isUnsent).every(hasRow)) void workflow.cancelPending();
      else workflow.holdPending();
    },
  };
}

const hasFailed = ({ status }: BuyerShowBatchRow) => status === '失败';
/**
 * A row that already carries a requestId is left out, or a second press would order it twice.
 */
const isWaiting = ({ status, requestId }: BuyerShowBatchRow) => status === '待生成' && !requestId;
