import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { existingFolder } from './existing-folder.ts';

test('a folder dialog starts where there is a folder', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), '图片 '));
  try {
    await writeFile(path.join(folder, 'file'), '');
    for (const start of ['', 'Pelorin', 'Pelorin/product', 'file']) {
      expect(await existingFolder(path.join(folder, start))).toBe(folder);
    }
  } finally {
    await rm(folder, { recursive: true });
  }
});
