import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { saveNow } from '../saving/saving-turns.ts';
import { isUnsaved } from '../store/task-records.ts';

/** What a page has under way, with what can be done about it. */
interface PendingWork {
  pending: readonly StoredGenerationTask[];
  changeFolder: (id: string, folder: string) => void;
  recoverPending: (ids: readonly string[]) => Promise<unknown>;
}

/** What could not be saved is saved there at once, and what is still being made for the same folder goes there, too. */
export function moveUnsaved(roads: readonly PendingWork[], folder: string): void {
  const unsaved = roads.flatMap(({ pending }) => pending.filter(couldNotBeSaved));
  const left = new Set(unsaved.map(({ outputDir }) => outputDir));
  for (const { pending, changeFolder, recoverPending } of roads) {
    const moving = pending.filter(({ outputDir }) => left.has(outputDir));
    for (const { id, taskId = '' } of moving) {
      changeFolder(id, folder);
      // It may wait for its turn on the other drive.
      saveNow(taskId);
    }
    const ids = moving.filter(couldNotBeSaved).map(({ id }) => id);
    if (ids.length > 0) void recoverPending(ids);
  }
}

/** The folder is noted at the end of a try: the next one may be going on. */
const couldNotBeSaved = (request: StoredGenerationTask) =>
  isUnsaved(request) || request.details?.保存目录 !== undefined;
