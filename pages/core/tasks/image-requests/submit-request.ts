/*
 * Sends one confirmed request and turns its reply or failure into an event. `submitRequest` hands
 * the body to the client with a callback that checks the ledger once more and marks the request as
 * leaving. Whether that mark was stored decides how a failure is read: `notSent` lets the seller
 * confirm again, while `outcomeUnknown` mostly keeps the request for a later lookup. The ids in
 * `onTheWay` are shared by the whole module and outlast the wait for a reply.
 */
import { isFullDisk } from '../../base/full-disk.ts';
import { hasNeverLeft, transportError } from '../../base/request-errors.ts';
import { generationV2ErrorCode } from '../../contracts/generation-v2/error-code.ts';
import type { GenerationV2Body } from '../../contracts/generation-v2/request/canonical-body.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { applyReply } from './apply-reply.ts';
import { endRefused } from './end-refused.ts';
import { mayHaveLeft, type PendingImageRequest } from './pending-request.ts';
import { assertReferenceUrlsFresh, PoseGenerationImageExpiredError } from './reference-addresses.ts';
import type { ImageRequestEvent } from './request-events.ts';
import { errorMessageOf, reasonOfRefusal, refusalReason, submitFailureMessage } from './request-messages.ts';
import { type RequestSteps, sameText, takenUpElsewhere } from './request-steps.ts';

/** How long a reply may take. Its request is looked up then, like one whose connection broke. */
const replyPatienceMs = 60_000;

/** Requests whose reply may still come, whoever has sent them: a page that was opened anew knows nothing of it. */
const onTheWay = new Set<string>();

export const isOnTheWay = (id: string): boolean => onTheWay.has(id);

function noteOnTheWay(id: string, sending: Promise<unknown>): void {
  onTheWay.add(id);
  // Tied to the sending itself, not to the 60 seconds of patience, so a slow request still counts
  // as on its way after the timeout. The empty `catch` only keeps this side chain from raising an
  // unhandled rejection; the caller still sees the error.
  void sending.catch(() => {}).finally(() => onTheWay.delete(id));
}

/**
 * Sends a confirmed request. The ledger says that it may have left before the first byte does; from then on it is only
 * looked up, whatever happens.
 */
export async function submitRequest(
  steps: RequestSteps,
  request: PendingImageRequest,
  assertWanted: () => void,
): Promise<ImageRequestEvent> {
  let hasLeft = false;
  try {
    const body = steps.bodyOf(request, 'submit');
    checkReferences(steps, body);
    const sending = steps.api.submitGenerationV2(body, (sentBody) => {
      assertWanted();
      const [record] = steps.recordsById([request.id]);
      // The record must exist, must not have left or been answered, and must still give the very
      // body that was built at the start and is now being sent. This is what stops a second
      // submission of the same request.
      const mayLeave =
        record !== undefined &&
        !mayHaveLeft(record) &&
        !steps.latestReplies.has(record.id) &&
        sameText(steps.bodyOf(record, 'submit'), body) &&
        sameText(sentBody, body);
      refuseUnless(mayLeave, '原请求已受理或参数不一致，本次未提交');
      // Checked a second time because an address may have expired since the first check.
      checkReferences(steps, sentBody);
      const message = steps.words?.unknown?.() || '正在提交原请求';
      const leftAt = new Date(steps.clock.now()).toISOString();
      const leaving = { generationSubmissionState: 'unknown', status: '提交中', message, leftAt } as const;
      const stored = steps.storeOne({ ...record, ...leaving });
      // Set only after the ledger has taken the record. If storing fails, as on a full disk, the
      // request counts as not sent; if `onLeaving` throws, it counts as having left.
      hasLeft = true;
      steps.onLeaving?.(stored);
    });
    return applyReply(steps, request, await replyInTime(steps, request.id, sending));
  } catch (error) {
    steps.assertLifecycle();
    return hasLeft ? outcomeUnknown(steps, request, error) : notSent(steps, request, error);
  }
}

async function replyInTime({ clock }: RequestSteps, id: string, sending: Promise<unknown>): Promise<unknown> {
  noteOnTheWay(id, sending);
  const timeUp = clock.pause(replyPatienceMs).then(() => {
    throw transportError('request_timeout');
  });
  // Losing the race doesn't cancel the sending; its late reply is just no longer applied here.
  return Promise.race([sending, timeUp]);
}

/** The pictures of a pose are named by addresses that expire. */
function checkReferences(
  { pendingWorkflow, clock }: RequestSteps,
  body: GenerationV2Body | Record<string, unknown>,
): void {
  if (pendingWorkflow.page !== 'pose_generation') return;
  const references = Array.isArray(body.image_refs) ? body.image_refs : [];
  assertReferenceUrlsFresh(
    references.flatMap(({ url }) => url ?? []),
    clock.now(),
  );
}

function notSent(steps: RequestSteps, request: PendingImageRequest, error: unknown): ImageRequestEvent {
  const known = steps.readRecord(request.id);
  // Cancelled meanwhile, or finished: it must not come back.
  if (!known) return takenUpElsewhere(request);
  const saysWhy = error instanceof PoseGenerationImageExpiredError || isFullDisk(error);
  const message = saysWhy ? error.message : '本地准备未通过，本次未提交；请检查参数后重试';
  // Only `details` come from the ledger; the other fields are those of the request as it was
  // passed in.
  const record = steps.storeOne({ ...request, details: known.details, status: '准备失败', message });
  return steps.emit(record, 'awaiting_confirmation', { message });
}

function neverLeft(steps: RequestSteps, record: PendingImageRequest, message: string): ImageRequestEvent {
  if (!steps.keepsUnsent) return endRefused(steps, record, message);
  // The state is `quote_changed` here too, though no price need have changed; the event tells the
  // two cases apart.
  const waiting = { generationSubmissionState: 'quote_changed', status: '等待继续生成', message } as const;
  return steps.emit(steps.storeOne({ ...record, ...waiting }), 'awaiting_confirmation', { message });
}

function outcomeUnknown(steps: RequestSteps, request: PendingImageRequest, error: unknown): ImageRequestEvent {
  const record = steps.readRecord(request.id);
  if (!record || record.taskId) return takenUpElsewhere(request);
  // Asked even though the ledger says it has left: that mark is made before sending, so the
  // connection may have failed before anything went out.
  if (hasNeverLeft(error)) return neverLeft(steps, record, errorMessageOf(error));
  const code = generationV2ErrorCode(error);
  const isPriceChanged = code === 'QUOTE_CHANGED';
  const message = (isPriceChanged && steps.words?.quote_changed?.()) || submitFailureMessage(error);
  if (isPriceChanged) {
    const refused = { generationSubmissionState: 'quote_changed', status: '报价变化', message } as const;
    return steps.emit(steps.storeOne({ ...record, ...refused }), 'quote_changed', { message });
  }
  const isUnverified = code === 'TASK_PROTOCOL_UNVERIFIED';
  // Left empty for an unverified protocol, so at most one of the two `details` below applies. Both
  // start from `record.details`, and the second would otherwise drop the error code.
  const reason = isUnverified ? '' : reasonOfRefusal(error);
  const waiting = steps.storeOne({
    ...record,
    status: '等待恢复',
    message,
    ...(isUnverified && { details: { ...record.details, generationProtocolError: code } }),
    ...(reason && { details: { ...record.details, [refusalReason]: reason } }),
  });
  return steps.emit(waiting, isUnverified ? 'query_paused' : 'unknown', { message });
}
