/*
 * Checks what is read back from the debug log and which outfit events may enter it. Each test gets
 * its own temporary folder, which the stub platform returns for whatever folder is asked, and
 * `writeLog` replaces the whole log there. The file name must match the one in `apiDebugLogPath`,
 * or the readers would find no log.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { latestCompletedTaskId, readApiDiagnosticLog, readOutfitEvent } from './diagnostics.ts';

let userData: string;
beforeEach(async () => {
  userData = await mkdtemp(path.join(tmpdir(), 'diagnostics-'));
});
afterEach(() => rm(userData, { recursive: true }));

const platform = { folder: () => userData };
const writeLog = (lines: string[]) => writeFile(path.join(userData, 'api_debug_2_0_1.log'), lines.join('\n'));

test('the tail holds the last 120 lines, masked, in at most 8000 characters', async () => {
  expect(await readApiDiagnosticLog(platform)).toBe('');
  // The carriage returns and the blank lines at the end must neither show nor count: 500 - 120
  // makes 380 the first line kept.
  await writeLog(Array.from({ length: 500 }, (_, index) => `${index} https://a.example/\r`).concat('', ''));
  const lines = (await readApiDiagnosticLog(platform)).split('\n');
  expect([lines.length, lines[0], lines.at(-1)]).toEqual([120, '380 <url>', '499 <url>']);

  // Longer than one read, with a character that lies across two reads.
  await writeLog(['图'.repeat(60_000), 'x'.repeat(5000)]);
  // The 5000 x come back as 4000, so a line is shortened before the lines are joined. With the
  // line break, 8000 - 4000 - 1 leaves 3999 for the line before.
  expect(await readApiDiagnosticLog(platform)).toBe(`${'图'.repeat(3999)}\n${'x'.repeat(4000)}`);
});

test('the tail tells neither of earlier accounts nor of tickets, which hold older tails', async () => {
  const signIn = (username: string) => JSON.stringify({ path: '/account/login', body: { username } });
  const ticket = JSON.stringify({ path: '/client/tickets', body: { content: signIn('second') } });
  const own = [signIn('second'), '{"path":"/b"}'];
  // Read from the end, both ticket lines are skipped, then `/b` is taken, and the second sign-in
  // is taken and ends the walk. `replace` changes only the first "tickets", the one in the path.
  await writeLog([signIn('first'), '{"path":"/a"}', ...own, ticket, ticket.replace('tickets', 'tickets/T1/messages')]);
  expect(await readApiDiagnosticLog(platform)).toBe(own.join('\n'));
});

/**
 * The reply is stringified twice because a log line holds it as text. Without a response the key
 * vanishes from the line.
 */
const queried = (task: string, response?: unknown) =>
  JSON.stringify({ path: `/client/generation/tasks/${task}`, response: response && JSON.stringify(response) });

test('finds the newest completed task', async () => {
  expect(await latestCompletedTaskId(platform)).toBe('');
  // From the end: the v2 path doesn't match, the cut line doesn't parse, and the next two show no
  // result. `a%2Fb` counts despite status 1, since it has an image, and its id is decoded from the
  // path. `old` is never reached.
  await writeLog([
    queried('old', { data: { status: 2 } }),
    queried('a%2Fb', { data: { status: 1, image_urls: ['x'] } }),
    queried('running', { data: { status: 1, result_urls: [] } }),
    queried('without-reply'),
    '{"path":"/client/generation/tasks/cut","response":"{\\"da',
    '{"path":"/client/generation-v2/tasks/other","response":"{}"}',
  ]);
  expect(await latestCompletedTaskId(platform)).toBe('a/b');
  await writeLog([queried('in-path', { data: { status: '2', task_id: 'in-reply' } })]);
  expect(await latestCompletedTaskId(platform)).toBe('in-reply');
});

const event = { requestId: 'r-1', model: 'image_a', phase: 'submit', status: 502, code: 'BAD' };
// A status given as text is turned into a number, and fields outside the known five are dropped.
// Each later row breaks one rule, and one broken rule discards the whole event.
test.each([
  [event, event],
  [
    { ...event, status: '0', prompt: 'secret' },
    { ...event, status: 0 },
  ],
  [{ ...event, phase: 'retry' }, undefined],
  [{ ...event, status: 600 }, undefined],
  [{ ...event, status: undefined }, undefined],
  [{ ...event, model: 'video_a' }, undefined],
  [{ ...event, requestId: 'a b' }, undefined],
  [[event], undefined],
])('reads the outfit event %j', (given, read) => {
  expect(readOutfitEvent(given)).toEqual(read);
});
