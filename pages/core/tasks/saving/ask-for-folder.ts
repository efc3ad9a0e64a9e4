import { desktopBridge } from '../../base/desktop.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { initialOutputDir } from '../output-folders.ts';

/** Whose pictures they are, and where they lie. */
export type TaskWithFolder = Pick<StoredGenerationTask, 'page' | 'businessMode' | 'outputDir'>;

/** The seller chooses another folder for a task whose own can't be written. '' when he doesn't. */
export async function askForFolder({ page = '', businessMode, outputDir = '' }: TaskWithFolder): Promise<string> {
  const pageFolder = initialOutputDir(page, businessMode);
  // The page may have moved since, because of this very folder.
  const start = outputDir.startsWith(pageFolder) ? outputDir : pageFolder;
  return (await desktopBridge()?.selectDirectory?.(start)) ?? '';
}
