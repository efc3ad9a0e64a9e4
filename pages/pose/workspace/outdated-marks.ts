import { savedMarkKey } from '../results/saved-marks.ts';
import type { PoseBase } from './pose-base.ts';

const manyMarks = 5000;

/**
 * Keeps the marks of saved tasks from filling the page's store. It comes before any task shows: one that has lost its mark
 * is saved once more.
 */
export function dropOutdatedMarks({ storage, accountScope, pending, folders }: PoseBase): void {
  const prefix = savedMarkKey(accountScope, '');
  const keys = Array.from({ length: storage.length }, (_, place) => storage.key(place) ?? '');
  const marks = keys.filter((key) => key.startsWith(prefix));
  if (marks.length <= manyMarks || !pending.isReadable() || folders.isDamaged()) return;
  // The jobs of a folder show also without a record.
  const shown = [...pending.readAll(), ...(folders.read()?.jobs ?? [])];
  const kept = new Set(shown.map(({ mainTaskId = '' }) => prefix + mainTaskId));
  for (const mark of marks) if (!kept.has(mark)) storage.removeItem(mark);
}
