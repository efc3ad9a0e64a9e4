import { isRecord } from '../../base/read-first.ts';
import { isPointAmount } from '../decimal-points.ts';
import { allowedKeys, record } from '../record.ts';
import { refuseUnless } from '../refuse-unless.ts';
import { assetUrl } from '../web-address.ts';
import { isWholeNumber } from '../whole-number.ts';
import type { GenerationV2Model } from './models.ts';
import { assertGenerationV2Task } from './task-reply.ts';

/** What a receipt is checked against: a built request, or these three fields of a record in the history. */
export interface ReceiptRequest {
  model: GenerationV2Model;
  client_request_id?: string;
  output_count: number;
}

/** One picture or video of the request; outputs count from 0. */
interface ReceiptOutput {
  index: number;
  status: 'completed' | 'failed';
  result_url?: string;
  error_code?: string;
}

/** What this program keeps of a finished task. */
export interface GenerationV2TerminalReceipt {
  receipt_version: 1;
  success: true;
  model_id: GenerationV2Model;
  client_request_id: string;
  task_id: string;
  query_path: string;
  output_count: number;
  status: 'completed' | 'failed';
  terminal: true;
  /** As the service wrote it, a number or a text. */
  charged_points?: number | string;
  partial_success: boolean;
  data: { status: 2 | 3; result_urls: string[]; outputs?: ReceiptOutput[] };
}

const receiptKeys = [
  'receipt_version',
  'success',
  'model_id',
  'client_request_id',
  'task_id',
  'query_path',
  'output_count',
  'status',
  'terminal',
  'charged_points',
  'partial_success',
  'data',
];

/**
 * Makes the lasting record of a task that the service has declared finished. A field that the service fills with null
 * says nothing, like one that is missing: it must not keep a paid result from being stored.
 */
export function buildGenerationV2TerminalReceipt(
  reply: unknown,
  request: ReceiptRequest,
  expectedTaskId?: string,
): GenerationV2TerminalReceipt {
  const { client_request_id: requestId, output_count: count } = request;
  refuseUnless(requestId !== undefined && requestId !== '', '终态凭据缺少原请求身份');
  const task = assertGenerationV2Task(reply, expectedTaskId, request.model, requestId);
  const { status, data } = task;
  const chargedPoints = task.charged_points ?? undefined;
  const partial = task.partial_success ?? false;
  const sameCount = (task.output_count ?? count) === count;
  refuseUnless((status === 'completed' || status === 'failed') && sameCount, '终态凭据与原输出任务不一致');
  refuseUnless(chargedPoints === undefined || isPointAmount(chargedPoints), '终态凭据点数格式无效');
  refuseUnless(typeof partial === 'boolean', '终态凭据部分完成标记无效');
  refuseUnless(!partial || (status === 'completed' && count >= 2), '终态凭据部分完成标记与输出数不一致');

  const listedUrls = data.result_urls ?? [];
  refuseUnless(Array.isArray(listedUrls) && listedUrls.length <= count, '终态凭据结果数量无效');
  const urls = listedUrls.map(assetUrl);
  const outputs = readOutputs(data.outputs, count);
  const results = outputs ? indexedResults(outputs, urls) : urls;
  if (outputs) checkOutcome(outputs, status, partial);
  refuseUnless(results.length === 0 || count === 1 || outputs?.length === count, '终态凭据必须保留完整的原输出索引');
  refuseUnless(status === 'completed' || results.length === 0, '失败凭据不能保存结果');
  return {
    receipt_version: 1,
    success: true,
    model_id: request.model,
    client_request_id: requestId,
    task_id: task.task_id,
    query_path: task.query_path,
    output_count: count,
    status,
    terminal: true,
    ...(chargedPoints !== undefined && { charged_points: chargedPoints }),
    partial_success: partial,
    data: { status: status === 'completed' ? 2 : 3, result_urls: results, ...(outputs && { outputs }) },
  };
}

/** Reads a receipt from the records on this machine: everything that held for the service's reply must still hold. */
export function assertGenerationV2TerminalReceipt(
  stored: unknown,
  request: ReceiptRequest,
  expectedTaskId?: string,
): GenerationV2TerminalReceipt {
  const current = isRecord(stored) && stored.receipt_version === 1 && stored.output_count === request.output_count;
  refuseUnless(current, '本地终态凭据版本或输出身份无效');
  allowedKeys(stored, receiptKeys);
  refuseUnless(isRecord(stored.data), '本地终态凭据缺少结果');
  allowedKeys(stored.data, ['status', 'result_urls', 'outputs']);
  for (const output of Array.isArray(stored.data.outputs) ? stored.data.outputs : []) {
    refuseUnless(isRecord(output), '本地终态凭据索引无效');
    allowedKeys(output, ['index', 'status', 'result_url', 'error_code']);
  }
  return buildGenerationV2TerminalReceipt(stored, request, expectedTaskId);
}

/** Whether everything the task can still give is there, so that its request can be saved or closed. */
export function generationV2TerminalReceiptHasResults(receipt: GenerationV2TerminalReceipt): boolean {
  const { result_urls: results, outputs } = receipt.data;
  if (receipt.status === 'failed') return true;
  if (!outputs) return receipt.output_count === 1 && results.length === 1;
  const completed = outputs.filter((output) => output.status === 'completed');
  return (
    outputs.length === receipt.output_count &&
    completed.length > 0 &&
    completed.every((output) => output.result_url) &&
    results.length === completed.length
  );
}

function readOutputs(list: unknown, count: number): ReceiptOutput[] | undefined {
  if (list === undefined || list === null) return undefined;
  refuseUnless(Array.isArray(list) && list.length <= count, '终态凭据输出索引无效');
  const usedIndexes = new Set<number>();
  const outputs = list.map((entry: unknown) => readOutput(entry, count, usedIndexes));
  return outputs.sort((one, other) => one.index - other.index);
}

function readOutput(entry: unknown, count: number, usedIndexes: Set<number>): ReceiptOutput {
  const { index, status, ...details } = record(entry) ?? {};
  const known =
    isWholeNumber(index, 0, count - 1) && !usedIndexes.has(index) && (status === 'completed' || status === 'failed');
  refuseUnless(known, '终态凭据输出索引或状态无效');
  usedIndexes.add(index);
  const errorCode = details.error_code ?? undefined;
  refuseUnless(errorCode === undefined || isErrorMark(errorCode), '终态凭据错误标记无效');
  const url = details.result_url ?? '';
  refuseUnless(status === 'completed' || url === '', '失败输出不能作为可保存结果');
  return {
    index,
    status,
    ...(url !== '' && { result_url: assetUrl(url) }),
    ...(errorCode !== undefined && { error_code: errorCode }),
  };
}

function isErrorMark(value: unknown): value is string {
  return typeof value === 'string' && value.length <= 120 && !Array.from(value).some((character) => character < ' ');
}

/** The results in the order of the outputs; the service's own list of them must say the same. */
function indexedResults(outputs: readonly ReceiptOutput[], listedUrls: readonly string[]): string[] {
  const results = outputs.flatMap((output) => output.result_url ?? []);
  const agrees = results.length === listedUrls.length && results.every((url, place) => url === listedUrls[place]);
  refuseUnless(listedUrls.length === 0 || agrees, '终态凭据结果与原索引不一致');
  return results;
}

function checkOutcome(outputs: readonly ReceiptOutput[], status: 'completed' | 'failed', partial: boolean): void {
  const has = (outcome: ReceiptOutput['status']) => outputs.some((output) => output.status === outcome);
  refuseUnless(status === 'completed' || !has('completed'), '失败凭据不能包含成功输出');
  refuseUnless(status === 'failed' || partial || !has('failed'), '部分失败不能标记为全部完成');
}
