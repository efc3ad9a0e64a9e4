import { currentAccountScope, isAccountScopeCurrent } from '../base/account-scope.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import type { Clock } from './clock.ts';
import type { TaskStore } from './store/task-store.ts';

type Changes = Partial<StoredGenerationTask>;
type Tasks = Pick<TaskStore, 'loadGenerationTasks' | 'upsertGenerationTasks' | 'patchGenerationTask'>;

const pauseMs = 1_000;

/**
 * What running tasks say. Each write takes the whole list, and a hundred of them report every three seconds: so they are
 * written together.
 */
function createProgressNotes(tasks: Tasks, clock: Clock) {
  const waiting = new Map<string, Changes>();
  const steps = new Map<string, Changes>();
  let writingSteps: Promise<boolean> | undefined;

  function write(notes: Map<string, Changes>): boolean {
    const noted = tasks.loadGenerationTasks().flatMap((task) => {
      const changes = notes.get(task.id);
      return changes && Object.keys(changes).length > 0 ? { ...task, ...changes } : [];
    });
    notes.clear();
    return noted.length > 0 && tasks.upsertGenerationTasks(noted);
  }

  async function writeLater(): Promise<void> {
    const account = currentAccountScope();
    await clock.pause(pauseMs);
    // After another sign-in, whatever was written since has somebody who follows it.
    if (isAccountScopeCurrent(account)) write(waiting);
    else waiting.clear();
  }

  async function writeSteps(): Promise<boolean> {
    await clock.pause(0);
    writingSteps = undefined;
    return write(steps);
  }

  /** What waits to be written about a task. It is the caller's then. */
  function take(id: string): Changes {
    const changes = waiting.get(id);
    // The entry stays, so that the next note doesn't begin another pause.
    if (changes) waiting.set(id, {});
    return changes ?? {};
  }

  return {
    take,

    note(id: string, changes: Changes): void {
      if (waiting.size === 0) void writeLater();
      waiting.set(id, { ...waiting.get(id), ...changes });
    },

    /**
     * For what must be written before its task goes on. The lines of a batch come to it together, and share a write. False:
     * there is no room.
     */
    async step(id: string, step: Changes): Promise<boolean> {
      const changes = { ...take(id), ...step };
      steps.set(id, changes);
      writingSteps ??= writeSteps();
      // There may be room for one of them, but not for all.
      return (await writingSteps) || tasks.patchGenerationTask(id, changes);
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
