import { type Fields, isRecord, readFirstText } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { mergedReply, recordsIn } from '../reply-fields.ts';
import { hasEnded, isVideoTask, requestIdOf, type TaskRecord, taskIdOf } from './task-record.ts';

type TaskList = readonly TaskRecord[];

const isEmpty = (value: unknown) => String(value ?? '').trim() === '';

function mergeFields(older: Fields, newer: Fields): Fields {
  const kept = Object.entries(older).filter(([key, value]) => !isEmpty(value) && isEmpty(newer[key]));
  return { ...older, ...newer, ...Object.fromEntries(kept) };
}

/** The newer record over the older one; what the newer one leaves empty stays known. */
export function mergeTaskRecord(older: TaskRecord, newer: TaskRecord): TaskRecord {
  const merged = mergeFields(older, newer);
  for (const part of ['data', 'result']) {
    if (isRecord(older[part]) || isRecord(newer[part])) {
      merged[part] = mergeFields(recordOrEmpty(older[part]), recordOrEmpty(newer[part]));
    }
  }
  return merged;
}

/** An audio that is known is merged where it stands; a new one comes to the front. */
export function upsertAudioRecord(list: TaskList, record: TaskRecord): TaskList {
  const id = taskIdOf(record);
  if (!id) return list;
  if (!list.some((known) => taskIdOf(known) === id)) return [record, ...list];
  return list.map((known) => (taskIdOf(known) === id ? mergeTaskRecord(known, record) : known));
}

/** A video that is known is replaced, and comes to the front. */
export function putVideoRecord(list: TaskList, record: TaskRecord): TaskList {
  const id = taskIdOf(record);
  const others = list.filter((known) => isVideoTask(known) && taskIdOf(known) !== id);
  return isVideoTask(record) ? [record, ...others] : others;
}

/** The history may name a task before the reply to its order does. */
export const mergeHistoryIntoVideos = (list: TaskList, history: TaskList): TaskList =>
  history
    .filter(isVideoTask)
    .reduce((videos, record) => putVideoRecord(dropPlaceholder(videos, requestIdOf(record)), record), list);

/** The service's lists may lag behind its tasks: what is known to have ended stays so. */
export function withKnownEnds(records: TaskList, known: TaskList): TaskRecord[] {
  const ended = new Map(
    known.filter((record) => taskIdOf(record) && hasEnded(record)).map((end) => [taskIdOf(end), end]),
  );
  return records.map((record) =>
    hasEnded(record) ? record : mergeTaskRecord(record, ended.get(taskIdOf(record)) ?? {}),
  );
}

const isPlaceholder = (record: TaskRecord, requestId: string) => !taskIdOf(record) && requestIdOf(record) === requestId;

export const dropPlaceholder = (list: TaskList, requestId: string): TaskList =>
  list.filter((record) => !isPlaceholder(record, requestId));

/** What shows of requests that the service has refused. */
export function markSubmitFailed(list: TaskList, requestIds: readonly string[], text: string): TaskList {
  const failure = {
    status: 'failed',
    progress: 100,
    current_step: '提交失败',
    error_message: text,
    failure_reason: text,
  };
  return list.map((record) =>
    requestIds.some((id) => isPlaceholder(record, id)) ? { ...record, ...failure } : record,
  );
}

export const unfinishedTaskIds = (list: TaskList): string[] =>
  list
    .filter((record) => !hasEnded(record))
    .map(taskIdOf)
    .filter(Boolean);

/** The tasks of a list reply. */
export function listRecords(reply: unknown): TaskRecord[] {
  const { items, history, records, data } = mergedReply(reply);
  const lists = [items, history, records, recordOrEmpty(data).items].map(recordsIn);
  return lists.find((list) => list.length > 0) ?? [];
}

const listKeys = ['items', 'history', 'records', 'tasks', 'data'];

/** The reply without the tasks that the seller has removed from this computer, wherever they lie in it. */
export function withoutHiddenTasks<Reply>(reply: Reply, hiddenIds: readonly string[]): Reply {
  const prune = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.filter((item) => !isHidden(item)).map(prune);
    if (!isRecord(value)) return value;
    const lists = listKeys.filter((key) => key in value).map((key) => [key, prune(value[key])]);
    return { ...value, ...Object.fromEntries(lists) };
  };
  const isHidden = (item: unknown) => hiddenIds.includes(readFirstText(item, ['task_id', 'taskId', 'id']));
  return prune(reply) as Reply;
}

/**
 * The task that a request has become. A list that gives the request two tasks decides nothing: one of them belongs to
 * another request.
 */
export function findTaskByClientRequestId(records: TaskList, requestId: string): TaskRecord | undefined {
  const keys = ['client_request_id', 'clientRequestId', 'request_id', 'requestId'];
  const matches = records.filter((record) => taskIdOf(record) && keys.some((key) => record[key] === requestId));
  const [first] = matches;
  return first && matches.every((match) => taskIdOf(match) === taskIdOf(first)) ? first : undefined;
}
