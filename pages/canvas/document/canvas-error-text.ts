import { generalFailure, publicStatusText } from '../../core/api/error-texts/customer-message.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { isRecord } from '../../core/base/read-first.ts';

/** A failure of the canvas as the seller reads it. Words of another language weren't written for him. */
export function canvasErrorText(failure: unknown, fallback = '操作暂未完成，请重试'): string {
  const detail = isRecord(failure) ? failure.detail : undefined;
  const texts = [detail, isRecord(detail) && detail.message, failure instanceof Error && failure.message];
  const text = texts.find((value) => typeof value === 'string' && /\p{Script=Han}/u.test(value));
  const shown = typeof text === 'string' ? publicStatusText(text) : messageForSeller(failure, fallback);
  return shown === generalFailure ? fallback : shown;
}

/** The service refused a change that was made against an older canvas. */
export function canvasRevisionConflict(failure: unknown): { expected: number; actual: number } | null {
  if (!isRecord(failure)) return null;
  const detail = (isRecord(failure.payload) && failure.payload.detail) || failure.detail;
  if (!isRecord(detail) || detail.code !== 'canvas.revision_conflict') return null;
  return { expected: Number(detail.expected_revision ?? -1), actual: Number(detail.actual_revision ?? -1) };
}
