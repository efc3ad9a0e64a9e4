import { desktopBridge } from '../../base/desktop.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { initialOutputDir } from '../output-folders.ts';

/** Whose pictures they are, and where they lie. */
export type TaskWithFolder = Pick<StoredGenerationTask, 'page' | 'businessMode' | 'outputDir' | 'isUnfetched'>;

/** The seller chooses another folder for a task whose own can't be written. '' when he doesn't. */
export async function askForFolder(task: TaskWithFolder): Promise<string> {
  const { page = '', businessMode, outputDir = '', isUnfetched } = task;
  const pageFolder = initialOutputDir(page, businessMode);
  // The page may have moved since, because of this very folder. After a failed download it shows that of another product.
  const start = isUnfetched || outputDir.startsWith(pageFolder) ? outputDir : pageFolder;
  return (await desktopBridge()?.selectDirectory?.(start)) ?? '';
}
