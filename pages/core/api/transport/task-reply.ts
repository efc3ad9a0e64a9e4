import { type Fields, isRecord, readFirst } from '../../base/read-first.ts';
import { ApiRequestError } from '../../base/request-errors.ts';
import { messageKeys, statusCodeKeys, statusKeys } from '../../base/task-replies.ts';
import { isRunningStatusText } from '../../base/task-status.ts';
import { apiErrorMessage } from '../error-texts/cloud-failure.ts';
import { refusal, unwrapApiEnvelope } from './reply-envelope.ts';

const successWords = new Set(['2', 'success', 'succeeded', 'done', 'complete', 'completed', '已完成', '生成成功']);

const otherOuterStatuses = new Set([
  '2',
  '3',
  '4',
  '-1',
  'completed',
  'complete',
  'succeeded',
  'success',
  'done',
  'failed',
  'cancelled',
  'canceled',
  'expired',
  'timeout',
  'timed_out',
  'submission_unknown',
  'unknown',
]);

/** What the reply itself says about these stands above what its data says. */
const outerFields = [
  'task_id',
  'taskId',
  'client_request_id',
  'clientRequestId',
  'query_path',
  'business_mode',
  'workspace',
  'output_count',
  'allowed',
  'success',
  'charged',
  'terminal',
  'retryable',
  'retry_after_seconds',
  'manual_reconcile_required',
];

const idNames = [
  ['task_id', 'taskId'],
  ['client_request_id', 'clientRequestId'],
] as const;

const pointNames = [
  ['charged_points', 'chargedPoints'],
  ['actual_points', 'actualPoints'],
  ['estimated_points', 'estimatedPoints'],
] as const;

const statusText = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase();

/** Ids under both spellings, outside and inside, must be one and the same. */
function namesOneId(records: readonly Fields[], names: readonly string[]): boolean {
  const values = records.flatMap((record) => names.map((name) => record[name]));
  return new Set(values.filter((value) => typeof value === 'string' && value.trim() !== '')).size <= 1;
}

function pickFields(record: Fields, names: readonly string[]): Fields {
  return Object.fromEntries(names.filter((name) => Object.hasOwn(record, name)).map((name) => [name, record[name]]));
}

/**
 * A task reply of the older route in one piece. The service writes status, ids and points at the top level, in `data` or in
 * both; a reply that contradicts itself is refused, so that no page acts on half of it.
 */
export function normalizeTaskResponse(reply: unknown, mode: 'submit' | 'query' = 'submit'): unknown {
  const unwrapped = unwrapApiEnvelope(reply);
  if (!isRecord(reply) || !isRecord(unwrapped)) return unwrapped;

  const source = isRecord(reply.data) ? reply.data : unwrapped;
  const innerStatus = statusText(readFirst(source, statusKeys));
  const outerStatus = statusText(reply.status);
  const outerCounts =
    typeof reply.terminal === 'boolean' && (isRunningStatusText(outerStatus) || otherOuterStatuses.has(outerStatus));
  const status = innerStatus || (outerCounts ? outerStatus : '');
  const isOpen = reply.terminal === false || source.terminal === false;
  const isRunning = isRunningStatusText(status);
  const saysNo = reply.success === false || reply.allowed === false;

  const contradictsItself =
    (saysNo && (status === '' || successWords.has(status))) ||
    (isOpen && !isRunning && status !== 'unknown' && status !== 'submission_unknown') ||
    !idNames.every((names) => namesOneId([reply, source], names)) ||
    (typeof reply.terminal === 'boolean' && typeof source.terminal === 'boolean' && reply.terminal !== source.terminal);
  if (contradictsItself) throw refusal(reply);

  const task: Fields = { ...unwrapped, ...pickFields(reply, outerFields) };
  for (const names of pointNames) {
    const points = pickFields(reply, names);
    const amounts = Object.values(points);
    if (amounts.length === 0) continue;
    if (new Set(amounts).size > 1) throw refusal(reply);
    for (const name of names) delete task[name];
    Object.assign(task, points);
  }

  if (innerStatus === '' && outerCounts) task.status = reply.status;
  if (mode === 'query' && isOpen && !isRunning && explainsFailure(task)) throw refusal(reply);
  return task;
}

/** A task of unknown state whose reply says what went wrong. */
function explainsFailure(task: Fields): boolean {
  return [...messageKeys, ...statusCodeKeys].some((key) => {
    const value = task[key];
    return typeof value === 'number' || (typeof value === 'string' && value.trim() !== '');
  });
}

/** A successful reply that hides a failure of the service's own forwarding; the reply itself otherwise. */
export function assertNoUpstreamFailure<Reply>(reply: Reply): Reply {
  const fields: Fields = isRecord(reply) ? reply : {};
  const texts = ['reason', 'message', 'msg', 'error', 'detail', 'status'].map((key) => String(fields[key] ?? ''));
  const text = [typeof fields.raw === 'string' ? fields.raw : '', ...texts].join('\n');
  if (/转发请求失败|存在未绑定的参数|系统错误|错误的ID|upstream_failed|"code"\s*:\s*50[02](?!\d)/.test(text)) {
    throw new ApiRequestError(422, reply, apiErrorMessage(422, reply));
  }
  return reply;
}
