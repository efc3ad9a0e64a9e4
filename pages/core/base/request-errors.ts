import { isRecord } from './read-first.ts';

/** The error of every failed cloud call. Its message is the customer's sentence, ready to show. */
export class ApiRequestError extends Error {
  /**
   * The HTTP status. 0: no reply came (no connection, time limit, cancellation). 200: a successful reply carried a
   * refusal.
   */
  readonly status: number;
  /** The parsed reply; without a reply a record with one field `code`. */
  readonly payload: unknown;
  /** No connection came about: what was to be sent is still here. */
  readonly neverLeft: boolean;

  constructor(status: number, payload: unknown, message: string, options: RequestErrorOptions = {}) {
    super(message, options);
    this.name = 'ApiRequestError';
    this.status = status;
    this.payload = payload;
    this.neverLeft = options.neverLeft === true;
  }
}

interface RequestErrorOptions extends ErrorOptions {
  neverLeft?: boolean | undefined;
}

/** Whether it is certain that a paid request was not even sent. It counts as refused, and may be ordered again. */
export const hasNeverLeft = (error: unknown): boolean => error instanceof ApiRequestError && error.neverLeft;

const withoutReply: Record<string, { name: string; message: string }> = {
  request_timeout: { name: 'TimeoutError', message: '请求响应超时，请稍后重试' },
  request_aborted: { name: 'AbortError', message: '请求已取消' },
};

type TransportFailureCode = 'request_timeout' | 'request_aborted' | 'network_error';

/** The error of a call that got no reply. */
export function transportError(code: TransportFailureCode, options?: RequestErrorOptions): ApiRequestError {
  const { name, message } = withoutReply[code] ?? { name: 'ApiRequestError', message: '服务器连接失败，请稍后重试' };
  const error = new ApiRequestError(0, { code }, message, options);
  error.name = name;
  return error;
}

const recoveryCode = 'task_query_recovery_required';

/** The service has accepted the task: it may only be queried again, never submitted again. */
export class TaskQueryRecoveryError extends Error {
  readonly code = recoveryCode;
  /** Empty while the service's id isn't known yet. */
  readonly taskId: string;

  constructor(taskId: string, message = '任务查询暂时中断，系统会继续查询原任务，不会重新生成。') {
    super(message);
    this.name = 'TaskQueryRecoveryError';
    this.taskId = taskId;
  }
}

/** Recognised by its code, so that a stored or copied error counts too. */
export function isTaskQueryRecoveryError(value: unknown): value is { code: string; taskId?: string; message?: string } {
  return isRecord(value) && value.code === recoveryCode;
}

const transientStatuses = new Set([408, 425, 429, 500, 502, 503, 504]);

/** Whether the same question may succeed a little later. */
export function isTransientRequestError(error: unknown): boolean {
  if (!isRecord(error) || error.name === 'AbortError') return false;
  if (isRecord(error.payload) && error.payload.code === 'request_aborted') return false;
  if (transientStatuses.has(Number(error.status)) || error.status === 0 || error.name === 'TimeoutError') return true;
  return error.name === 'TypeError' && /fetch|network/i.test(String(error.message));
}

export function taskQueryInterruptedText(error: unknown): string {
  const unauthorised = isRecord(error) && (error.status === 401 || error.status === 403);
  return unauthorised
    ? '查询授权已失效。重新登录原账号后，系统会继续查询原任务。'
    : '任务查询暂时中断，系统会继续查询原任务，不会重新生成。';
}
