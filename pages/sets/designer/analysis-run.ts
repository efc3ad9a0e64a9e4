import { errorHttpStatus, errorPayloadOrSelf } from '../../core/api/error-texts/search-payload.ts';
import { isFullDisk } from '../../core/base/full-disk.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { isLostReply } from '../../core/base/request-errors.ts';
import { withPollingTaskId } from '../../core/base/task-status.ts';
import type { EcommerceSetPendingTask } from '../../core/contracts/ecommerce-set/pending-request.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { analysisRequest } from './analysis-request.ts';
import { analysisSnapshot, failureSnapshot, unclearAnalysisText } from './analysis-result.ts';
import { mayAnalyse } from './button-rules.ts';
import type { DesignerBase } from './designer-base.ts';
import { productsOf } from './materials.ts';
import { type Parking, wayOn } from './parking.ts';
import { hasAnalysis, isFailedReply, replyTaskId } from './service-replies.ts';
import { setDesignerErrorText } from './set-errors.ts';
import { requestShape } from './set-request.ts';
import { patienceMs, type SetTaskFollower } from './set-task-follower.ts';

/**
 * Orders one prompt for each image. The record is written before the request leaves; a request whose reply is lost bars the
 * same one, and is never sent again.
 */
export function createAnalysisRun(base: DesignerBase, follower: SetTaskFollower, parking: Parking) {
  /** The request whose answer the seller waits for. He may stop waiting, and go on with other work. */
  let submittingId = '';

  /** Whether its answer belongs onto the page: no other sign-in and no other work has moved it aside. */
  const isOfPage = ({ clientRequestId }: EcommerceSetPendingTask): boolean =>
    base.isWanted() && !base.state().parked.some((record) => record.clientRequestId === clientRequestId);

  function refusal(): string {
    const state = base.state();
    if (!base.session()?.access_token) return '请先登录Pelorin';
    if (!mayAnalyse(state)) return '当前模型尚未开放所选套图数量或比例，请调整后重试';
    return state.isUnanswered ? '任务提交中' : parking.parkCurrentRecord('analysis');
  }

  async function startAnalysis(): Promise<void> {
    const state = base.state();
    if (productsOf(state.materials).length === 0) {
      base.showStatus('analysis_failed', '未上传图片：请至少上传 1 张商品图');
      return;
    }
    const reason = refusal();
    if (reason) {
      base.remark(reason);
      return;
    }
    const now = base.clock.now();
    const clientRequestId = makeClientRequestId('ecommerce-set-analyze', base.session());
    const record: EcommerceSetPendingTask = {
      version: 1,
      ownerKey: base.ownerKey,
      ...requestShape(state, 'analysis'),
      status: 'submitting',
      clientRequestId,
      startedAt: now,
      deadlineAt: now + patienceMs,
    };
    submittingId = clientRequestId;
    base.set({ isUnanswered: true });
    try {
      await submit(record, analysisRequest(state, clientRequestId));
    } finally {
      base.set({ isUnanswered: false });
      if (submittingId === clientRequestId) submittingId = '';
    }
  }

  async function submit(record: EcommerceSetPendingTask, request: ReturnType<typeof analysisRequest>): Promise<void> {
    const meanwhile = { typedRows: [], hasOtherInput: false };
    base.set({
      meanwhile,
      currentSetId: '',
      shownGroup: '',
      isWholeTask: false,
      slots: {},
      spec: undefined,
      saved: undefined,
    });
    base.showStatus('submitting', '提交中');
    try {
      await base.refuseFullDisk();
      if (!base.isWanted()) return;
      base.updatePendingRecord(record);
      answered(record, await base.apiClient.analyzeEcommerceSet(request));
    } catch (error) {
      if (isLostReply(error) && !isFullDisk(error)) lost(record, error);
      else ended(record, error);
    }
  }

  function answered(record: EcommerceSetPendingTask, reply: unknown): void {
    const taskId = replyTaskId(reply);
    if (isFailedReply(reply) || hasAnalysis(reply)) ended(record, reply);
    else if (taskId) accepted(record, taskId);
    else if (submittingId !== record.clientRequestId || !isOfPage(record)) deferWithTaskId(record);
    else follower.failPendingSetTask(record, new Refusal(unclearAnalysisText));
  }

  /** Its task is known: from now on it is only asked about. */
  function accepted(record: EcommerceSetPendingTask, taskId: string): void {
    if (!isOfPage(record)) deferWithTaskId(record, taskId);
    else if (submittingId !== record.clientRequestId)
      follower.rest({ ...record, taskId }, '任务仍在后台处理中，结果会自动更新');
    else {
      base.showStatus('analyzing', '分析中，任务已进入后台处理');
      void follower.pollSetTask(withPollingTaskId(record, taskId));
    }
  }

  /** The service may have taken it, and nobody can ask for it without its task. */
  function lost(record: EcommerceSetPendingTask, error: unknown): void {
    const taskId = replyTaskId(errorPayloadOrSelf(error));
    if (taskId) accepted(record, taskId);
    // It broke off at the work, and has nothing that could still come.
    else if (errorHttpStatus(error) === 500) ended(record, error);
    else if (!isOfPage(record)) deferWithTaskId(record);
    else {
      // It may not be tried again, whatever the sentence advises.
      const text = setDesignerErrorText(error, 'analysis').replace(/，[^，。]*重试.*$/, '。');
      follower.rest(record, text);
      follower.tellFailedAnalysis(`${text}${wayOn}`);
    }
  }

  /** With prompts, or without. */
  function ended(record: EcommerceSetPendingTask, outcome: unknown): void {
    const hasPrompts = !(outcome instanceof Error) && hasAnalysis(outcome) && !isFailedReply(outcome);
    if (!isOfPage(record)) {
      const snapshot = hasPrompts ? analysisSnapshot(outcome) : failureSnapshot(outcome);
      if (base.markPendingAnalysisCompleted(record, snapshot)) base.announceLateAnswer();
      else base.updateParkedSetTask({ ...record, status: 'completed_analysis', analysisSnapshot: snapshot });
    } else if (hasPrompts) follower.settle(record, outcome);
    else follower.failPendingSetTask(record, outcome);
  }

  /** Something else may have been ordered meanwhile: that stays. */
  function deferWithTaskId(record: EcommerceSetPendingTask, taskId = ''): void {
    const deferred = withPollingTaskId(record, taskId, true);
    if (base.replacePendingSetTask(deferred)) base.announceLateAnswer();
    else base.updateParkedSetTask(deferred);
  }

  return {
    startAnalysis,
    isSubmitting: () => submittingId !== '',

    /** The seller may go on with other work; the answer is looked for again in a moment. */
    stopForegroundWait(): void {
      const { pending } = base.state();
      if (!pending) return;
      if (pending.clientRequestId === submittingId) submittingId = '';
      follower.letGo();
      follower.rest(pending, '已停止前台等待，任务仍在后台处理中');
    },
  };
}
