import { isRecord } from './read-first.ts';
import { firstRecordText, standardDataRecord } from './reply-readers.ts';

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

/**
 * A reply that was lost on its way says nothing about its request: the service may have taken and charged it. Also when the
 * service broke off at its work, and when a refusal names the task that it refuses. What has never left is refused.
 */
export function isLostReply(error: unknown): boolean {
  if (!isRecord(error) || hasNeverLeft(error)) return false;
  const { status, payload } = error;
  const isUnreadable = status === 200 && isRecord(payload) && payload.code === 'invalid_json';
  const namesTask = [standardDataRecord(payload), payload].some((part) => firstRecordText(part, ['task_id', 'taskId']));
  return isUnreadable || status === 0 || status === 408 || Number(status) >= 500 || namesTask;
}

const everyRefusal = Array.from({ length: 100 }, (_, place) => 400 + place);

/** By the road on which a paid request leaves: the answers that prove that it wasn't taken. 200: a successful reply says no. */
const refusedAt = {
  olderImage: [200, ...everyRefusal],
  canvasRun: [200, ...everyRefusal],
  /** Proven only once a look-up says the same. */
  pose: everyRefusal.filter((status) => status !== 409),
  ownPose: [400, 401, 402, 403, 404, 413, 422],
  agentMessage: [400, 401, 402, 403, 404, 413, 422, 429],
  videoTool: [200, 400, 401, 402, 403, 404, 413, 415, 422, 429],
  presenter: [200, 400, 401, 402, 403, 404, 422],
} satisfies Record<string, readonly number[]>;

/**
 * Whether the service has refused a paid request, so that the same may be ordered again. After any answer that its road
 * doesn't name it may have been taken, and is looked up.
 */
export function isRefused(error: unknown, road: keyof typeof refusedAt): boolean {
  const answers: readonly unknown[] = refusedAt[road];
  return hasNeverLeft(error) || (isRecord(error) && answers.includes(error.status) && !isLostReply(error));
}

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
