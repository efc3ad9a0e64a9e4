import { isRecord } from '../../base/read-first.ts';
import { isFailureStatusText } from '../../base/task-status.ts';

/** The balance is another one than shows: whoever shows it reads it again. */
export const quotaChangedEventName = 'plrn-account-quota-changed';

export function notifyQuotaChanged(): void {
  if (typeof window !== 'undefined') window.dispatchEvent(new Event(quotaChangedEventName));
}

function reportsCharge(record: Record<string, unknown>): boolean {
  const points = record.charged_points ?? record.chargedPoints;
  const amount = typeof points === 'number' || typeof points === 'string' ? Number(points) : 0;
  return Number.isFinite(amount) && amount > 0;
}

const isGoing = (record: Record<string, unknown>) => !isFailureStatusText(String(record.status ?? ''));

export function isChargedPostReply(method = 'GET', reply?: unknown): boolean {
  if (method.toUpperCase() !== 'POST' || !isRecord(reply) || !isGoing(reply)) return false;
  return reportsCharge(reply) || (isRecord(reply.data) && isGoing(reply.data) && reportsCharge(reply.data));
}

/** After a charge, and after a refusal for too few points: others of the account have spent some. */
export function notifyQuotaChangedBy(method: string, reply: unknown, status: number): void {
  const codes = [status, isRecord(reply) && reply.code];
  const isRefused = method.toUpperCase() === 'POST' && codes.some((code) => Number(code) === 402);
  if (isRefused || isChargedPostReply(method, reply)) notifyQuotaChanged();
}
