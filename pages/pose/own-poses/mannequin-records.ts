/*
 * Leads a picture's record from preparing through prepared to confirming, and drops it once a
 * valid confirmation receipt has come. The confirmation id is stored before the caller gets the
 * request to send, so after a restart the payment can be looked up instead of repeated. Records
 * aren't kept in memory: each method reads them from storage, and those that wait for the service
 * read again afterwards, because another call may have moved the picture on.
 */
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { hasNeverLeft } from '../../core/base/request-errors.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isFilled } from '../assets/pose-condition.ts';
import type { PoseStorage } from '../requests/pending-storage.ts';
import { isPreparationNotReady, refusalReason, statusOf } from '../requests/refusals.ts';
import {
  type ConfirmationReceipt,
  checkConfirmationReceipt,
  checkPreparationReceipt,
  type PreparationReceipt,
} from './mannequin-receipts.ts';
import { createMannequinStorage, isLowerUuid, type PoseMannequinRecord } from './mannequin-storage.ts';

export interface ConfirmationRequest {
  clientRequestId: string;
  preparationId: string;
}

/**
 * At most one of the two is filled. Both null means that the service knows nothing of the request
 * that was looked up.
 */
interface RecoveredMannequin {
  preparation: PreparationReceipt | null;
  receipt: ConfirmationReceipt | null;
}

interface MannequinParts {
  accountScope: string;
  storage: PoseStorage;
  /** Null: the service has none. */
  findPreparation(requestId: string): Promise<unknown>;
  findConfirmation(requestId: string): Promise<unknown>;
  now?(): number;
}

/** So long a pose is confirmed without asking the seller. */
const automaticMs = 15 * 60_000;

/** The account's pictures that aren't poses yet. Both steps survive a restart, and the paid one leaves once. */
export function createPoseMannequinController(parts: MannequinParts) {
  const { accountScope, storage, findPreparation, findConfirmation, now = Date.now } = parts;
  // The scope is part of the storage key, so a blank one would put the records of different
  // accounts together.
  refuseUnless(Boolean(accountScope.trim()), '未确认当前账号');
  const { readAll, find, write, drop } = createMannequinStorage(storage, accountScope);

  /** Null: no such picture. */
  function timeRemaining(id: string): number | null {
    // A missing record or an unusable start time becomes NaN and so gives null. Otherwise the rest
    // of the fifteen minutes is returned, and 0 after them: 14 minutes after the start, 60,000 ms
    // are left.
    const { startedAt = Number.NaN } = find(id) ?? {};
    return Number.isFinite(startedAt) && startedAt >= 0 ? Math.max(0, startedAt + automaticMs - now()) : null;
  }

  // Takes the old confirmation id away, since `beginConfirmation` refuses a record that still has
  // one. `changes` comes last and wins over the stored fields.
  function backToPrepared(record: PoseMannequinRecord, changes: Partial<PoseMannequinRecord>): void {
    const { confirmationRequestId: _, wasRefused: __, ...rest } = record;
    write({ ...rest, phase: 'prepared', ...changes });
  }

  // Needs a preparation id and a record without a confirmation id, so a second call for the same
  // picture throws.
  function beginConfirmation(id: string, confirmationRequestId: string): ConfirmationRequest {
    const record = find(id);
    const { preparationId } = record ?? {};
    const isFree = record !== undefined && !record.confirmationRequestId && isLowerUuid(confirmationRequestId);
    refuseUnless(isFree && preparationId !== undefined, '姿势正在处理');
    // Must come before the return. `write` throws when the text can't be read back, and then the
    // caller has no request to send.
    write({ ...record, phase: 'confirming', confirmationRequestId });
    return { clientRequestId: confirmationRequestId, preparationId };
  }

  function acceptPreparation(receipt: unknown): PreparationReceipt {
    const record = find(String(recordOrEmpty(receipt).clientRequestId));
    refuseUnless(record !== undefined, '没有待确认的人偶准备请求');
    checkPreparationReceipt(receipt, record.clientRequestId, record.referenceAssetId);
    const { preparationId, status: preparationStatus } = receipt;
    // A late preparation reply must not pull a picture back out of its confirmation. The receipt
    // is still returned, but the record stays as it is.
    if (record.phase !== 'confirming') {
      // Stored records aren't checked for this field. Without it, one that is still preparing may
      // be confirmed automatically and one already prepared may not.
      const autoConfirm = record.autoConfirm ?? record.phase === 'preparing';
      write({ ...record, phase: 'prepared', preparationId, preparationStatus, autoConfirm });
    }
    return receipt;
  }

  async function recoverConfirmation(record: PoseMannequinRecord): Promise<RecoveredMannequin> {
    const { clientRequestId: id, confirmationRequestId = '', preparationId = '', referenceAssetId } = record;
    const receipt = await findConfirmation(confirmationRequestId);
    // Read again, because the record may have been dropped or given another confirmation while the
    // service was asked. Only the same confirmation may be changed or dropped below.
    const latest = find(id);
    const isSame = latest?.confirmationRequestId === confirmationRequestId;
    if (!receipt) {
      // Refused and unknown: it never began.
      if (isSame && latest.wasRefused) backToPrepared(latest, { autoConfirm: false });
      return { preparation: null, receipt: null };
    }
    // A receipt that doesn't fit throws before the drop, so the record stays and can be looked up
    // again.
    checkConfirmationReceipt(receipt, confirmationRequestId, preparationId, referenceAssetId);
    if (isSame) drop(id);
    return { preparation: null, receipt };
  }

  /** Asks the service how far the picture is. Null: it isn't on its way any more. */
  async function recover(id: string): Promise<RecoveredMannequin | null> {
    const isConfirming = ({ phase, confirmationRequestId, preparationId }: PoseMannequinRecord) =>
      phase === 'confirming' && Boolean(confirmationRequestId && preparationId);
    const record = find(id);
    if (!record) return null;
    if (isConfirming(record)) return recoverConfirmation(record);
    const preparation = await findPreparation(id);
    const latest = find(id);
    if (!latest) return null;
    // The confirmation may have begun during the wait. It then decides, and the preparation reply
    // is put aside.
    if (isConfirming(latest)) return recoverConfirmation(latest);
    return { preparation: preparation ? acceptPreparation(preparation) : null, receipt: null };
  }

  // A picture being confirmed is kept, because its paid request may be out.
  function discardFailed(id: string): void {
    if (find(id)?.phase !== 'confirming') drop(id);
  }

  return {
    readAll,
    find,
    timeRemaining,
    // Null isn't 0, so a picture without a record doesn't count as timed out.
    isTimedOut: (id: string) => timeRemaining(id) === 0,

    /** True: the confirmation was refused without a charge, so it may be asked for again. */
    rejectKnownNoCharge(id: string, error: unknown): boolean {
      const record = find(id);
      if (record?.phase !== 'confirming' || !record.preparationId) return false;
      // Status 402 or a request that never left: nothing was charged, but from now on the seller
      // has to confirm.
      if (statusOf(error) === 402 || hasNeverLeft(error)) backToPrepared(record, { autoConfirm: false });
      else if (isPreparationNotReady(error)) backToPrepared(record, { preparationStatus: 'unknown' });
      else {
        // Other refusals leave the payment open. The mark lets `recoverConfirmation` go back to
        // prepared once the service has no receipt either.
        if (refusalReason(error)) write({ ...record, wasRefused: true });
        return false;
      }
      return true;
    },

    discardFailed,

    /** Gives an earlier preparation of the picture up when the service has none: it was lost, and is free. */
    async discardLost(referenceAssetId: string): Promise<void> {
      const known = readAll().find((record) => record.referenceAssetId === referenceAssetId);
      if (!known || known.phase === 'confirming') return;
      // If this lookup throws, nothing is discarded.
      const found = await recover(known.clientRequestId);
      const isUnderWay = found?.receipt || (found?.preparation && found.preparation.status !== 'failed');
      if (!isUnderWay) discardFailed(known.clientRequestId);
    },

    beginPreparation({
      clientRequestId,
      referenceAssetId,
    }: {
      clientRequestId: string;
      referenceAssetId: string;
    }): void {
      refuseUnless(isLowerUuid(clientRequestId) && isFilled(referenceAssetId), '人偶准备请求无效');
      // Both ids must be new: one picture can't have two preparations, nor one request two
      // pictures.
      const isKnown = readAll().some(
        (record) => record.clientRequestId === clientRequestId || record.referenceAssetId === referenceAssetId,
      );
      refuseUnless(!isKnown, '该姿势正在处理');
      write({ clientRequestId, referenceAssetId, phase: 'preparing', startedAt: now(), autoConfirm: true });
    },

    acceptPreparation,
    beginConfirmation,

    /** Null: the seller has to confirm. */
    beginAutomaticConfirmation(id: string, confirmationRequestId: string): ConfirmationRequest | null {
      const { phase, preparationStatus, autoConfirm } = find(id) ?? {};
      // Null counts as open here, so a record without a usable start time isn't held back by the
      // clock.
      const isOpen = (timeRemaining(id) ?? 1) > 0;
      const mayConfirm = phase === 'prepared' && preparationStatus === 'ready' && autoConfirm === true && isOpen;
      return mayConfirm ? beginConfirmation(id, confirmationRequestId) : null;
    },

    complete(receipt: unknown): ConfirmationReceipt {
      const { clientRequestId } = recordOrEmpty(receipt);
      const record = readAll().find(({ confirmationRequestId }) => confirmationRequestId === clientRequestId);
      // Records that aren't being confirmed have no confirmation id, so a receipt without an id
      // would match one of them. The `isFilled` check refuses that.
      refuseUnless(record?.preparationId !== undefined && isFilled(clientRequestId), '没有待确认的人偶回执');
      checkConfirmationReceipt(receipt, clientRequestId, record.preparationId, record.referenceAssetId);
      drop(record.clientRequestId);
      return receipt;
    },

    recover,
  };
}

export type PoseMannequinController = ReturnType<typeof createPoseMannequinController>;
