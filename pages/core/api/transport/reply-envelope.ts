import { isRecord } from '../../base/read-first.ts';
import { ApiRequestError } from '../../base/request-errors.ts';
import { apiErrorMessage, errorPayloadMessage, reasonForSeller } from '../error-texts/cloud-failure.ts';

/** The service's reply frame: a code, the value in `data`, and other fields beside it. */
export interface ApiEnvelope {
  code?: unknown;
  data?: unknown;
  [field: string]: unknown;
}

/** What of a refusal says why: that may stand in `data`, in a frame that reports success. */
export function refusedPart(reply: unknown): unknown {
  const data = isRecord(reply) ? reply.data : undefined;
  const frame = isPraise(errorPayloadMessage(reply)) ? undefined : reply;
  return [frame, data].find(reasonForSeller) ?? frame;
}

const isPraise = (message: string) => /^(?:(?:操作|请求|登录)?成功|success|ok)。?$/i.test(message.trim());

/** A successful HTTP reply that says no. */
export const refusal = (reply: unknown): ApiRequestError =>
  new ApiRequestError(200, reply, apiErrorMessage(200, refusedPart(reply)));

/**
 * Ids, points, account names and addresses are kept with the tasks, where an endless one would leave no room for paid
 * requests.
 */
const longestKeptText = 200_000;

const isEndless = (name: string, value: unknown) =>
  typeof value === 'string' &&
  value.length > longestKeptText &&
  (/(?:id|points|user_?name)$/i.test(name) || /^\s*http/i.test(value));

/** What the service has sent as JSON. */
export function parseReply(text: string): unknown {
  if (text.length <= longestKeptText) return JSON.parse(text);
  return JSON.parse(text, (name, value) => (isEndless(name, value) ? '' : value));
}

export function parseJsonReply(text: string, status: number): unknown {
  try {
    return parseReply(text);
  } catch (cause) {
    const payload = { code: 'invalid_json' };
    const failed = status > 0 && !isSuccessStatus(status);
    const message = failed ? apiErrorMessage(status, payload) : '服务器响应格式异常，请稍后重试';
    throw new ApiRequestError(status, payload, message, { cause });
  }
}

export const isSuccessStatus = (status: number): boolean => status >= 200 && status < 300;

function isSuccessCode(code: unknown): boolean {
  if (code === undefined || code === 0 || code === '0') return true;
  const isNumeric = typeof code === 'number' || typeof code === 'string';
  return isNumeric && isSuccessStatus(Number(code));
}

/** The service refuses with a code and has taken the task all the same: that task must not be lost. */
function isAcceptedTask(reply: ApiEnvelope): boolean {
  const data = isRecord(reply.data) ? reply.data : {};
  const taskId = reply.task_id || reply.taskId || data.task_id || data.taskId;
  const status = String(reply.status || data.status || '').toLowerCase();
  const isAccepted = reply.allowed === true || status === 'submitted' || status === '1';
  return typeof taskId === 'string' && taskId.trim() !== '' && isAccepted;
}

/**
 * Whether a reply says no, though it came with the status of a success. Only for calls that start no task: a task that
 * failed in part says so, too, and brings pictures that are paid for.
 */
export function isRefusal(reply: unknown): boolean {
  if (!isRecord(reply)) return false;
  const { code, data, success } = reply;
  return success === false || (isRecord(data) && data.success === false) || !isSuccessCode(code || undefined);
}

/** The value of a successful reply; a refusal throws. */
export function unwrapApiEnvelope(reply: unknown): unknown {
  if (typeof reply !== 'object' || reply === null) return reply;
  const envelope = reply as ApiEnvelope;
  if (isSuccessCode(envelope.code)) return envelope.data ?? reply;
  if (!isAcceptedTask(envelope)) throw refusal(reply);
  return isRecord(envelope.data) ? { ...envelope, ...envelope.data } : reply;
}
