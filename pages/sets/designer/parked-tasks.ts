import type { TextStore } from '../../core/base/page-storage.ts';
import { isRecord } from '../../core/base/read-first.ts';
import type { EcommerceSetPendingTask } from '../../core/contracts/ecommerce-set/pending-request.ts';

const parkedTasksKey = 'plrn.ecommerce-set.parked-tasks.v1';

/** A result that nobody has asked for in this time is never shown. Requests whose fate is open stay for good. */
const resultRetentionMs = 30 * 86_400_000;

type ParkedTasks = Record<string, EcommerceSetPendingTask[]>;

/** Anything odd makes the whole store unreadable: a request that is overlooked would be sent and paid for again. */
function parseParkedStore(text: string | null): ParkedTasks {
  if (!text) return {};
  const store: unknown = JSON.parse(text);
  const tasks = isRecord(store) && store.version === 1 ? store.tasks : undefined;
  const isOwn = (owner: string) => (task: unknown) =>
    isRecord(task) && task.ownerKey === owner && typeof task.clientRequestId === 'string';
  const isReadable =
    isRecord(tasks) && Object.entries(tasks).every(([owner, list]) => Array.isArray(list) && list.every(isOwn(owner)));
  if (!isReadable) throw new Error('Invalid parked task storage');
  return tasks as ParkedTasks;
}

/** Requests that an owner no longer waits for, because he has started other work. They are looked up, never sent again. */
export function createParkedTasks(storage: TextStore, now: () => number) {
  const read = () => parseParkedStore(storage.getItem(parkedTasksKey));

  function change(owner: string, update: (tasks: EcommerceSetPendingTask[]) => EcommerceSetPendingTask[]): void {
    const tasks = read();
    const kept = update(tasks[owner] ?? []).filter(
      ({ status, startedAt }) => status !== 'completed_analysis' || !(now() - startedAt > resultRetentionMs),
    );
    storage.setItem(parkedTasksKey, JSON.stringify({ version: 1, tasks: { ...tasks, [owner]: kept } }));
  }

  return {
    /** Undefined: the store can't be read, and nothing new may be sent. */
    readParkedSetTasks(owner: string): EcommerceSetPendingTask[] | undefined {
      try {
        return read()[owner] ?? [];
      } catch {
        return undefined;
      }
    },

    /** True once the record was read back as it is. */
    parkSetTask(record: EcommerceSetPendingTask): boolean {
      const isSame = ({ clientRequestId }: EcommerceSetPendingTask) => clientRequestId === record.clientRequestId;
      try {
        change(record.ownerKey, (tasks) => [...tasks.filter((task) => !isSame(task)), record]);
        return JSON.stringify(read()[record.ownerKey]?.find(isSame)) === JSON.stringify(record);
      } catch {
        return false;
      }
    },

    /** An answer that nobody expected any more: with it the request bars no other one for good. */
    updateParkedSetTask(record: EcommerceSetPendingTask): void {
      const { ownerKey, clientRequestId } = record;
      try {
        change(ownerKey, (tasks) => tasks.map((task) => (task.clientRequestId === clientRequestId ? record : task)));
      } catch {
        // It stays as it was: open.
      }
    },

    unparkSetTask({ ownerKey, clientRequestId }: EcommerceSetPendingTask): void {
      try {
        change(ownerKey, (tasks) => tasks.filter((task) => task.clientRequestId !== clientRequestId));
      } catch {
        // The next sweep finds it finished once more.
      }
    },
  };
}
