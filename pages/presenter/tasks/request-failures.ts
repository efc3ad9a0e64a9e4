import { isRecord } from '../../core/base/read-first.ts';
import { hasNeverLeft } from '../../core/base/request-errors.ts';

const refusalStatuses = [400, 401, 402, 403, 404, 422];

/** The service has not taken the request; it may be sent again. Every other failure leaves that open. */
export const isDefiniteRefusal = (error: unknown): boolean =>
  hasNeverLeft(error) || (isRecord(error) && refusalStatuses.includes(Number(error.status)));

const messageOf = (failure: unknown) => (failure instanceof Error ? failure.message : String(failure ?? ''));

export const isTimeoutFailure = (failure: unknown): boolean =>
  /响应超时|request-timeout|timeout|time-out|timed out|HTTP (?:408|502|504)|超时/i.test(messageOf(failure));

export const isTransientFailure = (failure: unknown): boolean =>
  isTimeoutFailure(failure) ||
  /操作失败|服务器连接失败|fetch failed|network|暂时不可用|稍后重试/i.test(messageOf(failure));
