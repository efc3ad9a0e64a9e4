import type { ApiClient } from '../../api/client/create-client.ts';
import { type AccountScopeSnapshot, currentAccountScope, isAccountScopeCurrent } from '../../base/account-scope.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { shownFolderOf } from '../output-folders.ts';
import type { ResultImages } from '../slicing/result-images.ts';
import { queryStoredTask } from '../task-route.ts';
import { askForFolder, type TaskWithFolder } from './ask-for-folder.ts';
import { imagesOfReply } from './reply-images.ts';
import type { SaveOutcome } from './save-results.ts';
import { normalizeStoredTaskForRecovery } from './stored-task-spec.ts';

/** Says that the seller has pressed save. One press may be for many pictures: all of them are given the same. */
export interface SavePress {
  /** Asks him for another folder than that of the task, once for all pictures of the press; '' when he chooses none. */
  otherFolder: (task: TaskWithFolder) => Promise<string>;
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

/** Where the program saves by itself, nobody is asked: what can't be written comes into the folder that the page shows by then. */
export const saveByItself: SavePress['saveIn'] = (task, save) =>
  saveInEither(task, save, { account: currentAccountScope(), otherFolder: async () => shownFolderOf(task) });

async function saveInEither(
  { outputDir = '' }: TaskWithFolder,
  save: SaveIntoFolder,
  { account, otherFolder }: { account: AccountScopeSnapshot; otherFolder: () => Promise<string> },
): Promise<SavedInFolder> {
  const outcome = await save(outputDir);
  const other = outcome.lacksFolder && (await otherFolder());
  if (!other || other === outputDir || !isAccountScopeCurrent(account)) return { outcome, outputDir };
  return { outcome: await save(other), outputDir: other };
}

/** `isAsked`: false where he has just chosen a folder. */
export function pressedSave(apiClient: Pick<ApiClient, 'queryTask'>, isAsked = true): SavePress {
  const account = currentAccountScope();
  const gone = new Set<string>();
  let chosen = isAsked ? undefined : Promise.resolve('');

  function otherFolder(task: TaskWithFolder): Promise<string> {
    gone.add(task.outputDir ?? '');
    chosen ??= askForFolder(task);
    return chosen;
  }

  return {
    otherFolder,

    async saveIn(task, save) {
      const { outputDir: own = '' } = task;
      const placed = { ...task, outputDir: (gone.has(own) && (await chosen)) || own };
      return saveInEither(placed, save, { account, otherFolder: () => otherFolder(placed) });
    },

    async imagesOfService(stored) {
      const task = normalizeStoredTaskForRecovery(stored);
      return imagesOfReply(task, await queryStoredTask(apiClient, task));
    },
  };
}
