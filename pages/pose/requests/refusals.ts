import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { hasNeverLeft, isRefused } from '../../core/base/request-errors.ts';

export const statusOf = (error: unknown): number => (isRecord(error) ? Number(error.status) : Number.NaN);

/** 409 with this code; some refusals carry it as `error`. */
function isConflict(error: unknown, word: string, names: readonly string[] = ['code']): boolean {
  const payload = isRecord(error) ? recordOrEmpty(error.payload) : {};
  return statusOf(error) === 409 && names.some((name) => payload[name] === word);
}

/** The price has changed since the quote. */
export const isQuoteChangedError = (error: unknown) => isConflict(error, 'QUOTE_CHANGED', ['code', 'error']);
/** The service has looked at the request and never began it. */
export const isPrecheckRejectedError = (error: unknown) => isConflict(error, 'POSE_PRECHECK_REJECTED');
export const isPreparationNotReady = (error: unknown) => isConflict(error, 'PREPARATION_NOT_READY');

/**
 * Why the service refused a paid request; '' when it may have taken it all the same. A refusal alone proves nothing: only
 * when the service doesn't know the request either, it was never accepted.
 */
export const refusalReason = (error: unknown): string => (isRefused(error, 'pose') ? messageForSeller(error) : '');

/** With these answers nobody needs to ask whether the service knows the request. */
export const isRefusedForGood = (error: unknown): boolean =>
  isRefused(error, 'pose') && (statusOf(error) === 422 || hasNeverLeft(error));

const code = 'pose_never_accepted';

export const neverAccepted = (reason: string, cause?: unknown) => new Refusal(reason, { code, cause });

/** The request was not charged, and its record is gone: the same may be ordered again. */
export const wasNeverAccepted = (error: unknown): boolean => error instanceof Refusal && error.code === code;
