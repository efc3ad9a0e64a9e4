import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import type { Clock } from '../clock.ts';
import type { TaskStore } from '../store/task-store.ts';
import { sameText } from './request-steps.ts';

interface DeliveryParts<Event> {
  tasks: Pick<TaskStore, 'upsertGenerationTasks'>;
  clock: Clock;
  /** Gets the events once the list of tasks says the same. */
  tell: (events: readonly Event[]) => void;
}

/**
 * Brings the steps of requests into the list of tasks, and then to their page. The list is written as a whole, and many
 * requests may run: so the steps of one turn go together, and what the list was told already isn't written again.
 */
export function createEventDelivery<Event>({ tasks, clock, tell }: DeliveryParts<Event>) {
  let records: StoredGenerationTask[] = [];
  let events: Event[] = [];
  /** By request: its record as it was written last. */
  const written = new Map<string, StoredGenerationTask>();
  const closed = new Set<string>();

  /** A request without news comes with the very record that it had before. */
  function isWritten(record: StoredGenerationTask): boolean {
    const before = written.get(record.id);
    return before === record || sameText(before, record);
  }

  function write(changed: readonly StoredGenerationTask[]): boolean {
    const isStored = tasks.upsertGenerationTasks(changed);
    for (const record of changed) {
      if (isStored) written.set(record.id, record);
      else written.delete(record.id);
    }
    return isStored;
  }

  function deliver(): void {
    if (records.length === 0) return;
    const latest = new Map(records.map((record) => [record.id, record]));
    const told = events;
    records = [];
    events = [];
    const changed = [...latest.values()].filter((record) => !closed.has(record.id) && !isWritten(record));
    if (changed.length > 0) write(changed);
    tell(told);
  }

  return {
    deliver,

    add(given: readonly StoredGenerationTask[], givenEvents: readonly Event[] = []): void {
      if (records.length === 0) void clock.pause(0).then(deliver);
      records.push(...given);
      events.push(...givenEvents);
    },

    /** The seller has given these up with their cards, which don't come back with what is still to be written. */
    close(ids: readonly string[]): void {
      for (const id of ids) closed.add(id);
    },
    isClosed: (id: string): boolean => closed.has(id),

    /** Writes at once, after everything that came before. */
    upsertGenerationTasks(given: readonly StoredGenerationTask[]): boolean {
      deliver();
      return write(given);
    },
  };
}
