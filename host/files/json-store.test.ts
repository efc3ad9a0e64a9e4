import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { jsonStore } from './json-store.ts';

vi.mock('node:fs/promises', async (importOriginal) => {
  const files = await importOriginal<typeof import('node:fs/promises')>();
  return { ...files, readFile: vi.fn(files.readFile) };
});

vi.mock('node:buffer', () => ({ constants: { MAX_STRING_LENGTH: 1_000 } }));

let folder: string;
let file: string;
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'json-'));
  file = path.join(folder, 'deeper', 'list.json');
});
afterEach(() => rm(folder, { recursive: true }));

const open = () =>
  jsonStore<number[]>(
    file,
    (value) => (Array.isArray(value) ? value : undefined),
    () => [],
  );
const add = (store: ReturnType<typeof open>, number: number) =>
  store.change(async (list, save) => {
    await new Promise((rest) => setTimeout(rest, 5));
    list.push(number);
    await save();
    return list.length;
  });

test('changes follow one another, also after one that fails', async () => {
  const store = open();
  const failed = store.change(async () => {
    throw new Error('on purpose');
  });
  const counts = [add(store, 1), add(store, 2), add(store, 3)];
  await expect(failed).rejects.toThrow('on purpose');
  expect(await Promise.all(counts)).toEqual([1, 2, 3]);
  expect(await readFile(file, 'utf8')).toBe('[\n  1,\n  2,\n  3\n]');
  expect(await readdir(path.dirname(file))).toEqual(['list.json']);
});

test('a file that another program has replaced is read anew', async () => {
  const store = open();
  await add(store, 1);
  expect([await store.read(), await store.read()]).toEqual([[1], [1]]);
  await writeFile(`${file}.new`, '[\n  2\n]');
  await rename(`${file}.new`, file);
  expect(await store.read()).toEqual([2]);
  await rm(file);
  expect(await store.read()).toEqual([]);
});

test.each(['[1, 2', '{"a":1}', ''])('a damaged file is set aside before the first write: %j', async (damaged) => {
  await mkdir(path.dirname(file));
  await writeFile(file, damaged);
  const store = open();
  expect(await store.read()).toEqual([]);
  expect(await store.change(async (list) => list.length)).toBe(0);
  expect(await readFile(file, 'utf8')).toBe(damaged);

  await add(store, 1);
  await add(store, 2);
  const [kept = '', ...others] = (await readdir(path.dirname(file))).filter((name) => name.includes('damaged'));
  expect(others).toEqual([]);
  expect(await readFile(path.join(path.dirname(file), kept), 'utf8')).toBe(damaged);
  expect(await store.read()).toEqual([1, 2]);
});

test('a file that a virus scanner holds is read once it is released', async () => {
  const store = open();
  await add(store, 1);
  const held = Object.assign(new Error('EBUSY: resource busy or locked'), { code: 'EBUSY' });
  vi.mocked(readFile).mockRejectedValueOnce(held).mockRejectedValueOnce(held);
  expect(await add(store, 2)).toBe(2);
  expect(await store.read()).toEqual([1, 2]);
});

test('a file that cannot be read is never replaced', async () => {
  await mkdir(file, { recursive: true }); // reading a folder fails for every user
  const store = open();
  await expect(store.read()).rejects.toThrow('EISDIR');
  await expect(add(store, 1)).rejects.toThrow('EISDIR');
  expect(await readdir(path.dirname(file))).toEqual(['list.json']);
});

test('what could not be read again is not written, and the old file stays', async () => {
  const store = open();
  await add(store, 1);
  const fill = store.change(async (list, save) => {
    list.push(...Array(1_000).fill(1));
    await save();
  });
  await expect(fill).rejects.toThrow('本机数据已满');
  expect(await store.read()).toEqual([1]);
  expect(await readdir(path.dirname(file))).toEqual(['list.json']);
});

test('a file that has become too long is set aside, but not for want of memory', async () => {
  const store = open();
  await add(store, 1);
  vi.mocked(readFile).mockRejectedValueOnce(new RangeError('Array buffer allocation failed'));
  await expect(add(store, 2)).rejects.toThrow('allocation');
  vi.mocked(readFile).mockRejectedValueOnce(new RangeError('Invalid string length'));
  expect(await add(store, 2)).toBe(1);
  const [kept = ''] = (await readdir(path.dirname(file))).filter((name) => name.includes('damaged'));
  expect(await readFile(path.join(path.dirname(file), kept), 'utf8')).toBe('[\n  1\n]');
});
