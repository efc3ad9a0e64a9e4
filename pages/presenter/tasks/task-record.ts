/*
 * Reads plain facts out of a task record whose fields come in several spellings and at several
 * depths. Other code asks these functions for an address, a state or a text and needn't know where
 * the reply keeps it. Kind and outcome are worked out anew at each call from ids, types, status
 * words and file addresses, so nothing is stored beside the record. What the reply lacks comes
 * back as an empty or stated fallback, or as undefined for the progress.
 */
import { type Fields, inBothSpellings, isRecord, readFirstText } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { formatExactPoints, hasPointValue } from '../../core/tasks/points.ts';
import { mergedReply, replyField, replyNumber } from '../reply-fields.ts';

export type PresenterTaskKind = 'tts' | 'video';

/** A task as a reply of the service gives it. The page keeps it unchanged and reads it with the functions below. */
export type TaskRecord = Fields;

export const taskIdOf = (record: TaskRecord): string => replyField(record, ['task_id', 'taskId', 'id']);

/**
 * The id that the page gave comes before the plain `request_id`, so it is read first where a reply
 * has both.
 */
const requestIdKeys = ['client_request_id', 'clientRequestId', 'request_id', 'requestId'];
export const requestIdOf = (record: TaskRecord): string => replyField(record, requestIdKeys);

/**
 * An address inside the result wins over one beside it, whichever key it has. Only when the result
 * has none of the keys is the merged reply searched with the same keys.
 */
function mediaAddress(record: TaskRecord, keys: readonly string[]): string {
  const merged = mergedReply(record);
  const result = isRecord(merged.result) ? merged.result : record.result;
  return readFirstText(result, keys) || readFirstText(merged, keys);
}

const videoKeys = inBothSpellings('video_url', 'video', 'url', 'result_url', 'download_url', 'output_url', 'file_url');
export const videoAddressOf = (record: TaskRecord): string => mediaAddress(record, videoKeys);
export const audioAddressOf = (record: TaskRecord): string => mediaAddress(record, ['audio_url', 'audioUrl']);
export const subtitleAddressOf = (record: TaskRecord): string => mediaAddress(record, ['subtitle_url', 'subtitleUrl']);
export const coverAddressOf = (record: TaskRecord): string => mediaAddress(record, ['cover_url', 'coverUrl']);

const succeeded = ['succeeded', 'success', 'completed', 'done'];
const failed = ['failed', 'error', 'canceled', 'cancelled', 'rejected'];

/** A task that failed and still has a result is as good as done. */
function statusOf(record: TaskRecord): string {
  // Lower case lets "SUCCESS" match the lists above. A record without a status counts as queued,
  // and so as unfinished.
  const status = replyField(record, ['status', 'state', 'task_status', 'taskStatus'], 'queued').toLowerCase();
  const addresses = [videoAddressOf, audioAddressOf, subtitleAddressOf, coverAddressOf];
  // With the status "failed" and a `video_url`, this gives "completed": `hasFailed` is then false
  // and `hasSucceeded` true.
  return failed.includes(status) && addresses.some((addressOf) => addressOf(record)) ? 'completed' : status;
}

export const hasSucceeded = (record: TaskRecord): boolean => succeeded.includes(statusOf(record));
export const hasFailed = (record: TaskRecord): boolean => failed.includes(statusOf(record));
/**
 * A status word that is in neither list counts as not ended, so such a task goes on being treated
 * as running.
 */
export const hasEnded = (record: TaskRecord): boolean => hasSucceeded(record) || hasFailed(record);

export function statusLabel(record: TaskRecord): string {
  if (hasSucceeded(record)) return '已完成';
  if (hasFailed(record)) return '失败';
  const status = statusOf(record);
  if (['running', 'processing'].includes(status)) return '生成中';
  // A word unknown here is shown as the service gives it, in lower case.
  return ['queued', 'pending'].includes(status) ? '排队中' : status;
}

const failureKeys = inBothSpellings('failure_reason', 'error_message', 'reason', 'detail', 'message', 'error');
export const failureTextOf = (record: TaskRecord): string => replyField(record, failureKeys, '生成失败，请稍后重试。');

export const stepTextOf = (record: TaskRecord): string =>
  replyField(record, ['current_step', 'currentStep', 'message']);

/** Undefined: the service doesn't say how far it is. */
export function progressOf(record: TaskRecord): number | undefined {
  // NaN marks a missing number, because 0 is a real progress.
  const progress = replyNumber(record, ['progress'], Number.NaN);
  // A record without a task id has no progress, whatever it says. A value of 120 becomes 100, and
  // -5 becomes 0.
  return Number.isNaN(progress) || !taskIdOf(record) ? undefined : Math.min(100, Math.max(0, progress));
}

function pointsOf(record: TaskRecord, keys: readonly string[]): string {
  const points = replyField(record, keys);
  return hasPointValue(points) ? formatExactPoints(points) : '';
}
export const estimatedPointsOf = (record: TaskRecord) => pointsOf(record, ['estimated_points', 'estimatedPoints']);
export const chargedPointsOf = (record: TaskRecord) => pointsOf(record, ['charged_points', 'chargedPoints']);

/** The request that the task was made from, as far as the service repeats it. */
function requestSnapshot(record: TaskRecord): Fields {
  const keys = ['request_snapshot_json', 'requestSnapshotJson', 'request_snapshot', 'requestSnapshot'];
  // Later parts overwrite earlier ones in the merge: the merged reply wins over the record, and
  // within each the last key wins. With speed 1 in `request_snapshot_json` and speed 2 in
  // `requestSnapshot`, the speed is 2.
  const parts = [record, mergedReply(record)].flatMap((fields) => keys.map((key) => snapshotPart(fields[key])));
  return Object.assign({}, ...parts);
}

function snapshotPart(value: unknown): Fields {
  if (typeof value !== 'string') return recordOrEmpty(value);
  try {
    return recordOrEmpty(JSON.parse(value));
  } catch {
    // Broken JSON counts as an empty snapshot, so the other spellings can still supply the fields.
    return {};
  }
}

function requestField(record: TaskRecord, keys: readonly string[]): string {
  // The task's own field wins; the snapshot is parsed only when that is empty.
  return replyField(record, keys) || readFirstText(requestSnapshot(record), keys);
}
export const spokenTextOf = (record: TaskRecord) =>
  requestField(record, ['script', 'script_text', 'scriptText', 'content', 'text']);
export const voiceIdOf = (record: TaskRecord) => requestField(record, ['voice_id', 'voiceId']);
export const emotionIdOf = (record: TaskRecord) => requestField(record, ['emotion_id', 'emotionId', 'emotion']);
export const speedOf = (record: TaskRecord) => requestField(record, ['speed']);
export const volumeOf = (record: TaskRecord) => requestField(record, ['volume']);

/** A video can be made from it. */
export const isCompleteAudio = (record: TaskRecord): boolean => Boolean(spokenTextOf(record) && voiceIdOf(record));
export const isReadyAudio = (record: TaskRecord): boolean =>
  hasSucceeded(record) && Boolean(audioAddressOf(record)) && isCompleteAudio(record);

const typeOf = (record: TaskRecord) =>
  readFirstText(mergedReply(record), ['task_type', 'taskType', 'type', 'kind']).toLowerCase();

export const isAudioTask = (record: TaskRecord): boolean =>
  /^dhtts_/i.test(taskIdOf(record)) || /tts|audio/.test(typeOf(record));

/**
 * Audio is ruled out first, because an id alone is enough here: a task with an id and no type
 * counts as a video. A record with no id, type or address is neither.
 */
export const isVideoTask = (record: TaskRecord): boolean =>
  !isAudioTask(record) && Boolean(taskIdOf(record) || typeOf(record).includes('video') || videoAddressOf(record));

/**
 * When it was ordered, in milliseconds. The page's own requests carry the time in their id, which the service repeats;
 * so no clock but this computer's decides about their order.
 */
export function orderedAt(record: TaskRecord): number {
  // The id "dh-video-1700000000000-x" gives 1700000000000. Without such an id `time` is undefined
  // and its number NaN, so the creation date decides; without a readable date the result is 0,
  // which sorts last.
  const [, time] = /^dh-[a-z-]+-(\d{13})-/.exec(requestIdOf(record)) ?? [];
  return Number(time) || Date.parse(replyField(record, ['created_at', 'createdAt'])) || 0;
}

/** Cards keep their places while tasks move about in their lists with every query. */
export const newestFirst = (records: readonly TaskRecord[]): TaskRecord[] =>
  records.toSorted((one, other) => orderedAt(other) - orderedAt(one));
