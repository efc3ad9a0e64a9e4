import type { ApiClient } from '../../api/client/create-client.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../base/account-scope.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import type { ResultImages } from '../slicing/result-images.ts';
import { queryStoredTask } from '../task-route.ts';
import { askForFolder, type TaskWithFolder } from './ask-for-folder.ts';
import { imagesOfReply } from './reply-images.ts';
import type { SaveOutcome } from './save-results.ts';
import { normalizeStoredTaskForRecovery } from './stored-task-spec.ts';

/** Says that the seller has pressed save. One press may be for many pictures: all of them are given the same. */
export interface SavePress {
  readonly hasChosen: boolean;
  /** Asks him for another folder than that of the task, once for all pictures of the press; '' when he chooses none. */
  otherFolder: (task: TaskWithFolder) => Promise<string>;
  /** Whether that was his answer. */
  isAnswer: (folder: string) => boolean;
  /** Saves into the folder of the task, or into another one where nothing can be written there. */
  saveIn: (task: TaskWithFolder, save: SaveIntoFolder) => Promise<SavedInFolder>;
  /** The pictures as the service has them now: files may be gone, and the addresses in the record have run out. */
  imagesOfService: (task: StoredGenerationTask) => Promise<ResultImages>;
}

type SaveIntoFolder = (outputDir: string) => Promise<SaveOutcome>;

export interface SavedInFolder {
  outcome: SaveOutcome;
  outputDir: string;
}

/** `hasChosen`: he has just chosen the folder in which they belong now, and isn't asked for another one. */
export function pressedSave(apiClient: Pick<ApiClient, 'queryTask'>, hasChosen = false): SavePress {
  const account = currentAccountScope();
  const gone = new Set<string>();
  let chosen = hasChosen ? Promise.resolve('') : undefined;
  let answer = '';

  function otherFolder(task: TaskWithFolder): Promise<string> {
    gone.add(task.outputDir ?? '');
    chosen ??= askForFolder(task).then((folder) => {
      answer = folder;
      return folder;
    });
    return chosen;
  }

  return {
    hasChosen,
    otherFolder,
    isAnswer: (folder) => folder !== '' && folder === answer,

    async saveIn(task, save) {
      const { outputDir: own = '' } = task;
      const outputDir = (gone.has(own) && (await chosen)) || own;
      const outcome = await save(outputDir);
      const other = outcome.lacksFolder && (await otherFolder({ ...task, outputDir, isUnfetched: false }));
      if (!other || other === outputDir || !isAccountScopeCurrent(account)) return { outcome, outputDir };
      return { outcome: await save(other), outputDir: other };
    },

    async imagesOfService(stored) {
      const task = normalizeStoredTaskForRecovery(stored);
      return imagesOfReply(task, await queryStoredTask(apiClient, task));
    },
  };
}
