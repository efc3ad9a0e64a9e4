import { accountScopedKey } from '../../core/base/account-scope.ts';
import { pageStorage, readStoredJson, type TextStore, writeStoredJson } from '../../core/base/page-storage.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { accountKeys } from '../../core/base/storage-keys.ts';
import { pageTasks } from '../../core/tasks/store/page-tasks.ts';
import * as taskStore from '../../core/tasks/store/task-store.ts';
import { type Arrangement, withMadePairs } from './pair-states.ts';

type TaskList = Pick<taskStore.TaskStore, 'loadGenerationTasks' | 'watchGenerationTasks'>;

/**
 * Goes on for as long as somebody is signed in: the history saves pictures of the page, too, and their records may be gone
 * before that is opened. Gives what ends it.
 */
export function followMadePairs(storage: TextStore = pageStorage, tasks: TaskList = taskStore): () => void {
  const note = () => {
    const list = tasks.loadGenerationTasks();
    for (const mode of ['domestic', 'crossBorder'] as const) {
      const key = accountScopedKey(`${accountKeys.outfitWorkspace}:${mode}`);
      const draft = readStoredJson(storage, key);
      if (!isArrangement(draft)) continue;
      const noted = withMadePairs(draft, pageTasks('outfit_batch', mode, list));
      if (noted !== draft) writeStoredJson(storage, key, noted);
    }
  };
  note();
  return tasks.watchGenerationTasks(note);
}

const isArrangement = (draft: unknown): draft is Arrangement =>
  isRecord(draft) && Array.isArray(draft.pairs) && draft.pairs.every(isRecord);
