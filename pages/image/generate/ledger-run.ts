/*
 * Turns one submitted form into one to ten single-image requests and follows each to the service's
 * first answer. A run checks the form and the service's capability, uploads the references, has
 * the whole batch written and marked 'unknown', and only then sends all of it at once. The ledger
 * links the steps and later presses: a waiting request with the same signature is shown in place
 * of a second batch. The revision counter ties a run to the form it began with, so formChanged has
 * to be called whenever the form changes.
 */
import { errorMessage } from '../../core/base/error-message.ts';
import { isTransientRequestError } from '../../core/base/request-errors.ts';
import { generationV2ErrorCode } from '../../core/contracts/generation-v2/error-code.ts';
import { gpt25FixedPoints } from '../../core/contracts/generation-v2/quote.ts';
import { validateImageModelSelection } from '../../core/contracts/image-models/selection.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { draftSignature } from '../../core/tasks/draft-keys.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { errorStatusOf } from '../../core/tasks/image-requests/request-messages.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import type { ImageWorkBase } from './image-work-base.ts';
import type { AcceptedRequests } from './ledger-follow.ts';
import { hasProtocolError, type LedgerRecords, refusalReason } from './ledger-records.ts';
import type { ServiceCapability } from './service-capability.ts';
import { filesOf, pendingRequests, type Submission, startText } from './task-records.ts';

/** Sends one request for each image of the 3.5 model. Each is in the ledger before it leaves, and leaves once. */
export function createLedgerRun(
  work: ImageWorkBase,
  ledger: LedgerRecords,
  capability: ServiceCapability,
  accepted: AcceptedRequests,
) {
  const { view, businessMode } = work;
  /** Of the page's form: whatever changes there keeps back what hasn't been sent. */
  let revision = 0;

  /** Resolves to true when requests may have left. */
  async function start(submission: Submission): Promise<boolean> {
    const { form, images } = submission;
    // Tested before beginSubmission, so this way out has nothing to release.
    if (!isWholeNumber(form.count, 1, 10)) {
      work.show('图片张数必须为 1–10 的整数，本次未提交', true);
      return false;
    }
    const signature = formSignature(submission);
    // No message is needed here, because isPending has already shown one.
    if (isPending(signature)) return false;

    // Taken once for the run: if it is 4, one call of formChanged makes the revision 5 and
    // isCurrent stays false, even when the seller restores the old values.
    const startedAt = revision;
    const isCurrent = () => work.isWanted() && revision === startedAt;
    const assertCurrent = () => refuseUnless(isCurrent(), '生成参数已变化，尚未提交；请重新点击生成');
    const release = work.beginSubmission();
    const files = filesOf(images);
    view.setState({ review: [] });
    work.show(startText(files));
    // Parts the failures in two. While it is false nothing has left and the error's own text is
    // shown; afterwards some requests may have left, so the page speaks of recovery and doesn't
    // mark the message as a failure.
    let isSending = false;
    try {
      refuseUnless(form.prompt.trim() !== '', '请填写有效生成提示词');
      const outputDir = work.outputDir();
      refuseUnless(outputDir !== '', '请先选择保存目录，再生成图片');
      const selection = validateImageModelSelection(form.model, form);
      if (!selection.ok) throw new Error(selection.error);
      await capability.requireSelection(selection);
      // Repeated after each await, since the form may change during any of them.
      assertCurrent();
      const uploaded = await work.upload(work.apiClient, files);
      assertCurrent();
      // Uploads take their time, and the service may have closed the tier meanwhile.
      if (files.length > 0) await capability.requireSelection(selection);
      // The last look at the form. From here until store returns there is no await, so no other
      // event gets in between.
      assertCurrent();

      const id = makeClientRequestId(`${businessMode}-multi-image-gpt25`, work.session());
      const batch = { id, signature, outputDir, points: gpt25FixedPoints(1) };
      const requests = store(pendingRequests(work, submission, uploaded, batch));
      // Stands after store, so that an error thrown there still counts as not submitted.
      isSending = true;
      work.show('按每张 1.50 点提交生成；实际扣点以服务端回执为准');
      // send turns a failed call into a boolean, so one refusal doesn't end the wait for the
      // others. The answers keep the order of the requests: [false, true, false] puts only the
      // second into the review.
      const areLeft = await Promise.all(requests.map((request) => send(request, requests, isCurrent)));
      if (isCurrent()) view.setState({ review: requests.filter((_, index) => areLeft[index]) });
    } catch (error) {
      const text = errorMessage(error, '图片请求暂不可用，本次未提交');
      if (work.isWanted()) work.show(isSending ? '部分任务可能已提交，正在恢复连接' : text, !isSending);
    } finally {
      release();
    }
    return isSending;
  }

  /** Whether a request of the same form waits in the ledger. It is shown instead of sending another one. */
  function isPending(signature: string): boolean {
    try {
      const same = ledger.read().filter(({ taskId, details }) => !taskId && details?.草稿签名 === signature);
      // Among several, one with a protocol error comes first, then one that may have left, then
      // the first unsent one. Of an unsent and a sent request the sent one is selected.
      const open = same.find(hasProtocolError) ?? same.find((request) => !isUnsent(request)) ?? same[0];
      if (!open) return false;
      work.select(open);
      work.show('这份图片任务正在处理，结果会自动更新');
    } catch (error) {
      // Goes on to return true: without a readable ledger nobody can tell whether the same order
      // has left, so start stops.
      work.show(errorMessage(error, '原请求恢复记录无法读取，请保留本地数据'), true);
    }
    return true;
  }

  /**
   * Writes the requests and reads them back, then marks them as sent and reads that back too. Nothing is waited for on the
   * way, so no request is left half prepared. From here on none of them is ever sent again.
   */
  function store(requests: readonly PendingImageRequest[]): PendingImageRequest[] {
    ledger.merge(requests);
    ledger.verify(requests);
    // Marked 'unknown' before the call and not after it. If the page closes midway, the ledger
    // still says that the request may have left.
    const leaving = requests.map(
      (request): PendingImageRequest => ({
        ...request,
        generationSubmissionState: 'unknown',
        status: '等待恢复',
        message: '提交中，正在确认任务状态',
      }),
    );
    try {
      // The list says '提交中' while the ledger keeps '等待恢复', the state in which a later look should
      // find the request.
      const shown = leaving.map((request) => ({ ...request, status: '提交中' }));
      refuseUnless(work.putFirst(shown), '本地任务记录无法完整保存，本次未提交；请检查本地存储后重试');
      ledger.merge(leaving);
    } catch (error) {
      // Takes the batch out of the ledger and closes its cards. The error is thrown on, so start
      // never reaches send.
      keepBack(requests, errorMessage(error, '本次未提交'));
      throw error;
    }
    ledger.verify(leaving);
    work.select(work.storedTask(requests[0]?.id ?? ''));
    return leaving;
  }

  /** Resolves to true when the service hasn't taken the request as far as the page knows. */
  async function send(
    request: PendingImageRequest,
    all: readonly PendingImageRequest[],
    isCurrent: () => boolean,
  ): Promise<boolean> {
    const { payload } = request.regenerateRequest;
    try {
      const reply = await work.apiClient.submitGenerationV2(payload, (body) => {
        // Compared as JSON text, so the same fields in another order count as changed.
        const isSame = isCurrent() && JSON.stringify(body) === JSON.stringify(payload);
        refuseUnless(isSame, '生成参数已变化，本次未提交');
        ledger.verify([request]);
      });
      if (!work.isWanted() || accepted.take(request, reply)) return false;
      // Said only while a task of this batch is shown, so the words don't land on another one.
      const shownId = view.getState().current?.id;
      if (all.some(({ id }) => id === shownId)) work.show('任务已受理，正在恢复连接');
      // The ledger is asked because `request` was copied before the call and wouldn't show a task
      // id written since.
      return !ledger.find(request.id)?.taskId;
    } catch (error) {
      return work.isWanted() && noteFailure(request.id, error);
    }
  }

  // Sorts a failure by what it tells of the request. The result is false only for a protocol
  // error, which keeps that request out of the review.
  function noteFailure(id: string, error: unknown): boolean {
    const code = generationV2ErrorCode(error);
    const note = (message: string, changes: Partial<PendingImageRequest> = {}) => {
      // The changes come last and win over the defaults: after QUOTE_CHANGED the status is
      // '价格已更新', not '等待恢复'.
      ledger.patch(id, { status: '等待恢复', progress: 40, message, ...changes });
      work.showFor(id, message);
      return code !== 'TASK_PROTOCOL_UNVERIFIED';
    };
    if (code === 'QUOTE_CHANGED') {
      const refused = { status: '价格已更新', generationSubmissionState: 'quote_changed' } as const;
      return note('服务端价格已更新，本项未提交', refused);
    }
    if (code === 'TASK_PROTOCOL_UNVERIFIED') {
      // The details on record are copied in, so that the draft signature that isPending compares
      // stays with the request.
      const details = { ...ledger.find(id)?.details, generationProtocolError: code };
      return note('任务状态异常，请联系支持', { details });
    }
    // A status below 400 is no refusal and is treated like a lost connection. A 422 that isn't
    // transient goes on to the lines below.
    if (isTransientRequestError(error) || errorStatusOf(error) < 400) return note('正在恢复连接');
    // A look-up has the last word on it; the reason is known only now.
    const reason = errorMessage(error, '生成请求未受理');
    return note(reason, { details: { ...ledger.find(id)?.details, [refusalReason]: reason } });
  }

  function cancelUnsubmitted(): void {
    if (!work.isWanted()) return;
    try {
      const unsubmitted = currentBatch().filter(({ taskId }) => !taskId);
      if (unsubmitted.length === 0) return;
      // All or nothing: a single request that may have left keeps the whole batch from being
      // cancelled.
      refuseUnless(unsubmitted.every(isUnsent), '任务状态尚未确认，暂不能取消');
      view.setState({ review: [] });
      // The ledger goes first. If removing fails, no card claims yet to be cancelled.
      giveUp(unsubmitted);
      const cancelled = {
        status: '已取消生成',
        message: '已取消尚未提交的请求，没有提交生成',
        progress: 100,
        chargedPoints: '0',
      };
      for (const request of unsubmitted) work.tasks.upsertGenerationTask({ ...request, ...cancelled });
      work.show('已取消尚未提交的请求');
    } catch (error) {
      work.show(errorMessage(error, '任务状态未确认，暂不能取消'), true);
    }
  }

  /** Nothing was sent, and nobody will send it any more. */
  function keepBack(requests: readonly PendingImageRequest[], message: string): void {
    giveUp(requests);
    const failed = {
      status: '生成准备失败',
      progress: 100,
      chargedPoints: '0',
      message,
      generationSubmissionState: 'unconfirmed',
    } as const;
    for (const { id } of requests) work.tasks.patchGenerationTask(id, failed);
  }

  function giveUp(requests: readonly PendingImageRequest[]): void {
    const ids = requests.map(({ id }) => id);
    ledger.remove(ids, 'cancel-unconfirmed');
  }

  function currentBatch(): PendingImageRequest[] {
    const requests = ledger.read();
    const shownId = view.getState().current?.id;
    // The shown task decides on the batch; failing that, the first request without a task id, then
    // the first of all. An empty ledger gives an empty batch.
    const one = requests.find(({ id }) => id === shownId) ?? requests.find(({ taskId }) => !taskId) ?? requests[0];
    return requests.filter(({ generationBatchId }) => generationBatchId === one?.generationBatchId);
  }

  return {
    start,
    cancelUnsubmitted,
    formChanged(): void {
      revision += 1;
      // Skipped when the review is empty, which spares the view a state update at each change.
      if (view.getState().review.length > 0) view.setState({ review: [] });
    },
  };
}

/** What the seller has put together, as one text. */
function formSignature({ form, images }: Submission): string {
  const { model, prompt, ratio, resolution, format, count } = form;
  // The order of the images counts. Size and modification time tell apart local files of the same
  // name.
  const references = images.map(({ id, url, asset_id, image_id, fileName, file }) => [
    ...[id, url, asset_id, image_id, fileName],
    ...[file?.size, file?.lastModified],
  ]);
  return draftSignature([model, prompt.trim(), ratio, resolution, format, count, references]);
}
