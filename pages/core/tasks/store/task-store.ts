import {
  type AccountScopeSnapshot,
  accountScopedKey,
  currentAccountScope,
  isAccountScopeCurrent,
  registeredTaskScope,
  rememberTaskScope,
  taskAccountScope,
} from '../../base/account-scope.ts';
import { pageStorage, readStoredJson, type TextStore, writeStoredJson } from '../../base/page-storage.ts';
import { isRecord } from '../../base/read-first.ts';
import { accountKeys } from '../../base/storage-keys.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { runtimeLogsForStoredTask } from '../stored-run-steps.ts';
import { changedSummaries } from './clone-summary.ts';
import { isInVain, madeGoodNow } from './made-good.ts';
import { createOwnThings, type OwnThings } from './own-things.ts';
import { wholeMadeGoodBy } from './summed-up.ts';
import { isGenerationTaskFresh, keptGenerationTasks, withStorableImages } from './task-records.ts';

/** Window events without details: whoever shows tasks reads the list again. */
export const taskStoreChangeEvent = 'plrn-task-store-change';
/** A change could not be stored, even in its short form. The list is as it was before. */
export const taskStoreFullEvent = 'plrn-task-store-full';

export interface TaskStoreParts {
  storage: TextStore;
  now: () => number;
  announce: (event: string) => void;
}

type TaskChanges = Partial<StoredGenerationTask>;

/**
 * The generation work of the signed-in account. Every operation reads, changes and writes the whole list in one turn,
 * so nobody may keep a copy over a wait. The writing operations tell whether the list was stored.
 */
export function createTaskStore(parts: TaskStoreParts) {
  const tasksKey = (account?: AccountScopeSnapshot) => accountScopedKey(accountKeys.generationTasks, account);
  /** Everyone who shows tasks reads the list after every change, and parsing it takes far longer than comparing its text. */
  let parsed: { text: string; tasks: StoredGenerationTask[] } = { text: '', tasks: [] };
  /** Always the same: whoever follows the list asks whether it has changed. */
  const noTasks: StoredGenerationTask[] = [];
  /** Records as this store has written them. They go back into the list as they are. */
  const written = new WeakSet<StoredGenerationTask>();
  const watchers = new Set<() => void>();
  const closingWatchers = new Set<(ids: readonly string[]) => void>();
  /** By account, what the list has dropped since the program was started. */
  const dropped = new Map<string, Map<string, StoredGenerationTask>>();
  const things = createOwnThings(parts.storage);

  function readList(): StoredGenerationTask[] {
    try {
      const text = parts.storage.getItem(tasksKey()) ?? '';
      if (text !== parsed.text) parsed = { text, tasks: storedTasks(JSON.parse(text)) };
      return parsed.tasks;
    } catch {
      return noTasks;
    }
  }

  function loadGenerationTasks(): StoredGenerationTask[] {
    const stored = readList();
    const fresh = stored.filter((task) => isGenerationTaskFresh(task, parts.now()));
    rememberOwners(fresh);
    if (fresh.length < stored.length) {
      things.note(stored);
      writeStoredJson(parts.storage, tasksKey(), fresh);
      rememberDropped(stored, fresh);
    }
    return fresh;
  }

  function rememberDropped(given: readonly StoredGenerationTask[], kept: readonly StoredGenerationTask[]): void {
    const { accountScope } = currentAccountScope();
    const listed = new Set(kept.map(({ id }) => id));
    const known = dropped.get(accountScope) ?? new Map<string, StoredGenerationTask>();
    // What was ordered is the bulk of a record, and nobody sends it again from here.
    for (const task of given) if (!listed.has(task.id)) known.set(task.id, { ...task, regenerateRequest: undefined });
    for (const id of listed) known.delete(id);
    dropped.set(accountScope, known);
  }

  /** The list is remembered with the very text that was stored: after a write of another window it is parsed again. */
  function storeList(tasks: StoredGenerationTask[]): boolean {
    try {
      const text = JSON.stringify(tasks);
      parts.storage.setItem(tasksKey(), text);
      parsed = { text, tasks: storedTasks(tasks) };
    } catch {
      return false;
    }
    for (const task of tasks) written.add(task);
    return true;
  }

  /** One record of another account stops the whole write: the list was read before the account changed. */
  function writeGenerationTasks(tasks: readonly StoredGenerationTask[]): boolean {
    const { accountScope } = currentAccountScope();
    if (tasks.some((task) => taskAccountScope(task) !== accountScope)) return false;
    const closed = announceClosed(tasks);
    const madeGood = madeGoodNow(tasks, {
      before: readList(),
      noted: things.readNoted(),
      readDropped: droppedGenerationTasks,
      now: parts.now(),
    });
    const given = summedUp(withMadeGood(tasks, madeGood));
    const kept = keptGenerationTasks(given, parts.now()).map((task) => {
      const isWritten = written.has(task) && task.storageAccountScope === accountScope;
      return isWritten ? task : storedForm({ ...withStorableImages(task), storageAccountScope: accountScope });
    });
    const isStored = storeList(kept) || storeList(kept.map((task) => storedForm(withoutSpareRequest(task))));
    if (isStored) {
      rememberOwners(kept);
      things.note(given, closed, madeGood.keys());
      const gone = madeGood.size > 0 ? droppedGenerationTasks().filter(({ id }) => madeGood.has(id)) : [];
      rememberDropped([...given, ...withMadeGood(gone, madeGood)], kept);
    }
    parts.announce(isStored ? taskStoreChangeEvent : taskStoreFullEvent);
    if (isStored) for (const notify of watchers) notify();
    return isStored;
  }

  /** What the list drops by itself, for its age or for want of room, isn't closed by anybody. */
  function announceClosed(tasks: readonly StoredGenerationTask[]): readonly StoredGenerationTask[] {
    const left = new Set(tasks.map(({ id }) => id));
    const closed = readList().filter((task) => !left.has(task.id) && isGenerationTaskFresh(task, parts.now()));
    if (closed.length > 0) for (const notify of closingWatchers) notify(closed.map(({ id }) => id));
    return closed;
  }

  function changed(task: StoredGenerationTask, changes: TaskChanges): StoredGenerationTask {
    const next = withRunSteps({ ...task, ...changes, updatedAt: new Date(parts.now()).toISOString() });
    // The service has it after all, or it was ordered anew under its own id: how it ends now is told again.
    return isInVain(next) ? next : { ...next, madeGoodBy: undefined };
  }

  function summedUp(tasks: readonly StoredGenerationTask[]): readonly StoredGenerationTask[] {
    const states = new Map(changedSummaries(tasks).map(({ id, state }) => [id, state]));
    const now = tasks.map((task) => {
      const state = states.get(task.id);
      return state ? changed(task, state) : task;
    });
    return now.map((task) => {
      const madeGoodBy = wholeMadeGoodBy(task, now);
      return madeGoodBy ? { ...task, madeGoodBy } : task;
    });
  }

  /** New tasks keep their own times. Known ones keep every field that the given record doesn't name. */
  function upsertGenerationTasks(given: readonly StoredGenerationTask[]): boolean {
    const { accountScope } = currentAccountScope();
    const own = new Map(given.filter((task) => taskAccountScope(task) === accountScope).map((task) => [task.id, task]));
    if (own.size === 0) return false;
    for (const id of own.keys()) rememberTaskScope(id, accountScope);
    const merged = loadGenerationTasks().map((task) => {
      const changes = own.get(task.id);
      own.delete(task.id);
      return changes ? changed(task, changes) : task;
    });
    return writeGenerationTasks([...[...own.values()].map(withRunSteps), ...merged]);
  }

  function replaceTask(id: string, change: (task: StoredGenerationTask) => StoredGenerationTask): boolean {
    const tasks = loadGenerationTasks();
    const isKnown = tasks.some((task) => task.id === id);
    return isKnown && writeGenerationTasks(tasks.map((task) => (task.id === id ? change(task) : task)));
  }

  /** A field given as undefined is removed. */
  function patchGenerationTask(id: string, changes: TaskChanges): boolean {
    const owner = registeredTaskScope(id);
    if (owner && owner !== currentAccountScope().accountScope) return false;
    return replaceTask(id, (task) => changed(task, changes));
  }

  /** For what is no news of the task itself: it keeps its time, by which others tell whether anybody goes on with it. */
  const amendGenerationTask = (id: string, changes: TaskChanges): boolean =>
    replaceTask(id, (task) => ({ ...task, ...changes }));

  /** Ends an automatic save, also after another account has signed in: the record is then finished in its own list. */
  function patchGenerationTaskAfterSave(
    id: string,
    ownerKey: string,
    account: AccountScopeSnapshot,
    changes: TaskChanges,
  ): boolean {
    const { accountScope } = account;
    if (accountScope !== `actor-${ownerKey}`) return false;
    const list = readStoredJson(parts.storage, tasksKey(account));
    const task = storedTasks(list).find(
      (stored) =>
        stored.id === id &&
        stored.ownerKey === ownerKey &&
        stored.storageAccountScope === accountScope &&
        stored.details?.自动保存 === '保存中',
    );
    if (!task || !Array.isArray(list)) return false;
    if (isAccountScopeCurrent(account)) return patchGenerationTask(id, changes);
    const finished = withStorableImages(changed(task, changes));
    const finishedList = list.map((entry) => (entry === task ? finished : entry));
    return writeStoredJson(parts.storage, tasksKey(account), finishedList);
  }

  /**
   * Records that the list has dropped by itself, for their age or for want of room, since the program was started: their
   * pictures were made, though no list shows them any more. What somebody has closed isn't among them.
   */
  const droppedGenerationTasks = (): StoredGenerationTask[] => [
    ...(dropped.get(currentAccountScope().accountScope)?.values() ?? []),
  ];

  return {
    loadGenerationTasks,
    writeGenerationTasks,
    upsertGenerationTasks,
    upsertGenerationTask: (task: StoredGenerationTask) => upsertGenerationTasks([task]),
    patchGenerationTask,
    amendGenerationTask,
    patchGenerationTaskAfterSave,

    /**
     * For the seller, who closes its card. Only the record goes; the saved files stay. After some days the list may have
     * dropped it while its card still stood there, and whoever would send its request is told all the same.
     */
    closeGenerationTask(id: string): void {
      const others = loadGenerationTasks().filter((task) => task.id !== id);
      const isDropped = dropped.get(currentAccountScope().accountScope)?.delete(id);
      if (isDropped) for (const notify of closingWatchers) notify([id]);
      writeGenerationTasks(others);
    },

    droppedGenerationTasks,

    /** What the account has, or will have, of each thing that it has ordered. The same until something changes. */
    ownThings: (): OwnThings => things.ownThings(readList()),

    /** For work that lives beside React. Gives what ends it. */
    watchGenerationTasks(notify: () => void): () => void {
      watchers.add(notify);
      return () => void watchers.delete(notify);
    },

    /**
     * Tells which records somebody takes out of the list, just before they go: by then nothing may start from them any more.
     * Whoever is told leaves the list alone. Gives what ends it.
     */
    watchClosedTasks(notify: (ids: readonly string[]) => void): () => void {
      closingWatchers.add(notify);
      return () => void closingWatchers.delete(notify);
    },
  };
}

export type TaskStore = ReturnType<typeof createTaskStore>;

function storedTasks(list: unknown): StoredGenerationTask[] {
  const isFilled = (value: unknown) => typeof value === 'string' && value !== '';
  const isTask = (entry: unknown): entry is StoredGenerationTask =>
    isRecord(entry) && isFilled(entry.id) && isFilled(entry.businessMode) && isFilled(entry.workspace);
  return Array.isArray(list) ? list.filter(isTask) : [];
}

/** What reading the record back would give. Whoever handed it in may go on changing their own. */
const storedForm = (task: StoredGenerationTask): StoredGenerationTask => JSON.parse(JSON.stringify(task));

function rememberOwners(tasks: readonly StoredGenerationTask[]): void {
  for (const { id, taskId, storageAccountScope } of tasks) {
    rememberTaskScope(id, storageAccountScope || undefined);
    if (taskId) rememberTaskScope(taskId, storageAccountScope || undefined);
  }
}

/** A request that got no reply is found again by its body alone. Those of the newer road have a ledger. */
function withoutSpareRequest(task: StoredGenerationTask): StoredGenerationTask {
  const isLost = task.generationSubmissionState === 'unknown' && !task.taskId && task.generationRoute !== 'v2';
  return isLost ? task : { ...task, regenerateRequest: undefined };
}

const withMadeGood = (tasks: readonly StoredGenerationTask[], madeGood: ReadonlyMap<string, string>) =>
  tasks.map((task) => (madeGood.has(task.id) ? { ...task, madeGoodBy: madeGood.get(task.id) } : task));

const withRunSteps = (task: StoredGenerationTask) => ({ ...task, runtimeLogs: runtimeLogsForStoredTask(task) });

/** The store of this page. */
export const {
  loadGenerationTasks,
  writeGenerationTasks,
  upsertGenerationTasks,
  upsertGenerationTask,
  patchGenerationTask,
  amendGenerationTask,
  patchGenerationTaskAfterSave,
  closeGenerationTask,
  droppedGenerationTasks,
  ownThings,
  watchGenerationTasks,
  watchClosedTasks,
} = createTaskStore({
  storage: pageStorage,
  now: Date.now,
  announce: (event) => window.dispatchEvent(new Event(event)),
});
