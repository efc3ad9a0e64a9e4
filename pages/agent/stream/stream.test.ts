/*
 * Follows the events from raw bytes to the state of a turn. The parser cases send text or bytes
 * through a new parser and compare the events or the refusal; one case reads a whole response to
 * see how it is closed. The later tests skip the parser: they build events by hand and give them
 * to the order check or to the turn reducer, which get their numbering from the helpers.
 */
import { describe, expect, test } from 'vitest';
import { type AgentEventSequence, acceptAgentEventSeq } from './event-order.ts';
import { AgentEventStreamParser, type AgentRuntimeEvent, readAgentEventStream } from './parse-events.ts';
import { type AgentTurnState, newAgentTurn, reduceAgentTurn } from './turn.ts';

const bytes = (text: string) => new TextEncoder().encode(text);
/**
 * Runs all pieces through one parser and then ends it, so a refusal from push and one from finish
 * both surface here.
 */
const parse = (...pieces: (string | Uint8Array)[]) => {
  const parser = new AgentEventStreamParser();
  // Text is encoded piece by piece, while bytes go in as they are, which lets a case hold bytes
  // that are no valid UTF-8.
  const pushed = pieces.flatMap((piece) => parser.push(typeof piece === 'string' ? bytes(piece) : piece));
  return [...pushed, ...parser.finish()];
};
const done = { event: 'done', turn_id: 't', seq: 1 };
const line = JSON.stringify(done);

describe('the events of a stream', () => {
  // Two data lines are joined by a line feed, which JSON allows between fields. In the last case
  // the first piece leaves its whole frame in the buffer, because "\r\n\r" is no blank line until
  // the "\n" of the second piece arrives. A comment left at the end is no cut-off event, so finish
  // accepts it.
  test.each([
    ['line ends of both kinds', [`event: done\r\ndata: ${line}\r\n\r\n`]],
    ['no space, no name', [`data:${line}\n\n`]],
    ['data on two lines', [`data: {"event":"done",\ndata: "turn_id":"t","seq":1}\n\n`]],
    ['comments', [`: hello\n\nid: 4\ndata: ${line}\n\n: still there`]],
    ['a cut between the two line ends', [`data: ${line}\r\n\r`, '\n']],
  ])('%s', (_what, pieces) => {
    expect(parse(...pieces)).toEqual([done]);
  });

  test('a character that arrives in two pieces', () => {
    const whole = bytes(`data: {"event":"message.delta","turn_id":"t","seq":1,"text":"好"}\n\n`);
    const cut = whole.length - 7;
    expect(parse(whole.slice(0, cut), whole.slice(cut))).toEqual([expect.objectContaining({ text: '好' })]);
  });

  // Spoils one field of a valid event, so that the refusal can only come from that field.
  const changed = (fields: object) => `data: ${JSON.stringify({ ...done, ...fields })}\n\n`;
  // The first case lacks its blank line and is refused by finish. The second has 6 + 1,000,000
  // characters, just over the limit, which is checked before the buffer is split. An array passes
  // as an object in parseData and fails as an event. The byte 0xe5 opens a character of several
  // bytes that 0x28 can't continue.
  test.each<[string, string | Uint8Array]>([
    ['回复流中断，正在恢复完整记录', `data: ${line}`],
    ['回复事件过大', `data: ${'x'.repeat(1_000_000)}`],
    ['回复事件格式异常', 'data: {\n\n'],
    ['回复事件格式异常', 'data: null\n\n'],
    ['回复事件信息不完整', 'data: []\n\n'],
    ['回复事件信息不完整', `event: message.delta\ndata: ${line}\n\n`],
    ['回复事件信息不完整', changed({ seq: 0 })],
    ['回复事件信息不完整', changed({ seq: 1.5 })],
    ['回复事件信息不完整', changed({ turn_id: '' })],
    ['回复事件信息不完整', changed({ event: 'ping' })],
    ['回复内容无法读取，正在恢复完整记录', Uint8Array.of(0xe5, 0x28)],
  ])('%s', (message, piece) => {
    expect(() => parse(piece)).toThrow(message);
  });

  test('a failing handler closes the stream', async () => {
    let isCancelled = false;
    const body = new ReadableStream({
      // The source is never closed: cancelling a stream that had already closed would not reach
      // the callback below.
      start: (output) => output.enqueue(bytes(`data: ${line}\n\n`)),
      cancel: () => {
        isCancelled = true;
      },
    });
    // Without this content type the response is refused before anything is read.
    const response = new Response(body, { headers: { 'content-type': 'text/event-stream' } });
    const fail = () => Promise.reject(new Error('gap'));
    await expect(readAgentEventStream(response, fail)).rejects.toThrow('gap');
    expect(isCancelled).toBe(true);
  });
});

const event = (kind: AgentRuntimeEvent['event'], fields: object = {}, seq = 1, turn = 't'): AgentRuntimeEvent => ({
  event: kind,
  turn_id: turn,
  seq,
  ...fields,
});

test('every event counts once, and none may be missing', () => {
  const applied: AgentEventSequence = new Map();
  const accept = (seq: number, turn = 't') => acceptAgentEventSeq(applied, event('done', {}, seq, turn));
  // The turn "other" counts on its own, so its 1 is new; the second 2 of "t" is a repeat, and 3
  // still follows.
  expect([accept(1), accept(2), accept(1, 'other'), accept(2), accept(3)]).toEqual([true, true, true, false, true]);
  // The refused 5 must leave the count at 3, or the 4 below would be dropped as a repeat.
  expect(() => accept(5)).toThrow('部分事件缺失，正在恢复记录');
  expect(accept(4)).toBe(true);
});

/** The turn after these events, numbered in their order. */
const turnAfter = (...events: [AgentRuntimeEvent['event'], object?][]): AgentTurnState =>
  events.reduce(
    (turn, [kind, fields], index) => reduceAgentTurn(turn, event(kind, fields, index + 1)),
    newAgentTurn('t', 'c'),
  );

describe('a turn', () => {
  test('collects its text and ends', () => {
    const turn = turnAfter(
      ['message.started', { message_id: 'm' }],
      ['message.delta', { text: '你' }],
      ['message.delta', { text: 5 }],
      ['message.delta', { text: '好' }],
      ['done', { reason: 'completed' }],
    );
    // The text that is a number adds nothing, yet its event counts, hence seq 5.
    expect(turn).toMatchObject({ messageId: 'm', text: '你好', status: 'done', seq: 5 });
    // A repeated event must return the very same object, not an equal one.
    expect(reduceAgentTurn(turn, event('message.delta', { text: 'x' }, 5))).toBe(turn);
  });

  test.each([
    [undefined, 'failed'],
    ['max_rounds', 'max_rounds'],
  ])('that ends with %s is %s', (reason, status) => {
    expect(turnAfter(['done', { reason }]).status).toBe(status);
  });

  test('knows a step by its call and by its run', () => {
    // The first event has no call_id, so its run "r" serves as the call too. The fourth names an
    // unknown call but is matched by its run.
    const turn = turnAfter(
      ['tool.started', { run_id: 'r', skill: 'video_trim', args: { a: 1 } }],
      ['tool.progress', { run_id: 'r', note: '一半', percent: 140 }],
      ['tool.progress', { call_id: 'r', percent: '9', result: [] }],
      ['tool.local.required', { call_id: 'other', run_id: 'r' }],
      ['tool.started', { call_id: 'c2', tool: 'image_generate' }],
    );
    // 140 is cut to 100, and the later '9' is no number, so 100 stays. The progress event without
    // a note empties it.
    const first = { callId: 'r', runId: 'r', name: 'video_trim', args: { a: 1 }, note: '', percent: 100, result: {} };
    expect(turn.tools).toEqual([
      { ...first, status: 'awaiting_local' },
      { callId: 'c2', runId: '', name: 'image_generate', args: {}, status: 'running' },
    ]);
    expect(turn.status).toBe('awaiting_local');
    expect(() => turnAfter(['tool.started'])).toThrow('工具事件缺少调用编号');
  });

  test('keeps what a step brought, wherever it stands', () => {
    // The list inside the result wins over the one beside it: '1' stays and '2' is ignored, while
    // result_urls is taken from beside.
    const turn = turnAfter(
      ['tool.completed', { call_id: 'a', result: { asset_ids: ['1'] }, asset_ids: ['2'], result_urls: ['u'] }],
      ['tool.failed', { call_id: 'b', error: { message: '太长' } }],
      ['tool.failed', { call_id: 'c' }],
    );
    expect(turn.tools).toMatchObject([
      { status: 'done', result: { asset_ids: ['1'], result_urls: ['u'] } },
      { status: 'failed', error: '太长' },
      { error: '本步骤未完成' },
    ]);
  });

  test('keeps the newest balance', () => {
    const charged = (version: unknown, balance: unknown): [AgentRuntimeEvent['event'], object] => [
      'credit.charged',
      { ledger_version: version, balance },
    ];
    // Only the first charge is taken: 7 is older than 9, '-1' and '1e3' are no plain decimals, and
    // 4 is no string. A refused balance leaves the version at 9 as well.
    const turn = turnAfter(charged(9, '12.50'), charged(7, '3'), charged(10, '-1'), charged(11, 4), charged(12, '1e3'));
    expect(turn).toMatchObject({ ledgerVersion: 9, balance: '12.50' });
  });
});
