/*
 * Checks both outcomes of the race in `existingFolder`: the climb to a folder that exists, on a
 * real temporary folder, and the empty answer once its time is up, on a fake clock.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { inDriveTurn } from '../../files/drive-turns.ts';
import { existingFolder } from './existing-folder.ts';

test('a folder dialog starts where there is a folder', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), '图片 '));
  try {
    await writeFile(path.join(folder, 'file'), '');
    // 'Pelorin/product' takes two steps up; 'file' exists but is no folder, so it takes one.
    for (const start of ['', 'Pelorin', 'Pelorin/product', 'file']) {
      expect(await existingFolder(path.join(folder, start))).toBe(folder);
    }
  } finally {
    await rm(folder, { recursive: true });
  }
});

test('a folder dialog soon opens without its start where the drive does not answer', async () => {
  vi.useFakeTimers();
  let answer = () => {};
  const silence = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const hanging = [1, 2].map(() => inDriveTurn('work', tmpdir(), () => silence));
  const start = existingFolder(tmpdir());
  await vi.advanceTimersByTimeAsync(2_000);
  vi.useRealTimers();
  expect(await start).toBe('');
  // Lets the two held turns end, or awaiting them would never return.
  answer();
  await Promise.all(hanging);
});
