/*
 * A simulated clock takes readFromDrive past its patience without real waiting, while the slow
 * reads hang until the test itself answers them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readFromDrive } from './drive-reads.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('one slow file leaves the rest of its drive readable, and two refuse the others until they are read', async () => {
  const answers: ((text: string) => void)[] = [];
  const readSlowly = () => readFromDrive('/mnt/slow', () => new Promise<string>((resolve) => answers.push(resolve)));
  const read = (name: string) => readFromDrive(`/mnt/${name}`, async () => name);
  const names = ['a', 'b', 'c', 'd', 'e'];

  const first = readSlowly();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await Promise.all(names.map(read))).toEqual(names);

  // The second slow read starts at 20 s, so it counts as silent from 35 s. At 34.9 s f still waits
  // for a place; by 35.1 s both places are silent, f has been refused and g fails at once.
  const second = readSlowly();
  const refused = vi.fn();
  read('f').catch(refused);
  await vi.advanceTimersByTimeAsync(14_900);
  expect(refused).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200);
  expect(refused).toHaveBeenCalled();
  await expect(read('g')).rejects.toThrow('does not answer');

  for (const answer of answers) answer('late');
  expect(await Promise.all([first, second])).toEqual(['late', 'late']);
  expect(await Promise.all(names.map(read))).toEqual(names);
});
