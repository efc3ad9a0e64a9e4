import { useEffect, useState } from 'react';
import { defaultOutputRootChangeEvent } from '../core/base/storage-keys.ts';
import { initialOutputDir } from '../core/tasks/output-folders.ts';
import { chooseOutputDir } from '../core/tasks/saving/move-to-folder.ts';
import type { WorkspacePageProps } from './workspace-page.ts';

/**
 * The folder into which a page saves, and its setter. Unless told that nobody has chosen it, that remembers the folder and
 * brings there what could not be saved.
 */
export function useToolOutputDir(
  page: string,
  { apiClient, businessMode }: Pick<WorkspacePageProps, 'apiClient' | 'businessMode'>,
): [folder: string, choose: (folder: string, isChosen?: boolean) => void] {
  const [folder, setFolder] = useState(() => initialOutputDir(page, businessMode));

  useEffect(() => {
    const read = () => setFolder(initialOutputDir(page, businessMode));
    read();
    window.addEventListener(defaultOutputRootChangeEvent, read);
    return () => window.removeEventListener(defaultOutputRootChangeEvent, read);
  }, [page, businessMode]);

  const choose = (chosen: string, isChosen = true) => {
    setFolder(chosen);
    if (isChosen) chooseOutputDir(page, chosen, { apiClient, businessMode });
  };
  return [folder, choose];
}
