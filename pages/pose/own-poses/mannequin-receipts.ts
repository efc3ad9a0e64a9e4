/*
 * Checks the service's replies to the two steps from a picture to a pose. Each check reads an
 * unknown value as a record, compares it with the ids of the request it should answer and with the
 * points that step may cost, and throws unless everything fits. Once a check has returned, the
 * same value counts as a typed receipt; nothing is copied or converted.
 */
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isFilled, isMannequinCondition } from '../assets/pose-condition.ts';

/**
 * Both the type and the check at run time come from this list, so a new status is added here
 * alone.
 */
const preparationStatuses = ['queued', 'processing', 'ready', 'failed', 'unknown'] as const;
export type PreparationStatus = (typeof preparationStatuses)[number];

/** The service's first step, which is free: it makes a mannequin of a picture. */
export interface PreparationReceipt {
  preparationId: string;
  clientRequestId: string;
  referenceAssetId: string;
  status: PreparationStatus;
}

/** The second step, which may cost points: the mannequin becomes a pose. */
export interface ConfirmationReceipt {
  /**
   * The id of the confirmation request, not the one the preparation was sent with.
   */
  clientRequestId: string;
  preparationId: string;
  referenceAssetId: string;
  conditionReceiptId: string;
  /** The service knew the pose already. */
  cached: boolean;
  /**
   * Text with two decimals, compared as text: '0.5' isn't '0.50'.
   */
  chargedPoints: string;
}

const startsWith = (value: unknown, prefix: string) => typeof value === 'string' && value.startsWith(prefix);

/**
 * A mannequin asset is required only at "ready"; a receipt that is still processing passes without
 * one. Any charge other than the exact text '0.00' is refused.
 */
export function checkPreparationReceipt(
  receipt: unknown,
  requestId: string,
  referenceAssetId: string,
): asserts receipt is PreparationReceipt {
  const fields = recordOrEmpty(receipt);
  const { status, preparationId, conditionAssetId, chargedPoints } = fields;
  const isValid =
    isMannequinCondition(fields) &&
    preparationStatuses.some((known) => known === status) &&
    startsWith(preparationId, 'pmp_') &&
    fields.clientRequestId === requestId &&
    fields.referenceAssetId === referenceAssetId &&
    chargedPoints === '0.00' &&
    (status !== 'ready' || isFilled(conditionAssetId));
  refuseUnless(isValid, '人偶准备回执无效');
}

export function checkConfirmationReceipt(
  receipt: unknown,
  confirmationRequestId: string,
  preparationId: string,
  referenceAssetId: string,
): asserts receipt is ConfirmationReceipt {
  const fields = recordOrEmpty(receipt);
  const { conditionReceiptId, conditionAssetId, cached, chargedPoints } = fields;
  // A cached pose must cost '0.00', so cached with '0.50' is refused. One that isn't cached may
  // have any of the three amounts.
  const isValid =
    isMannequinCondition(fields) &&
    fields.status === 'ready' &&
    fields.clientRequestId === confirmationRequestId &&
    fields.preparationId === preparationId &&
    fields.referenceAssetId === referenceAssetId &&
    startsWith(conditionReceiptId, 'pm_') &&
    isFilled(conditionAssetId) &&
    typeof cached === 'boolean' &&
    ['0.00', '0.30', '0.50'].includes(String(chargedPoints)) &&
    (!cached || chargedPoints === '0.00');
  refuseUnless(isValid, '人偶确认回执无效');
}
