import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import type { Clock } from './clock.ts';
import type { TaskStore } from './store/task-store.ts';

type Changes = Partial<StoredGenerationTask>;
type Tasks = Pick<TaskStore, 'loadGenerationTasks' | 'upsertGenerationTasks'>;

const pauseMs = 1_000;

/**
 * What running tasks say between their steps. A hundred of them report every three seconds, and each write takes the whole
 * list: so they are written together. Steps themselves are written at once, with what still waits here.
 */
function createProgressNotes(tasks: Tasks, clock: Clock) {
  const waiting = new Map<string, Changes>();

  async function writeLater(): Promise<void> {
    await clock.pause(pauseMs);
    const noted = tasks.loadGenerationTasks().flatMap((task) => {
      const changes = waiting.get(task.id);
      return changes && Object.keys(changes).length > 0 ? { ...task, ...changes } : [];
    });
    waiting.clear();
    if (noted.length > 0) tasks.upsertGenerationTasks(noted);
  }

  return {
    note(id: string, changes: Changes): void {
      if (waiting.size === 0) void writeLater();
      waiting.set(id, { ...waiting.get(id), ...changes });
    },
    /** What waits to be written about a task. It is the caller's then. */
    take(id: string): Changes {
      const changes = waiting.get(id);
      // The entry stays, so that the next note doesn't begin another pause.
      if (changes) waiting.set(id, {});
      return changes ?? {};
    },
  };
}

type ProgressNotes = ReturnType<typeof createProgressNotes>;

const notesOfStores = new WeakMap<Tasks, ProgressNotes>();

/** All tasks of a list share them. */
export function progressNotesOf(tasks: Tasks, clock: Clock): ProgressNotes {
  const notes = notesOfStores.get(tasks) ?? createProgressNotes(tasks, clock);
  notesOfStores.set(tasks, notes);
  return notes;
}
