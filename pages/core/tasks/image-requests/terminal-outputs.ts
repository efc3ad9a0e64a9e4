/*
 * Reads a completed reply into picture addresses and their places in the request. With a list of
 * outputs, each entry is checked by itself, then the list as a whole is checked for duplicates,
 * sorted by index and reduced to the completed entries. Without a list, only a request for a
 * single picture can be answered, because nothing says which place an address belongs to.
 */
import { type Fields, isRecord } from '../../base/read-first.ts';
import { resultUrlsFromResponse } from '../../base/result-addresses.ts';
import { record } from '../../contracts/record.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { isWholeNumber } from '../../contracts/whole-number.ts';
import type { PendingImageRequest } from './pending-request.ts';

interface TerminalOutput {
  index: number;
  status: string;
  result_url?: string;
  error_code?: string;
}

export interface TerminalOutputs {
  /** The addresses of the finished images, in the order of the request. */
  images: string[];
  /** The place of each in the request, from 0. */
  indexes: number[];
  outputs?: TerminalOutput[];
}

/** The results of a completed reply. A reply that leaves open which images they are is asked for again. */
export function terminalOutputsOfReply(task: PendingImageRequest, reply: Fields): TerminalOutputs {
  const count = Number(task.regenerateRequest.payload.output_count ?? 1);
  const listed = record(reply.data)?.outputs;
  if (!Array.isArray(listed)) {
    refuseUnless(count <= 1, '服务端结果缺少原始图片索引，系统会继续查询');
    return { images: resultUrlsFromResponse(reply), indexes: [0] };
  }
  const outputs = listed.map((entry: unknown) => readOutput(entry, count));
  // The Set drops repeated places, so two entries for index 2 make it smaller than the list, and
  // the reply is refused.
  const indexes = new Set(outputs.map(({ index }) => index));
  refuseUnless(indexes.size === outputs.length, '服务端图片结果索引无效');
  outputs.sort((one, other) => one.index - other.index);
  const completed = outputs.filter(({ status }) => status === 'completed');
  // With 3 of 4 completed, the reply passes only if it calls itself a partial success. The fourth
  // then stays in outputs but adds nothing to images or indexes.
  const isWhole = reply.partial_success === true || completed.length === count;
  refuseUnless(isWhole, '服务端结果数量不完整，系统将继续查询原任务');
  return {
    images: completed.flatMap(({ result_url: url }) => url ?? []),
    indexes: completed.map(({ index }) => index),
    outputs,
  };
}

const outputStatuses: readonly unknown[] = ['completed', 'failed', 'pending', 'processing', 'submitted'];

function readOutput(entry: unknown, count: number): TerminalOutput {
  refuseUnless(isRecord(entry), '服务端图片结果格式无效');
  const { index, status, result_url: url, error_code: errorCode } = entry;
  // For a count of 3 the index may be 0, 1 or 2.
  const isKnown = isWholeNumber(index, 0, count - 1) && outputStatuses.includes(status);
  refuseUnless(isKnown, '服务端图片结果索引无效');
  const hasResult = typeof url === 'string' && url.trim() !== '';
  refuseUnless(status !== 'completed' || hasResult, '已完成图片缺少可保存结果');
  return {
    index,
    status: String(status),
    ...(typeof url === 'string' && { result_url: url }),
    ...(typeof errorCode === 'string' && { error_code: errorCode }),
  };
}
