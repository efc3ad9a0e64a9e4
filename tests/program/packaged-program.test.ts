/*
 * Checks that the file named by `main` in package.json and three more in its folder exist, so the
 * build has to run first.
 */
import { existsSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import description from '../../package.json' with { type: 'json' };

const root = path.join(import.meta.dirname, '../..');

test('Electron finds the built host, and beside it what it loads by name', () => {
  const main = path.join(root, description.main);
  const besides = ['preload.cjs', 'slice-worker.js', 'depth-worker.js'];
  const needed = [main, ...besides.map((name) => path.join(path.dirname(main), name))];
  // Listing the absent files makes a failure name them.
  expect(needed.filter((file) => !existsSync(file))).toEqual([]);
});
