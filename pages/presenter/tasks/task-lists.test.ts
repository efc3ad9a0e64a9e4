/*
 * Pins down how records of differing shape are read, merged, ordered and searched. The tests pass
 * plain objects to pure functions, so no page or service is needed and they may run in any order.
 * The small lists of audios and films are shared, which works because the list functions return
 * new lists and leave their input alone.
 */
import { expect, test } from 'vitest';
import {
  findTaskByClientRequestId,
  listRecords,
  mergeHistoryIntoVideos,
  mergeTaskRecord,
  putVideoRecord,
  upsertAudioRecord,
  withKnownEnds,
  withoutHiddenTasks,
} from './task-lists.ts';
import {
  hasSucceeded,
  isAudioTask,
  isVideoTask,
  newestFirst,
  spokenTextOf,
  statusLabel,
  type TaskRecord,
  taskIdOf,
  videoAddressOf,
} from './task-record.ts';

test('a task is read where each of its fields lies', () => {
  const result = { video_url: '/inside.mp4' };
  // Three rules in one record: the number 9 inside data becomes the id '9', the address in result
  // goes before the outer one, and a film with an address shows as done although its status says
  // FAILED.
  const video = { status: 'FAILED', url: '/outside.mp4', data: { task_id: 9, result } };
  expect([taskIdOf(video), videoAddressOf(video), statusLabel(video)]).toEqual(['9', '/inside.mp4', '已完成']);
  expect(hasSucceeded({ status: 'SUCCESS' })).toBe(true);
  expect([{}, { status: 'pending' }, { status: 'processing' }, { status: 'checking' }].map(statusLabel)).toEqual([
    '排队中',
    '排队中',
    '生成中',
    'checking',
  ]);
  // The snapshot that is an object goes before the one in JSON, and a text of the record's own
  // before both.
  const snapshots = { request_snapshot_json: '{"script":"旧"}', request_snapshot: { script: '新' } };
  expect([spokenTextOf(snapshots), spokenTextOf({ ...snapshots, text: '自己的' })]).toEqual(['新', '自己的']);
  // The beginning of the id, in capitals or not, outweighs the type.
  expect(isAudioTask({ id: 'DHTTS_1', type: 'video' })).toBe(true);
  expect([{ id: 'x' }, { type: 'video' }, { type: 'tts', url: 'a' }, {}].map(isVideoTask)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

const ids = (list: readonly TaskRecord[]) => list.map(taskIdOf);
const [audio, film] = [
  [{ id: 'dhtts_1', script: '甲', result: { audio_url: 'a' } }, { id: 'dhtts_2' }],
  [
    { id: 'dhv_1', script: '甲' },
    { id: 'dhv_2', script: '乙' },
  ],
];

test('a known audio is merged where it stands, a known video is replaced and moves to the front', () => {
  // The blank script counts as empty, so 甲 stays; result is merged field by field, so the new
  // length doesn't cost the known audio_url.
  const audios = upsertAudioRecord(audio, { id: 'dhtts_1', script: ' ', status: 'done', result: { length: 3 } });
  expect(audios[0]).toEqual({ id: 'dhtts_1', script: '甲', status: 'done', result: { audio_url: 'a', length: 3 } });
  expect(ids(upsertAudioRecord(audio, { id: 'dhtts_3' }))).toEqual(['dhtts_3', 'dhtts_1', 'dhtts_2']);
  // toBe, as a record without an id must give back the very same list.
  expect(upsertAudioRecord(audio, { script: 'without id' })).toBe(audio);
  expect(putVideoRecord(film, { id: 'dhv_2' })).toEqual([{ id: 'dhv_2' }, film[0]]);
  // An order still without a task id. The history brings dhv_3 for the same request r2, so the
  // card is replaced, not doubled.
  const ordered = [{ client_request_id: 'r2', task_type: 'video' }, ...film];
  expect(ids(mergeHistoryIntoVideos(ordered, [{ id: 'dhv_3', client_request_id: 'r2' }]))).toEqual([
    'dhv_3',
    'dhv_1',
    'dhv_2',
  ]);
  // null is empty and leaves 1 standing, but 0 is a value and overwrites 2.
  expect(mergeTaskRecord({ a: 1, b: 2 }, { a: null, b: 0 })).toEqual({ a: 1, b: 0 });
});

test('cards stand in the order of their orders', () => {
  // The time lies in the request id alone: a is one millisecond later than b and comes first,
  // while c falls back on its created_at.
  const requested = (id: string, time: number) => ({ id, client_request_id: `dh-video-${time}-abcdefgh` });
  const list = [
    requested('b', 1_800_000_000_002),
    { id: 'c', created_at: '2020-01-01' },
    requested('a', 1_800_000_000_003),
  ];
  expect(ids(newestFirst(list))).toEqual(['a', 'b', 'c']);
});

test('a list that lags behind an ended task still says what the task itself leaves out', () => {
  const listed = { id: 'dhv_1', script: '甲', created_at: '2026-01-02', status: 'running' };
  // After merging, the record says running outside and done in data; the label must follow the
  // inner one.
  const [film = {}] = withKnownEnds([listed], [{ data: { id: 'dhv_1', status: 'done' } }]);
  expect([statusLabel(film), film.script, film.created_at]).toEqual(['已完成', '甲', '2026-01-02']);
});

test('lists are found under all their names, without the tasks that were removed here', () => {
  // A list of mere texts holds no records, so the search goes on to the next name.
  expect(listRecords({ items: ['text'], data: { records: [{ id: 1 }] } })).toEqual([{ id: 1 }]);
  expect(listRecords({ data: { data: { items: [{ id: 2 }] } } })).toEqual([{ id: 2 }]);
  // The hidden task lies at two depths and under two spellings of its id; the record around the
  // inner one stays.
  const reply = { data: { items: [{ id: 1, tasks: [{ task_id: 'x' }, { id: 3 }] }, { taskId: 'x' }] } };
  expect(withoutHiddenTasks(reply, ['x'])).toEqual({ data: { items: [{ id: 1, tasks: [{ id: 3 }] }] } });
});

test('a request that seems to have two tasks has none', () => {
  const one = { task_id: 1, client_request_id: 'r' };
  // The record without a task id is passed over, and 1 and '1' are the same task, so the first
  // match is returned.
  expect(findTaskByClientRequestId([{ client_request_id: 'r' }, one, { ...one, task_id: '1' }], 'r')).toBe(one);
  expect(findTaskByClientRequestId([one, { id: 2, requestId: 'r' }], 'r')).toBeUndefined();
});
