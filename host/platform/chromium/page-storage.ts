import { randomUUID } from 'node:crypto';
import { readdir, readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Session } from './devtools.ts';

/** Writing takes a second, and several when much has changed. A browser that needs longer has other troubles. */
const mostWait = 15_000;
/** A mark can be missed: its file may go before anybody has looked. The next one is as good. */
const markEvery = 2_000;

const run = randomUUID();
let lastMark = 0;
let markOnDisk = 0;
let looking: Promise<void> | undefined;
/** By journal: its size at the last look. */
const seenSizes = new Map<string, number>();

/**
 * The browser has no command that writes page storage to the disk, but it writes in order. So a mark is put behind the
 * page's own entries, and we wait until this one, or a later one, lies in the journal of its database.
 */
export async function flushPageStorage(page: Session, profile: string): Promise<void> {
  const folder = path.join(profile, 'Default', 'Local Storage', 'leveldb');
  const started = performance.now();
  const needed = lastMark + 1;
  for (let markedAt = Number.NEGATIVE_INFINITY; markOnDisk < needed; await pause(20)) {
    const now = performance.now();
    if (now - started > mostWait) return;
    if (now - markedAt > markEvery) {
      markedAt = now;
      const expression = `localStorage.setItem('desktop-flush', '${run}:${String(++lastMark).padStart(9, '0')}')`;
      await page.send('Runtime.evaluate', { expression });
    }
    looking ??= look(folder).finally(() => {
      looking = undefined;
    });
    await looking;
  }
}

/** Searches the journals that have grown for the latest mark. */
async function look(folder: string): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  for (const name of names.filter((entry) => entry.endsWith('.log'))) {
    const file = path.join(folder, name);
    const { size } = (await stat(file).catch(() => undefined)) ?? { size: 0 };
    if (size === 0 || size === seenSizes.get(name)) continue;
    seenSizes.set(name, size);
    const text = (await readFile(file).catch(() => Buffer.alloc(0))).toString('latin1');
    const at = text.lastIndexOf(run) + run.length + 1;
    if (at > run.length) markOnDisk = Math.max(markOnDisk, Number(text.slice(at, at + 9)) || 0);
  }
}
