/*
 * Feeds raw replies of the service through the parsers and checks what the toolbox makes of them:
 * refusals, status texts, prices, times and failure sentences. Job records start from a minimal
 * valid one, and the rows add or override fields, so a failing row points at those fields.
 */
import { expect, test } from 'vitest';
import {
  isFinalToolHttpError,
  videoToolFailure,
  videoToolOutputs,
  videoToolQuote,
  videoToolStatusText,
} from './job-states.ts';
import { serverTimeMs } from './server-time.ts';
import { parseVideoToolHistory, parseVideoToolJob } from './tool-jobs.ts';

/**
 * An id and a status are all that `parseVideoToolJob` demands; the spreads below rely on it.
 */
const job = { job_id: 'j1', status: 'queued' };

// The checks run from frame to list to jobs to cursor, so a row has to be whole up to the part it
// tests. The cursor '5' is refused because texts aren't converted to numbers.
test.each([
  [{ code: 500, data: { items: [] } }, 'invalid_tool_envelope'],
  [{ items: {} }, 'invalid_history'],
  [{ items: [job], next_cursor: 0 }, 'invalid_history_cursor'],
  [{ items: [job], next_cursor: '5' }, 'invalid_history_cursor'],
  [{ items: [{ status: 'queued' }] }, 'invalid_tool_job'],
  [{ items: [{ ...job, metadata: 'film' }] }, 'invalid_tool_job'],
  [{ items: [{ ...job, created_at: 'soon' }] }, 'invalid_tool_job'],
])('the job list %j is refused as %s', (reply, reason) => {
  expect(() => parseVideoToolHistory(reply)).toThrow(reason);
});

test('a cursor counts only after some jobs', () => {
  expect(parseVideoToolHistory({ code: 200, data: { items: [job], next_cursor: 7 } })).toMatchObject({
    next_cursor: 7,
  });
  // An empty page loses its cursor, so a reader that follows cursors isn't led on by pages without
  // jobs.
  expect(parseVideoToolHistory({ items: [], next_cursor: 7 })).toEqual({ items: [] });
});

const voice = { kind: 'voice', url: 'https://media.example/a.mp3' };
const background = { kind: 'background', url: 'https://media.example/b.mp3' };

// A separation is done once both sounds are there, in either order; a sharpened video needs its
// film, which may come from `video_url`. A status such as 'rendering', which has no text of its
// own here, reads as still running.
test.each([
  [{ status: 'succeeded', tool: 'separate_voice', outputs: [voice] }, '结果同步中'],
  [{ status: 'succeeded', tool: 'separate_voice', outputs: [background, voice] }, '已完成'],
  [{ status: 'succeeded', tool: 'enhance_fast', video_url: 'https://media.example/c.mp4' }, '已完成'],
  [{ status: 'succeeded', tool: 'enhance_fast' }, '结果同步中'],
  [{ status: 'failed' }, '处理失败'],
  [{ status: 'rendering' }, '处理中'],
])('the job %j reads "%s"', (record, text) => {
  expect(videoToolStatusText(parseVideoToolJob({ ...job, ...record }))).toBe(text);
});

test.each(['file://server/share/a.mp4', '//server/share/a.mp4', 'plrn-local://preview/a', '\\\\server\\a.mp4'])(
  'a result at %s is none that could be shown',
  (url) => {
    // The address is tried in both places where a result may stand, the list and the single field.
    const outputs = [{ kind: 'video', url }];
    const read = { ...job, status: 'succeeded', tool: 'enhance_fast' };
    expect(videoToolOutputs(parseVideoToolJob({ ...read, outputs }))).toEqual([]);
    expect(videoToolOutputs(parseVideoToolJob({ ...read, video_url: url }))).toEqual([]);
  },
);

test('only a video that was read has a price', () => {
  const quotes = [{ tool: 'enhance_fast', resolution: '2k', points: 3 }];
  // The quotes are the same both times, so the status alone decides: 'ready' gives 3 points,
  // 'reading' gives no quote.
  const priceOf = (status: string) =>
    videoToolQuote(parseVideoToolJob({ ...job, status, quotes }), 'enhance_fast', '2k');
  expect([priceOf('ready')?.points, priceOf('reading')]).toEqual([3, undefined]);
});

// Without a zone the time counts as +08:00, so 10:00 becomes 02:00 UTC. A zone in the text is
// kept, also when its z is small.
test.each([
  ['2026-01-02T10:00:00', '2026-01-02T02:00:00Z'],
  ['2026-01-02T10:00:00z', '2026-01-02T10:00:00Z'],
  ['2026-01-02T10:00:00-01:00', '2026-01-02T11:00:00Z'],
])('the time %s is %s', (time, utc) => {
  expect(serverTimeMs(time)).toBe(Date.parse(utc));
  expect(serverTimeMs('soon')).toBe(0);
});

// A sentence meant for the seller passes as it is; technical text from further back gives way to
// the general one.
test.each([
  [{ message: '视频处理失败，点数已返还' }, '视频处理失败，点数已返还'],
  [{ error_message: "upstream provider error: HTTPSConnectionPool(host='10.0.0.7')" }, '处理失败，请重新提交'],
  [{}, '处理失败，请重新提交'],
])('the seller reads of the failure %j: %s', (record, text) => {
  expect(videoToolFailure(parseVideoToolJob({ ...job, status: 'failed', ...record }))).toBe(text);
});

test('a busy service may be asked again, a refusing one not', () => {
  // 429 ends the asking just as 404 does, while after 500 or 502 `readToolVideo` goes on to its
  // next query.
  const final = [404, 429, 500, 502].filter((status) => isFinalToolHttpError(Object.assign(new Error(), { status })));
  expect(final).toEqual([404, 429]);
});
