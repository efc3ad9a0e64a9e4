import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readFromDrive } from './drive-reads.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('a drive that does not answer holds two reads, and refuses the others until it does', async () => {
  const answers: ((text: string) => void)[] = [];
  const begun: string[] = [];
  const read = (name: string) =>
    readFromDrive(`/mnt/${name}`, () => {
      begun.push(name);
      return new Promise<string>((resolve) => answers.push(resolve));
    });
  const [first, second, third] = [read('a'), read('b'), read('c')];
  const refusal = expect(third).rejects.toThrow('does not answer');
  await vi.advanceTimersByTimeAsync(2_900);
  expect(begun).toEqual(['a', 'b']);
  await vi.advanceTimersByTimeAsync(200);
  await refusal;
  await expect(read('d')).rejects.toThrow('does not answer');

  for (const answer of answers) answer('late');
  expect(await Promise.all([first, second])).toEqual(['late', 'late']);
  const names = ['a', 'b', 'c', 'd', 'e'];
  expect(await Promise.all(names.map((name) => readFromDrive(`/mnt/${name}`, async () => name)))).toEqual(names);
});
