import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { askForFolder } from './ask-for-folder.ts';

/** Says that the seller has pressed save. One press may be for many pictures: all of them are given the same. */
export interface SavePress {
  /** Where to save what belongs into this folder: elsewhere, once it was found that nothing can be written there. */
  folderFor: (outputDir: string) => Promise<string>;
  /** The folder of the task is gone. He is asked for another one, once for all pictures; '' when he chooses none. */
  otherFolder: (task: StoredGenerationTask) => Promise<string>;
}

export function pressedSave(): SavePress {
  const gone = new Set<string>();
  let chosen: Promise<string> | undefined;
  return {
    folderFor: async (outputDir) => (gone.has(outputDir) && (await chosen)) || outputDir,
    otherFolder(task) {
      gone.add(task.outputDir ?? '');
      chosen ??= askForFolder(task);
      return chosen;
    },
  };
}
