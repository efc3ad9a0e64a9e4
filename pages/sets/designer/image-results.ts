import { friendlyErrorText } from '../../core/api/error-texts/customer-message.ts';
import { isHttpUrl } from '../../core/base/http-url.ts';
import { type Fields, inBothSpellings, isRecord, readFirstText } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { resultUrlsFromResponse } from '../../core/base/result-addresses.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import {
  endsTask,
  isFailureStatus,
  itemStatusKeys,
  replyErrorText,
  replyItems,
  replyStatus,
  statusWord,
} from './service-replies.ts';

/** One numbered image of a set. */
export interface SetSlotState {
  status: 'queued' | 'running' | 'succeeded' | 'failed';
  /** What is shown: the saved file where there is one. Also of an earlier image that could not be made anew. */
  url?: string;
  /** Where the service keeps it, to save it again. */
  source?: string;
  taskId?: string;
  error?: string;
  /** It runs, and the connection to it is being found again. */
  isLost?: true;
}

/** By the number of the image, from 1. */
export type SetSlots = Readonly<Record<number, SetSlotState>>;

type Numbered = readonly { index: number }[];

/** What a reply says about each image of a task that makes the whole set. */
export function setImageResults(reply: unknown, items: Numbered, taskId = ''): SetSlots {
  const slotOf = isOnNewerRoad(recordOrEmpty(reply).model_id) ? newerSlots(reply) : olderSlots(reply);
  const slots = items.map(({ index }, place) => [index, { ...slotOf(index, place), ...(taskId && { taskId }) }]);
  return Object.fromEntries(slots);
}

type ReadSlot = (index: number, place: number) => SetSlotState;

function newerSlots(reply: unknown): ReadSlot {
  const { status, terminal, data } = recordOrEmpty(reply);
  const { outputs } = recordOrEmpty(data);
  const list = Array.isArray(outputs) ? outputs.filter(isRecord) : [];
  return (index) => {
    const own = list.filter((output) => output.index === index - 1);
    const output: Fields = (own.length === 1 && own[0]) || {};
    const url = isHttpUrl(output.result_url) ? output.result_url : '';
    const isDone = output.status === 'completed' && url !== '';
    if (output.status === 'failed' || status === 'failed' || (terminal === true && !isDone)) {
      return { status: 'failed', error: `第 ${index} 张：服务端未生成有效结果` };
    }
    if (isDone) return { status: 'succeeded', url, source: url };
    return { status: output.status === 'pending' ? 'queued' : 'running' };
  };
}

const addressKeys = inBothSpellings('image_url', 'download_url', 'result_url', 'output_url', 'url');

function olderSlots(reply: unknown): ReadSlot {
  const items = replyItems(reply).map(recordOrEmpty);
  const addresses = resultUrlsFromResponse(reply);
  const overall = replyStatus(reply);
  const isNumbered = items.some(({ index }) => Number.isSafeInteger(index));
  return (index, place) => {
    const item = recordOrEmpty(isNumbered ? items.find((one) => one.index === index) : items[place]);
    const status = readFirstText(item, itemStatusKeys);
    const url = addressKeys.map((key) => item[key]).find(isHttpUrl) ?? (isNumbered ? undefined : addresses[place]);
    const hasFailed = item.success === false || isFailureStatus(status) || isFailureStatus(overall);
    if (url && !hasFailed) return { status: 'succeeded', url, source: url };
    if (hasFailed || endsTask(reply)) {
      const fallback = isFailureStatus(overall) ? replyErrorText(reply, '生成失败') : '服务端未返回该图片结果';
      return { status: 'failed', error: `第 ${index} 张：${friendlyErrorText(replyErrorText(item, fallback))}` };
    }
    return { status: /queue|pending|排队/.test(statusWord(status || overall)) ? 'queued' : 'running' };
  };
}

/** The lines about failures. Answers about whole sets name the image already. */
export function errorLines(slots: SetSlots): string[] {
  return Object.entries(slots).flatMap(([index, { error = '' }]) => {
    const name = `第 ${index} 张：`;
    return error ? [error.startsWith(name) ? error : name + error] : [];
  });
}

/** The images that there are, with their numbers. */
export function resultsOf(slots: SetSlots): { index: number; url: string; source: string }[] {
  return Object.entries(slots).flatMap(([index, { url, source = url }]) =>
    url && source ? [{ index: Number(index), url, source }] : [],
  );
}
