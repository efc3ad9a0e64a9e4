import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { build } from '../scripts/builds.mjs';

/** The tests drive the built program. What they leave in the folder for temporary files goes with it. */
export default async function setUp(): Promise<() => void> {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'pelorin-'));
  for (const name of ['TMPDIR', 'TEMP', 'TMP']) process.env[name] = folder;
  if (!(await build())) throw new Error('The program could not be built.');
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
}
