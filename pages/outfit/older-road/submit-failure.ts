import { isLegacyTaskId, legacyTaskPath } from '../../core/api/client/legacy-names.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { recordOrEmpty, scalarText } from '../../core/base/reply-readers.ts';
import { hasNeverLeft } from '../../core/base/request-errors.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { errorStatusOf } from '../../core/tasks/image-requests/request-messages.ts';

interface OutfitSubmitFailure {
  /** The service may have taken the request: it is looked up, and never sent again. */
  uncertain: boolean;
  message: string;
}

/** The reply itself and what it wraps. */
function partsOf(error: unknown): [reply: Fields, data: Fields] {
  const reply = recordOrEmpty(isRecord(error) ? error.payload : undefined);
  return [reply, recordOrEmpty(reply.data)];
}

const firstOf = (parts: readonly Fields[], names: readonly string[]) =>
  parts.map((part) => names.map((name) => scalarText(part[name])).find(Boolean)).find(Boolean) ?? '';

/** Whether a failed submission may have cost points. `sent`: its body was handed over. */
export function classifyOutfitSubmitFailure(error: unknown, sent: boolean): OutfitSubmitFailure {
  if (!sent) return { uncertain: false, message: '提交前检查失败，请检查素材或参数' };
  if (hasNeverLeft(error)) return { uncertain: false, message: messageForSeller(error) };
  const status = errorStatusOf(error);
  const parts = partsOf(error);
  const code = firstOf(parts, ['error_code', 'code']).toLowerCase();
  const isReadable = code !== 'invalid_json' && firstOf(parts, ['task_id', 'taskId']) === '';
  const isSignedOut = status === 401 || status === 403;
  const [{ allowed, charged }] = parts;
  const isAnswer = status === 200 || (status >= 400 && status < 500 && ![408, 425, 429].includes(status));
  if (isReadable && (isSignedOut || (allowed === false && charged === false && isAnswer))) {
    if (isSignedOut) return { uncertain: false, message: '登录已失效或无权限，请重新登录' };
    const isStale = status === 409;
    return {
      uncertain: false,
      message: isStale ? '报价或参数已变化，请重新检查后提交' : '提交被拒绝，请检查模型、素材或余额',
    };
  }
  return { uncertain: true, message: uncertainText(status, code) };
}

function uncertainText(status: number, code: string): string {
  if (code === 'request_timeout') return '提交超时，系统正在查询原任务';
  if (status >= 500 || code === 'invalid_json') return '服务器响应异常，系统正在查询原任务';
  return status === 0 ? '网络中断，系统正在查询原任务' : '提交回执异常，系统正在查询原任务';
}

const receiptFields = [
  ...['task_id', 'taskId', 'client_request_id', 'clientRequestId', 'model', 'model_id'],
  ...['status', 'query_path', 'charged_points'],
];

/** What a failed reply said about the request, for the support; nothing when it said nothing. */
export function outfitReceiptSnapshot(error: unknown): string | undefined {
  const [reply, data] = partsOf(error);
  const pick = (part: Fields, prefix: string) =>
    receiptFields.flatMap((name) =>
      typeof part[name] === 'string' || typeof part[name] === 'number' ? [[prefix + name, part[name]]] : [],
    );
  const entries = [...pick(reply, ''), ...pick(data, 'data.')];
  return entries.length > 0 ? JSON.stringify(Object.fromEntries(entries)) : undefined;
}

/** The task of a request that the service has taken although the call failed; '' unless the reply proves it. */
export function acceptedTaskIdFromFailure(
  error: unknown,
  { id, selectedClientModel }: Pick<StoredGenerationTask, 'id' | 'selectedClientModel'>,
): string {
  const parts = partsOf(error);
  const textsOf = (...names: string[]) =>
    parts.flatMap((part) => names.map((name) => part[name])).filter((text) => typeof text === 'string' && text.trim());
  const taskIds = new Set(textsOf('task_id', 'taskId'));
  const requestIds = textsOf('client_request_id', 'clientRequestId');
  const [taskId] = taskIds;
  const isOwn = taskIds.size === 1 && requestIds.length > 0 && requestIds.every((requestId) => requestId === id);
  const isAgreed = isLegacyTaskId(taskId) && parts.every((part) => isOlderReceipt(part, taskId, selectedClientModel));
  return isOwn && isAgreed ? taskId : '';
}

/** Whether what a reply says about a task agrees with the model, and with the route that asks for it. */
export function isOlderReceipt(part: Fields, taskId: string, model: string | undefined): boolean {
  return (
    [part.model_id, part.model].every((named) => (named ?? model) === model) &&
    (part.query_path ?? legacyTaskPath(taskId)) === legacyTaskPath(taskId)
  );
}
