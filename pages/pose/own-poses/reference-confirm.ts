/*
 * Keeps at most one open depth confirmation per account in storage, so that it can be sent again
 * after an interruption. A record is written by begin, sent by recover, and removed once complete
 * has accepted the receipt or the service has answered 422. Any other failure leaves it in place
 * for the next attempt.
 */
import { readStoredJson } from '../../core/base/page-storage.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isFilled } from '../assets/pose-condition.ts';
import type { PoseStorage } from '../requests/pending-storage.ts';
import { statusOf } from '../requests/refusals.ts';
import { isUuid } from '../requests/request-body.ts';

/** A picture and its depth map, as earlier versions turned them into a pose. */
interface PoseReferenceConfirmRecord {
  clientRequestId: string;
  referenceAssetId: string;
  depthAssetId: string;
}

/**
 * Damaged or incomplete records read as null, the same as no record at all.
 */
const isRecord = (value: unknown): value is PoseReferenceConfirmRecord => {
  const { clientRequestId, referenceAssetId, depthAssetId } = recordOrEmpty(value);
  return isUuid(clientRequestId) && isFilled(referenceAssetId) && isFilled(depthAssetId);
};

const fields = ['clientRequestId', 'referenceAssetId', 'depthAssetId'] as const;
/**
 * Amounts are strings with exactly two decimals and no leading zeros: "0.00" and "12.50" pass,
 * "1.5" and "01.00" don't.
 */
const isAmount = (value: unknown) => typeof value === 'string' && /^(?:0|[1-9]\d*)\.\d\d$/.test(value);

export function checkDepthConfirmReceipt(receipt: unknown, referenceAssetId: string, depthAssetId: string): void {
  const reply = recordOrEmpty(receipt);
  const { cached, chargedPoints, refundedPoints } = reply;
  const isOwn = reply.referenceAssetId === referenceAssetId && reply.depthAssetId === depthAssetId;
  // A cached receipt has to be free but may name other assets than the ones asked for. A fresh one
  // may cost something but has to name exactly these two.
  const isValid =
    reply.status === 'ready' &&
    isFilled(reply.receiptId) &&
    typeof cached === 'boolean' &&
    isFilled(reply.referenceAssetId) &&
    isFilled(reply.depthAssetId) &&
    isAmount(chargedPoints) &&
    isAmount(refundedPoints) &&
    (cached ? chargedPoints === '0.00' : isOwn);
  refuseUnless(isValid, '姿势深度确认回执无效，暂不可用于生成');
}

interface ConfirmParts {
  accountScope: string;
  storage: PoseStorage;
  confirmDepth(record: PoseReferenceConfirmRecord): Promise<unknown>;
}

/** The one confirmation of that kind that may still be open. This version begins none, but keeps its picture. */
export function createPoseReferenceConfirmStore({ accountScope, storage, confirmDepth }: ConfirmParts) {
  refuseUnless(Boolean(accountScope.trim()), '未确认当前账号');
  const key = `pose:reference-confirm:${accountScope}`;
  const read = (): PoseReferenceConfirmRecord | null => {
    const record = readStoredJson(storage, key);
    return isRecord(record) ? record : null;
  };
  function rejectKnownNoCharge(error: unknown): boolean {
    // Only 422 settles the matter here. After a lost connection or a server error the outcome is
    // open, so the record must stay.
    const isRefused = statusOf(error) === 422;
    if (isRefused) storage.removeItem(key);
    return isRefused;
  }
  function complete<Receipt>(receipt: Receipt): Receipt {
    const record = read();
    refuseUnless(record !== null, '没有待确认的姿势参考图');
    // The check comes before the removal: a receipt that fails it throws, and the record is still
    // there to be confirmed again.
    checkDepthConfirmReceipt(receipt, record.referenceAssetId, record.depthAssetId);
    storage.removeItem(key);
    return receipt;
  }
  return {
    read,
    rejectKnownNoCharge,
    complete,
    begin(record: PoseReferenceConfirmRecord): void {
      refuseUnless(isRecord(record), '参考图确认请求无效');
      const known = read();
      // Beginning the same confirmation twice is allowed and rewrites the same record. One that
      // differs in any field is refused, or it would overwrite the open one.
      refuseUnless(!known || fields.every((field) => known[field] === record[field]), '该姿势正在处理');
      storage.setItem(key, JSON.stringify(record));
    },
    async recover(): Promise<unknown> {
      const record = read();
      if (!record) return null;
      try {
        // Errors of the receipt check pass through the catch below as well as those of the
        // request.
        return complete(await confirmDepth(record));
      } catch (error) {
        rejectKnownNoCharge(error);
        throw error;
      }
    },
  };
}
