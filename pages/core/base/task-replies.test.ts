/*
 * Checks what is read out of a task reply: its status, id, progress and result addresses. The
 * replies vary in where a field stands, at the top or inside data, and in which of several fields
 * is filled, so the rows mostly fix which place wins.
 */
import { expect, test } from 'vitest';
import { payloadHasResultUrls, resultUrlsFromResponse, videoUrlsFromResponse } from './result-addresses.ts';
import { taskIdFromResponse, taskProgressFromResponse, taskStatusFromResponse } from './task-replies.ts';

// A word that is recognised ends the search, so "processing" outlives 502 while "accepted"
// doesn't. In the long row the 3 characters of 生成中 and 997 stops make up the limit of 1,000.
test.each([
  ['a running word wins over the code', { status: 'processing', http_status: 502 }, 'processing'],
  ['the code tells what the status hides', { status: 'accepted', status_code: 502 }, '生成失败'],
  ['so does the message', { status: 'accepted', message: '系统繁忙' }, '生成失败'],
  ['an unknown status stands', { status: ' accepted ', status_code: 200, message: 'ok' }, 'accepted'],
  ['numbers are codes of the service', { data: { status: 2 }, status: 'failed' }, '2'],
  ['an endless one is cut short', { status: `生成中${'。'.repeat(5_000)}` }, `生成中${'。'.repeat(997)}`],
  ['nothing known', { data: {} }, '等待'],
])('%s', (_title, reply, expected) => {
  expect(taskStatusFromResponse(reply, '等待')).toBe(expected);
});

test('the task id stands in several places', () => {
  // The order is the outer task_id, then task_id or id inside data, then the outer taskId or id; a
  // number comes back as text.
  expect(taskIdFromResponse({ task_id: 't1', data: { task_id: 't2' }, id: 't3' })).toBe('t1');
  expect(taskIdFromResponse({ data: { id: 't2' }, taskId: 't3' })).toBe('t2');
  expect(taskIdFromResponse({ data: null, id: 12 })).toBe('12');
  expect(taskIdFromResponse(null)).toBe('');
});

test('progress that is not reported is absent', () => {
  expect(taskProgressFromResponse({ data: { percent: '40' } })).toBe(40);
  expect(taskProgressFromResponse({ data: {} })).toBeUndefined();
});

const [one, two] = ['https://media.example/1.png', 'HTTP://media.example/2.png'];

// Once data is a record, only that is searched. Within a record only the known address keys count,
// which is why the address under note is passed over.
test.each([
  [
    'a list, each address once, other texts dropped',
    { result_urls: [one, 'x.png', two, one, { url: two }] },
    [one, two],
  ],
  ['an empty list gives way to the next field', { data: { result_urls: [], video_urls: two } }, [two]],
  ['a record names one address', { result: { note: one, output_url: two } }, [two]],
  ['a single address without a list', { data: { image_url: '', download_url: one } }, [one]],
  ['what stands beside data is not the result', { data: { status: 1 }, result_urls: [one] }, []],
  ['no reply', undefined, []],
])('results: %s', (_title, reply, expected) => {
  expect(resultUrlsFromResponse(reply)).toEqual(expected);
  expect(payloadHasResultUrls(reply)).toBe(expected.length > 0);
});

test('video results come only from their own lists', () => {
  expect(videoUrlsFromResponse({ data: { video_urls: [], result_urls: [one, one] } })).toEqual([one]);
  // A lone url would do for resultUrlsFromResponse, but not here.
  expect(videoUrlsFromResponse({ url: one })).toEqual([]);
});
