import { randomUUID } from 'node:crypto';
import { readdir, readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Session } from './devtools.ts';

const mostWait = 2_000;
const run = randomUUID();
let lastMark = 0;

/**
 * The browser has no command that writes page storage to the disk, but it writes in order and within about a second. So
 * a mark is put behind the page's own entries, and we wait until this one, or a later one, lies in the files.
 */
export async function flushPageStorage(page: Session, profile: string): Promise<void> {
  const mark = ++lastMark;
  const started = Date.now();
  const expression = `localStorage.setItem('desktop-flush', '${run}:${String(mark).padStart(9, '0')}')`;
  await page.send('Runtime.evaluate', { expression });
  const folder = path.join(profile, 'Default', 'Local Storage');
  while ((await markOnDisk(folder, started)) < mark && Date.now() - started < mostWait) await pause(20);
}

/** The latest mark in the files that have changed since. */
async function markOnDisk(folder: string, since: number): Promise<number> {
  let latest = 0;
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => [])) {
    const file = path.join(entry.parentPath, entry.name);
    const isChanged = entry.isFile() && ((await stat(file).catch(() => undefined))?.mtimeMs ?? 0) >= since;
    if (!isChanged) continue;
    const text = (await readFile(file).catch(() => Buffer.alloc(0))).toString('latin1');
    const at = text.lastIndexOf(run);
    if (at >= 0) latest = Math.max(latest, Number(text.slice(at + run.length + 1, at + run.length + 10)));
  }
  return latest;
}
