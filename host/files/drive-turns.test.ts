/*
 * Runs `inDriveTurn` on a fake clock to show who gets a place on a drive, who waits and who is
 * refused. `hang` holds a place until its entry in `answers` is called, while `ask` probes with
 * work that ends at once and returns an object whose state changes later. Places are counted at
 * module level, so a test must leave none taken for the next.
 */
import { homedir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { inDriveTurn } from './drive-turns.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
/**
 * An entry appears when the work starts, not when `hang` is called, so the length tells how many
 * got a place.
 */
const answers: (() => void)[] = [];
afterEach(async () => {
  for (const answer of answers.splice(0)) answer();
  // Lets the answered operations give up their places before the real clock returns.
  await vi.advanceTimersByTimeAsync(0);
  vi.useRealTimers();
});

type Kind = Parameters<typeof inDriveTurn>[0];

/** An operation that is answered only when the test says so. */
const hang = (file: string, kind: Kind = 'look') =>
  inDriveTurn(kind, file, () => new Promise<string>((resolve) => answers.push(() => resolve('late'))));

/** Tells what has become of an operation that would be answered at once. */
function ask(file: string, kind: Kind = 'look') {
  const outcome = { state: 'waiting' };
  inDriveTurn(kind, file, async () => {}).then(
    () => Object.assign(outcome, { state: 'done' }),
    (error) => Object.assign(outcome, { state: error.message }),
  );
  return outcome;
}
const refused = { state: 'The drive does not answer' };
const done = { state: 'done' };
const waiting = { state: 'waiting' };

test('one slow file leaves the rest of its drive readable, and two refuse the others until they are read', async () => {
  const first = hang('Z:\\slow');
  await vi.advanceTimersByTimeAsync(20_000);
  const meanwhile = ['a', 'b', 'c'].map((name) => ask(`z:/${name}`));
  await vi.advanceTimersByTimeAsync(0);
  expect(meanwhile).toEqual([done, done, done]);

  const second = hang('Z:\\slow');
  // `second` began at 20 s, so at 34 s it has been silent for 14 of its 15 s. The check at 35 s
  // refuses `late`; `later` fails on its first check, without waiting for a tick.
  const late = ask('Z:\\d');
  await vi.advanceTimersByTimeAsync(14_000);
  expect(late).toEqual(waiting);
  await vi.advanceTimersByTimeAsync(2_000);
  const later = ask('\\\\?\\Z:\\e');
  await vi.advanceTimersByTimeAsync(0);
  expect([late, later]).toEqual([refused, refused]);

  for (const answer of answers) answer();
  expect(await Promise.all([first, second])).toEqual(['late', 'late']);
  const after = ask('Z:\\f');
  await vi.advanceTimersByTimeAsync(0);
  expect(after).toEqual(done);
});

test('a save waits for three minutes where a preview gives up, and an open file is closed in any case', async () => {
  void hang('Z:\\a');
  void hang('Z:\\b');
  const [save, close] = [ask('Z:\\c', 'work'), ask('Z:\\d', 'close')];
  await vi.advanceTimersByTimeAsync(170_000);
  // The longer patience of the two kinds counts: 15 s for a look behind looks, 180 s for the save
  // behind the same looks.
  const preview = ask('Z:\\e');
  await vi.advanceTimersByTimeAsync(0);
  expect([save, close, preview]).toEqual([waiting, waiting, refused]);
  await vi.advanceTimersByTimeAsync(11_000);
  expect([save, close]).toEqual([refused, waiting]);
  answers[0]?.();
  await vi.advanceTimersByTimeAsync(0);
  expect(close).toEqual(done);
});

test('a large copy over a slow line is no silence', async () => {
  void hang('Z:\\film', 'work');
  void hang('Z:\\film', 'work');
  const preview = ask('Z:\\a');
  await vi.advanceTimersByTimeAsync(170_000);
  expect(preview).toEqual(waiting);
  answers[1]?.();
  await vi.advanceTimersByTimeAsync(0);
  expect(preview).toEqual(done);
});

test('drives that do not answer leave a thread to the program, and its own drive alone', async () => {
  for (const folder of ['Z:\\', '\\\\nas\\photos\\', '//NAS/results/']) {
    void hang(folder);
    void hang(folder);
  }
  expect(answers).toHaveLength(3);
  const own = ask(path.join(homedir(), 'a'));
  const other = ask('Y:\\a', 'work');
  await vi.advanceTimersByTimeAsync(300_000);
  expect([own, other]).toEqual([done, waiting]);
  // The list grows during the loop: each answer frees a place, and a waiting hang may start and
  // add its own entry.
  for (const answer of answers) {
    answer();
    await vi.advanceTimersByTimeAsync(0);
  }
  expect(other).toEqual(done);
});
