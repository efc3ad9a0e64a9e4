/*
 * Drives the pairing with hand-answered questions, a clock set by number and a list of everything
 * written. A test starts a request, then settles the stored resolver to play the seller, so it can
 * place a revocation or a failure exactly between question, write and approval. The `paired` set
 * shows who may come in, while `written` shows what the file would have gone through.
 */
import { expect, test } from 'vitest';
import { extension } from './collector.fixture.ts';
import { createExtensionPairing } from './pairing.ts';

const other = extension.replace('a', 'b');

/** The seller answers each question by hand. */
function setUp() {
  const paired = new Set<string>();
  const questions: ((trusts: boolean) => void)[] = [];
  const written: string[][] = [];
  // Read afresh at each write and each look at the clock, so a test can change both in the middle
  // of a run.
  const tools = { time: 0, beforeWrite: async () => {} };
  const pairing = createExtensionPairing(paired, {
    confirm: () => new Promise((resolve) => questions.push(resolve)),
    async persist(origins) {
      await tools.beforeWrite();
      written.push(origins);
    },
    now: () => tools.time,
  });
  return { paired, questions, written, tools, pairing };
}

test('one question at a time, and one a minute', async () => {
  const { pairing, questions, written, tools } = setUp();
  // Both calls for one origin wait on the same question; a different origin is turned away without
  // waiting.
  const both = [pairing.request(extension), pairing.request(extension)];
  expect(await pairing.request(other)).toBe(false);
  questions[0]?.(false);
  expect(await Promise.all(both)).toEqual([false, false]);

  // The question at 0 blocks until 60,000: at 59,999 one millisecond is left, at 60,000 none.
  tools.time = 59_999;
  expect(await pairing.request(extension)).toBe(false);
  tools.time = 60_000;
  const later = pairing.request(extension);
  questions[1]?.(true);
  expect(await later).toBe(true);
  expect(await pairing.request(extension)).toBe(true);
  expect(await pairing.request('chrome-extension://abc')).toBe(false);
  expect(questions).toHaveLength(2);
  expect(written).toEqual([[extension]]);
});

test('a clock that was put back lets the next question come', async () => {
  const { pairing, questions, tools } = setUp();
  tools.time = 3_600_000;
  const first = pairing.request(extension);
  questions[0]?.(false);
  await first;
  // The next question was due at 3,660,000, so 3,660,000 ms seem to remain. That is more than one
  // pause can be, and the limit is ignored.
  tools.time = 0;
  void pairing.request(extension);
  expect(questions).toHaveLength(2);
});

test('a revocation voids the question that is open, and the next may be asked at once', async () => {
  const { paired, pairing, questions, written } = setUp();
  const answer = pairing.request(extension);
  await pairing.revoke();
  questions[0]?.(true);
  expect(await answer).toBe(false);
  expect([...paired]).toEqual([]);
  expect(written).toEqual([[]]);
  void pairing.request(extension);
  expect(questions).toHaveLength(2);
});

test('a revocation during the write of an approval has the last word', async () => {
  const { paired, pairing, questions, written, tools } = setUp();
  const answer = pairing.request(extension);
  let revoked: Promise<void> | undefined;
  tools.beforeWrite = async () => {
    // Taken out first, since the write of the revocation runs this hook too and would revoke again
    // without end.
    tools.beforeWrite = async () => {};
    revoked = pairing.revoke();
  };
  questions[0]?.(true);
  expect(await answer).toBe(false);
  await revoked;
  expect([...paired]).toEqual([]);
  expect(written).toEqual([[extension], []]);
});

test('what cannot be written is not paired', async () => {
  const { paired, pairing, questions, tools } = setUp();
  tools.beforeWrite = () => Promise.reject(new Error('full'));
  const answer = pairing.request(extension);
  questions[0]?.(true);
  expect(await answer).toBe(false);
  expect([...paired]).toEqual([]);
  // `request` turns a failed write into false, while `revoke` passes the failure on to its caller.
  await expect(pairing.revoke()).rejects.toThrow('full');
});
