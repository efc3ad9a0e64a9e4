/*
 * Takes one journalled request through its last checks, hands it to the service and records how
 * that ended. The journal, reached through `run`, is read afresh at each stage, because other
 * loops may follow, drop or change the record while a call is under way. A reply goes to the
 * follow-up as a receipt. A failure is sorted by what it proves: already accepted, refused for
 * certain, or unclear, in which case the record stays and a timer asks about it.
 */
import type { Fields } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { isLostReply } from '../../core/base/request-errors.ts';
import type { TaskDetails } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { mayHaveLeft } from '../../core/tasks/image-requests/pending-request.ts';
import { assertReferenceUrlsFresh } from '../../core/tasks/image-requests/reference-addresses.ts';
import { reasonOfRefusal, refusalReason } from '../../core/tasks/image-requests/request-messages.ts';
import { outfitLegacyCanonicalRequest } from './canonical-request.ts';
import type { OutfitFollowUp } from './follow.ts';
import { type OutfitLegacyPendingRequest, receipt, sentBody } from './pending-outfit.ts';
import type { OutfitLegacyRun } from './run.ts';
import { acceptedTaskIdFromFailure, classifyOutfitSubmitFailure, outfitReceiptSnapshot } from './submit-failure.ts';

const sameText = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/**
 * Sends one request of the journal, once. The journal says that it may have left, with its body, before the first byte
 * does; from then on it is only looked up. `assertWanted` throws when the rest of the batch is to stay.
 */
export async function submitOutfitLegacyRequest(
  run: OutfitLegacyRun,
  followUp: OutfitFollowUp,
  given: OutfitLegacyPendingRequest,
  assertWanted: () => void,
): Promise<void> {
  const { id } = given;
  run.assertCurrent();
  assertWanted();
  const record = run.recordOf(id);
  // Given up with its card.
  if (!record) return;
  refuseUnless(sameText(record.regenerateRequest, given.regenerateRequest), '原换装请求已变化');
  // A batch may meet a request that another loop has already sent. Following it instead of
  // submitting is what keeps it from being paid for twice.
  if (mayHaveLeft(record) || followUp.isAccepted(id)) {
    await followUp.follow(id);
    return;
  }

  const { payload } = record.regenerateRequest;
  let hasLeft = false;
  // True only while the two checks at the start of `beforeLeaving` run, so it stays true if one of
  // them throws. The catch below uses it to tell a stopped batch from a failed request.
  let isHeldBack = false;
  const beforeLeaving = (body: Fields) => {
    isHeldBack = true;
    run.assertCurrent();
    assertWanted();
    isHeldBack = false;
    // Read again, since time has passed while the client prepared the call.
    const latest = run.recordOf(id);
    const mayLeave = latest !== undefined && !mayHaveLeft(latest) && !followUp.isAccepted(id);
    refuseUnless(
      mayLeave && sameText(latest.regenerateRequest, record.regenerateRequest),
      '原换装任务已受理或内容已变化',
    );
    const isSame = sameText(outfitLegacyCanonicalRequest(body, latest), outfitLegacyCanonicalRequest(payload, latest));
    refuseUnless(isSame, '原换装请求的素材、提示词或尺寸发生变化，不能提交');
    checkReferences(run, body);
    const text = JSON.stringify(body);
    const earlier = latest.details?.[sentBody];
    // The comparison is of text, so even another order of keys counts as a change. `mayBecome` in
    // the run holds the same rule for later updates.
    refuseUnless(earlier === undefined || earlier === text, '原换装请求序列化已变化，不能更换参数重提');
    const details = { ...latest.details, [sentBody]: text };
    run.updateOutfitLegacyRequest(id, 'submitting', {
      generationSubmissionState: 'unknown',
      status: '提交中',
      message: '正在提交',
      leftAt: new Date(run.clock.now()).toISOString(),
      details,
    });
    // Set only after the journal has been written. If that write throws, this stays false and the
    // failure counts as one before sending.
    hasLeft = true;
  };

  try {
    checkReferences(run, payload);
    const reply = await run.apiClient.submitGeneration(structuredClone(payload), beforeLeaving);
    run.assertCurrent();
    if (hasLeft) await followUp.applyOutfitLegacyReceipt(id, reply);
    else becomeUncertain(run, followUp, id, '提交接口未返回发送状态，原请求已保留且不会重复生成');
  } catch (error) {
    // It stays as it is: another sign-in goes on with it, or the seller has given it up.
    if (!run.isCurrent()) return;
    // The request itself isn't at fault, so it keeps its unsent record and the error goes up to
    // the batch.
    if (isHeldBack) throw error;
    await submitFailed(run, followUp, id, error, hasLeft);
  }
}

/** The pictures of a pose are named by addresses that expire. */
function checkReferences({ page, clock }: OutfitLegacyRun, { urls }: Fields): void {
  if (page === 'pose_generation') assertReferenceUrlsFresh(Array.isArray(urls) ? urls : [], clock.now());
}

/**
 * Goes from the firmest evidence to the weakest: a known task, a request sent elsewhere, a task id
 * in the failed reply, then the classification.
 */
async function submitFailed(
  run: OutfitLegacyRun,
  followUp: OutfitFollowUp,
  id: string,
  error: unknown,
  hasLeft: boolean,
): Promise<void> {
  const record = run.recordOf(id);
  if (!record) return;
  run.sendOutfitDiagnostic(record, 'submit', error);
  if (record.taskId || followUp.isAccepted(id)) {
    run.tellTrouble(id, '原任务已受理，正在恢复查询或保存');
    followUp.timers.schedule(id, 0);
    return;
  }
  // Somebody else has sent it: it is looked up, and not refused.
  if (!hasLeft && mayHaveLeft(record)) {
    followUp.timers.schedule(id);
    return;
  }
  const snapshot = outfitReceiptSnapshot(error);
  const taskId = acceptedTaskIdFromFailure(error, record);
  if (taskId) {
    const details = { ...record.details, ...(snapshot && { [receipt]: snapshot }) };
    run.updateOutfitLegacyRequest(id, 'accepted', {
      taskId,
      status: '正在恢复连接',
      message: '正在恢复原任务',
      details,
    });
    await followUp.follow(id);
    return;
  }
  // With `hasLeft` false this is always a refusal. After leaving, a 401 with a readable reply is
  // one too, while a 500 or 429 stays uncertain.
  const { uncertain, message } = classifyOutfitSubmitFailure(error, hasLeft);
  if (!uncertain) {
    // A full disk or page store says so itself.
    followUp.refuse(id, error instanceof Refusal && error.code ? error.message : message);
    return;
  }
  const reason = isLostReply(error) ? '' : reasonOfRefusal(error);
  becomeUncertain(run, followUp, id, message, {
    ...(snapshot && { [receipt]: snapshot }),
    ...(reason && { [refusalReason]: reason }),
  });
}

function becomeUncertain(
  run: OutfitLegacyRun,
  { timers }: OutfitFollowUp,
  id: string,
  message: string,
  findings: TaskDetails = {},
): void {
  // Starts from the journal's current details, because `mayBecome` refuses an update that loses
  // the kept body.
  const details = { ...run.recordOf(id)?.details, ...findings };
  run.updateOutfitLegacyRequest(id, 'unknown', {
    generationSubmissionState: 'unknown',
    status: '等待恢复',
    message,
    details,
  });
  run.tellTrouble(id, message);
  timers.schedule(id);
}
